/*
 * Walks a kernel body from the top down through the exporter and rebuilds its parts as scripted
 * entities, with the ids of the parts below stored in the parts above. The constructor does the
 * whole reading. A reader makes the children first and adds its own entity last, so an entity
 * names ids that exist already. Edges and vertices have several users and pass through one map,
 * keyed by kernel pointer, which makes them once; the other parts are added at each visit. Tests
 * alter the script between construction and import.
 */
#pragma once

#include <map>
#include <vector>

#include "body_import/source_walk.h"
#include "tests/body_export/exported.h"
#include "tests/support/scripted_body.h"

// A kernel body as a foreign format tells it: read through the library's own exporter into a script, on which any habit
// of such formats can be put afterwards.
//
//     ForeignBody source(withPCurves(make_sphere({0, 0, 0}, 5)));
//     for (VORNIdentifier const& edge : source.edges) source[edge].curve = {};
//     Imported const target(source);
class ForeignBody : public ScriptedBody {
public:
    explicit ForeignBody(BODY* told) : kernel_({told}), from_(*kernel_.exporter), shapes_(*geometryOf(from_))
    {
        using namespace SourceParts;
        Id const whole = kernel_.body();
        Ids lumps, sheets;
        forEachPart(from_, lumpsOfBody, whole, [&](Id const& lump) {
            Ids volumes;
            forEachPart(from_, volumesOfLump, lump,
                        [&](Id const& volume) { volumes.push_back(add(VORNBRepTypeVolume, {.shells = shellsOf(volume, shellsOfVolume)})); });
            lumps.push_back(add(VORNBRepTypeLump, {.volumes = volumes}));
        });
        // Shells that hang on the body itself, outside its lumps. They are read after the lumps,
        // so their faces come last in the list of faces.
        sheets = shellsOf(whole, shellsOfBody);
        body({.lumps = lumps, .shells = sheets});
    }

    // Filled in the order in which the parts are completed: an edge stands here before its coedge,
    // and that before its loop and face.
    Ids faces, loops, coedges, edges, vertices;               // all there are

    // Its faces, each for itself, as formats without topology tell them.
    void tellAsLooseFaces()
    {
        // Without this the faces would be told twice, once under the body and once loose.
        bodies.clear();
        looseFaces(faces);
    }

private:
    // The kind says how shells are reached from the owner, so one method serves both the volumes
    // of a lump and the body.
    Ids shellsOf(Id const& owner, SourceParts::Kind<int> const& kind)
    {
        Ids shells;
        forEachPart(from_, kind, owner, [&](Id const& shell) {
            Ids own;
            forEachPart(from_, SourceParts::facesOfShell, shell, [&](Id const& each) { own.push_back(readFace(each)); });
            // The lambda's parameter hides the method of the same name, hence this->.
            shells.push_back(this->shell(own));
        });
        return shells;
    }
    // Reads the loops, and through them the edges, before the face is added. The new id goes into
    // the public list and back to the caller, as emplace_back returns the element it made.
    Id readFace(Id const& from)
    {
        ScriptedEntity made;
        forEachPart(from_, SourceParts::loopsOfFace, from, [&](Id const& each) { made.loops.push_back(readLoop(each)); });
        Id surface;
        from_.GetFaceSurface(from, surface);
        from_.GetFaceSurfaceOrientation(from, made.sameSense);
        from_.GetFaceShellOrientation(from, made.withShell);
        from_.GetEdgeGeometryPreferenceFromFace(from, made.preference);
        made.surface = readSurface(surface);
        return faces.emplace_back(add(VORNBRepTypeFace, made));
    }
    Id readLoop(Id const& from)
    {
        ScriptedEntity made;
        from_.IsLoopOuter(from, made.isOuter);
        forEachPart(from_, SourceParts::coedgesOfLoop, from, [&](Id const& each) { made.coedges.push_back(readCoedge(each)); });
        return loops.emplace_back(add(VORNBRepTypeLoop, made));
    }
    Id readCoedge(Id const& from)
    {
        ScriptedEntity made;
        Id edge, pcurve;
        from_.GetEdgeFromCoedge(from, edge);
        made.edge = readEdge(edge);
        from_.GetCoedgeEdgeOrientation(from, made.sameSense);
        from_.GetCoedgeDomain(from, made.domain);
        // A parameter curve is optional. Without one the coedge keeps the empty id it began with.
        if (from_.GetCoedgePCurve(from, pcurve).IsSuccess() && pcurve.IsValid()) {
            from_.GetCoedgePCurveOrientation(from, made.pcurveSense);
            double scale = 1, shift = 0;
            bool sameSense = true;
            shapes_.GetPCurveParameterization(pcurve, scale, shift, sameSense);
            made.pcurve = geometry.pcurve(GeometryReader(shapes_).trace(pcurve), scale, shift);
        }
        Id const coedge = add(VORNBRepTypeCoedge, made);
        (*this)[made.edge].coedges.push_back(coedge);
        return coedges.emplace_back(coedge);
    }
    // Makes the edge at its first visit and returns the same id at later ones. That sharing is
    // what tells neighbouring faces to be joined.
    Id readEdge(Id const& from)
    {
        // The reference must outlast the calls to readVertex, which insert into the same map. A
        // std::map leaves references valid on insertion; a container that moves its elements would
        // break this.
        Id& known = known_[from.GetNativeEntity()];
        if (known.IsValid()) return known;
        ScriptedEntity made;
        Id curve, start, end;
        from_.GetEdgeStartVertex(from, start);
        from_.GetEdgeEndVertex(from, end);
        made.start = readVertex(start);
        // A closed edge names one vertex twice; the second call finds it in the map, so start and
        // end get equal ids.
        made.end = readVertex(end);
        from_.GetEdgeDomain(from, made.domain);
        from_.GetEdgeCurveOrientation(from, made.sameSense);
        if (from_.GetEdgeCurve(from, curve).IsSuccess() && curve.IsValid()) made.curve = readCurve(curve);
        return known = edges.emplace_back(add(VORNBRepTypeEdge, made));
    }
    Id readVertex(Id const& from)
    {
        Id& known = known_[from.GetNativeEntity()];
        if (known.IsValid()) return known;
        Id point;
        Xyz at;
        from_.GetVertexPoint(from, point);
        shapes_.GetPoint(point, at);
        return known = vertices.emplace_back(vertex(at[0], at[1], at[2]));
    }
    // Lines, circles and ellipses are told by their numbers, other types as splines. The scale and
    // shift of the parameter go along in both cases.
    Id readCurve(Id const& from)
    {
        int type = 0;
        double scale = 1, shift = 0, r = 0, q = 0;
        bool sameSense = true;
        Xyz a, b, c;
        shapes_.GetCurveType(from, type);
        shapes_.GetCurveParameterization(from, scale, shift, sameSense);
        auto const made = [&](std::vector<double> const& numbers) {
            return geometry.curve(static_cast<VORN3DCurveType>(type), numbers, scale, shift);
        };
        switch (type) {
        case VORN3DCurveLine: shapes_.GetLine(from, a, b); return made({a[0], a[1], a[2], b[0], b[1], b[2]});
        case VORN3DCurveCircle:
            shapes_.GetCircle(from, r, a, b, c);
            // The radius stands first and the three triples follow, as in the lists that the tests
            // write by hand.
            return made({r, a[0], a[1], a[2], b[0], b[1], b[2], c[0], c[1], c[2]});
        case VORN3DCurveEllipse:
            shapes_.GetEllipse(from, r, q, a, b, c);
            return made({r, q, a[0], a[1], a[2], b[0], b[1], b[2], c[0], c[1], c[2]});
        default: return geometry.curve(GeometryReader(shapes_).spline(from), scale, shift);
        }
    }
    // Sizes come first in the numbers, then the triples: a cylinder has 1 + 9 = 10 numbers, a cone
    // 3 + 9 = 12. A surface that stands on a curve or another surface reads that one first, so
    // offsets of offsets nest.
    Id readSurface(Id const& from)
    {
        int type = 0;
        double n[6], r = 0, q = 0, s = 0;
        bool sense = true;
        Xyz a, b, c;
        Id part;
        shapes_.GetSurfaceType(from, type);
        shapes_.GetSurfaceParameterization(from, n[0], n[1], n[2], n[3], n[4], n[5], sense);
        Gk_BiLinMap const map(n[0], n[1], n[2], n[3], n[4], n[5]);
        // The numbers are taken by value because the triples are appended to them. The lambda
        // reads type, map and sense by reference, so those must be set before it is called.
        auto const made = [&](std::vector<double> numbers, std::initializer_list<Xyz> directions, Ids const& of = {}) {
            for (Xyz const& each : directions) numbers.insert(numbers.end(), each.c, each.c + 3);
            Id const surface = geometry.surface(static_cast<VORNSurfaceType>(type), numbers, of, map, sense);
            // The range can be stored only now, in the record that the new id names.
            shapes_.GetSurfaceRange(from, geometry.geometry(surface).uRange, geometry.geometry(surface).vRange);
            return surface;
        };
        switch (type) {
        case VORNSurfacePlane: shapes_.GetPlane(from, a, b, c); return made({}, {a, b, c});
        case VORNSurfaceCylinder: shapes_.GetCylinder(from, r, a, b, c); return made({r}, {a, b, c});
        case VORNSurfaceCone: shapes_.GetCone(from, r, q, s, a, b, c); return made({r, q, s}, {a, b, c});
        case VORNSurfaceSphere: shapes_.GetSphere(from, r, a, b, c); return made({r}, {a, b, c});
        case VORNSurfaceTorus: {
            // The kind is no part of the numbers, so it is put into the record afterwards.
            int kind = 1;
            shapes_.GetTorus(from, r, q, kind, a, b, c);
            Id const torus = made({r, q}, {a, b, c});
            geometry.geometry(torus).kind = kind;
            return torus;
        }
        case VORNSurfaceSpun: shapes_.GetSpunSurface(from, a, b, c, part); return made({}, {a, b, c}, {readCurve(part)});
        case VORNSurfaceSwept: shapes_.GetSweptSurface(from, a, part); return made({}, {a}, {readCurve(part)});
        case VORNSurfaceOffset: shapes_.GetOffsetSurface(from, r, part); return made({r}, {}, {readSurface(part)});
        default: return geometry.surface(GeometryReader(shapes_).net(from), map, sense);
        }
    }

    // Must stay above the two references: members are initialised in the order of declaration, and
    // from_ is taken out of kernel_, shapes_ out of from_.
    Exported              kernel_;
    VORNBRepExporter&     from_;
    VORNGeometryExporter& shapes_;
    std::map<void*, Id>   known_;                             // edges and vertices, by their kernel entity
};
