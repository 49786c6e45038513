/*
 * Cuts a spline net that is closed but not periodic in two at a given parameter and joins the
 * parts in the opposite order, so that it begins and ends there. openedAt tries u first and then
 * v, the second time on whatever net the first turn gave, so that a surface closed both ways can
 * open in both. For a turn, the two parts are trimmed out, spread into Piece arrays whose rows
 * follow the turning direction, appended to each other and built into a new net.
 */
#include "geometry_import/surface_seam.h"

#include <utility>
#include <vector>

#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// The poles and knots of a piece, told along the direction that closes and across it.
struct Piece {
    Piece(bs3_surf_def const* net, bool inU) {
        int nu = 0, nv = 0, uCount = 0, vCount = 0;
        QEBposition* givenPoles = nullptr;
        double *givenWeights = nullptr, *givenU = nullptr, *givenV = nullptr;
        bs3_surface_control_points(net, nu, nv, givenPoles);
        tolm_array_ptr<QEBposition> const allPoles(givenPoles);
        bs3_surface_weights(net, nu, nv, givenWeights);
        tolm_array_ptr<double> const allWeights(givenWeights);
        bs3_surface_knots_u(net, uCount, givenU);
        tolm_array_ptr<double> const u(givenU);
        bs3_surface_knots_v(net, vCount, givenV);
        tolm_array_ptr<double> const v(givenV);

        count = inU ? nu : nv;
        across = inU ? nv : nu;
        for (int i = 0; i < count; ++i)
            for (int j = 0; j < across; ++j) {
                // The net's arrays run through v fastest. With nv = 3 and v closing, row 2 at
                // place 1 across is found at 1 * 3 + 2 = 5.
                int const at = inU ? i * nv + j : j * nv + i;
                poles.push_back(allPoles[at]);
                // Ones stand in for missing weights, so that weights and poles can be cut and
                // joined by the same indices.
                weights.push_back(allWeights ? allWeights[at] : 1.0);
            }
        knots.assign(inU ? u.get() : v.get(), inU ? u.get() + uCount : v.get() + vCount);
        knotsAcross.assign(inU ? v.get() : u.get(), inU ? v.get() + vCount : u.get() + uCount);
    }
    int count, across;
    std::vector<QEBposition> poles;
    std::vector<double> weights, knots, knotsAcross;
};

std::unique_ptr<bs3_surf_def> subset(bs3_surf_def const* net, bool inU, double low, double high) {
    QEBinterval const part(low, high);
    return std::unique_ptr<bs3_surf_def>(bs3_surface_subset(net, inU ? QEBpar_box(part, bs3_surface_range_v(net))
                                                                     : QEBpar_box(bs3_surface_range_u(net), part)));
}

// What lies behind the place comes first, and what lies before it follows a turn further on.
std::unique_ptr<bs3_surf_def> turned(bs3_surf_def const* net, bool inU, double start) {
    QEBinterval const range = inU ? bs3_surface_range_u(net) : bs3_surface_range_v(net);
    std::unique_ptr<bs3_surf_def> const behind = subset(net, inU, start, range.high());
    std::unique_ptr<bs3_surf_def> const before = subset(net, inU, range.low(), start);
    if (!behind || !before) return nullptr;
    Piece joined(behind.get(), inU);
    Piece const rest(before.get(), inU);
    int const degree = inU ? bs3_surface_degree_u(net) : bs3_surface_degree_v(net);
    // Row 0 of the rest is the old seam, which the joined piece already has as its last row
    // because the surface is closed.
    joined.poles.insert(joined.poles.end(), rest.poles.begin() + rest.across, rest.poles.end());
    joined.weights.insert(joined.weights.end(), rest.weights.begin() + rest.across, rest.weights.end());
    joined.knots.pop_back(); // the pieces share their common border
    // Skips the clamped start of the rest and moves the others on by one turn. A cubic over 0 to 4
    // without inner knots, opened at 1, gives 1 1 1 1 4 4 4 5 5 5 5: eleven knots for 4 + 4 - 1
    // poles. What lay at 0.5 is now at 4.5.
    for (std::size_t i = static_cast<std::size_t>(degree) + 1; i < rest.knots.size(); ++i)
        joined.knots.push_back(rest.knots[i] + range.length());

    int const count = joined.count + rest.count - 1, across = joined.across;
    std::vector<QEBposition> poles(joined.poles.size());
    std::vector<double> weights(joined.weights.size());
    for (int i = 0; i < count; ++i)
        for (int j = 0; j < across; ++j) {
            // Back from rows to the net's own order, the reverse of what Piece did.
            int const at = inU ? i * across + j : j * count + i;
            poles[at] = joined.poles[i * across + j];
            weights[at] = joined.weights[i * across + j];
        }
    std::vector<double> const &u = inU ? joined.knots : joined.knotsAcross,
                              &v = inU ? joined.knotsAcross : joined.knots;
    bool const isRational = bs3_surface_rational_u(net) || bs3_surface_rational_v(net);
    int uPole = 0, vPole = 0;
    return std::unique_ptr<bs3_surf_def>(bs3_surface_from_ctrlpts(
        bs3_surface_degree_u(net), isRational, -1, uPole, inU ? count : across, bs3_surface_degree_v(net), isRational,
        -1, vPole, inU ? across : count, poles.data(), isRational ? weights.data() : nullptr, QEBresabs,
        static_cast<int>(u.size()), u.data(), static_cast<int>(v.size()), v.data(), bs3_surface_knottol()));
}

} // namespace

std::unique_ptr<spline> openedAt(spline const& shape, QEBpar_pos const& uv) {
    std::unique_ptr<bs3_surf_def> net;
    for (bool const inU : {true, false}) {
        bs3_surf_def const* const present = net ? net.get() : shape.sur();
        QEBinterval const range = inU ? bs3_surface_range_u(present) : bs3_surface_range_v(present);
        bool const ends = inU ? bs3_surface_closed_u(present) && !bs3_surface_periodic_u(present)
                              : bs3_surface_closed_v(present) && !bs3_surface_periodic_v(present);
        double const start = inU ? uv.u : uv.v, slack = 1e-6 * range.length();
        // A start at an end, or within a millionth of the range from it, needs no turn, and would
        // leave a sliver as one part. Starts outside the range or not a number are skipped too.
        if (!ends || !(start > range.low() + slack && start < range.high() - slack)) continue;
        // In the second pass present may point into net, so net is replaced only after the turn
        // has read it. A turn that fails leaves this direction as it was.
        if (std::unique_ptr<bs3_surf_def> made = turned(present, inU, start)) net = std::move(made);
    }
    if (!net) return nullptr;
    auto made = std::make_unique<spline>(net.release());
    // The net knows nothing of the sense of the shape, so the normals have to be turned here.
    if (shape.reversed()) made->negate();
    return made;
}
