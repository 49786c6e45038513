// All branches on which two surfaces meet.

#include <algorithm>
#include <memory>
#include <vector>

#include "platform/kernel/bspline/hits.h"
#include "platform/kernel/bspline/intersections.h"
#include "platform/kernel/bspline/plane_cuts.h"
#include "platform/kernel/bspline/sampling.h"
#include "platform/kernel/runtime/entry_check.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// Whether a curve comes into the box: pieces whose own box lies outside are ruled out, the others halved.
bool enters(curve const& c, QEBinterval const& over, QEBbox const& box, int depth = 0) {
    if (!detail::overlap(c.bound(over), box)) return false;
    if (depth == 20 || box >> c.eval_position(over.mid_pt())) return true;
    return enters(c, QEBinterval(over.low(), over.mid_pt()), box, depth + 1) ||
           enters(c, QEBinterval(over.mid_pt(), over.high()), box, depth + 1);
}

bool enters(curve const& c, QEBbox const& box) {
    QEBinterval const near = detail::usable_range(c, QEBinterval(0.0, 0.0, QEBinterval::boundless), box);
    return !near.is_empty() && enters(c, near, box);
}

struct branch {
    std::vector<detail::trace_point> points;
    std::unique_ptr<curve> shape;

    // The chords tell in most cases; only what lies near one is measured against the curve.
    bool holds(QEBposition const& p) const {
        for (std::size_t i = 1; i < points.size(); ++i)
            if (detail::passes(points[i - 1], points[i], p) && shape->test_point_tol(p, 10 * QEBresabs)) return true;
        return false;
    }
};

// Follows the branches on which the given points lie, each of them once.
class branch_search {
public:
    branch_search(surface const& s1, surface const& s2, QEBbox const& box) : m_s1(s1), m_s2(s2), m_box(box) {}

    void from(QEBposition const& p) {
        if (std::any_of(m_branches.begin(), m_branches.end(), [&](branch const& b) { return b.holds(p); })) return;
        detail::trace_point start;
        if (!detail::meeting_near(m_s1, m_s2, p, start)) return;

        branch found;
        found.points = detail::trace_both_ways(m_s1, m_s2, start, m_box);
        double const length = detail::length_of(found.points);
        if (length < 10 * QEBresabs) return; // the surfaces meet at a corner only
        found.shape.reset(detail::curve_through(m_s1, m_s2, found.points, 0.0, length));
        if (found.shape) m_branches.push_back(std::move(found));
    }

    std::vector<std::unique_ptr<curve>> curves() {
        std::vector<std::unique_ptr<curve>> result;
        for (branch& b : m_branches) result.push_back(std::move(b.shape));
        return result;
    }

private:
    surface const &m_s1, &m_s2;
    QEBbox m_box;
    std::vector<branch> m_branches;
};

// Starts where one parameter line of a surface meets the other surface.
void follow_hits(curve const* line, QEBinterval const& range, surface const& other, QEBbox const& box,
                 branch_search& search) {
    if (!line) return;
    for (curve_surf_int const& hit : detail::take_hits(d3_cu_sf_int(*line, range, other, box, QEBresabs)))
        search.from(hit.point);
}

void follow_lines(surface const& s, surface const& other, QEBbox const& box, branch_search& search) {
    constexpr int lines = 17;
    QEBpar_box const range = s.param_range(box);
    for (int i = 0; i < lines; ++i) {
        double const share = double(i) / (lines - 1);
        std::unique_ptr<curve> const along_u(s.u_param_line(range.v_range().interpolate(share)));
        follow_hits(along_u.get(), range.u_range(), other, box, search);
        std::unique_ptr<curve> const along_v(s.v_param_line(range.u_range().interpolate(share)));
        follow_hits(along_v.get(), range.v_range(), other, box, search);
    }
}

std::vector<std::unique_ptr<curve>> traced_branches(surface const& s1, surface const& s2, QEBbox const& box,
                                                    QEBposition const* help, bool all) {
    branch_search search(s1, s2, box);
    if (help) search.from(*help);
    if (!all) return search.curves();
    follow_lines(s1, s2, box, search);
    follow_lines(s2, s1, box, search); // a small surface may lie between two lines of a large one
    return search.curves();
}

} // namespace

surf_surf_int* d3_sf_sf_int(surface const& s1, surface const& s2, QEBbox const& asked, double fit,
                            QEBposition const* help, int completeness, int, double, double, int) {
    TOLMExceptionCheck("d3_sf_sf_int");
    if (asked.is_empty()) return nullptr;
    // Two faces mostly meet on the border of the box that both fill.
    QEBbox const box = enlarge_box(asked, std::max(fit, QEBresabs));
    std::vector<std::unique_ptr<curve>> curves;
    if (auto cuts = detail::plane_cuts(s1, s2)) {
        for (auto& cut : *cuts)
            if (enters(*cut, box)) curves.push_back(std::move(cut));
    } else {
        curves = traced_branches(s1, s2, box, help, completeness > 0);
    }

    std::vector<std::unique_ptr<surf_surf_int>> records(curves.size());
    for (auto& record : records) record = std::make_unique<surf_surf_int>();
    for (std::size_t i = 0; i < curves.size(); ++i) records[i]->cur = curves[i].release();
    return detail::chain(records);
}

void delete_surf_surf_ints(surf_surf_int* list) {
    while (list) {
        surf_surf_int* const next = list->next;
        delete list->cur;
        delete list;
        list = next;
    }
}

void sg_delete_ss_list(surf_surf_int* list) {
    TOLMExceptionCheck("sg_delete_ss_list");
    delete_surf_surf_ints(list);
}
