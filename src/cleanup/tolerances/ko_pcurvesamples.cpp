/*
 * Compares a coedge's pcurve with the curve of its edge at four places along the edge. The sampler
 * evaluates both for the same parameter, carries the pcurve's derivative onto the surface and
 * hands the result to a predicate, ending at the first yes. The leaves-edge test is that sampler
 * with a predicate for direction and distance.
 */
#include "cleanup/tolerances/ko_pcurvesamples.h"

#include <algorithm>

#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"

bool ko_pcurve_has_fault(COEDGE* coedge, FACE* face, bool leaveStandstill,
                         std::function<bool(Ko_PCurveSample const&)> const& isFault) {
    EDGE const* const edge = coedge->edge();
    curve const& along = *detail::curve_of(edge);
    surface const& ground = *detail::surface_of(face);
    pcurve const track = coedge->geometry()->equation();
    double const way = edge->sense() == coedge->sense() ? 1.0 : -1.0; // of the coedge along the curve
    // With opposite senses, a curve range of 2 to 5 becomes -5 to -2; t = -5 then reads the curve
    // at 5, where the coedge starts.
    QEBinterval const range = way > 0.0 ? detail::curve_range(edge) : -detail::curve_range(edge);

    bool const isOpen = track.param_period() == 0.0;
    QEBinterval const told = track.param_range();

    constexpr int stretches = 3;
    for (int i = 0; i <= stretches; ++i) {
        double const place = double(i) / stretches;
        double t = range.interpolate(place);
        Ko_PCurveSample sample;
        QEBpar_pos uv;
        QEBpar_vec step;
        auto const evaluate = [&] {
            along.eval(way * t, sample.onCurve, sample.alongCurve);
            track.eval(t, uv, step);
        };
        evaluate();
        bool const isPole = ground.singular_at_u(uv.u) || ground.singular_at_v(uv.v);
        if (isPole || (leaveStandstill && sample.alongCurve.len() < QEBresmch)) {
            // Only the ends move: 0 becomes 0.01 and 1 becomes 0.99, while 1/3 and 2/3 stay put.
            t = range.interpolate(std::clamp(place, 0.01, 0.99));
            evaluate();
        }
        if (isOpen && !(told >> t)) continue;
        // The curve was read at way * t, so the chain rule puts the same factor on its derivative.
        sample.alongCurve = way * sample.alongCurve;
        QEBvector partial[2];
        ground.eval(detail::home_of(uv, ground), sample.onSurface, partial); // it may go on behind a seam
        sample.alongSurface = step.du * partial[0] + step.dv * partial[1];
        if (isFault(sample)) return true;
    }
    return false;
}

bool ko_pcurve_leaves_edge(COEDGE* coedge, FACE* face, bool leaveStandstill) {
    return ko_pcurve_has_fault(coedge, face, leaveStandstill, [](Ko_PCurveSample const& sample) {
        // A product of zero, as from a vanished derivative, is no fault.
        return dot(sample.alongSurface, sample.alongCurve) < 0.0 ||
               sample.onCurve.distance_to_point(sample.onSurface) > QEBresabs;
    });
}
