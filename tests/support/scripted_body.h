/*
 * Plays a foreign CAD source, so that an importer can be run over bodies built in memory. The
 * builder methods put entities into one store and give back identifiers that carry their
 * addresses; parents list their children by such identifiers. Queries follow the address back and
 * read the fields, so a change made through operator[] shows in the next answer. Build from the
 * vertices up, since a line reads the places of its ends and a coedge the domain of its edge.
 * Identifiers hold good only while the ScriptedBody that made them lives.
 */
#pragma once

#include <deque>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "platform/framework/documents/attribute_exporter.h"
#include "platform/framework/documents/brep_exporter.h"

#include "tests/support/geometry_reader.h"
#include "tests/support/scripted_source.h"

// One entity of a scripted body. Only what its kind has is set; what isn't there fails when it is asked for.
struct ScriptedEntity {
    using Ids = std::vector<VORNIdentifier>;
    // One struct serves all kinds, so the lists that a kind doesn't use stay empty and count as 0.
    // The coedges of an edge are the ring that GetCoedgePartner goes round, in the order they were
    // made.
    Ids lumps{}, volumes{}, shells{}, faces{}, loops{}, coedges{}, edges{}, vertices{}, wires{}, acorns{};
    // `start` has two uses: the first vertex of an edge, and on a loop the vertex that makes it
    // degenerate. An identifier left unset makes its query fail, which is how a curve or surface
    // is taken away.
    VORNIdentifier surface{}, curve{}, pcurve{}, edge{}, start{}, end{}, point{};
    double domain[2] = {0, 1};                  // of an edge or coedge, in its own direction
    bool sameSense = true;                      // face and surface, edge and curve, coedge and edge
    bool withShell = true;                      // a face
    bool pcurveSense = true;                    // a coedge
    bool isOuter = true;                        // a loop
    VORNBRepExporter::VORNEdgeGeometryPreference preference = VORNBRepExporter::CurvesFirst;

    VORNString name{};
    // Below zero means none, and the query fails; 0 is a layer like the others.
    int layer = -1;
    unsigned long pid = 0;                      // 0: none
    bool isUnbounded = false;                   // a face
    std::vector<double> colour{};               // three numbers
    std::vector<VORNString> aliases{};
    VORNString pointSet{};                      // a body
};

// What a scripted source says of its entities beside their shape.
class ScriptedAttributes : public VORNUMBAttributeExporter {
public:
    // The output is written before the test, so a caller gets an empty name together with the
    // failure.
    QEBIResult GetName(VORNIdentifier const& id, VORNString& name) override {
        return answer(id, [&](ScriptedEntity& entity) { return name = entity.name, !name.isEmpty(); });
    }
    // Unlike the name and the PID, the output stays untouched when there is no layer.
    QEBIResult GetLayer(VORNIdentifier const& id, int& number) override {
        return answer(id, [&](ScriptedEntity& entity) { return entity.layer >= 0 && (number = entity.layer, true); });
    }
    QEBIResult GetPID(VORNIdentifier const& id, unsigned long& value) override {
        return answer(id, [&](ScriptedEntity& entity) { return (value = entity.pid) > 0; });
    }
    // Writes as many numbers as the script lists. With three of them a fourth element of the
    // caller's array keeps what it held.
    QEBIResult GetColor(VORNIdentifier const& id, double* rgba) override {
        return answer(id, [&](ScriptedEntity& entity) {
            for (std::size_t i = 0; i < entity.colour.size(); ++i) rgba[i] = entity.colour[i];
            return !entity.colour.empty();
        });
    }
    QEBIResult GetPlaneUnboundedness(VORNIdentifier const& id, bool& unbounded) override {
        return answer(id, [&](ScriptedEntity& entity) { return unbounded = entity.isUnbounded, true; });
    }
    QEBIResult GetSurfaceUnboundedness(VORNIdentifier const& id, bool& unbounded) override {
        return GetPlaneUnboundedness(id, unbounded);
    }
    QEBIResult GetVdaPSETIdentifier(VORNIdentifier const& id, VORNString& name) const override {
        return answer(id, [&](ScriptedEntity& entity) { return name = entity.pointSet, !name.isEmpty(); });
    }
    // Lends the entity's own array instead of a copy, so the aliases mustn't be changed while a
    // caller holds it. No aliases is a success with a count of 0. The two identifiers that the
    // interface also passes are left as they came.
    QEBIResult GetAlias(VORNIdentifier const& id, VORNIdentifier&, VORNIdentifier&, int& count,
                        VORNString*& names) override {
        return answer(id, [&](ScriptedEntity& entity) {
            count = static_cast<int>(entity.aliases.size());
            names = entity.aliases.data();
            return true;
        });
    }
    // Nothing is freed here: the names still belong to the entity, and deleting them would break
    // its vector.
    QEBIResult ReleaseAlias(int& count, VORNString*& names) override { return count = 0, names = nullptr, VORN_S_OK; }
    QEBIResult GetNativePointer(VORNIdentifier const& id, void*& object) override {
        object = id.GetNativeEntity();
        return object ? VORN_S_OK : VORN_E_FAIL;
    }

private:
    // Turns a yes or no about the entity into a result code; an identifier without an entity fails
    // before the question is put. The cast is unchecked, so the identifier must come from
    // ScriptedBody::add and not from the geometry.
    template <class Answer> static QEBIResult answer(VORNIdentifier const& id, Answer const& answer) {
        auto* const entity = static_cast<ScriptedEntity*>(id.GetNativeEntity());
        return entity && answer(*entity) ? VORN_S_OK : VORN_E_FAIL;
    }
};

// A foreign format with bodies: topology put together a line a part, over the curves and surfaces of `geometry`.
//
//     ScriptedBody source;
//     auto const a = source.vertex(0, 0, 0), b = source.vertex(4, 0, 0), c = source.vertex(0, 3, 0);
//     source.solid({source.shell({source.polygon({a, b, c}), ...})});
//
// Faces of polygons share the edge between two vertices, unless sharesEdges is off; an edge may have any number of faces.
// Everything can be changed or taken away afterwards: source[face].surface = {};
class ScriptedBody : public VORNBRepExporter {
public:
    using Id = VORNIdentifier;
    using Ids = std::vector<Id>;

    explicit ScriptedBody(char const* translator = "Scripted", VORNUnit unit = VORNUnitMillimetre)
        : ScriptedBody(VORNDocumentHandle(new VORNDocument), translator, unit) {}

    ScriptedSource geometry;
    ScriptedAttributes attributes;
    // body() fills `bodies`. No method here fills the three free lists; whoever uses the source
    // puts identifiers of its geometry there.
    Ids bodies, freeSurfaces, freeCurves, freePoints;
    // Read at the moment a line is asked for, so it can be switched between two faces. While it is
    // off, each call makes a new edge, and the latest one replaces the one remembered for that
    // ordered pair of vertices.
    bool sharesEdges = true;

    // Needs a valid identifier. The reference outlives later calls of add(), because a deque
    // doesn't move its elements when it grows at the end.
    ScriptedEntity& operator[](Id const& id) { return *static_cast<ScriptedEntity*>(id.GetNativeEntity()); }

    Id vertex(double x, double y, double z) {
        return add(VORNBRepTypeVertex, {.point = geometry.point(x, y, z)});
    }
    // Reads the coordinates from the vertex's point at the time of the call. A point that is moved
    // later affects new lines and planes, but not curves and domains already made.
    VORNPoint3D place(Id const& vertex) {
        Xyz at;
        geometry.GetPoint((*this)[vertex].point, at);
        return at;
    }
    Id line(Id const& from, Id const& to) { // the edge that is there, if any; it may run the other way
        // Both directions are looked up, since the map's key is ordered: an edge stored as (a, b)
        // is also found when a neighbouring face asks for (b, a).
        for (auto const& ends : {std::pair(&from, &to), std::pair(&to, &from)})
            if (auto const known = lines_.find({ends.first->GetNativeEntity(), ends.second->GetNativeEntity()});
                sharesEdges && known != lines_.end())
                return known->second;
        // The curve has a unit direction, so its parameter is the distance from the start, and the
        // domain is 0 to the length: from (4, 0, 0) to (0, 3, 0) it is 0 to 5. The ends must lie
        // apart, as the length is divided by.
        VORNPoint3D const start = place(from), way = place(to) - start;
        double const length = way.Length();
        VORNPoint3D const direction = way * (1 / length);
        Id const edge = add(VORNBRepTypeEdge, {.curve = geometry.curve(VORN3DCurveLine, {start[0], start[1], start[2],
                                                                                          direction[0], direction[1],
                                                                                          direction[2]}),
                                               .start = from, .end = to, .domain = {0, length}});
        lines_[{from.GetNativeEntity(), to.GetNativeEntity()}] = edge;
        return edge;
    }
    Id coedge(Id const& edge, bool forward = true) {
        ScriptedEntity& on = (*this)[edge];
        ScriptedEntity use{.edge = edge, .sameSense = forward};
        // A backward use runs through the negated parameters, so that its domain still rises: an
        // edge over 0 to 5 gives a coedge over -5 to 0, which starts where the edge ends.
        use.domain[0] = forward ? on.domain[0] : -on.domain[1];
        use.domain[1] = forward ? on.domain[1] : -on.domain[0];
        Id const made = add(VORNBRepTypeCoedge, use);
        // The edge has to know its uses too, or GetCoedgePartner would find no neighbour in the
        // ring.
        on.coedges.push_back(made);
        return made;
    }
    Id loop(Ids const& coedges) { return add(VORNBRepTypeLoop, {.coedges = coedges}); }
    Id polyline(Ids const& corners) { // a loop of lines round the corners
        Ids ring;
        // The remainder closes the ring, with the last corner joined to the first.
        for (std::size_t i = 0; i < corners.size(); ++i) {
            Id const edge = line(corners[i], corners[(i + 1) % corners.size()]);
            // An edge that a neighbour made the other way round starts at the next corner, so the
            // comparison makes this use a backward one.
            ring.push_back(coedge(edge, (*this)[edge].start == corners[i]));
        }
        return loop(ring);
    }
    Id face(Id const& surface, Ids const& loops, bool sameSense = true) {
        return add(VORNBRepTypeFace, {.loops = loops, .surface = surface, .sameSense = sameSense});
    }
    Id polygon(Ids const& corners) { // counter-clockwise, seen from outside
        // The plane's root is the first corner and its u direction runs to the second. The normal
        // comes from the first, second and last corners, which mustn't be in line; the first
        // corner has to be convex, or the normal points the other way. Corners (0, 0, 0), (4, 0,
        // 0), (0, 3, 0) give the normal (0, 0, 1).
        VORNPoint3D const at = place(corners[0]), along = (place(corners[1]) - at).Normalize();
        VORNPoint3D const normal = cross(along, place(corners.back()) - at).Normalize();
        Id const plane = geometry.surface(VORNSurfacePlane, {at[0], at[1], at[2], along[0], along[1], along[2],
                                                             normal[0], normal[1], normal[2]});
        return face(plane, {polyline(corners)});
    }
    // Its edges have no curves but in the plane. Those go on beyond the corners, and every other one runs backwards.
    Id tracedPolygon(Ids const& corners) {
        Id const made = polygon(corners);
        // The same frame that polygon() gave the plane, with `across` as the v direction, so that
        // dot products with these two are the plane's parameters.
        VORNPoint3D const at = place(corners[0]), along = (place(corners[1]) - at).Normalize();
        VORNPoint3D const across = cross(cross(along, place(corners.back()) - at).Normalize(), along);
        for (std::size_t i = 0; i < corners.size(); ++i) {
            ScriptedEntity& use = (*this)[(*this)[(*this)[made].loops[0]].coedges[i]];
            VORNPoint3D const start = place(corners[i]) - at, end = place(corners[(i + 1) % corners.size()]) - at;
            // A unit vector, so each pole lies one unit past its corner, which matches the 1 taken
            // from and added to the domain in the knots. The side from (0, 0) to (4, 0) gets poles
            // at -1 and 5 over knots -1 and 5, and parameter 0 is still the corner.
            VORNPoint3D const beyond = (end - start).Normalize();
            VORNPolygonWeight2D poles;
            for (VORNPoint3D const& pole : {start - beyond, end + beyond})
                poles.emplace_back(VORNPoint2D(dot(pole, along), dot(pole, across)), 1.0);
            std::vector<Gk_BreakPt> knots{{use.domain[0] - 1, 2}, {use.domain[1] + 1, 2}};
            use.pcurveSense = i % 2 == 0;
            if (!use.pcurveSense) {
                // Turns the curve round without moving it: the poles change places and the knots
                // are negated and swapped. Knots -1 and 6 become -6 and 1, so the point at t is
                // now at -t.
                std::swap(poles[0], poles[1]);
                knots = {{-knots[1].value, 2}, {-knots[0].value, 2}};
            }
            use.pcurve = geometry.pcurve(VORNBSplineDef2D({1, knots}, poles, false));
            (*this)[use.edge].curve = {};
        }
        return made;
    }
    Id shell(Ids const& faces) { return add(VORNBRepTypeShell, {.faces = faces}); }
    Id shellOfBlock(VORNPoint3D const& low, VORNPoint3D const& high) {
        Ids corner;
        // The bits of the index choose the high side: 1 for x, 2 for y, 4 for z. Corner 5 is high
        // in x, low in y and high in z. `low` must be below `high` in all three, or the faces turn
        // inwards or collapse.
        for (int i = 0; i < 8; ++i)
            corner.push_back(vertex((i & 1 ? high : low)[0], (i & 2 ? high : low)[1], (i & 4 ? high : low)[2]));
        Ids faces;
        // Corners counter-clockwise from outside. Two faces that meet run through their common
        // edge in opposite directions, so with shared edges the block has 12 edges with two
        // coedges each. Keep that when changing an order.
        for (auto const& [a, b, c, d] : {std::array{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {1, 3, 7, 5},
                                         {3, 2, 6, 7}, {2, 0, 4, 6}})
            faces.push_back(polygon({corner[a], corner[b], corner[c], corner[d]}));
        return shell(faces);
    }

    Id solid(Ids const& shells) { // one lump of one volume
        Id const lump = add(VORNBRepTypeLump, {.volumes = {add(VORNBRepTypeVolume, {.shells = shells})}});
        return body({.lumps = {lump}});
    }
    Id sheets(Ids const& shells) { return body({.shells = shells}); }
    Id looseFaces(Ids const& faces) { return body({.faces = faces}); }
    Id wires(std::vector<Ids> const& edges) {
        ScriptedEntity made;
        for (Ids const& each : edges) made.wires.push_back(add(VORNBRepTypeWire, {.edges = each}));
        return body(made);
    }
    Id points(Ids const& vertices) { return body({.acorns = {add(VORNBRepTypeWire, {.vertices = vertices})}}); }
    // The point where something becomes visible to importers: faces and shells that were built but
    // not put into a body aren't counted among the bodies.
    Id body(ScriptedEntity const& parts) { return bodies.emplace_back(add(VORNBRepTypeBody, parts)); }

    // Copies the entity into the store and makes its address the identity. Two calls with equal
    // contents therefore give two different entities.
    Id add(char const* typeTag, ScriptedEntity const& entity) {
        return {&entities_.emplace_back(entity), typeTag, this, typeTag, {}};
    }

    // What importers ask.
    using E = ScriptedEntity;
    VORNDocument* document() const { return document_; }
    // Lends a member; it stays the property of this source, as the attributes do.
    QEBIResult GetGeometryExporter(VORNGeometryExporter*& out) override { return out = &geometry, VORN_S_OK; }
    QEBIResult GetAttributeExporter(VORNAttributeExporter*& out) override { return out = &attributes, VORN_S_OK; }
    QEBIResult GetNumberOfBodies(int& n) override { return count(bodies, n); }
    QEBIResult GetBodyAt(int i, Id& out) override { return at(bodies, i, out); }
    QEBIResult GetNumberOfFreeSurfaces(int& n) override { return count(freeSurfaces, n); }
    QEBIResult GetFreeSurfaceAt(int i, Id& out) override { return at(freeSurfaces, i, out); }
    QEBIResult GetNumberOfFreeCurves(int& n) override { return count(freeCurves, n); }
    QEBIResult GetFreeCurveAt(int i, Id& out) override { return at(freeCurves, i, out); }
    QEBIResult GetNumberOfFreePoints(int& n) override { return count(freePoints, n); }
    QEBIResult GetFreePointAt(int i, Id& out) override { return at(freePoints, i, out); }
    QEBIResult PreProcessBody(Id const&) override { return VORN_S_OK; }
    QEBIResult PostProcessBody(Id const&) override { return VORN_S_OK; }
// Makes the pair of queries, count and access, for one list of an owner. Index is a parameter
// because the interface takes some indices as int and some as int&, and an override must match
// exactly.
#define PARTS(Owner, Part, Parts, Index, field)                                                                          \
    QEBIResult GetNumberOf##Parts##From##Owner(Id const& id, int& n) override { return count(list(id, &E::field), n); }  \
    QEBIResult Get##Part##From##Owner##At(Id const& id, Index i, Id& out) override { return at(list(id, &E::field), i, out); }
    PARTS(Body, Lump, Lumps, int, lumps)
    PARTS(Body, Shell, Shells, int, shells)
    PARTS(Body, Face, Faces, int, faces)
    PARTS(Body, Wire, Wires, int, wires)
    PARTS(Body, Acorn, Acorns, int, acorns)
    PARTS(Lump, Volume, Volumes, int, volumes)
    PARTS(Volume, Shell, Shells, int, shells)
    PARTS(Shell, Face, Faces, int, faces)
    PARTS(Wire, Edge, Edges, int&, edges)
    PARTS(Acorn, Vertex, Vertices, int&, vertices)
    PARTS(Face, Loop, Loops, int&, loops)
    PARTS(Loop, Coedge, Coedges, int&, coedges)
    PARTS(Edge, Coedge, Coedges, int&, coedges)
    PARTS(Vertex, Edge, Edges, int&, edges)
#undef PARTS
    QEBIResult GetFaceSurface(Id const& id, Id& out) override { return lead(id, &E::surface, out); }
    QEBIResult GetFaceSurfaceOrientation(Id const& id, bool& same) override { return tell(id, &E::sameSense, same); }
    QEBIResult GetFaceShellOrientation(Id const& id, bool& same) override { return tell(id, &E::withShell, same); }
    QEBIResult GetEdgeGeometryPreferenceFromFace(Id const& id, VORNEdgeGeometryPreference& out) override {
        return tell(id, &E::preference, out);
    }
    QEBIResult IsLoopOuter(Id const& id, bool& outer) override { return tell(id, &E::isOuter, outer); }
    QEBIResult IsLoopDegenerate(Id const& id, bool& isPoint) override { // a loop with a vertex of its own is one
        if (!id.IsValid()) return VORN_E_FAIL;
        return isPoint = (*this)[id].start.IsValid(), VORN_S_OK;
    }
    QEBIResult GetVertexFromDegenerateLoop(Id const& id, Id& out) override { return lead(id, &E::start, out); }
    QEBIResult GetEdgeFromCoedge(Id const& id, Id& out) override { return lead(id, &E::edge, out); }
    QEBIResult GetCoedgeEdgeOrientation(Id const& id, bool& same) override { return tell(id, &E::sameSense, same); }
    QEBIResult GetCoedgePCurve(Id const& id, Id& out) override { return lead(id, &E::pcurve, out); }
    QEBIResult GetCoedgePCurveOrientation(Id const& id, bool& same) override { return tell(id, &E::pcurveSense, same); }
    QEBIResult GetCoedgeDomain(Id const& id, double* lowHigh) override { return domain(id, lowHigh); }
    QEBIResult GetCoedgePartner(Id const& id, Id& out) override { // the next round its edge
        if (!id.IsValid() || !(*this)[id].edge.IsValid()) return VORN_E_FAIL;
        Ids const& ring = (*this)[(*this)[id].edge].coedges;
        // Wraps round: of three coedges the partners are 1, 2 and 0. A coedge alone on its edge
        // has no partner and fails.
        for (std::size_t i = 0; i < ring.size(); ++i)
            if (ring[i] == id && ring.size() > 1) return out = ring[(i + 1) % ring.size()], VORN_S_OK;
        return VORN_E_FAIL;
    }
    QEBIResult GetEdgeStartVertex(Id const& id, Id& out) override { return lead(id, &E::start, out); }
    QEBIResult GetEdgeEndVertex(Id const& id, Id& out) override { return lead(id, &E::end, out); }
    QEBIResult GetEdgeCurve(Id const& id, Id& out) override { return lead(id, &E::curve, out); }
    QEBIResult GetEdgeCurveOrientation(Id const& id, bool& same) override { return tell(id, &E::sameSense, same); }
    QEBIResult GetEdgeDomain(Id const& id, double* lowHigh) override { return domain(id, lowHigh); }
    QEBIResult GetVertexPoint(Id const& id, Id& out) override { return lead(id, &E::point, out); }
    QEBIResult ReleaseGeometryOfTopology(Id const&, int) override { return VORN_S_OK; }

private:
    // Takes the finished handle because the base class needs the document, and a member of this
    // class would be constructed too late to supply it.
    ScriptedBody(VORNDocumentHandle const& document, char const* translator, VORNUnit unit)
        : VORNBRepExporter(document), document_(document) {
        document->SetTranslatorName(translator);
        document->SetUnit(unit);
    }

    // An invalid identifier gets the empty list, so asking for its number of parts succeeds with
    // 0, while asking for a part fails.
    Ids const& list(Id const& id, Ids E::*parts) {
        static Ids const none;
        return id.IsValid() ? (*this)[id].*parts : none;
    }
    static QEBIResult count(Ids const& parts, int& n) { return n = static_cast<int>(parts.size()), VORN_S_OK; }
    static QEBIResult at(Ids const& parts, int i, Id& out) {
        if (i < 0 || i >= static_cast<int>(parts.size())) return VORN_E_FAIL;
        return out = parts[static_cast<std::size_t>(i)], VORN_S_OK;
    }
    // Fails for an unset link as well as for an invalid identifier, and leaves `out` alone in both
    // cases. tell() has no such second case, since a flag has a value from the start.
    QEBIResult lead(Id const& id, Id E::*to, Id& out) {
        if (!id.IsValid() || !((*this)[id].*to).IsValid()) return VORN_E_FAIL;
        return out = (*this)[id].*to, VORN_S_OK;
    }
    template <class Value> QEBIResult tell(Id const& id, Value E::*fact, Value& out) {
        if (!id.IsValid()) return VORN_E_FAIL;
        return out = (*this)[id].*fact, VORN_S_OK;
    }
    QEBIResult domain(Id const& id, double* lowHigh) {
        if (!id.IsValid()) return VORN_E_FAIL;
        std::copy_n((*this)[id].domain, 2, lowHigh);
        return VORN_S_OK;
    }

    VORNDocumentHandle                    document_;
    // Must stay a container that keeps its elements in place: identifiers, the keys of lines_ and
    // references held during building are addresses into it.
    std::deque<ScriptedEntity>            entities_;            // which stay at their addresses
    std::map<std::pair<void*, void*>, Id> lines_;               // by their vertices
};
