/*
 * Finds the places on a B-spline surface from which a closer search for the point nearest to a
 * given one is worth starting. With positive weights a piece of surface stays within the box
 * around its poles, so blocks of spans, and then single spans, are passed over when that box is no
 * nearer than `distance`. What is left is sampled, and the best place goes to the callback.
 * `distance` is read anew for each test, so a callback that lowers it saves work on later spans.
 */
#include "platform/kernel/bspline/spans_near.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "platform/kernel/bspline/records.h"

namespace detail {

namespace {

// A span of one direction, and the poles that shape it.
struct span {
    QEBinterval range;
    // Both included, so degree + 1 poles.
    int first, last;
};

std::vector<span> spans_of(knot_line const& line) {
    std::vector<span> spans;
    // Repeated knots enclose nothing and are left out. Degree 2 with the knots 0 0 0 1 1 2 2 2
    // gives two spans, with the poles 0 to 2 and 2 to 4.
    for (int i = line.degree; i < line.count(); ++i)
        if (line.knots[i] < line.knots[i + 1])
            spans.push_back({QEBinterval(line.knots[i], line.knots[i + 1]), i - line.degree, i});
    return spans;
}

// How near these poles let the surface come to the point, squared.
double gap(bs_surface_data const& surface, int from_u, int to_u, int from_v, int to_v, QEBposition const& point) {
    double low[3] = {HUGE_VAL, HUGE_VAL, HUGE_VAL}, high[3] = {-HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
    bool const weighted = surface.rational_u || surface.rational_v;
    for (int i = from_u; i <= to_u; ++i) {
        // Poles lie row by row with v running fastest, four numbers each.
        double const* pole = &surface.poles[4 * (std::size_t(i) * surface.nv() + from_v)];
        for (int j = from_v; j <= to_v; ++j, pole += 4)
            for (int k = 0; k < 3; ++k) {
                double const at = weighted ? pole[k] / pole[3] : pole[k];
                low[k] = std::min(low[k], at);
                high[k] = std::max(high[k], at);
            }
    }
    double sum = 0.0;
    for (int k = 0; k < 3; ++k) {
        // How far the point lies outside the box on this axis: for a box from 2 to 5, a point at 7
        // gives 2 and one at 3 gives 0.
        double const beside = std::max({low[k] - point[k], point[k] - high[k], 0.0});
        sum += beside * beside;
    }
    return sum;
}

// The nearest of nine places, unless they lie closer together than all of them are too far off.
std::optional<QEBpar_pos> nearest_place(bs_surface_data const& surface, span const& u, span const& v,
                                        QEBposition const& point, double distance) {
    constexpr double shares[] = {0.2, 0.5, 0.8};
    QEBposition places[3][3];
    QEBpar_pos nearest;
    double least = HUGE_VAL, apart_u = 0.0, apart_v = 0.0;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) {
            QEBpar_pos const uv{u.range.interpolate(shares[i]), v.range.interpolate(shares[j])};
            evaluate(surface, uv, places[i][j]);
            if (i) apart_u = std::max(apart_u, places[i][j].distance_to_point(places[i - 1][j]));
            if (j) apart_v = std::max(apart_v, places[i][j].distance_to_point(places[i][j - 1]));
            double const away = places[i][j].distance_to_point(point);
            // Also passes over a NaN distance.
            if (!(away < least)) continue;
            least = away;
            nearest = uv;
        }
    // Between the samples the surface may come nearer, which twice the widest steps allow for.
    // With least 10 and steps of 1 and 2 that leaves 4: enough for a distance of 5, but not for 3.
    return least - 2.0 * (apart_u + apart_v) < distance ? std::optional(nearest) : std::nullopt;
}

} // namespace

void search_spans_near(bs_surface_data const& surface, QEBposition const& point, double& distance,
                       std::function<void(QEBpar_pos const&)> const& search) {
    std::vector<span> const along_u = spans_of(surface.u), along_v = spans_of(surface.v);
    // A block at a time: most are far away.
    constexpr std::size_t block = 8;
    auto const end_of = [](std::size_t start, std::vector<span> const& spans) {
        return std::min(start + block, spans.size());
    };
    auto const may_be_nearer = [&](span const& u, span const& last_u, span const& v, span const& last_v) {
        // Squared, because gap gives a square.
        return gap(surface, u.first, last_u.last, v.first, last_v.last, point) < distance * distance;
    };
    for (std::size_t u = 0; u < along_u.size(); u += block)
        for (std::size_t v = 0; v < along_v.size(); v += block) {
            std::size_t const end_u = end_of(u, along_u), end_v = end_of(v, along_v);
            if (!may_be_nearer(along_u[u], along_u[end_u - 1], along_v[v], along_v[end_v - 1])) continue;
            for (std::size_t i = u; i < end_u; ++i)
                for (std::size_t j = v; j < end_v; ++j) {
                    if (!may_be_nearer(along_u[i], along_u[i], along_v[j], along_v[j])) continue;
                    if (auto const place = nearest_place(surface, along_u[i], along_v[j], point, distance))
                        search(*place);
                }
        }
}

} // namespace detail
