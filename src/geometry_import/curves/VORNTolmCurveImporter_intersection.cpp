// Curves along which two surfaces meet.

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <memory>
#include <utility>

#include "foundation/conversions.h"
#include "foundation/debug_dumps.h"
#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "geometry_import/curves/ko_edgefit.h"
#include "geometry_import/curves/ko_fixpcurve.h"
#include "geometry_import/curves/ko_intersectsurfaces.h"
#include "geometry_import/curves/settle_edge.h"
#include "model/ko_edgetag.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/documents/brep_exporter.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/runtime/printing.h"

namespace {

VORNPoint3D pointOf(double const* xyz) { return {xyz[0], xyz[1], xyz[2]}; }

// One coordinate that is infinite or not a number spoils the length, so a single test covers all
// three.
bool isFinite(std::initializer_list<VORNPoint3D> points) {
    return std::all_of(points.begin(), points.end(), [](VORNPoint3D const& p) { return std::isfinite(p.Length()); });
}

// A tangent of the source, turned like the surfaces that the curve is to lie on.
struct TurnedTangent {
    // The guide arrays keep tangents in the source's space while their points are already in the
    // target's. The turn happens here and nowhere else, so a caller must not morph a tangent
    // before handing it over.
    TurnedTangent(double const* tangent, VORNMorph3D const& morph) {
        VORNGetDoublesFromVORNPoint3D(pointOf(tangent).Transform(morph, true), values);
    }
    operator double const*() const { return values; }
    double values[3];
};

COEDGE* firstSide(Ko_EdgeTag const* edge) { return edge ? edge->getDef()->coedge() : nullptr; }

COEDGE* secondSide(Ko_EdgeTag const* edge) {
    COEDGE* const first = firstSide(edge);
    return first ? otherSide(first) : nullptr;
}

bool isOnBlend(COEDGE const* coedge) {
    return coedge && coedge->loop() && coedge->loop()->face() &&
           Ko_AttribTransfer::getBlendSurfaceAttrib(coedge->loop()->face());
}
bool isOnBlend(Ko_EdgeTag const* edge) { return isOnBlend(firstSide(edge)) || isOnBlend(secondSide(edge)); }

// Null stands for an edge without a curve as well as for a line or an ellipse; the two checks that
// ask here let both pass.
intcurve const* intcurveOf(EDGE const* edge) {
    curve const* const along = detail::curve_of(edge);
    return is_intcurve(along) ? static_cast<intcurve const*>(along) : nullptr;
}

// What leads to the curve between two surfaces: its start, middle and end, then the tangents at the middle, start and
// end. Every step takes the six arrays in this order.
struct Guides {
    template <class Step>
    QEBIResult handTo(Step const& step) {
        // The arrays belong to this object, so what one step writes is there for the next one and
        // can still be read after handTo returns.
        return step(at[0], at[1], at[2], at[3], at[4], at[5]);
    }
    double at[6][3] = {};
};

} // namespace

// The same in the target space, ready for the kernel.
struct VORNTolmCurveImporter::CurveSearch {
    surface const *surface1, *surface2;
    // Borrowed from the caller's guides, unlike the tangents, which are copied. A search must not
    // outlive the arrays it was made from.
    double const *start, *mid, *end;
    TurnedTangent midTangent, startTangent, endTangent;
    Gk_Domain range; // of the source curve, from start to end
    VORNBox3D box;

    // Surfaces that nearly touch lead to curves that end elsewhere, and of a closed one the kernel may take the other
    // arc. Null then: the source's own points tell better.
    std::unique_ptr<curve> checked(curve* found) const {
        // Ownership is taken before anything is tested, so a rejected curve is deleted on the way
        // out.
        std::unique_ptr<curve> made(found);
        if (!made) return nullptr;
        auto const at = [](double const* xyz) { return QEBposition(xyz[0], xyz[1], xyz[2]); };
        // The way from start over the middle to the end stands in for the curve's length. A size
        // of 0.2 lets the middle stray by 0.0002, as long as that lies between QEBresabs and
        // QEBresfit; beyond them the nearer of the two limits holds.
        double const size = at(mid).distance_to_point(at(start)) + at(mid).distance_to_point(at(end));
        double const near = std::max(QEBresabs, std::min(QEBresfit, 1e-3 * size));
        QEBinterval const range = made->param_range();
        double const middle = made->param(at(mid));
        // The ends alone don't settle it: the other arc of a circle has the same two. It leads
        // away from the middle, though, or passes it the wrong way, which the last two conditions
        // catch. A value that is not a number fails its comparison, and the curve is dropped.
        bool const isIt = made->eval_position(range.low()).distance_to_point(at(start)) <= QEBresabs &&
                          made->eval_position(range.high()).distance_to_point(at(end)) <= QEBresabs &&
                          made->eval_position(middle).distance_to_point(at(mid)) <= near &&
                          dot(made->eval_deriv(middle), QEBvector(midTangent[0], midTangent[1], midTangent[2])) > 0.0;
        return isIt ? std::move(made) : nullptr;
    }
    std::unique_ptr<curve> byPoints() const {
        curve* found = nullptr;
        // Gives the kernel less than byEnds does, without the end tangents and the parameters, and
        // so serves as the fallback for both other ways.
        IntersectSurfaces(start, mid, end, midTangent, box, surface1, surface2, found);
        return checked(found);
    }
    std::unique_ptr<curve> byEnds() {
        // Low belongs to the start point and high to the end point, since searchFor has already
        // turned the range into the source curve's direction.
        double const parameters[] = {range.low(), range.high()};
        curve* found = nullptr;
        IntersectSurfaces(start, mid, end, midTangent, startTangent, endTangent, parameters, box, surface1, surface2,
                          found);
        std::unique_ptr<curve> made = checked(found);
        return made ? std::move(made) : byPoints();
    }
    std::unique_ptr<curve> byChart(Ko_ListedCurve const& listed) {
        Ko_IntersectionChart const chart(*surface1, *surface2, listed, start, end);
        // The larger box stays with the search, so byPoints also works with it when the chart has
        // led to nothing.
        chart.growBox(box);
        curve_surf_surf_int_options options;
        // The options keep a pointer into the chart, which therefore has to live until the
        // intersection is done.
        options.chart_seed = &chart.seed();
        curve* found = nullptr;
        IntersectionCurveUsingChart(start, mid, end, midTangent, box, &options, surface1, surface2, found);
        return checked(found);
    }
    // By whatever leads there, the source's own points first.
    std::unique_ptr<curve> byAll(Ko_ListedCurve const& listed, bool onBlend) {
        // One listed point gives no direction to follow, so a chart needs at least two. Without
        // them the end tangents and parameters have to lead.
        if (listed.points.size() < 2) return byEnds();
        std::unique_ptr<curve> made = byChart(listed);
        if (made) {
            ko_debug_print("intersection curve successful : chart ");
            return made;
        }
        ko_debug_print(onBlend ? "intersection curve not successful : chart & blend"
                               : "intersection curve not successful : chart & not-blend");
        made = byPoints();
        ko_debug_print(made ? "intersection curve successful:chart unsuccessful : old SSI"
                            : "intersection curve not successful:chart unsuccessful : old SSI");
        return made;
    }
};

// The common road to a curve from the surfaces of the edge's two faces. Where it doesn't lead to one, the answer is a
// failure, also for an edge that has no two faces: the caller then goes on to the B-spline.
template <class Work>
QEBIResult VORNTolmCurveImporter::intersectFaces(Work const& work) {
    // The road is the same for the three callers: find both surfaces, read the source edge, then
    // let work collect the guides, search for the curve and lay it on the edge. An edge with a
    // single coedge drops out here, as does a free curve.
    surface const* const surface1 = detail::surface_of(firstSide(m_edge));
    surface const* const surface2 = detail::surface_of(secondSide(m_edge));
    if (!surface1 || !surface2) return VORN_E_FAIL;
    // Equal surfaces share whole areas, so their intersection singles out no curve.
    if (*surface2 == *surface1) {
        ko_debug_print("Surfaces for intersection are same");
        return VORN_E_FAIL;
    }
    // Fills the box and the vertex data that searchFor and GetIntersectionDataFromEdge rely on, so
    // it has to come before work.
    if (!readSourceEdge()) return VORN_E_FAIL;

    // Set inside the block, and read after it only when the block ended well; otherwise it may
    // never have received a value.
    QEBIResult result;
    outcome const worked = api_block([&] { result = work(surface1, surface2); });
    return worked.ok() ? result : VORN_E_FAIL;
}

QEBIResult VORNTolmCurveImporter::CreateIntersectionCurve() {
    return intersectFaces([&](surface const* surface1, surface const* surface2) {
        // Merely reported: the intersection is tried for these faces like for others.
        if (isOnBlend(m_edge)) ko_debug_print("One of the surfaces are Blend. Ignoring");

        Guides guides;
        QEBIResult const guided =
            guides.handTo([&](auto*... six) { return GetIntersectionDataFromEdge(surface1, surface2, six...); });
        if (!guided.IsSuccess()) return guided;
        // A precise edge may follow the points that the source lists. An imprecise one is led by
        // its ends and tangents, and its curve has to pass the check against the parameter curves
        // too. On failure createByType drops m_curve and makes the B-spline.
        return guides.handTo([&](auto*... six) {
            return m_edgePrecise ? CreateCurveUsingSSIChart(surface1, surface2, six...)
                                 : CreateCurveUsingSSI(surface1, surface2, six...);
        });
    });
}

// Without a box the kernel could not tell the arcs of a closed curve apart.
void VORNTolmCurveImporter::measureEdge() {
    constexpr int steps = 16;
    // m_domain counts along the edge, while the exporter wants the source curve's parameter. For
    // an edge against its curve, -5 to -2 turns into 2 to 5.
    Gk_Domain const onCurve = m_sense ? m_domain : -m_domain;
    VORNBox3D box;
    for (int i = 0; i <= steps; ++i) {
        double at[3] = {}, along[3] = {};
        // Seventeen places including both ends; i = 8 is the middle. A place that can't be
        // evaluated is left out. The points stay in the source's space, because searchFor morphs
        // the finished box.
        if (m_exporter->EvaluateCurve(m_curveId, onCurve.locate(double(i) / steps), at, along).IsSuccess())
            box.ExtendTo(pointOf(at));
    }
    VORNGetDoublesFromVORNPoint3D(box.low(), m_edgeBox);
    VORNGetDoublesFromVORNPoint3D(box.high(), m_edgeBox + 3);
}

bool VORNTolmCurveImporter::readSourceEdge() {
    // An importer that was built without a body exporter ends here, and its edge gets the
    // B-spline.
    if (!m_brepExporter || !m_exporter) return false;
    std::fill(std::begin(m_edgeBox), std::end(m_edgeBox), 0.0);
    if (!m_brepExporter->GetBoundingBox(m_edgeId, m_edgeBox, m_edgeBox + 3).IsSuccess()) measureEdge();

    VORNIdentifier start, end;
    double tolerance = 0.0;
    m_brepExporter->GetEdgeStartVertex(m_edgeId, start);
    m_brepExporter->GetEdgeEndVertex(m_edgeId, end);
    auto const ask = [&](VORNIdentifier const& vertex, VORNIdentifier& point, bool& isPrecise) {
        // A missing vertex leaves its point id untouched. GetIntersectionDataFromEdge then finds
        // no valid id and keeps the point sampled from the curve.
        if (!vertex.IsValid()) return;
        m_brepExporter->GetVertexPoint(vertex, point);
        m_brepExporter->IsVertexPrecise(vertex, isPrecise, tolerance);
    };
    ask(start, m_startPointId, m_startVertexPrecise);
    ask(end, m_endPointId, m_endVertexPrecise);
    return true;
}

QEBIResult VORNTolmCurveImporter::GetIntersectionDataFromCurve(surface const* surface1, surface const* surface2,
                                                               double* startPoint, double* midPoint, double* endPoint,
                                                               double* midTangent, double* startTangent,
                                                               double* endTangent) const {
    // The whole domain of the source curve counts here, not m_domain, and the edge's vertices play
    // no part.
    double range[2] = {0.0, 0.0};
    if (!m_exporter || !m_exporter->GetCurveDomain(m_curveId, range[0], range[1]).IsSuccess()) return VORN_E_FAIL;
    bool const touching = CheckNearTangency(surface1, surface2, range, startPoint, midPoint, endPoint, midTangent,
                                            startTangent, endTangent);
    return touching ? VORN_E_FAIL : VORN_S_OK;
}

QEBIResult VORNTolmCurveImporter::GetIntersectionDataFromEdge(surface const* surface1, surface const* surface2,
                                                              double* startPoint, double* midPoint, double* endPoint,
                                                              double* midTangent, double* startTangent,
                                                              double* endTangent) const {
    Gk_Domain const onCurve = m_sense ? m_domain : -m_domain;
    double const range[2] = {onCurve.low(), onCurve.high()};
    // This call also fills the six arrays, so it has to run before takeVertex, which overwrites
    // two of them.
    if (CheckNearTangency(surface1, surface2, range, startPoint, midPoint, endPoint, midTangent, startTangent,
                          endTangent))
        return VORN_E_FAIL;

    // An edge that runs against its source curve starts where that ends.
    auto const takeVertex = [&](bool atStart, double* point) {
        double own[3] = {};
        bool const precise = atStart ? m_startVertexPrecise : m_endVertexPrecise;
        VORNIdentifier const& id = atStart ? m_startPointId : m_endPointId;
        // The point from the curve stays when the vertex is imprecise, has no valid id or can't be
        // read. A vertex point comes in the source's space and is morphed like the sampled ones.
        if (precise && id.IsValid() && m_exporter->GetPoint(id, own).IsSuccess())
            VORNGetDoublesFromVORNPoint3D(pointOf(own).Transform(m_morph, false), point);
    };
    // With m_sense false the start point receives the end vertex and the end point the start
    // vertex, so that both agree with the reversed range above.
    takeVertex(m_sense, startPoint);
    takeVertex(!m_sense, endPoint);
    return VORN_S_OK;
}

bool VORNTolmCurveImporter::CheckNearTangency(surface const* surface1, surface const* surface2, double const* range,
                                              double* startPoint, double* midPoint, double* endPoint,
                                              double* midTangent, double* startTangent, double* endTangent) const {
    // True also means that nothing could be judged: a surface or the exporter is absent, an
    // evaluation failed or gave numbers that aren't finite. Both callers turn it into a failure,
    // and the arrays may then be filled in part.
    if (!surface1 || !surface2 || !m_exporter) return true;

    auto const sample = [&](double t, double* point, double* tangent) {
        if (!m_exporter->EvaluateCurve(m_curveId, t, point, tangent).IsSuccess()) return false;
        // The point is moved to the target space, where the surfaces are. The tangent remains the
        // source's own until TurnedTangent takes it.
        VORNGetDoublesFromVORNPoint3D(pointOf(point).Transform(m_morph, false), point);
        return isFinite({pointOf(point), pointOf(tangent)});
    };
    if (!sample(range[0], startPoint, startTangent) || !sample(range[1], endPoint, endTangent) ||
        !sample((range[0] + range[1]) * 0.5, midPoint, midTangent))
        return true;

    option_header const* const nearTangent = find_option("res_near_tangent");
    // The kernel's option can widen the limit but not take it below QEBresnor; an option that
    // isn't found counts as zero.
    double const touch = std::max(QEBresnor, nearTangent ? nearTangent->as_double() : 0.0);
    enum { Touching, Crossing, Between };
    auto const meeting = [&](double const* point) {
        QEBposition const at = Ko_Pt3(pointOf(point));
        QEBvector const normal1 = surface1->unit_normal(at), normal2 = surface2->unit_normal(at);
        // The absolute value makes opposite normals count as parallel. Normals 10 degrees apart
        // have a sine of 0.17 and are crossing; at 3 degrees it is 0.05, which lies between unless
        // touch is larger. The cosine keeps out a normal of length zero, whose sine would be zero
        // as well.
        double const cosine = std::abs(dot(normal1, normal2)), sine = (normal1 * normal2).len();
        if (cosine > 0.7 && sine < touch) return Touching;
        return sine > 0.1 ? Crossing : Between;
    };
    // A source's curve may stray a little from where the surfaces touch, but not at its start.
    return meeting(startPoint) == Touching && meeting(midPoint) != Crossing && meeting(endPoint) != Crossing;
}

VORNTolmCurveImporter::CurveSearch VORNTolmCurveImporter::searchFor(surface const* surface1, surface const* surface2,
                                                                    double const* startPoint, double const* midPoint,
                                                                    double const* endPoint, double const* midTangent,
                                                                    double const* startTangent,
                                                                    double const* endTangent) const {
    // The box was read or measured in the source's space, whereas points and surfaces are in the
    // target's, so it has to be morphed before the kernel sees it.
    VORNBox3D box(pointOf(m_edgeBox), pointOf(m_edgeBox + 3), Gk_Def::FuzzKnot);
    box.apply(m_morph);
    return {surface1,
            surface2,
            startPoint,
            midPoint,
            endPoint,
            TurnedTangent(midTangent, m_morph),
            TurnedTangent(startTangent, m_morph),
            TurnedTangent(endTangent, m_morph),
            m_sense ? m_domain : -m_domain,
            box};
}

QEBIResult VORNTolmCurveImporter::CreateCurveUsingSSI(surface const* surface1, surface const* surface2,
                                                      double const* startPoint, double const* midPoint,
                                                      double const* endPoint, double const* midTangent,
                                                      double const* startTangent, double const* endTangent) {
    if (!firstSide(m_edge)) return VORN_E_FAIL;
    CurveSearch search =
        searchFor(surface1, surface2, startPoint, midPoint, endPoint, midTangent, startTangent, endTangent);
    std::unique_ptr<curve> made = search.byEnds();
    ko_debug_print(made ? "intersection curve successful : Intersecting Surfaces"
                        : "intersection curve not successful  : Intersecting Surfaces");
    if (!made) return VORN_E_FAIL;
    layOnEdge(std::move(made));
    fitToFaces();
    // Both checks look at the edge as it is now, with its curve and parameter curves in place, so
    // they can't be moved ahead of layOnEdge and fitToFaces.
    return keepIf(staysOnFaces() && staysOnParameterCurves());
}

QEBIResult VORNTolmCurveImporter::CreateCurveUsingSSIChart(surface const* surface1, surface const* surface2,
                                                           double const* startPoint, double const* midPoint,
                                                           double const* endPoint, double const* midTangent,
                                                           double const* startTangent, double const* endTangent) {
    VORNPoint3D const middle = pointOf(midPoint);
    // Measured over the middle, so a closed curve whose ends coincide keeps its length. Two halves
    // of 2e-6 make 4e-6, which is too short. The negated comparison below also refuses a length
    // that is not a number.
    double const length = (middle - pointOf(startPoint)).Length() + (pointOf(endPoint) - middle).Length();
    if (!firstSide(m_edge) || !m_exporter || !surface1 || !surface2 || !(length >= 5e-6)) return VORN_E_FAIL;

    CurveSearch search =
        searchFor(surface1, surface2, startPoint, midPoint, endPoint, midTangent, startTangent, endTangent);
    std::unique_ptr<curve> made = search.byAll(readListedCurve(*m_exporter, m_curveId, m_morph), isOnBlend(m_edge));
    if (!made) return VORN_E_FAIL;

    layOnEdge(std::move(made));
    // The range on the curve is known once the edge has it, and has to be tested before fitToFaces
    // lays parameter curves along it. Nothing is in m_traced yet from this attempt, so taking the
    // curve off the edge is enough.
    if (!(rangeOnCurve(m_edge->getDef()).length() >= QEBresmch)) {
        tolm_printf("Edge has zero length range. Cannot add pcurve\n");
        m_edge->getDef()->set_geometry(nullptr);
        return VORN_E_FAIL;
    }
    fitToFaces();
    return keepIf(staysOnFaces());
}

QEBIResult VORNTolmCurveImporter::CreateIntersectionCurveFromEdgeData() {
    return intersectFaces([&](surface const* surface1, surface const* surface2) {
        // The temporary guides last until handTo has returned, which covers the search that points
        // into them.
        return Guides().handTo([&](auto*... six) {
            QEBIResult result = GetIntersectionDataFromEdge(surface1, surface2, six...);
            if (result.IsSuccess()) result = layByPoints(searchFor(surface1, surface2, six...));
            return result.IsSuccess() ? keepIf(staysOnParameterCurves()) : result;
        });
    });
}

QEBIResult VORNTolmCurveImporter::CreateIntersectionCurveFromIcurveData() {
    return intersectFaces([&](surface const* surface1, surface const* surface2) {
        Guides guides;
        QEBIResult const result = guides.handTo([&](auto*... six) {
            QEBIResult const guided = GetIntersectionDataFromCurve(surface1, surface2, six...);
            // No keepIf follows, unlike in the other creators: once laid, the curve stays on the
            // edge without a check.
            return guided.IsSuccess() ? layByPoints(searchFor(surface1, surface2, six...)) : guided;
        });
        // Rows 0 and 2 are the start and the end point. They mean something only after a success,
        // which the condition below asks for first; the finding is printed and doesn't change the
        // result.
        bool const isClosed = pointOf(guides.at[0]).IsWithinTolerance(pointOf(guides.at[2]), QEBresabs);
        if (result.IsSuccess() && isClosed && is_intcurve(m_curve.get()) && !m_curve->closed())
            ko_debug_print("The input curve is closed however the generated curve is not");
        return result;
    });
}

QEBIResult VORNTolmCurveImporter::layByPoints(CurveSearch const& search) {
    std::unique_ptr<curve> made = search.byPoints();
    tolm_printf(made ? "Intersection curve successful\n" : "Intersection curve not successful \n");
    if (!made) return VORN_E_FAIL;
    layOnEdge(std::move(made));
    fitToFaces();
    return VORN_S_OK;
}

// The new curve runs with the source's parameter. An edge whose sense has taken up that this runs against the curve's
// own definition needs it the other way round.
void VORNTolmCurveImporter::layOnEdge(std::unique_ptr<curve> made) {
    // With m_sense false and m_forward false the edge's own sense has taken up the reversal, and
    // the curve stays as it is. If just one of them is false, the source's map itself was
    // reversed, and the curve is turned. This has to precede fixCurve, which gives the edge a
    // copy.
    if (m_sense != m_forward) made->negate();
    m_curve = std::move(made);
    // It pointed into the curve that has just been replaced.
    m_bs3Curve = nullptr;
    fixCurve();
}

void VORNTolmCurveImporter::fitToFaces() {
    // The curve runs from one end of the edge to the other, though the kernel doesn't promise to keep the source's
    // parameters.
    settleEdge(m_edge->getDef(), m_curve->param_range());
    for (COEDGE* const side : {firstSide(m_edge), secondSide(m_edge)}) {
        // A parameter curve that the source gave is kept for now. Those added here are remembered
        // in m_traced, so that keepIf can take back these and no others.
        if (!side || side->geometry()) continue;
        Ko_FixPCurve::addPCurve(side);
        m_traced.push_back(side);
    }
}

namespace {

// The source's trace runs along its own curve. Beside the new one it may lag, though both lead the same way.
void catchUp(COEDGE* side) {
    if (!side || !(detail::track_gap(side) > QEBresabs)) return; // it may have been made for this curve just now
    // A copy, taken with the start parameter before the coedge loses its geometry, since both are
    // needed for the comparison below.
    pcurve const told = side->geometry()->equation();
    double const start = side->param_range().low();
    side->set_geometry(nullptr);
    Ko_FixPCurve::addPCurve(side);
    if (side->geometry()) {
        QEBpar_vec const away = side->geometry()->equation().eval_position(start) - told.eval_position(start);
        // Separates a small lag from a jump over the seam. On a surface with period 1 in u, a new
        // trace at 1.02 against the old 0.02 is a whole period away, and the old one returns; at
        // 0.03 there is no jump and the new one stays. The old one also returns if none could be
        // made.
        QEBpar_vec const jump = detail::whole_periods(away, detail::periods_of(*detail::surface_of(side)));
        if (jump.len() == 0.0) return;
    }
    side->set_geometry(new PCURVE(told)); // the neighbours know it on this side of the seam
}

} // namespace

QEBIResult VORNTolmCurveImporter::keepIf(bool fits) {
    if (fits) {
        for (COEDGE* const side : {firstSide(m_edge), secondSide(m_edge)}) catchUp(side);
        return VORN_S_OK;
    }
    // m_curve still holds the rejected curve; createByType resets it before it makes the B-spline.
    m_edge->getDef()->set_geometry(nullptr);
    for (COEDGE* const side : m_traced) side->set_geometry(nullptr); // the source's own may fit its B-spline
    return VORN_E_FAIL;
}

bool VORNTolmCurveImporter::staysOnFaces() const {
    intcurve const* const along = intcurveOf(m_edge->getDef());
    // Curves of another kind than int_int_cur are not measured here and pass.
    if (!along || along->def().type() != int_int_cur::id()) return true;
    ENTITY_LIST edges, needy;
    edges.add(m_edge->getDef());
    // The list holds this one edge, so any entry in needy means that its curve strays from the
    // faces by more than QEBresabs allows.
    api_get_edges_needing_tolerization(edges, needy, QEBresabs);
    if (needy.count() == 0) return true;
    ko_debug_print("Tolerizing an intersection curve");
    return false;
}

// Only asked of a curve that is defined on one surface, for an edge that is imprecise in the source.
bool VORNTolmCurveImporter::staysOnParameterCurves() const {
    intcurve const* const along = intcurveOf(m_edge->getDef());
    if (m_edgePrecise || !along || along->def().type() != par_int_cur::id()) return true;
    if (IsCoedgeRangeContainedInPCurveRange(firstSide(m_edge)) &&
        IsCoedgeRangeContainedInPCurveRange(secondSide(m_edge)))
        return true;
    ko_debug_print("Coedge Range Not Contained in PCurve Range For ParIntCurves");
    return false;
}

bool VORNTolmCurveImporter::IsCoedgeRangeContainedInPCurveRange(COEDGE const* coedge) const {
    curve const* const along = detail::curve_of(kernelEdge(m_edge));
    // With no parameter curve or no edge curve there is nothing to compare, which counts as
    // contained. So does a periodic trace, as it has no end to run past.
    if (!coedge || !coedge->geometry() || !along) return true;
    pcurve const trace = coedge->geometry()->equation();
    if (trace.param_period() != 0.0) return true;

    QEBinterval const needed = detail::coedge_range(coedge), present = trace.param_range();
    // A gap counts by its length in space.
    auto const reaches = [&](double t, double end) {
        // The coedge's parameter is negated when it runs against the curve, hence -t. Speed turns
        // a gap in the parameter into a length: 0.001 at a speed of 0.0005 is 5e-7 in space.
        double const speed = along->eval_deriv(isAgainstCurve(coedge) ? -t : t).len();
        return present >> t || std::abs(t - end) * speed < QEBresabs + QEBresmch;
    };
    return reaches(needed.low(), present.low()) && reaches(needed.high(), present.high());
}
