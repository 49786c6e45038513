/*
 * Asks the kernel for the single curve that two surfaces share between two points, and prepares
 * the hints that lead its search. The searches end in onlyCurve, which fills in guide point,
 * direction, box and tolerance and turns down an ambiguous answer. They differ in the chart seed:
 * built here from the end tangents, left out, or brought along in the caller's options. For the
 * last case a curve listed by a source is read and moved into the target space, then made into a
 * seed by Ko_IntersectionChart, which can also widen the search box before the call.
 */
#include "geometry_import/curves/ko_intersectsurfaces.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "foundation/conversions.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// How the curve meets the side of N1 x N2 at an end: it enters there, or leaves. A touch has no such side.
constexpr char enters = 'E', leaves = 'X', touches = 'T';

QEBposition position(double const* xyz) { return {xyz[0], xyz[1], xyz[2]}; }
QEBvector vector(double const* xyz) { return {xyz[0], xyz[1], xyz[2]}; }

void write(QEBvector const& from, double (&xyz)[3]) {
    for (int i = 0; i < 3; ++i) xyz[i] = from[i];
}

// The record, moved to this point, with the point's own parameters on both surfaces.
ssi_chart_point placed(ssi_chart_point record, QEBposition const& at, surface const& surface1,
                       surface const& surface2) {
    QEBpar_pos const uv1 = surface1.param(at), uv2 = surface2.param(at);
    write(at - QEBposition(), record.position);
    record.uv1[0] = uv1.u, record.uv1[1] = uv1.v;
    record.uv2[0] = uv2.u, record.uv2[1] = uv2.v;
    return record;
}

ssi_chart_point placed(ssi_chart_point const& record, surface const& surface1, surface const& surface2) {
    return placed(record, position(record.position), surface1, surface2);
}

// One look at the start decides for both ends.
void markSides(ssi_chart_seed& seed, ssi_chart_point const& start, surface const& surface1, surface const& surface2) {
    // The cross product of the normals gives the direction in which the surfaces' intersection
    // runs. A start tangent along it means that the curve enters at the start and leaves at the
    // end, one against it the reverse. The (u, v) of the start are read here, so it must have been
    // placed on both surfaces before.
    QEBvector const along = surface1.unit_normal(QEBpar_pos(start.uv1[0], start.uv1[1])) *
                            surface2.unit_normal(QEBpar_pos(start.uv2[0], start.uv2[1]));
    bool const against = dot(along, vector(start.tangent)) < 0;
    seed.startTerminator.kind = against ? leaves : enters;
    seed.endTerminator.kind = against ? enters : leaves;
}

int onlyCurve(double const* startPoint, double const* midPoint, double const* endPoint, double const* midDirection,
              VORNBox3D const& box, curve_surf_surf_int_options& options, surface const& surface1,
              surface const& surface2, curve*& result) {
    QEBposition const start = position(startPoint), middle = position(midPoint), end = position(endPoint);
    double const size = box.diagonal();
    // Towards what is no place the kernel would search for ever.
    if (!std::isfinite(size + start.distance_to_point(middle) + middle.distance_to_point(end))) return 1;

    // These overwrite what the caller's options held, while a chart seed in them stays untouched.
    options.has_guide_point = options.has_guide_direction = options.has_box = 1;
    options.guide_point = middle;
    options.guide_direction = normalise(vector(midDirection));
    // Sources measure the box of an edge tightly, and the curve found may bulge a little more than theirs.
    options.box = enlarge_box(QEBbox(Ko_Pt3(box.low()), Ko_Pt3(box.high())), 0.05 * size);
    options.fit_tolerance = QEBresfit;

    std::vector<std::unique_ptr<curve>> found;
    error_trap(
        [&] {
            int count = 0;
            curve** curves = nullptr;
            double unused = 0.0;
            api_curve_surf_surf_int(&surface1, &surface2, start, end, count, curves, unused, &options);
            // The array and the curves in it are owned apart: this frees the array, and the vector
            // below takes the curves, so that surplus ones are deleted when several are found.
            tolm_array_ptr<curve*> const array(curves);
            found = std::vector<std::unique_ptr<curve>>(curves, curves + count);
        },
        trap_end::raise_again);
    if (found.size() != 1) return 1; // of several, nothing tells which one is meant
    result = found.front().release();
    return 0;
}

} // namespace

int IntersectSurfaces(double const* startPoint, double const* midPoint, double const* endPoint,
                      double const* midDirection, double const* startTangent, double const* endTangent,
                      double const* endParameters, VORNBox3D& box, surface const* surface1, surface const* surface2,
                      curve*& result) {
    if (!surface1 || !surface2) return 1;
    QEBposition const middle = position(midPoint);
    // Measured by way of the middle, since a closed curve has no distance between its ends: with
    // both ends in one place and the middle 1 away, the length is 2.
    double const length = middle.distance_to_point(position(startPoint)) + middle.distance_to_point(position(endPoint));
    if (!std::isfinite(length) || length < 5e-6) return 1;

    auto const terminator = [&](double const* point, double const* tangent, double parameter) {
        ssi_chart_point end{};
        write(normalise(vector(tangent)), end.tangent);
        end.parameter = parameter;
        end = placed(end, position(point), *surface1, *surface2);
        // The box grows before the kernel is asked, which is why it has grown even when no curve
        // is found.
        box.ExtendTo(Ko_Pt3(position(point)));
        // The kind 0 holds the place until markSides sets both kinds. The end serves as its own
        // neighbour.
        return ssi_chart_terminator{0, end, end};
    };
    ssi_chart_seed seed;
    seed.startTerminator = terminator(startPoint, startTangent, endParameters[0]);
    seed.endTerminator = terminator(endPoint, endTangent, endParameters[1]);
    markSides(seed, seed.startTerminator.terminal, *surface1, *surface2);

    curve_surf_surf_int_options options;
    // The options hold just a pointer, so the seed has to outlive the search.
    options.chart_seed = &seed;
    return onlyCurve(startPoint, midPoint, endPoint, midDirection, box, options, *surface1, *surface2, result);
}

int IntersectSurfaces(double const* startPoint, double const* midPoint, double const* endPoint,
                      double const* midDirection, VORNBox3D const& box, surface const* surface1,
                      surface const* surface2, curve*& result) {
    curve_surf_surf_int_options options;
    return IntersectionCurveUsingChart(startPoint, midPoint, endPoint, midDirection, box, &options, surface1, surface2,
                                       result);
}

int IntersectionCurveUsingChart(double const* startPoint, double const* midPoint, double const* endPoint,
                                double const* midDirection, VORNBox3D const& box, curve_surf_surf_int_options* options,
                                surface const* surface1, surface const* surface2, curve*& result) {
    if (!surface1 || !surface2) return 1;
    return onlyCurve(startPoint, midPoint, endPoint, midDirection, box, *options, *surface1, *surface2, result);
}

Ko_ListedCurve readListedCurve(VORNGeometryExporter& exporter, VORNIdentifier const& curveId,
                               VORNMorph3D const& morph) {
    VORNIdentifier surface1, surface2;
    int count = 0;
    double *positions = nullptr, **parameters = nullptr, **tangents = nullptr;
    Ko_ListedCurve listed;
    QEBIResult const answer = exporter.GetIntersectionCurve(curveId, surface1, surface2, count, positions, parameters,
                                                            tangents, listed.firstIsEnd, listed.lastIsEnd);
    if (!answer.IsSuccess()) return {};
    error_trap(
        [&] {
            // This leaves the inner function alone; handing the arrays back is the task of the
            // last argument to error_trap.
            if (!positions || !parameters || !tangents) return;
            for (int i = 0; i < count; ++i) {
                // Positions lie flat, three doubles to a point, whereas tangents hold a pointer
                // for each component and parameters one for each point. Point 2 thus has positions
                // 6 to 8, the pointers 6 to 8 of its tangent, and parameter pointer 2.
                double const* const* const along = tangents + 3 * i;
                Ko_Pt3 const at = Ko_Pt3(position(positions + 3 * i)).Transform(morph, false);
                Ko_Pt3 const tangent = VORNPoint3D(*along[0], *along[1], *along[2]).Transform(morph, true).Normalize();
                ssi_chart_point point{};
                write(at, point.position);
                write(tangent, point.tangent);
                point.parameter = *parameters[i];
                listed.points.push_back(point);
            }
        },
        trap_end::raise_again, [&] { exporter.ReleaseIntersectionCurve(count, positions, parameters, tangents); });
    // A single infinite or undefined number makes the sum so too, and the whole list is dropped
    // rather than the one point.
    bool const usable = std::ranges::all_of(listed.points, [](ssi_chart_point const& point) {
        return std::isfinite(vector(point.position).len() + vector(point.tangent).len() + point.parameter);
    });
    return usable ? listed : Ko_ListedCurve();
}

Ko_IntersectionChart::Ko_IntersectionChart(surface const& surface1, surface const& surface2,
                                           Ko_ListedCurve const& listed, double const* startPoint,
                                           double const* endPoint) {
    std::vector<ssi_chart_point> const& points = listed.points;
    // Needs a point to exist, as the unsigned subtraction would wrap round at zero. A marked end
    // also reads its neighbour, hence two.
    std::size_t const last = points.size() - 1;
    auto const on = [&](std::size_t i) { return placed(points[i], surface1, surface2); };
    auto const replaced = [&](std::size_t i, double const* by) {
        return placed(points[i], position(by), surface1, surface2);
    };

    // Where the surfaces touch, their normals are parallel and the cross product vanishes, so a
    // marked start is judged by its neighbour. This has to come before the ends are filled in: a
    // marked end then replaces its kind, an unmarked one keeps the kind set here.
    markSides(m_seed, on(listed.firstIsEnd ? 1 : 0), surface1, surface2);
    ssi_chart_terminator &start = m_seed.startTerminator, &end = m_seed.endTerminator;
    if (listed.firstIsEnd)
        start = {touches, on(0), on(1)};
    else
        start.terminal = start.adjacent = replaced(0, startPoint);
    if (listed.lastIsEnd)
        end = {touches, on(last), on(last - 1)};
    else
        end.terminal = end.adjacent = replaced(last, endPoint);

    // Between other ends the curve is plain enough. A closed one needs a point to say which way it goes.
    bool const isClosed = position(startPoint).distance_to_point(position(endPoint)) < QEBresabs;
    // With five points, last is 4: two marked ends take points 1 to 3, a closed curve without two
    // marks takes point 1, and other curves take none.
    std::size_t const inner = listed.firstIsEnd && listed.lastIsEnd ? last - 1 : isClosed ? 1 : 0;
    for (std::size_t i = 1; i <= inner; ++i) m_interior.push_back(on(i));
    m_seed.interiorCount = static_cast<std::int32_t>(m_interior.size());
    // Taken after the last push_back, which may move the storage. The seed points into this
    // chart's own vector, so a copied chart would point into the first one's.
    m_seed.interiorPoints = m_interior.empty() ? nullptr : m_interior.data();
}

void Ko_IntersectionChart::growBox(VORNBox3D& box) const {
    auto const add = [&](ssi_chart_point const& point) { box.ExtendTo(Ko_Pt3(position(point.position))); };
    for (ssi_chart_terminator const* const end : {&m_seed.startTerminator, &m_seed.endTerminator}) {
        // At a marked end the adjacent point is another place than the terminal one, so both are
        // added.
        add(end->terminal);
        add(end->adjacent);
    }
    std::for_each(m_interior.begin(), m_interior.end(), add);
}
