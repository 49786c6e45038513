/*
 * Finds which stretch of a closed or open curve leads from a corner up to a pole, and gives the
 * edge the matching vertices and sense. The loop tells which side goes up, the surface tells which
 * poles the curve meets, and from the corner there is at most one way in either direction. The
 * told domain, or the face's orientation at the corner, picks between them. The edge is changed
 * only after that choice. Ask mayLeadToPole first, for endSeamAtPole takes a side that goes up for
 * granted.
 */
#include "geometry_import/curves/seam_to_pole.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "geometry_import/curves/ko_edgefit.h"
#include "geometry_import/curves/settle_edge.h"
#include "geometry_import/curves/stretches.h"
#include "model/walks.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/tracks.h"

namespace {

// The side that leads up to the pole, where the loop turns back along the edge; null: there is none.
COEDGE const* wayUp(EDGE const* edge) {
    for (COEDGE const* const side : linked(edge->coedge(), &COEDGE::partner))
        if (COEDGE const* const next = side->next(); next && next != side && next->edge() == edge) return side;
    return nullptr;
}

// From a place of the curve to a pole, up or down its parameters.
struct Way {
    // Parameters of the curve. The way runs down them if to is less than from, and over the
    // closure to may lie outside the curve's own range.
    double from, to;
    QEBposition pole;

    double length() const { return std::abs(to - from); }
    QEBinterval range() const { return {std::min(from, to), std::max(from, to)}; }
};

class Seam {
public:
    // Keeps references to the surface and the curve, so neither may be replaced while this object
    // is in use.
    Seam(COEDGE const* up, double reach)
        : up_(up), ground_(*detail::surface_of(up)), shape_(*detail::curve_of(up->edge())), reach_(reach),
          turn_(shape_.closed() && shape_.param_range().is_finite() ? shape_.param_range().length() : 0.0) {
        // Only poles that the curve reaches count, each with its parameter there.
        for (detail::singular_line const& pole : detail::singular_lines(ground_))
            if (double const t = shape_.param(pole.point); pole.holds(shape_.eval_position(t), reach))
                poles_.push_back({t, pole.point});
    }

    // To the first pole either way.
    std::vector<Way> waysFrom(double start) const {
        std::vector<Way> ways;
        for (int const sense : {1, -1}) {
            std::optional<Way> nearest;
            for (auto const& [t, place] : poles_) {
                double length = sense * (t - start);
                // Wraps the length into one turn: with a turn of 6, a start at 5 and a pole at 1,
                // the way up is -4 + 6 = 2 long and ends at 7, the way down is 4 long and ends at
                // 1.
                if (turn_ > 0.0) length -= turn_ * std::floor(length / turn_);
                Way const way{start, start + sense * length, place};
                // A pole at the start itself has length 0 and is no goal, so a way from one pole
                // leads on to another.
                if (length > 0.0 && (!nearest || length < nearest->length())) nearest = way;
            }
            if (nearest) ways.push_back(*nearest);
        }
        return ways;
    }

    bool isTold(Way const& way, QEBinterval const& domain) const {
        auto const meets = [&](double told, double t) {
            return placeAt(shape_, told).distance_to_point(placeAt(shape_, t)) <= reach_;
        };
        // Both ways may end at the same pole, so the middles are compared, not the ends.
        return meets(domain.mid_pt(), way.range().mid_pt());
    }

    // The face is at the left of the side that leads to the seam.
    bool leadsInto(Way const& way) const {
        COEDGE const* const before = up_->previous();
        QEBposition const corner = shape_.eval_position(way.from);
        double const t = before->param_range().interpolate(0.98);
        // The edge counts its parameters against a reversed coedge, hence the minus.
        QEBvector const along = corner - before->edge()->position_at(before->sense() ? -t : t);
        QEBvector const ahead = placeAt(shape_, std::lerp(way.from, way.to, 0.02)) - corner;
        QEBvector const outwards = ground_.unit_normal(ground_.param(corner));
        // Normal times direction points to the left: (0,0,1) by (1,0,0) gives (0,1,0). On a
        // reversed face the inside is at the right.
        return (dot(outwards * along, ahead) > 0.0) == (up_->loop()->face()->sense() == 0);
    }

    // Whether the side that leads to the seam is right: then the face behind it is whole.
    bool isFramed() const {
        COEDGE const* const other = otherSide(up_->previous());
        return other && other->loop() && other->loop()->face() != up_->loop()->face() &&
               detail::loop_check(other->loop()->face()).is_sound;
    }

    curve const& shape() const { return shape_; }
    std::vector<std::pair<double, QEBposition>> const& poles() const { return poles_; }

private:
    COEDGE const* up_;
    surface const& ground_;
    curve const& shape_;
    double reach_;
    double turn_; // 0: the curve doesn't close
    std::vector<std::pair<double, QEBposition>> poles_;
};

} // namespace

bool mayLeadToPole(EDGE const* edge) {
    if (edge->start() || edge->end() || !detail::curve_of(edge)) return false;
    COEDGE const* const up = wayUp(edge);
    surface const* const ground = up ? detail::surface_of(up) : nullptr;
    return ground && !detail::singular_lines(*ground).empty();
}

std::optional<QEBinterval> endSeamAtPole(EDGE* edge, QEBinterval const& domain, double reach) {
    COEDGE const* const up = wayUp(edge);
    Seam const seam(up, reach);
    if (seam.poles().empty()) return {};

    // A ball's seam begins at the other pole.
    COEDGE const* const before = up->previous();
    // If the seam itself comes before, the loop offers no corner, and the way starts at the first
    // pole found.
    VERTEX* corner = before->edge() == edge ? nullptr : before->end();
    std::vector<Way> ways;
    if (corner) {
        if (!corner->geometry()) return {};
        ways = seam.waysFrom(seam.shape().param(corner->geometry()->coords()));
    } else if (before->edge() == edge) {
        ways = seam.waysFrom(seam.poles().front().first);
    }
    if (ways.empty()) return {};

    auto chosen = std::ranges::find_if(ways, [&](Way const& way) { return seam.isTold(way, domain); });
    // A sound face behind the neighbour outweighs the told domain; if no way leads inside, the
    // told one stays.
    if (corner && (chosen == ways.end() || seam.isFramed()))
        if (auto const inside = std::ranges::find_if(ways, [&](Way const& way) { return seam.leadsInto(way); });
            inside != ways.end())
            chosen = inside;
    if (chosen == ways.end()) chosen = ways.begin();

    if (!corner) corner = new VERTEX(new APOINT(seam.shape().eval_position(chosen->from)));
    VERTEX* const tip = new VERTEX(new APOINT(chosen->pole));
    bool const isForward = up->sense() == 0;
    edge->set_start(isForward ? corner : tip);
    edge->set_end(isForward ? tip : corner);
    for (VERTEX* const vertex : {corner, tip}) vertex->add_edge(edge);
    // With the side up along the edge, a way from 5 to 7 gives sense 0, one from 5 to 1 gives 1.
    // Against the edge it is the other way round, as the edge then starts at the tip.
    edge->set_sense(isForward != (chosen->to > chosen->from));
    return chosen->range();
}
