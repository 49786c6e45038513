/*
 * Cuts closed spline faces along lines of constant parameter, first in u, then in v. Each cut has
 * a block of its own and is made only if mayCut finds no edge or vertex in its way.
 */
#include <memory>

#include "foundation/options.h"
#include "model/ko_bodytag.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// False where the cut would leave a tiny edge beside a vertex, or where an edge runs already.
bool mayCut(FACE* face, bool alongU, double value) {
    if (!optionValue(Ko_OptionDoc::ChkForSmallEdges)) return true;
    surface const& shape = *detail::surface_of(face);
    std::unique_ptr<curve const> const line(alongU ? shape.v_param_line(value) : shape.u_param_line(value));
    // Without a line there is nothing to measure against, and the cut is left to the kernel.
    if (!line) return true;
    // Only distances between these two refuse a cut. If QEBresabs is 1e-6, a vertex 5e-5 away does
    // so, while one at 2e-4 is far enough.
    double const onLine = QEBresabs, nearLine = 100.0 * QEBresabs;
    auto const distanceTo = [&](QEBposition const& point) {
        QEBposition foot;
        line->point_perp(point, foot);
        return point.distance_to_point(foot);
    };
    for (ENTITY* const entity : found(api_get_edges, face)) {
        auto const* const edge = static_cast<EDGE*>(entity);
        double const start = distanceTo(edge->start_position()), end = distanceTo(edge->end_position());
        for (double const distance : {start, end})
            if (distance > onLine && distance < nearLine) return false;
        // An edge may start and end on the line and still bow away from it, so its middle decides.
        bool const leadsAlong = start <= onLine && end <= onLine && detail::shape_of(edge);
        if (leadsAlong && distanceTo(edge->middle_position()) <= onLine) return false;
    }
    return true;
}

} // namespace

void ko_split_periodic_spline(FACE* face, int direction) {
    surface const* const shape = face ? detail::surface_of(face) : nullptr;
    if (!shape || !is_spline(shape)) return;
    bool const inU = direction != 0;
    if (!(inU ? shape->closed_u() : shape->closed_v())) return;
    QEBinterval const range = inU ? shape->param_range_u() : shape->param_range_v(); // the cut may change the surface
    // The ends of a closed range meet, so one cut only opens the ring. A range from 0 to 10 is cut
    // at 5 and 10, which leaves two halves.
    for (double const value : {range.mid_pt(), range.high()})
        api_block([&] {
            if (mayCut(face, inU, value)) sg_split_face_at_parameter(face, inU, value);
        });
}

void Ko_BodyTag::SplitPeriodicSplineFaces() {
    for (int const direction : {1, 0}) // pieces of the cuts in u are cut in v
        for (ENTITY* const face : found(api_get_faces, getDef()))
            ko_split_periodic_spline(static_cast<FACE*>(face), direction);
}
