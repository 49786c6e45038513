// Where two curves meet, or one meets itself.

#include "platform/kernel/bspline/intersections.h"

#include <algorithm>
#include <cmath>

#include "platform/kernel/bspline/box_sweep.h"
#include "platform/kernel/bspline/records.h"
#include "platform/kernel/bspline/sampling.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/runtime/entry_check.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/options.h"

// Both curves are cut into chords. Chords that come near each other start a search for the least distance between the
// curves; where that is within tolerance, they meet.

namespace {

struct chord {
    double from, to;
    QEBposition a, b;
    double bow; // how far the curve may leave it
};

struct polyline {
    detail::curve_eval eval;
    QEBinterval range;
    std::vector<chord> chords;

    QEBposition point(double t) const {
        QEBposition p;
        QEBvector d1, d2;
        eval(t, p, d1, d2);
        return p;
    }
    double length() const {
        double sum = 0.0;
        for (chord const& c : chords) sum += c.a.distance_to_point(c.b);
        return sum;
    }
};

// Adds the chords from `from` to `to`: one, unless the curve turns by more than some 55 degrees on the way. A loop
// turns by half a circle at least, so none hides in a chord and its neighbour.
void add_chords(polyline& line, double from, double to, QEBposition const& a, QEBposition const& b, int depth = 0) {
    constexpr double most = 0.96;
    QEBvector const way = b - a;
    QEBvector last;
    double bow = 0.0, turn = 0.0;
    for (double const share : {0.0, 0.25, 0.5, 0.75, 1.0}) {
        QEBposition p;
        QEBvector slope, unused;
        line.eval(from + share * (to - from), p, slope, unused);
        bow = std::max(bow, (p - (a + way * share)).len());
        if (share > 0) turn += std::atan2((last * slope).len(), dot(last, slope));
        last = slope;
    }
    if (turn > most && depth < 8 && bow > QEBresabs) {
        double const middle = (from + to) / 2;
        QEBposition const between = line.point(middle);
        add_chords(line, from, middle, a, between, depth + 1);
        add_chords(line, middle, to, between, b, depth + 1);
        return;
    }
    line.chords.push_back({from, to, a, b, 1.5 * bow});
}

// Stretches that bend little, and one way only, are one chord however many stations lie on them: two such arcs meet
// twice at most, and when they do, their chords run alike. Fitted curves have many more spans than bends.
class chord_maker {
public:
    explicit chord_maker(detail::curve_eval eval) : m_line{std::move(eval), {}, {}} {}

    polyline make(std::vector<double> const& stations) {
        m_line.range = QEBinterval(stations.front(), stations.back());
        m_places.resize(stations.size());
        QEBvector unused;
        for (std::size_t i = 0; i < stations.size(); ++i) {
            m_places[i].t = stations[i];
            m_line.eval(stations[i], m_places[i].p, m_places[i].slope, unused);
        }
        for (std::size_t i = 0; i + 1 < m_places.size();) {
            std::size_t const last = reach(i);
            place const &from = m_places[i], &to = m_places[last];
            if (last == i + 1)
                add_chords(m_line, from.t, to.t, from.p, to.p);
            else
                m_line.chords.push_back({from.t, to.t, from.p, to.p, 1.5 * bow(i, last)});
            i = last;
        }
        return std::move(m_line);
    }

private:
    struct place {
        double t = 0;
        QEBposition p;
        QEBvector slope;
    };

    // The last station of the chord that starts at `first`.
    std::size_t reach(std::size_t first) const {
        constexpr double most = 0.25, none = 1e-7;
        double turned = 0.0;
        QEBvector bend;
        std::size_t last = first;
        for (; last + 1 < m_places.size(); ++last) {
            QEBvector const &here = m_places[last].slope, &next = m_places[last + 1].slope, across = here * next;
            double const turn = std::atan2(across.len(), dot(here, next));
            turned += turn;
            if (turned > most || !(here.len() > 0 && next.len() > 0)) break;
            if (turn < none) continue;
            if (dot(bend, across) < 0) break;
            bend = across;
        }
        return std::max(last, first + 1);
    }

    // An arc that bends one way stays within the triangle of its chord and its end tangents. The stations may all lie
    // near one end, and do not show how far it leaves the chord.
    double bow(std::size_t first, std::size_t last) const {
        place const &from = m_places[first], &to = m_places[last];
        double const turn = std::atan2((from.slope * to.slope).len(), dot(from.slope, to.slope));
        return 0.5 * from.p.distance_to_point(to.p) * std::tan(0.5 * turn);
    }

    polyline m_line;
    std::vector<place> m_places;
};

polyline make_polyline(detail::curve_eval eval, std::vector<double> const& stations) {
    return chord_maker(std::move(eval)).make(stations);
}

// Calls `near(i, j)` for each pair of chords whose boxes come within `reach`. Without a second line, pairs i < j of the
// first one.
template <class Near>
void for_close_chords(polyline const& first, polyline const* second, double reach, Near const& near) {
    std::vector<detail::swept_box> boxes;
    auto const add = [&](polyline const& line, int group) {
        for (chord const& c : line.chords)
            boxes.push_back(detail::box_around({c.a, c.b}, c.bow + reach / 2, group, int(&c - line.chords.data())));
    };
    add(first, 0);
    if (second) add(*second, 1);
    detail::sweep(std::move(boxes), second != nullptr,
                  [&](detail::swept_box const& a, detail::swept_box const& b) { near(a.index, b.index); });
}

// Shares of the way along two chords at which they are nearest to each other.
std::pair<double, double> nearest_shares(chord const& c1, chord const& c2) {
    QEBvector const d1 = c1.b - c1.a, d2 = c2.b - c2.a, r = c1.a - c2.a;
    double const a = d1.len_sq(), e = d2.len_sq(), b = dot(d1, d2), c = dot(d1, r), f = dot(d2, r);
    double const det = a * e - b * b;
    double s = det > 1e-12 * a * e ? std::clamp((b * f - c * e) / det, 0.0, 1.0) : 0.5;
    double const t = e > 0 ? std::clamp((b * s + f) / e, 0.0, 1.0) : 0.0;
    if (a > 0) s = std::clamp((b * t - c) / a, 0.0, 1.0);
    return {s, t};
}

struct meeting {
    double s, t;
    QEBposition p;
    double gap;
    bool touch;
};

// The least distance between the curves near (s, t), both kept inside their ranges. Newton's method on the squared
// distance; where that has no minimum in sight, its Gauss-Newton form. A step that leads farther off is halved.
meeting settle(polyline const& c1, polyline const& c2, QEBinterval const& range1, QEBinterval const& range2, double s,
               double t) {
    QEBposition p1, p2;
    QEBvector d1, e1, d2, e2;
    c1.eval(s, p1, d1, e1);
    c2.eval(t, p2, d2, e2);
    double gap = p1.distance_to_point(p2);
    for (int round = 0; round < 80 && gap > 0; ++round) {
        QEBvector const r = p1 - p2;
        double const gs = dot(r, d1), gt = -dot(r, d2), hst = -dot(d1, d2);
        double hss = d1.len_sq() + dot(r, e1), htt = d2.len_sq() - dot(r, e2);
        if (!(hss > 0 && htt > 0 && hss * htt - hst * hst > 1e-14 * hss * htt)) {
            // A trace of damping keeps parallel tangents solvable.
            hss = d1.len_sq() * (1 + 1e-7);
            htt = d2.len_sq() * (1 + 1e-7);
        }
        // A parameter that is pushed out of its range stays at the end, and the other one is sought alone.
        bool const s_stuck = (s <= range1.low() && gs > 0) || (s >= range1.high() && gs < 0) || !(hss > 0);
        bool const t_stuck = (t <= range2.low() && gt > 0) || (t >= range2.high() && gt < 0) || !(htt > 0);
        double const det = hss * htt - hst * hst;
        double ds = 0.0, dt = 0.0;
        if (!s_stuck && !t_stuck && det > 0) {
            ds = (hst * gt - htt * gs) / det;
            dt = (hst * gs - hss * gt) / det;
        } else if (!s_stuck) {
            ds = -gs / hss;
        } else if (!t_stuck) {
            dt = -gt / htt;
        }
        bool nearer = false;
        for (int half = 0; half < 12 && !nearer; ++half, ds /= 2, dt /= 2) {
            double const next_s = std::clamp(s + ds, range1.low(), range1.high());
            double const next_t = std::clamp(t + dt, range2.low(), range2.high());
            if (next_s == s && next_t == t) break;
            QEBposition q1, q2;
            QEBvector a1, b1, a2, b2;
            c1.eval(next_s, q1, a1, b1);
            c2.eval(next_t, q2, a2, b2);
            double const next_gap = q1.distance_to_point(q2);
            if (!(next_gap < gap)) continue;
            nearer = true;
            s = next_s, t = next_t, gap = next_gap;
            p1 = q1, d1 = a1, e1 = b1;
            p2 = q2, d2 = a2, e2 = b2;
        }
        if (!nearer) break;
    }
    // Tangents count as parallel up to the angle at which rounding leaves a touch.
    bool const touch = (d1 * d2).len() <= 1e-5 * d1.len() * d2.len();
    return {s, t, p1 + (p2 - p1) * 0.5, gap, touch};
}

// The distance of the first curve's point at s from the second curve, near t.
double gap_at(polyline const& c1, polyline const& c2, QEBinterval const& range2, double s, double t) {
    return settle(c1, c2, QEBinterval(s, s), range2, s, t).gap;
}

// One record for each place at which the curves meet. A search from several chords finds the same place again, and a
// touch within tolerance may come as two crossings: meetings between which the curves stay together are one.
// Long stretches on which the curves run together are left out unless they are asked for.
class meeting_list {
public:
    meeting_list(polyline const& first, polyline const& second, double tol) : m_c1(first), m_c2(second), m_tol(tol) {}

    void add(meeting const& m) {
        if (m.gap <= m_tol) m_found.push_back(m);
    }

    curve_curve_int* records(bool with_stretches) {
        std::sort(m_found.begin(), m_found.end(), [](meeting const& a, meeting const& b) { return a.s < b.s; });
        std::vector<meeting> places;
        for (auto next = m_found.begin(); next != m_found.end();) {
            auto const first = next++;
            while (next != m_found.end() && together(*std::prev(next), *next)) ++next;
            meeting const place = merged(*first, *std::prev(next));
            if (with_stretches || !place.touch || !runs_along(place)) places.push_back(place);
        }
        // A closed curve meets at its end what it met at its start.
        if (places.size() > 1 && places.front().p.distance_to_point(places.back().p) < QEBresabs) places.pop_back();

        std::vector<std::unique_ptr<curve_curve_int>> records;
        for (meeting const& place : places) {
            records.push_back(std::make_unique<curve_curve_int>());
            records.back()->param1 = place.s;
            records.back()->param2 = place.t;
            records.back()->point = place.p;
            records.back()->kind = place.touch ? 0 : 1;
        }
        return detail::chain(records);
    }

private:
    bool together(meeting const& a, meeting const& b) const {
        if (a.p.distance_to_point(b.p) < QEBresabs) return true;
        QEBinterval const between(std::min(a.t, b.t), std::max(a.t, b.t));
        double const s = (a.s + b.s) / 2;
        if (&m_c1 == &m_c2 && between >> s) return false; // it would find itself
        return gap_at(m_c1, m_c2, between, s, (a.t + b.t) / 2) <= m_tol;
    }

    meeting merged(meeting const& a, meeting const& b) const {
        if (a.p.distance_to_point(b.p) < QEBresabs) return a;
        meeting middle = settle(m_c1, m_c2, QEBinterval((a.s + b.s) / 2, (a.s + b.s) / 2), m_c2.range, (a.s + b.s) / 2,
                                (a.t + b.t) / 2);
        middle.touch = true;
        return middle;
    }

    // On one side at least the curves stay together for a sixteenth of the shorter one.
    bool runs_along(meeting const& m) const {
        QEBposition p;
        QEBvector speed, unused;
        m_c1.eval(m.s, p, speed, unused);
        double const far = std::min(m_c1.length(), m_c2.length()) / 16 / speed.len();
        if (!(far > 0 && std::isfinite(far))) return false; // one of them is a point
        auto const with = [&](double s) {
            if (!(m_c1.range >> s)) return false;
            // The way along a closed second curve may lead over its ends.
            for (double t : {m.t, m_c2.range.low(), m_c2.range.high()})
                if (gap_at(m_c1, m_c2, m_c2.range, s, t) <= m_tol) return true;
            return false;
        };
        return (with(m.s - far) && with(m.s - far / 2)) || (with(m.s + far) && with(m.s + far / 2));
    }

    polyline const &m_c1, &m_c2;
    double m_tol;
    std::vector<meeting> m_found;
};

// Starts the search between two chords: once where they are nearest, and from both ends of the first as well when they
// run so alike that the curves may meet twice.
template <class Search>
void search_pair(chord const& a, chord const& b, double tol, Search const& search) {
    auto const [share_a, share_b] = nearest_shares(a, b);
    QEBvector const way_a = a.b - a.a, way_b = b.b - b.a;
    if ((a.a + way_a * share_a).distance_to_point(b.a + way_b * share_b) > a.bow + b.bow + tol) return;
    double const from_b = b.from + share_b * (b.to - b.from);
    search(a.from + share_a * (a.to - a.from), from_b);
    if ((way_a * way_b).len() > 0.5 * way_a.len() * way_b.len()) return;
    for (double s : {a.from, a.to}) {
        QEBposition const& end = s == a.from ? a.a : a.b;
        double const along = way_b.len_sq() > 0 ? std::clamp(dot(end - b.a, way_b) / way_b.len_sq(), 0.0, 1.0) : 0.0;
        search(s, b.from + along * (b.to - b.from));
    }
}

// Boundless lines are searched around the place where they are nearest to each other.
QEBinterval beside(straight const& line, straight const& other) {
    QEBvector const d1 = line.eval_deriv(0.0), d2 = other.eval_deriv(0.0), r = line.root - other.root;
    double const b = dot(d1, d2), det = d1.len_sq() * d2.len_sq() - b * b;
    double const at = det > 1e-20 * d1.len_sq() * d2.len_sq() ? (b * dot(d2, r) - d2.len_sq() * dot(d1, r)) / det : 0.0;
    return QEBinterval(at - 1.0, at + 1.0);
}

// Cuts both ranges to finite ones that still hold every place where the curves can meet. Only lines are boundless.
void cut_to_reach(curve const& c1, QEBinterval& range1, curve const& c2, QEBinterval& range2, double tol) {
    range1 = detail::own_part(c1, range1);
    range2 = detail::own_part(c2, range2);
    if (range1.is_finite() && !range2.is_finite()) {
        range2 = detail::usable_range(c2, range2, enlarge_box(c1.bound(range1), tol));
    } else if (range2.is_finite() && !range1.is_finite()) {
        range1 = detail::usable_range(c1, range1, enlarge_box(c2.bound(range2), tol));
    } else if (is_straight(&c1) && is_straight(&c2) && !range1.is_finite()) {
        auto const &line1 = static_cast<straight const&>(c1), &line2 = static_cast<straight const&>(c2);
        range1 = detail::common_part(range1, beside(line1, line2));
        range2 = detail::common_part(range2, beside(line2, line1));
    }
}

int chords_a_span() {
    option_header const* const careful = find_option("careful_curve_self_int_check");
    return careful && careful->value() && careful->as_int() == 0 ? 4 : 8;
}

} // namespace

curve_curve_int* d3_cu_cu_int(curve const& c1, QEBinterval const& asked1, curve const& c2, QEBinterval const& asked2,
                              double tol) {
    TOLMExceptionCheck("d3_cu_cu_int");
    if (c1.undefined() || c2.undefined()) return nullptr;
    double const within = detail::tolerance_or(tol, QEBresabs);
    QEBinterval range1 = asked1, range2 = asked2;
    cut_to_reach(c1, range1, c2, range2, within);
    if (!range1.is_finite() || range1.is_empty() || !range2.is_finite() || range2.is_empty()) return nullptr;

    constexpr int a_span = 8;
    polyline const line1 =
        make_polyline(detail::eval_of(c1), detail::stations(c1, range1.low(), range1.high(), a_span));
    polyline const line2 =
        make_polyline(detail::eval_of(c2), detail::stations(c2, range2.low(), range2.high(), a_span));
    meeting_list meetings(line1, line2, within);
    for_close_chords(line1, &line2, within, [&](int i, int j) {
        search_pair(line1.chords[i], line2.chords[j], within,
                    [&](double s, double t) { meetings.add(settle(line1, line2, line1.range, line2.range, s, t)); });
    });
    return meetings.records(false);
}

curve_curve_int* bs3_curve_self_int(bs3_curve_def* c) {
    TOLMExceptionCheck("bs3_curve_self_int");
    if (!c || !c->get_cur()) return nullptr;
    auto const& runs = c->get_cur()->runs;
    int const a_span = chords_a_span();
    std::vector<double> stations{runs.front().knot};
    for (std::size_t i = 1; i < runs.size(); ++i)
        for (int k = 1; k <= a_span; ++k)
            stations.push_back(runs[i - 1].knot + (runs[i].knot - runs[i - 1].knot) * k / a_span);

    polyline const line = make_polyline(detail::eval_of(*c->get_cur()), stations);
    std::vector<double> way{0.0}; // from the start to each chord
    for (chord const& piece : line.chords) way.push_back(way.back() + piece.a.distance_to_point(piece.b));
    bool const closes = line.chords.front().a.distance_to_point(line.chords.back().b) < QEBresabs;
    int const last = int(line.chords.size()) - 1;

    auto const range = [&line](int i) { return QEBinterval(line.chords[i].from, line.chords[i].to); };
    meeting_list meetings(line, line, QEBresabs);
    for_close_chords(line, nullptr, QEBresabs, [&](int i, int j) {
        double loop = way[j] - way[i + 1]; // what lies between the two chords
        if (closes) loop = std::min(loop, way[last + 1] - way[j + 1] + way[i]);
        if (!(loop > 0)) return;
        search_pair(line.chords[i], line.chords[j], QEBresabs, [&](double s, double t) {
            // Both sides of a sharp turn come within tolerance of each other without meeting.
            meeting const found = settle(line, line, range(i), range(j), s, t);
            if (found.gap < 1e-3 * loop) meetings.add(found);
        });
    });
    return meetings.records(true);
}
