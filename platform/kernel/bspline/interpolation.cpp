#include "platform/kernel/bspline/interpolation.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <unordered_map>
#include <utility>

#include "platform/kernel/bspline/records.h"
#include "platform/kernel/runtime/numbers.h"

namespace detail {

void solve_banded(std::vector<double>& matrix, int rows, int reach, std::vector<double>& values, int width) {
    int band = 2 * reach + 1;
    auto entry = [&](int i, int j) -> double& { return matrix[std::size_t(i) * band + j - i + reach]; };
    auto add = [&](int to, double factor, int from) {
        double* target = &values[std::size_t(to) * width];
        double const* source = &values[std::size_t(from) * width];
        for (int c = 0; c < width; ++c) target[c] += factor * source[c];
    };
    for (int k = 0; k < rows; ++k) {
        int end = std::min(k + reach + 1, rows);
        for (int i = k + 1; i < end; ++i) {
            double factor = entry(i, k) / entry(k, k);
            if (factor == 0) continue;
            for (int j = k + 1; j < end; ++j) entry(i, j) -= factor * entry(k, j);
            add(i, -factor, k);
        }
    }
    for (int k = rows - 1; k >= 0; --k) {
        for (int j = k + 1; j < std::min(k + reach + 1, rows); ++j) {
            if (entry(k, j) != 0) add(k, -entry(k, j), j);
        }
        for (int c = 0; c < width; ++c) values[std::size_t(k) * width + c] /= entry(k, k);
    }
}

spline_row interpolate(std::vector<double> const& parameters, std::vector<double> const& values, int width,
                       row_ends ends) {
    int count = static_cast<int>(parameters.size());
    int conditions = count + (ends.low ? 1 : 0) + (ends.high ? 1 : 0);
    spline_row row;
    row.degree = std::min(conditions - 1, 3);
    row.width = width;
    row.knots.assign(row.degree + 1, parameters.front());
    // An end without a derivative gives up its neighbour's knot, so there are as many poles as conditions.
    for (int i = ends.low ? 1 : 2; i < count - (ends.high ? 1 : 2); ++i) row.knots.push_back(parameters[i]);
    row.knots.resize(conditions + row.degree + 1, parameters.back());
    row.poles.reserve(std::size_t(conditions) * width);

    constexpr int reach = 2;
    std::vector<double> matrix(std::size_t(conditions) * (2 * reach + 1));
    int equation = 0;
    auto add = [&](double t, int order, double const* value) {
        double basis[2 * 4];
        int span = span_at(row, t);
        basis_at(row, span, t, order, basis);
        for (int j = 0; j <= row.degree; ++j) {
            int column = span - row.degree + j - equation + reach;
            if (column >= 0 && column <= 2 * reach) {
                matrix[equation * (2 * reach + 1) + column] = basis[order * (row.degree + 1) + j];
            }
        }
        row.poles.insert(row.poles.end(), value, value + width);
        ++equation;
    };
    // The equation of an end derivative stands beside that of its end: this keeps the band narrow.
    for (int i = 0; i < count; ++i) {
        if (i == count - 1 && ends.high) add(parameters[i], 1, ends.high);
        add(parameters[i], 0, &values[std::size_t(i) * width]);
        if (i == 0 && ends.low) add(parameters[i], 1, ends.low);
    }
    solve_banded(matrix, conditions, reach, row.poles, width);
    raise_degree(row, 3);
    return row;
}

namespace {

// Interpolates between the breaks, where the tangent may jump, and joins the pieces.
spline_row interpolate_pieces(std::vector<double> const& parameters, std::vector<double> const& breaks,
                              std::vector<double> const& values, int width, row_ends ends) {
    spline_row whole;
    std::size_t begin = 0;
    for (std::size_t i = 0; i <= breaks.size(); ++i) {
        bool last = i == breaks.size();
        std::size_t end = last ? parameters.size() - 1
                               : std::lower_bound(parameters.begin(), parameters.end(), breaks[i]) - parameters.begin();
        std::vector<double> own(parameters.begin() + begin, parameters.begin() + end + 1);
        std::vector<double> own_values(values.begin() + begin * width, values.begin() + (end + 1) * width);
        spline_row piece =
            interpolate(own, own_values, width, {i == 0 ? ends.low : nullptr, last ? ends.high : nullptr});
        if (i == 0)
            whole = std::move(piece);
        else
            join(whole, std::move(piece));
        begin = end;
    }
    return whole;
}

std::vector<double> inner_breaks(std::vector<double> breaks, double low, double high) {
    double least = 1e-9 * (high - low);
    std::sort(breaks.begin(), breaks.end());
    std::vector<double> inner;
    for (double t : breaks) {
        if (t > (inner.empty() ? low : inner.back()) + least && t < high - least) inner.push_back(t);
    }
    return inner;
}

std::vector<double> first_grid(double low, double high, std::vector<double> const& breaks, int spans) {
    std::vector<double> grid;
    double from = low;
    for (std::size_t i = 0; i <= breaks.size(); ++i) {
        double to = i < breaks.size() ? breaks[i] : high;
        for (int k = 0; k < spans; ++k) grid.push_back(from + (to - from) * k / spans);
        from = to;
    }
    grid.push_back(high);
    return grid;
}

// Besides its middle each span is looked at once more, off the middle: a curve that swings in time with the grid,
// such as a spring of sixteen turns, meets it at every node and every middle.
constexpr double off_middle = 0.2764;

// Between the places looked at, the miss may be a little larger than at them.
bool holds(double miss, double tolerance) { return miss <= 0.9 * tolerance; }

// A function without a value somewhere must not pass for a perfect fit, nor does halving help.
double counted(double miss) { return std::isnan(miss) ? HUGE_VAL : miss; }

// Even a gap or a kink in the middle of a span ends the halving there.
bool divisible(std::vector<double> const& grid, std::size_t i, double shortest = 0.0) {
    return grid[i + 1] - grid[i] > std::max(1e-10 * (grid.back() - grid.front()), 2.0 * shortest);
}

// Cubics gain from uneven spans only while neighbours are of similar length.
void even_out(std::vector<double> const& grid, std::vector<char>& halve) {
    auto length = [&](std::size_t i) { return (grid[i + 1] - grid[i]) * (halve[i] ? 0.5 : 1.0); };
    for (bool more = true; more;) {
        more = false;
        for (std::size_t i = 0; i < halve.size(); ++i) {
            bool long_one = (i > 0 && length(i) > 4.001 * length(i - 1)) ||
                            (i + 1 < halve.size() && length(i) > 4.001 * length(i + 1));
            if (long_one && !halve[i]) halve[i] = more = true;
        }
    }
}

constexpr std::size_t most_spans = 4096;

// Over noise finer grids gain nothing, and a surface whose numbers are a million times apart is full of it. A fit ends
// early if, going on as it did while its spans doubled, even the largest grid would bring it neither within QEBresfit
// nor to half of its miss so far. With few spans it may still pass over turns.
class fit_pace {
public:
    bool is_futile(std::size_t spans, double miss) {
        m_rounds.push_back({spans, miss});
        while (m_rounds.size() > 1 && 2 * m_rounds[1].spans <= spans) m_rounds.pop_front();
        round const& before = m_rounds.front();
        if (spans < most_spans / 4 || 2 * before.spans > spans) return false;
        double const left = std::log(2.0 * most_spans / spans) / std::log(double(spans) / before.spans);
        return miss * std::pow(miss / before.miss, left) > std::min(0.5 * miss, QEBresfit);
    }

private:
    struct round {
        std::size_t spans;
        double miss;
    };
    std::deque<round> m_rounds;
};

// What a row fit knows of its function: the values on the grid, and those inside the spans that it has asked for. A
// value is asked for once, so halving a span turns its middle into a node.
struct row_samples {
    struct span {
        std::vector<double> middle, probe; // empty until asked for
    };
    int width;
    std::vector<double> grid, values;
    std::vector<span> spans;

    row_samples(row_function const& function, int width, std::vector<double> first_grid)
        : width(width), grid(std::move(first_grid)), values(grid.size() * width), spans(grid.size() - 1) {
        for (std::size_t i = 0; i < grid.size(); ++i) function(grid[i], &values[i * width]);
    }

    void halve(std::vector<char> const& which) {
        std::vector<double> finer, finer_values;
        std::vector<span> finer_spans;
        for (std::size_t i = 0; i < grid.size(); ++i) {
            finer.push_back(grid[i]);
            finer_values.insert(finer_values.end(), values.begin() + i * width, values.begin() + (i + 1) * width);
            if (i == spans.size()) break;
            if (!which[i]) {
                finer_spans.push_back(std::move(spans[i]));
                continue;
            }
            finer.push_back(grid[i] + 0.5 * (grid[i + 1] - grid[i]));
            finer_values.insert(finer_values.end(), spans[i].middle.begin(), spans[i].middle.end());
            finer_spans.resize(finer_spans.size() + 2);
        }
        grid = std::move(finer);
        values = std::move(finer_values);
        spans = std::move(finer_spans);
    }
};

} // namespace

spline_row fit_row(row_function const& function, row_fit const& fit, double& achieved) {
    int width = fit.width;
    std::vector<double> breaks = inner_breaks(fit.breaks, fit.low, fit.high);
    row_samples samples(function, width, first_grid(fit.low, fit.high, breaks, 8));

    spline_row row;
    fit_pace pace;
    std::vector<double> fitted(width);
    auto miss_at = [&](double t, std::vector<double>& value) {
        if (value.empty()) {
            value.resize(width);
            function(t, value.data());
        }
        evaluate(row, t, 0, 0, fitted.data());
        if (fit.miss) return fit.miss(t, value.data(), fitted.data());
        double sum = 0;
        for (int c = 0; c < width; ++c) sum += (fitted[c] - value[c]) * (fitted[c] - value[c]);
        return std::sqrt(sum);
    };
    while (true) {
        std::vector<double> const& grid = samples.grid;
        row = interpolate_pieces(grid, breaks, samples.values, width, fit.ends);
        std::size_t spans = samples.spans.size();
        std::vector<char> halve(spans);
        bool any = false;
        achieved = 0;
        auto measure = [&](std::size_t i, double where, std::vector<double> row_samples::span::*value) {
            double miss = counted(miss_at(grid[i] + where * (grid[i + 1] - grid[i]), samples.spans[i].*value));
            achieved = std::max(achieved, miss);
            if (!holds(miss, fit.tolerance) && divisible(grid, i, fit.shortest)) halve[i] = any = true;
        };
        for (std::size_t i = 0; i < spans; ++i) measure(i, 0.5, &row_samples::span::middle);
        if (!any) {
            for (std::size_t i = 0; i < spans; ++i) measure(i, off_middle, &row_samples::span::probe);
        }
        if (!any || spans >= most_spans || achieved == HUGE_VAL || pace.is_futile(spans, achieved)) return row;

        even_out(grid, halve);
        samples.halve(halve);
    }
}

bs_curve_data curve_of(spline_row const& row, int first_column, int columns) {
    bs_curve_data curve;
    static_cast<knot_line&>(curve) = row;
    curve.poles.resize(std::size_t(row.count()) * 4);
    for (int i = 0; i < row.count(); ++i) {
        std::copy_n(&row.poles[std::size_t(i) * row.width + first_column], columns, &curve.poles[std::size_t(i) * 4]);
        curve.poles[std::size_t(i) * 4 + 3] = 1;
    }
    curve.form = form_of(curve);
    curve.changed();
    return curve;
}

namespace {

struct grid_breaks {
    std::vector<double> u, v;
};

// The surface whose poles stand in the second row, three doubles each and those of one v side by side.
bs_surface_data surface_of(spline_row along_u, spline_row along_v) {
    bs_surface_data surface;
    surface.u = std::move(along_u);
    surface.v = std::move(along_v);
    std::size_t poles_u = surface.nu(), poles_v = surface.nv();
    surface.poles.resize(poles_u * poles_v * 4);
    for (std::size_t i = 0; i < poles_u; ++i) {
        for (std::size_t j = 0; j < poles_v; ++j) {
            double* pole = &surface.poles[(i * poles_v + j) * 4];
            std::copy_n(&along_v.poles[(j * poles_u + i) * 3], 3, pole);
            pole[3] = 1;
        }
    }
    surface.form_u = form_of(surface.row_u());
    surface.form_v = form_of(surface.row_v());
    mark_poles(surface, pole_size());
    surface.changed();
    return surface;
}

bs_surface_data interpolate_grid(std::vector<double> const& u, std::vector<double> const& v,
                                 std::vector<QEBposition> const& points, net_borders const* borders,
                                 grid_breaks const& breaks) {
    std::size_t nu = u.size(), nv = v.size();
    auto put = [](std::vector<double>& row, std::size_t place, auto const& value) {
        row[place * 3] = value.x;
        row[place * 3 + 1] = value.y;
        row[place * 3 + 2] = value.z;
    };

    // Along u first. The derivatives across, dv at both ends of v, travel along as two more columns, so that they are
    // known at the new poles when the turn comes to v; their own end derivatives are the twists.
    bool du_given = borders && !borders->du_low.empty(), dv_given = borders && !borders->dv_low.empty();
    std::size_t columns = nv + 2;
    std::vector<double> values(nu * columns * 3), du_low(columns * 3), du_high(columns * 3);
    for (std::size_t i = 0; i < nu; ++i) {
        for (std::size_t j = 0; j < nv; ++j) put(values, i * columns + j, points[i * nv + j]);
        if (!dv_given) continue;
        put(values, i * columns + nv, borders->dv_low[i]);
        put(values, i * columns + nv + 1, borders->dv_high[i]);
    }
    if (du_given) {
        for (std::size_t j = 0; j < nv; ++j) {
            put(du_low, j, borders->du_low[j]);
            put(du_high, j, borders->du_high[j]);
        }
        for (int end : {0, 1}) {
            put(du_low, nv + end, borders->twists[end]);
            put(du_high, nv + end, borders->twists[2 + end]);
        }
    }
    row_ends ends;
    if (du_given) ends = {du_low.data(), du_high.data()};
    spline_row along_u = interpolate_pieces(u, breaks.u, values, static_cast<int>(columns) * 3, ends);

    std::size_t poles_u = along_u.count();
    std::vector<double> across(nv * poles_u * 3), dv_low(poles_u * 3), dv_high(poles_u * 3);
    for (std::size_t i = 0; i < poles_u; ++i) {
        double const* column = &along_u.poles[i * columns * 3];
        for (std::size_t j = 0; j < nv; ++j) std::copy_n(column + j * 3, 3, &across[(j * poles_u + i) * 3]);
        std::copy_n(column + nv * 3, 3, &dv_low[i * 3]);
        std::copy_n(column + (nv + 1) * 3, 3, &dv_high[i * 3]);
    }
    ends = {};
    if (dv_given) ends = {dv_low.data(), dv_high.data()};
    spline_row along_v = interpolate_pieces(v, breaks.v, across, static_cast<int>(poles_u) * 3, ends);
    return surface_of(std::move(along_u), std::move(along_v));
}

// The function's values, each asked for once; those on the border come with the derivatives across it.
class net_samples {
public:
    struct sample {
        QEBposition point;
        QEBvector du, dv, duv;
    };
    net_samples(net_function const& function, net_fit const& fit) : m_function(function), m_fit(fit) {}

    sample const& at(double u, double v) {
        auto [place, is_new] = m_samples.try_emplace({u, v});
        if (is_new) {
            bool u_end = u == m_fit.u.low() || u == m_fit.u.high(), v_end = v == m_fit.v.low() || v == m_fit.v.high();
            sample& s = place->second;
            m_function(u, v, s.point, u_end ? &s.du : nullptr, v_end ? &s.dv : nullptr,
                       u_end && v_end ? &s.duv : nullptr);
        }
        return place->second;
    }

private:
    struct hash {
        std::size_t operator()(std::pair<double, double> const& at) const {
            return std::hash<double>()(at.first) * 31 + std::hash<double>()(at.second);
        }
    };
    net_function const& m_function;
    net_fit const& m_fit;
    std::unordered_map<std::pair<double, double>, sample, hash> m_samples;
};

bs_surface_data interpolate_samples(std::vector<double> const& u, std::vector<double> const& v, net_samples& samples,
                                    grid_breaks const& breaks) {
    std::vector<QEBposition> points;
    points.reserve(u.size() * v.size());
    net_borders borders;
    for (double at_u : u) {
        for (double at_v : v) points.push_back(samples.at(at_u, at_v).point);
        borders.dv_low.push_back(samples.at(at_u, v.front()).dv);
        borders.dv_high.push_back(samples.at(at_u, v.back()).dv);
    }
    for (double at_v : v) {
        borders.du_low.push_back(samples.at(u.front(), at_v).du);
        borders.du_high.push_back(samples.at(u.back(), at_v).du);
    }
    for (int i : {0, 1, 2, 3}) {
        borders.twists[i] = samples.at(i < 2 ? u.front() : u.back(), i % 2 == 0 ? v.front() : v.back()).duv;
    }
    return interpolate_grid(u, v, points, &borders, breaks);
}

std::vector<double> halved(std::vector<double> const& grid, std::vector<char> halve) {
    even_out(grid, halve);
    std::vector<double> finer;
    for (std::size_t i = 0; i < halve.size(); ++i) {
        finer.push_back(grid[i]);
        if (halve[i]) finer.push_back(grid[i] + 0.5 * (grid[i + 1] - grid[i]));
    }
    finer.push_back(grid.back());
    return finer;
}

// Of all rounds together, for they are what a fit costs. At a tear, or where the function is no more exact than its
// last bits, the miss stays as it is, however fine the grid.
constexpr std::size_t most_grid_points = 1 << 19;

// Where a fitted surface misses the function, and which spans of the grid are to be halved for it.
struct net_misses {
    double worst = 0;
    std::vector<char> halve_u, halve_v;
    bool any = false; // span to be halved

    net_misses(bs_surface_data const& surface, std::vector<double> const& u, std::vector<double> const& v,
               net_samples& samples, double tolerance)
        : halve_u(u.size() - 1), halve_v(v.size() - 1) {
        std::size_t spans_u = halve_u.size(), spans_v = halve_v.size();
        auto miss_at = [&](double at_u, double at_v) {
            QEBposition fitted;
            evaluate(surface, {at_u, at_v}, fitted);
            double miss = counted(fitted.distance_to_point(samples.at(at_u, at_v).point));
            worst = std::max(worst, miss);
            return miss;
        };
        auto inside = [](std::vector<double> const& grid, std::size_t i, double where) {
            return grid[i] + where * (grid[i + 1] - grid[i]);
        };
        auto mark = [&](std::vector<double> const& grid, std::vector<char>& halve, std::size_t i) {
            if (divisible(grid, i)) halve[i] = any = true;
        };

        // On the grid lines a miss belongs to one direction alone.
        std::vector<double> miss_u(spans_u), miss_v(spans_v);
        for (std::size_t i = 0; i < spans_u; ++i) {
            for (double at_v : v) miss_u[i] = std::max(miss_u[i], miss_at(inside(u, i, 0.5), at_v));
            if (!holds(miss_u[i], tolerance)) mark(u, halve_u, i);
        }
        for (std::size_t j = 0; j < spans_v; ++j) {
            for (double at_u : u) miss_v[j] = std::max(miss_v[j], miss_at(at_u, inside(v, j, 0.5)));
            if (!holds(miss_v[j], tolerance)) mark(v, halve_v, j);
        }

        // Inside a patch the misses of both directions add up: the one that brings in more is halved.
        auto look_inside = [&](std::size_t i, std::size_t j, double where) {
            if (halve_u[i] || halve_v[j]) return;
            if (holds(miss_at(inside(u, i, where), inside(v, j, where)), tolerance)) return;
            if (miss_u[i] >= 0.5 * miss_v[j]) mark(u, halve_u, i);
            if (miss_v[j] >= 0.5 * miss_u[i]) mark(v, halve_v, j);
        };
        for (std::size_t i = 0; i < spans_u; ++i) {
            for (std::size_t j = 0; j < spans_v; ++j) look_inside(i, j, 0.5);
        }
        if (!any)
            for (std::size_t i = 0; i < std::max(spans_u, spans_v); ++i)
                look_inside(i % spans_u, i % spans_v, off_middle);

        // Not every patch is looked at everywhere. Spans that were as near the limit on the grid lines are halved
        // along: found one a round, each would cost a whole fit.
        auto mark_alike = [&](std::vector<double> const& grid, std::vector<double> const& miss,
                              std::vector<char>& halve) {
            double least = HUGE_VAL;
            for (std::size_t i = 0; i < halve.size(); ++i)
                if (halve[i]) least = std::min(least, miss[i]);
            for (std::size_t i = 0; i < halve.size(); ++i)
                if (miss[i] >= std::max(0.99 * least, 0.5 * tolerance)) mark(grid, halve, i);
        };
        mark_alike(u, miss_u, halve_u);
        mark_alike(v, miss_v, halve_v);
    }
};

} // namespace

bs_surface_data interpolate_net(std::vector<double> const& u, std::vector<double> const& v,
                                std::vector<QEBposition> const& points, net_borders const* borders) {
    return interpolate_grid(u, v, points, borders, {});
}

bs_surface_data fit_net(net_function const& function, net_fit const& fit, double& achieved) {
    grid_breaks breaks{inner_breaks(fit.breaks_u, fit.u.low(), fit.u.high()),
                       inner_breaks(fit.breaks_v, fit.v.low(), fit.v.high())};
    std::vector<double> const knots = inner_breaks(fit.knots_u, fit.u.low(), fit.u.high());
    std::vector<double> u = knots.size() > 3 && std::ranges::includes(knots, breaks.u)
                                ? first_grid(fit.u.low(), fit.u.high(), knots, 1)
                                : first_grid(fit.u.low(), fit.u.high(), breaks.u, 4);
    std::vector<double> v = first_grid(fit.v.low(), fit.v.high(), breaks.v, 4);
    net_samples samples(function, fit);
    std::size_t grid_points = 0;
    while (true) {
        grid_points += u.size() * v.size();
        bs_surface_data surface = interpolate_samples(u, v, samples, breaks);
        net_misses misses(surface, u, v, samples, fit.tolerance);
        achieved = misses.worst;
        if (!misses.any || achieved == HUGE_VAL) return surface;
        u = halved(u, std::move(misses.halve_u));
        v = halved(v, std::move(misses.halve_v));
        if (grid_points + u.size() * v.size() > most_grid_points) return surface;
    }
}

} // namespace detail
