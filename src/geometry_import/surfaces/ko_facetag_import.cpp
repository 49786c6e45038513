// A created face gets its surface, and its coedges their parameter curves.

#include "model/ko_facetag.h"

#include <atomic>
#include <climits>
#include <cmath>
#include <memory>
#include <optional>

#include "foundation/conversions.h"
#include "foundation/options.h"
#include "geometry_import/curves/VORNTolmPCurveImporter.h"
#include "geometry_import/source_splines.h"
#include "geometry_import/surface_comparison.h"
#include "geometry_import/surfaces/VORNTolmSurfaceImporter.h"
#include "model/ko_coedgetag.h"
#include "model/ko_surfacetag.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/documents/brep_exporter.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/framework/geometry/bspline_curves.h"
#include "platform/framework/geometry/kinds.h"
#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// Faces of all imports are numbered through, whatever threads they run on.
std::atomic<int> nextFaceNumber{0};

VORNGeometryExporter* geometryOf(VORNBRepExporter* exporter) {
    VORNGeometryExporter* geometry = nullptr;
    bool const served = exporter && exporter->GetGeometryExporter(geometry) == VORN_S_OK;
    return served ? geometry : nullptr;
}

// Surfaces that are made alike whatever their face covers.
bool isWhole(int type) {
    return type == VORNSurfacePlane || type == VORNSurfaceCylinder || type == VORNSurfaceCone ||
           type == VORNSurfaceSphere || type == VORNSurfaceTorus;
}

// Surfaces that may go on for ever, or come back on themselves: their face says how much of them is meant.
bool dependsOnFace(int type) {
    return type == VORNSurfaceSpun || type == VORNSurfaceSwept || type == VORNSurfaceOffset;
}

// Surfaces that a source has twice, beyond their apex, or has nearly there: the border of their face says what is
// meant.
bool comesTwice(VORNIdentifier const& surfaceId, int type, VORNGeometryExporter& geometry) {
    if (type != VORNSurfaceTorus) return type == VORNSurfaceCone;
    double ring = 0.0, tube = 0.0, center[3], uOrigin[3], axis[3];
    int kind = 0;
    constexpr double nearly = 1.001;
    return geometry.GetTorus(surfaceId, ring, tube, kind, center, uOrigin, axis) == VORN_S_OK &&
           std::abs(ring) < nearly * std::abs(tube);
}

// What a source tells of a face's surface. The span is the dearest question by far: a source may have to follow all
// edges of the face for it.
struct SourceFace {
    SourceFace(VORNIdentifier const& face, VORNBRepExporter& exporter, VORNGeometryExporter& geometry) {
        exporter.GetFaceSurface(face, surfaceId);
        if (surfaceId.IsValid()) geometry.GetSurfaceType(surfaceId, type);
        double u[2] = {}, v[2] = {};
        if (!isWhole(type) && exporter.GetFaceSpan(face, u, v) == VORN_S_OK) span.emplace(u, v);
        exporter.GetFaceSurfaceOrientation(face, sameSense);
        int loops = 0;
        exporter.GetNumberOfLoopsFromFace(face, loops);
        isTrimmed = loops > 0;
    }
    VORNIdentifier surfaceId;
    int type = VORNSurfaceNone;
    std::optional<Gk_Span> span; // of the face, in the source's parameters, where its surface depends on it
    bool sameSense = true;
    bool isTrimmed = true;
};

// Not every surface goes on well beyond its ends, and then it spoils its face.
bool isSpoilt(FACE* face) {
    check_status_list* found = nullptr;
    api_check_face(face, found);
    return std::unique_ptr<check_status_list>(found) != nullptr;
}

// The coedges of a source face, loop by loop, as far as they are wanted: a source may name absurd numbers. A loop that
// it can't name ends the list: what follows could not be told apart.
VORNDynamicArray<VORNIdentifier> coedgesOf(VORNIdentifier const& face, VORNBRepExporter& exporter, int wanted) {
    VORNDynamicArray<VORNIdentifier> coedges;
    int loops = 0;
    exporter.GetNumberOfLoopsFromFace(face, loops);
    for (int i = 0; i < loops && coedges.count() < wanted; ++i) {
        VORNIdentifier loop;
        int loopAt = i, count = 0;
        if (!(exporter.GetLoopFromFaceAt(face, loopAt, loop) == VORN_S_OK)) break;
        exporter.GetNumberOfCoedgesFromLoop(loop, count);
        for (int j = 0; j < count && coedges.count() < wanted; ++j) {
            VORNIdentifier coedge;
            int coedgeAt = j;
            exporter.GetCoedgeFromLoopAt(loop, coedgeAt, coedge);
            coedges.add(coedge); // also one that it can't name: they are counted
        }
    }
    return coedges;
}

// Places on the border of a face, in the target space.
class BorderPlaces {
public:
    BorderPlaces(VORNBRepExporter& exporter, VORNGeometryExporter& geometry, VORNMorph3D const& morph)
        : exporter_(exporter), geometry_(geometry), morph_(morph) {}

    void addStartOf(VORNIdentifier const& edge) {
        VORNIdentifier vertex, point;
        double at[3] = {};
        exporter_.GetEdgeStartVertex(edge, vertex);
        if (vertex.IsValid()) exporter_.GetVertexPoint(vertex, point);
        if (point.IsValid()) add(geometry_.GetPoint(point, at), at);
    }

    void addBetweenEnds(VORNIdentifier const& edge, VORNIdentifier const& curve) {
        double at[3] = {}, along[3] = {}, ends[2] = {};
        bool sameSense = true;
        exporter_.GetEdgeDomain(edge, ends);
        if (ends[0] == ends[1]) return;
        exporter_.GetEdgeCurveOrientation(edge, sameSense);
        for (double const share : {0.25, 0.5, 0.75}) {
            double const t = ends[0] + share * (ends[1] - ends[0]);
            add(geometry_.EvaluateCurve(curve, sameSense ? t : -t, at, along), at);
        }
    }

    void addPolesOfTrace(VORNIdentifier const& coedge, VORNIdentifier const& ground) {
        VORNIdentifier trace;
        VORNBSplineDef2D shape;
        double at[3] = {}, along[3] = {};
        exporter_.GetCoedgePCurve(coedge, trace);
        if (trace.IsValid()) readSpline(geometry_, trace, shape);
        for (VORNWeightPoint2D const& pole : shape.controlPoints())
            add(geometry_.EvaluateSurface(ground, pole.GetCoords()[0], pole.GetCoords()[1], at, along), at);
    }

    std::vector<QEBposition> places;

private:
    void add(QEBIResult const& answer, double const (&at)[3]) {
        if (!(answer == VORN_S_OK) || !std::isfinite(at[0] + at[1] + at[2])) return;
        places.push_back(Ko_Pt3(VORNPoint3D(at[0], at[1], at[2]).Transform(morph_, false)));
    }

    VORNBRepExporter& exporter_;
    VORNGeometryExporter& geometry_;
    VORNMorph3D const& morph_;
};

// The ends of its edges, and some places between them where the edge has a curve. Of an edge without one, the parameter
// curve tells.
std::vector<QEBposition> bordersOf(VORNIdentifier const& face, VORNIdentifier const& ground, VORNBRepExporter& exporter,
                                   VORNGeometryExporter& geometry, VORNMorph3D const& morph) {
    BorderPlaces border(exporter, geometry, morph);
    for (VORNIdentifier const& coedge : coedgesOf(face, exporter, INT_MAX)) {
        VORNIdentifier edge, curve;
        if (coedge.IsValid()) exporter.GetEdgeFromCoedge(coedge, edge);
        if (!edge.IsValid()) continue;
        border.addStartOf(edge);
        exporter.GetEdgeCurve(edge, curve);
        curve.IsValid() ? border.addBetweenEnds(edge, curve) : border.addPolesOfTrace(coedge, ground);
    }
    return border.places;
}

} // namespace

bool Ko_FaceTag::addSurface(VORNIdentifier const& source, VORNBRepExporter* exporter, VORNMorph3D const& morph,
                            Gk_SurfApproxInfoHandle*, Gk_BiLinMap* map) {
    VORNGeometryExporter* const geometry = source.IsValid() ? geometryOf(exporter) : nullptr;
    if (!geometry) return false;
    FACE* const face = getDef();
    Ko_AttribTransfer::setID(face, nextFaceNumber++);

    SourceFace const own(source, *exporter, *geometry);
    VORNTolmSurfaceImporter importer(geometry, own.surfaceId, own.sameSense,
                                     own.span ? new Gk_Span(*own.span) : nullptr, morph, QEBresfit,
                                     VORNTolmSurfaceImporter::RepairDefault);
    if (!own.isTrimmed)
        importer.StandAlone();
    else if ((!own.span && dependsOnFace(own.type)) || comesTwice(own.surfaceId, own.type, *geometry))
        importer.ReachTo(bordersOf(source, own.surfaceId, *exporter, *geometry, morph));
    std::unique_ptr<surface> imported;
    if (importer.CreateSurface() == VORN_S_OK) imported.reset(importer.GetSurface());
    *map = importer.GetSourceSurfaceParameterization();

    surface* shape = imported.get();
    std::unique_ptr<surface> enlarged;
    if (own.span && own.isTrimmed && importer.GetSurfaceType() != VORNSurfaceOffset) {
        Gk_Span span = *own.span;
        span.apply(*map);
        QEBpar_box wanted{Ko_Domain(span.u()), Ko_Domain(span.v())};
        if (ExtendSurface(shape, wanted)) enlarged.reset(shape);
    }

    if (importer.GetSurfaceType() == VORNSurfaceBlend) Ko_AttribTransfer::setBlendSurfaceAttrib(face);
    int const sense = importer.IsForward() ? 0 : 1; // of the new surface: without one the face keeps its own
    if (!shape && optionValue(Ko_OptionDoc::AcceptBadData)) {
        face->set_sense(sense);
        face->set_geometry(nullptr);
        return true;
    }
    Gk_ErrMgr::checkAbort();
    if (!shape) {
        Gk_ErrMgr::doAssert("ko_facetag", __LINE__);
        return false;
    }
    face->set_geometry(make_surface(*shape));
    face->set_sense(sense);
    if (enlarged && isSpoilt(face)) face->set_geometry(make_surface(*imported));
    return true;
}

bool Ko_FaceTag::ExtendSurface(surface*& spline, QEBpar_box& span) {
    if (!is_spline(spline) || spline->periodic_u() || spline->periodic_v()) return false;
    bool const hasSize = std::isfinite(span.u_range().length()) && std::isfinite(span.v_range().length());
    QEBpar_box const wanted = span, present = spline->param_range();
    if (!hasSize || present >> wanted) return false;

    span |= present;
    std::unique_ptr<surface> larger = ko_extended(*spline, span);
    if (!larger || !(larger->param_range() >> wanted)) return false;
    spline = larger.release();
    return true;
}

bool Ko_FaceTag::attachSurface(VORNIdentifier const& source, VORNBRepExporter* exporter, VORNMorph3D const& morph) {
    Gk_SurfApproxInfoHandle approximation;
    Gk_BiLinMap map;
    if (!addSurface(source, exporter, morph, &approximation, &map) || !getSurface()) return false;
    if (getSurface()->isAnalytic() && !optionValue(Ko_OptionDoc::AcceptPCurvesForAnalytics)) return true;

    auto const own = getCoedges();
    auto const coedges = coedgesOf(source, *exporter, own.count());
    for (int k = 0; k < coedges.count(); ++k) own[k]->attachPCurve(coedges[k], exporter, map);
    return true;
}

void Ko_CoedgeTag::attachPCurve(VORNIdentifier const& source, VORNBRepExporter* exporter, Gk_BiLinMap const& map) {
    VORNGeometryExporter* const geometry = source.IsValid() ? geometryOf(exporter) : nullptr;
    VORNIdentifier pcurveId;
    if (geometry) exporter->GetCoedgePCurve(source, pcurveId);
    if (!pcurveId.IsValid()) return;
    double ends[2] = {};
    exporter->GetCoedgeDomain(source, ends);
    bool sameSense = true;
    exporter->GetCoedgePCurveOrientation(source, sameSense);
    VORNTolmPCurveImporter(geometry, pcurveId, getDef(), map, Gk_Domain(ends[0], ends[1], Gk_Def::FuzzKnot), sameSense,
                           {})
        .CreatePCurve();
}
