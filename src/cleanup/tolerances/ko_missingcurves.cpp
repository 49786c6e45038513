// Edges that come without a curve get the one along which their two faces meet.

#include <algorithm>
#include <cmath>
#include <deque>
#include <memory>
#include <unordered_map>
#include <vector>

#include "cleanup/tolerances/ko_bodytagUtils.h"
#include "platform/kernel/bspline/intersections.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// Both, or none.
std::vector<FACE*> facesBeside(EDGE const* edge) {
    std::vector<FACE*> faces;
    for (COEDGE const* const side : detail::ring(edge))
        if (FACE* const face = side->loop() ? side->loop()->face() : nullptr;
            face && std::ranges::find(faces, face) == faces.end())
            faces.push_back(face);
    bool const canMeet = faces.size() == 2 && detail::surface_of(faces[0]) && detail::surface_of(faces[1]);
    return canMeet ? faces : std::vector<FACE*>();
}

struct ChainDeleter {
    void operator()(surf_surf_int* chain) const { delete_surf_surf_ints(chain); }
};
using Branches = std::unique_ptr<surf_surf_int, ChainDeleter>;

// Faces whose rims have no curves yet are boxed by their vertices alone. The lines on which their surfaces close
// through the edge's own vertex show how far they reach.
QEBbox reachOf(EDGE const* edge, std::vector<FACE*> const& faces) {
    QEBbox reach = get_face_box(faces[0]) | get_face_box(faces[1]);
    if (!edge->start() || !edge->start()->geometry()) return reach;
    for (FACE* const face : faces) {
        surface const& ground = *detail::surface_of(face);
        QEBpar_pos const uv = ground.param(edge->start()->geometry()->coords());
        auto const add = [&](bool isClosed, curve* line, QEBinterval const& range) {
            std::unique_ptr<curve> const owned(line);
            if (isClosed && line && range.is_finite()) reach |= line->bound(range);
        };
        add(ground.closed_u(), ground.u_param_line(uv.v), ground.param_range_u());
        add(ground.closed_v(), ground.v_param_line(uv.u), ground.param_range_v());
    }
    return reach;
}

bool haveEndPoints(EDGE const* edge) {
    return edge->start() && edge->end() && edge->start()->geometry() && edge->end()->geometry();
}

// The branch on which both vertices lie; null: none does.
curve const* branchThrough(EDGE const* edge, surf_surf_int const* branches) {
    auto const holds = [](curve const* along, VERTEX const* end) {
        return along->test_point_tol(end->geometry()->coords(), QEBresfit);
    };
    for (surf_surf_int const* branch = branches; branch && branch->cur; branch = branch->next)
        if (holds(branch->cur, edge->start()) && holds(branch->cur, edge->end())) return branch->cur;
    return nullptr;
}

std::unique_ptr<curve> branchFor(EDGE const* edge, std::vector<FACE*> const& faces) {
    auto const copied = [](curve const* found) {
        return std::unique_ptr<curve>(found ? found->copy_curve() : nullptr);
    };
    QEBbox const reach = reachOf(edge, faces);
    auto const branches = [&](QEBposition const* help, int completeness) {
        surf_surf_int* found = nullptr;
        api_block([&] {
            found = d3_sf_sf_int(*detail::surface_of(faces[0]), *detail::surface_of(faces[1]), reach, QEBresfit, help,
                                 completeness);
        });
        return Branches(found);
    };
    if (haveEndPoints(edge)) {
        QEBposition const start = edge->start()->geometry()->coords();
        if (auto found = copied(branchThrough(edge, branches(&start, 0).get()))) return found;
    }
    Branches const all = branches(nullptr, 6);
    if (!all || !all->next) return copied(all ? all->cur : nullptr); // the only one there is needs no proof
    return haveEndPoints(edge) ? copied(branchThrough(edge, all.get())) : nullptr;
}

void lay(EDGE* edge, curve const& along, int sense) {
    edge->set_geometry(make_curve(along));
    edge->set_sense(sense);
    for (COEDGE* const side : detail::ring(edge)) side->set_geometry(nullptr); // it goes by the curve that was missing
}

// A closed curve leads both ways from vertex to vertex, and only one of them bounds both faces. What bounds a face is
// known when all its rims run the right way, so all that wait for an answer are tried together: in the border, and in
// one more loop at a time.
class ClosedRims {
public:
    void add(EDGE* edge, std::unique_ptr<curve> along) {
        edge->set_geometry(make_curve(*along));
        waiting_.emplace(edge, std::move(along));
        queue_.push_back(edge);
    }

    void settle() {
        for (; !queue_.empty(); queue_.pop_front()) {
            EDGE* const edge = queue_.front();
            for (FACE* const face : facesBeside(edge))
                if (waiting_.contains(edge)) settleIn(face, edge);
        }
        for (auto const& [edge, along] : waiting_) edge->set_geometry(nullptr); // nobody can tell
    }

private:
    void settleIn(FACE* face, EDGE* edge) {
        LOOP* const border = borderOf(face);
        std::vector<LOOP*> loops{border};
        for (COEDGE const* const side : detail::ring(edge))
            if (side->loop()->face() == face && side->loop() != border) loops.push_back(side->loop());
        if (settleIn(face, loops) || loops.size() > 1) return;
        if (LOOP* const other = border != face->loop() ? face->loop() : border->next(); other && !other->next())
            settleIn(face, {border, other}); // the two ends of a band
    }

    bool settleIn(FACE* face, std::vector<LOOP*> const& loops) {
        std::vector<EDGE*> open;
        for (LOOP* const loop : loops)
            for (COEDGE const* const side : detail::ring(loop))
                if (waiting_.contains(side->edge()) && std::ranges::find(open, side->edge()) == open.end())
                    open.push_back(side->edge());
        std::size_t constexpr most = 4; // each doubles the trials
        if (open.empty() || open.size() > most) return false;
        int right = 0, count = 0;
        for (int senses = 0; senses < 1 << open.size(); ++senses)
            if (isBoundBy(face, loops, open, senses)) right = senses, ++count;
        if (count != 1) return false;
        for (std::size_t i = 0; i < open.size(); ++i) {
            lay(open[i], *waiting_.at(open[i]), right >> i & 1);
            waiting_.erase(open[i]);
        }
        for (EDGE* const each : open) // the faces on their other sides know more now
            for (COEDGE const* const side : detail::ring(each))
                for (COEDGE const* const other : detail::ring(side->loop()))
                    if (waiting_.contains(other->edge())) queue_.push_back(other->edge());
        return true;
    }

    bool isBoundBy(FACE* face, std::vector<LOOP*> const& loops, std::vector<EDGE*> const& open, int senses) const {
        struct only_a_trial {};
        bool isBound = false;
        try {
            all_or_nothing([&] {
                for (std::size_t i = 0; i < open.size(); ++i) lay(open[i], *waiting_.at(open[i]), senses >> i & 1);
                detail::set_parts(face, loops);
                int counts[5];
                isBound = api_check_face_loops(face, counts).ok();
                throw only_a_trial();
            });
        } catch (only_a_trial const&) {
        }
        return isBound;
    }

    // The largest loop.
    LOOP* borderOf(FACE* face) {
        LOOP*& border = borders_[face];
        double size = -1.0;
        if (!border)
            for (LOOP* const loop : detail::chain(face->loop()))
                if (double const own = get_loop_box(loop).diagonal(); own > size) border = loop, size = own;
        return border;
    }

    std::unordered_map<EDGE*, std::unique_ptr<curve>> waiting_;
    std::unordered_map<FACE*, LOOP*> borders_;
    std::deque<EDGE*> queue_;
};

} // namespace

bool ko_lacks_curve(EDGE const* edge) {
    return !edge->geometry() && (edge->start() != edge->end() || !facesBeside(edge).empty()); // else it is a point
}

void ko_add_curves(ENTITY_LIST const& edges) {
    ClosedRims rims;
    ENTITY_LIST sides;
    for (ENTITY* const each : edges)
        error_trap([&] {
            auto* const edge = static_cast<EDGE*>(each);
            std::vector<FACE*> const faces = edge->geometry() ? std::vector<FACE*>() : facesBeside(edge);
            std::unique_ptr<curve> along = faces.empty() ? nullptr : branchFor(edge, faces);
            if (!along) return;
            for (COEDGE* const side : detail::ring(edge)) sides.add(side);
            if (along->closed()) return rims.add(edge, std::move(along));
            bool const isBackwards = haveEndPoints(edge) && along->param(edge->start()->geometry()->coords()) >
                                                                along->param(edge->end()->geometry()->coords());
            lay(edge, *along, isBackwards);
        });
    rims.settle();
    for (ENTITY* const side : ENTITY_LIST(sides))
        if (!static_cast<COEDGE*>(side)->edge()->geometry()) sides.remove(side);
    ko_renew_pcurves(sides);
}

bool AddCurveToEdge(EDGE* edge) {
    if (!edge || facesBeside(edge).empty()) return false;
    ENTITY_LIST alone;
    alone.add(edge);
    struct none_found {};
    try {
        all_or_nothing([&] {
            edge->set_geometry(nullptr);
            ko_add_curves(alone);
            if (!edge->geometry()) throw none_found();
        });
    } catch (none_found const&) { // the curve that is there stays
        return edge->geometry() != nullptr;
    }
    return true;
}
