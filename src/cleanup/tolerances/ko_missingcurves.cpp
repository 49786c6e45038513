// Edges that come without a curve get the one along which their two faces meet.

#include <algorithm>
#include <cmath>
#include <deque>
#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "cleanup/loops/ko_neighbours.h"
#include "cleanup/tolerances/ko_bodytagUtils.h"
#include "foundation/trial.h"
#include "foundation/units.h"
#include "geometry_import/curves/edge_ends.h"
#include "model/walks.h"
#include "platform/kernel/bspline/common_lines.h"
#include "platform/kernel/bspline/intersections.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/modelling/volumes.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// Both, or none. A seam has the same one twice.
std::vector<FACE*> facesBeside(EDGE const* edge) {
    std::vector<FACE*> faces;
    for (COEDGE const* const side : detail::ring(edge))
        if (FACE* const face = side->loop() ? side->loop()->face() : nullptr;
            face && std::ranges::find(faces, face) == faces.end())
            faces.push_back(face);
    if (faces.size() == 1 && detail::ring(edge).size() == 2) faces.push_back(faces[0]);
    bool const canMeet = faces.size() == 2 && detail::surface_of(faces[0]) && detail::surface_of(faces[1]);
    return canMeet ? faces : std::vector<FACE*>();
}

bool isSeam(EDGE const* edge) {
    std::vector<FACE*> const faces = facesBeside(edge);
    return !faces.empty() && faces[0] == faces[1];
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

using Curves = std::vector<std::unique_ptr<curve>>;

// How many of its vertices lie on the branch. A closed edge needs a closed one.
int endsOn(curve const* branch, EDGE const* edge) {
    if (edge->start() == edge->end() && !branch->closed()) return 0;
    // Vertices may lie a little beside the curve that is missing.
    double const apart = edge->start()->geometry()->coords().distance_to_point(edge->end()->geometry()->coords());
    double const reach = std::max(QEBresfit, std::min(0.02 * ko_millimetre(), 0.01 * apart));
    auto const holds = [&](VERTEX const* end) {
        return branch->test_point_tol(end->geometry()->coords(), reach) ? 1 : 0;
    };
    return holds(edge->start()) + holds(edge->end());
}

bool runsAlong(EDGE const* edge, curve const& branch, curve const& other) {
    QEBinterval const whole = branch.param_range();
    double const first = branch.closed() ? whole.low() : branch.param(edge->start()->geometry()->coords());
    double const last = branch.closed() ? whole.high() : branch.param(edge->end()->geometry()->coords());
    return std::ranges::all_of(std::initializer_list<double>{0.2, 0.5, 0.7}, [&](double share) {
        return other.test_point_tol(branch.eval_position(std::lerp(first, last, share)), QEBresfit);
    });
}

// The branches on which both vertices lie: several where they cross there, as those of two equal pipes do.
Curves branchesThrough(EDGE const* edge, surf_surf_int const* branches) {
    Curves through;
    for (surf_surf_int const* branch = branches; branch && branch->cur; branch = branch->next)
        if (endsOn(branch->cur, edge) == 2 && std::ranges::none_of(through, [&](auto const& known) {
                return runsAlong(edge, *branch->cur, *known); // found twice, as where surfaces touch
            }))
            through.emplace_back(branch->cur->copy_curve());
    return through;
}

// One leads from a vertex out of the reach, so that it may be the edge's own.
bool areCutShort(EDGE const* edge, surf_surf_int const* branches) {
    for (surf_surf_int const* branch = branches; branch && branch->cur; branch = branch->next)
        if (endsOn(branch->cur, edge) == 1) return true;
    return false;
}

// Branches that cross do so where their surfaces touch. Beside such a point a search finds any one of them.
bool touchNear(QEBposition const& p, std::vector<FACE*> const& faces) {
    auto const normal = [&](FACE* face) {
        surface const& ground = *detail::surface_of(face);
        return ground.unit_normal(ground.param(p));
    };
    return (normal(faces[0]) * normal(faces[1])).len() < 0.01;
}

Curves branchesFor(EDGE const* edge, std::vector<FACE*> const& faces) {
    QEBbox reach = reachOf(edge, faces);
    auto const branches = [&](QEBposition const* help, int completeness) {
        surf_surf_int* found = nullptr;
        api_block([&] {
            found = d3_sf_sf_int(*detail::surface_of(faces[0]), *detail::surface_of(faces[1]), reach, QEBresfit, help,
                                 completeness);
        });
        return Branches(found);
    };
    if (haveEndPoints(edge)) {
        QEBposition const start = edge->start()->geometry()->coords(), end = edge->end()->geometry()->coords();
        auto const lines = [&](double largestLean) {
            return detail::common_lines(*detail::surface_of(faces[0]), *detail::surface_of(faces[1]), start, end,
                                        0.01 * ko_millimetre(), largestLean);
        };
        if (Curves found = lines(0.1); !found.empty() || faces[0] == faces[1]) return found;
        if (!touchNear(start, faces))
            if (Curves found = branchesThrough(edge, branches(&start, 0).get()); !found.empty()) return found;
        // Surfaces that are a little off may meet beside the vertices.
        if (Curves found = lines(1); !found.empty()) return found;
    }
    Branches all = branches(nullptr, 6);
    for (int i = 0; i < 2 && all && all->next && haveEndPoints(edge) && areCutShort(edge, all.get()); ++i) {
        reach = enlarge_box(reach, reach.diagonal());
        all = branches(nullptr, 6);
    }
    if (all && all->next) return haveEndPoints(edge) ? branchesThrough(edge, all.get()) : Curves();
    Curves only; // it needs no proof
    if (all && all->cur) only.emplace_back(all->cur->copy_curve());
    return only;
}

void lay(EDGE* edge, curve const& along, int sense) {
    edge->set_geometry(make_curve(along));
    edge->set_sense(sense);
    QEBinterval const whole = along.param_range(), range = detail::curve_range(edge);
    // A vertex may lie beside the pole at which the curve ends.
    if (!along.periodic() && whole.is_finite() && !(whole >> range)) {
        QEBinterval const kept(std::max(range.low(), whole.low()), std::min(range.high(), whole.high()));
        edge->set_param_range(sense ? -kept : kept);
    }
    for (COEDGE* const side : detail::ring(edge)) side->set_geometry(nullptr); // it goes by the curve that was missing
}

struct Way {
    std::shared_ptr<curve const> along;
    int sense;
};

// A closed curve leads both ways from vertex to vertex.
std::vector<Way> waysOf(EDGE const* edge, Curves branches) {
    std::vector<Way> ways;
    for (std::unique_ptr<curve>& branch : branches) {
        std::shared_ptr<curve const> const along = std::move(branch);
        bool const isBackwards =
            !along->closed() && haveEndPoints(edge) &&
            along->param(edge->start()->geometry()->coords()) > along->param(edge->end()->geometry()->coords());
        ways.push_back({along, isBackwards});
        if (along->closed()) ways.push_back({along, 1});
    }
    return ways;
}

// From an end of a coedge back along its edge.
QEBvector wayFrom(COEDGE const* side, bool isEnd) {
    EDGE const* const edge = side->edge();
    bool const isLast = isEnd != (side->sense() != 0); // of the edge itself
    double const t = isLast ? edge->end_param() : edge->start_param();
    QEBvector const along = detail::curve_of(edge)->eval_deriv(edge->sense() ? -t : t);
    return isLast != (edge->sense() != 0) ? -along : along;
}

bool foldsBack(EDGE const* edge) {
    auto const meetAlongside = [](COEDGE const* before, COEDGE const* behind) {
        if (!before || !behind || before->edge() == behind->edge()) return false; // a seam's two sides, or a ring
        if (!detail::curve_of(before->edge()) || !detail::curve_of(behind->edge())) return false;
        QEBvector const back = wayFrom(before, true), on = wayFrom(behind, false);
        return dot(back, on) > 0.99 * back.len() * on.len();
    };
    return std::ranges::any_of(detail::ring(edge), [&](COEDGE const* side) {
        return meetAlongside(side->previous(), side) || meetAlongside(side, side->next());
    });
}

// Only one way from vertex to vertex bounds both faces. What bounds a face is known when all its rims run the right
// way, so all that wait for an answer are tried together: in the border, and in one more loop at a time. Where branches
// cross, a face can look right on the wrong one, so that both faces must be, with all their loops.
//
// Rims and arcs that have a curve, but don't bound their faces, may be doubted as well: their sense may be wrong. The
// fewest of them turn, and stay as they are if that doesn't help.
class OpenRims {
public:
    void add(EDGE* edge, std::vector<Way> ways) {
        edge->set_geometry(make_curve(*ways[0].along));
        wait(edge, std::move(ways));
    }

    void doubt(EDGE* edge) {
        if (waiting_.contains(edge)) return;
        std::shared_ptr<curve> const along(detail::curve_of(edge)->copy_curve());
        along->unlimit(); // it ends with the arc that was told
        doubted_.insert(edge);
        wait(edge, {{along, edge->sense()}, {along, !edge->sense()}});
    }

    // Those without a curve come first; what they are given shows which others to doubt.
    void settle() {
        for (; !queue_.empty(); queue_.pop_front()) {
            EDGE* const edge = queue_.front();
            if (waiting_.contains(edge) && isAtCrossing(edge)) settleAtCrossing(edge);
            for (FACE* const face : facesBeside(edge))
                if (waiting_.contains(edge) && !(doubted_.contains(edge) && is_plane(detail::surface_of(face))))
                    settleIn(face, edge);
        }
    }

    std::vector<EDGE*> const& turned() const { return turned_; }

    void giveUp() {
        for (auto const& [edge, ways] : waiting_)
            if (!doubted_.contains(edge)) edge->set_geometry(nullptr); // nobody can tell
    }

private:
    using Choice = std::vector<Way>; // one for each edge

    void wait(EDGE* edge, std::vector<Way> ways) {
        waiting_.emplace(edge, std::move(ways));
        queue_.push_back(edge);
    }

    bool isAtCrossing(EDGE* edge) const {
        std::vector<Way> const& ways = waiting_.at(edge);
        return ways.front().along != ways.back().along;
    }

    void settleAtCrossing(EDGE* edge) {
        std::vector<FACE*> const faces = facesBeside(edge);
        std::vector<EDGE*> open{edge};
        for (FACE* const face : faces) addOpen(detail::chain(face->loop()), open);
        std::vector<Way> right;
        int fewest = static_cast<int>(open.size());
        for (Choice const& choice : choicesFor(open)) {
            int const turned = countTurned(open, choice);
            bool const isKnown = turned == fewest && !right.empty() && right[0].along == choice[0].along &&
                                 right[0].sense == choice[0].sense;
            if (turned > fewest || isKnown || !std::ranges::all_of(faces, [&](FACE* face) {
                    return fitOf(face, detail::chain(face->loop()), open, choice) != Fit::none;
                }))
                continue;
            if (turned < fewest) right.clear();
            fewest = turned;
            right.push_back(choice[0]);
        }
        if (right.size() == 1) settleOn({edge}, right);
    }

    void settleIn(FACE* face, EDGE* edge) {
        LOOP* const border = borderOf(face);
        std::vector<LOOP*> const loops = loopsWith(face, {edge});
        if (settleIn(face, loops) || loops.size() > 1) return;
        if (LOOP* const other = border != face->loop() ? face->loop() : border->next(); other && !other->next())
            settleIn(face, {border, other}); // the two ends of a band
    }

    bool settleIn(FACE* face, std::vector<LOOP*> const& loops) {
        std::vector<EDGE*> open;
        addOpen(loops, open);
        if (open.empty() || std::ranges::any_of(open, [&](EDGE* each) { return isAtCrossing(each); })) return false;
        // A doubted edge must bound the faces on its other side, too. The two rims of a ring that is cut in two may
        // then do so in two ways, and the body is the same.
        bool const isDoubted = std::ranges::any_of(open, [&](EDGE* each) { return doubted_.contains(each); });
        std::vector<FACE*> const others = isDoubted ? facesBehind(face, open) : std::vector<FACE*>();
        Choice right;
        int count = 0;
        std::pair best(Fit::folded, -static_cast<int>(open.size()));
        for (Choice const& choice : choicesFor(open)) {
            if (countTurned(open, choice, true) > 1) continue; // rather the sense of a face is wrong
            std::pair const fit(fitOf(face, loops, open, choice), -countTurned(open, choice));
            if (fit < best || !std::ranges::all_of(others, [&](FACE* other) {
                    return fitOf(other, loopsWith(other, open), open, choice) != Fit::none;
                }))
                continue;
            count = fit > best ? 1 : count + 1;
            best = fit;
            right = choice;
        }
        bool const isSameAnyway = isDoubted && others.size() <= 1 && best.second < 0;
        if (count != 1 && !(count > 1 && isSameAnyway)) return false;
        settleOn(open, right);
        return true;
    }

    int countTurned(std::vector<EDGE*> const& open, Choice const& choice, bool arcsOnly = false) const {
        int turned = 0;
        for (std::size_t i = 0; i < open.size(); ++i)
            turned += doubted_.contains(open[i]) && choice[i].sense != open[i]->sense() &&
                      !(arcsOnly && open[i]->start() == open[i]->end());
        return turned;
    }

    std::vector<FACE*> facesBehind(FACE const* face, std::vector<EDGE*> const& open) const {
        std::vector<FACE*> behind;
        for (EDGE const* const edge : open)
            for (FACE* const other : facesBeside(edge))
                if (other != face && std::ranges::find(behind, other) == behind.end()) behind.push_back(other);
        return behind;
    }

    std::vector<LOOP*> loopsWith(FACE* face, std::vector<EDGE*> const& open) {
        std::vector<LOOP*> loops{borderOf(face)};
        for (EDGE const* const edge : open)
            for (COEDGE const* const side : detail::ring(edge))
                if (side->loop()->face() == face && std::ranges::find(loops, side->loop()) == loops.end())
                    loops.push_back(side->loop());
        return loops;
    }

    void addOpen(std::vector<LOOP*> const& loops, std::vector<EDGE*>& open) const {
        for (LOOP* const loop : loops)
            for (COEDGE const* const side : detail::ring(loop))
                if (waiting_.contains(side->edge()) && std::ranges::find(open, side->edge()) == open.end())
                    open.push_back(side->edge());
    }

    // None: there are too many.
    std::vector<Choice> choicesFor(std::vector<EDGE*> const& open) const {
        std::size_t constexpr most = 16;
        std::vector<Choice> choices(1);
        for (EDGE* const each : open) {
            std::vector<Choice> longer;
            for (Choice const& choice : choices)
                for (Way const& way : waiting_.at(each)) {
                    longer.push_back(choice);
                    longer.back().push_back(way);
                }
            if (longer.size() > most) return {};
            choices = std::move(longer);
        }
        return choices;
    }

    void settleOn(std::vector<EDGE*> const& edges, Choice const& right) {
        for (std::size_t i = 0; i < edges.size(); ++i) {
            bool const isTurned = doubted_.contains(edges[i]) && edges[i]->sense() != right[i].sense;
            if (isTurned) turned_.push_back(edges[i]);
            if (isTurned || !doubted_.contains(edges[i])) lay(edges[i], *right[i].along, right[i].sense);
            waiting_.erase(edges[i]);
        }
        for (EDGE* const each : edges) // the faces on their other sides know more now
            for (COEDGE const* const side : detail::ring(each))
                for (COEDGE const* const other : detail::ring(side->loop()))
                    if (waiting_.contains(other->edge())) queue_.push_back(other->edge());
    }

    // How a choice bounds a face. Where a loop folds back on itself it may, but the other way round is the likely one:
    // from a fillet's end the wrong arc leads back along the edge before it.
    enum class Fit { none, folded, smooth };

    Fit fitOf(FACE* face, std::vector<LOOP*> const& loops, std::vector<EDGE*> const& open, Choice const& choice) const {
        Fit fit = Fit::none;
        ko_keep_if([&] {
            for (std::size_t i = 0; i < open.size(); ++i) lay(open[i], *choice[i].along, choice[i].sense);
            detail::set_parts(face, loops);
            int counts[5]; // the second are holes
            bool isBound = api_check_face_loops(face, counts).ok();
            // Round a ring a seam can lead two ways, but only one through the face, and not through what it leaves.
            if (std::ranges::any_of(open, isSeam)) isBound &= counts[0] + counts[2] + counts[3] > 0;
            if (isBound) fit = std::ranges::any_of(open, foldsBack) ? Fit::folded : Fit::smooth;
            return false; // only a trial
        });
        return fit;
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

    std::unordered_map<EDGE*, std::vector<Way>> waiting_;
    std::unordered_set<EDGE*> doubted_;
    std::vector<EDGE*> turned_;
    std::unordered_map<FACE*, LOOP*> borders_;
    std::deque<EDGE*> queue_;
};

} // namespace

bool ko_lacks_curve(EDGE const* edge) {
    return !edge->geometry() && (edge->start() != edge->end() || detail::ring(edge).size() > 1); // else it is a point
}

namespace {

// With the other sense the face would turn its solid inside out.
bool needsItsSense(FACE* face) {
    SHELL const* const shell = face->shell();
    if (!shell || !shell->is_closed()) return false;
    double volume = 0.0;
    ko_keep_if([&] {
        face->set_sense(!face->sense());
        volume = detail::enclosed_volume(detail::chain(shell->face()), 0.01);
        return false; // only a trial
    });
    return volume < 0.0;
}

bool wouldBeBoundTurned(FACE* face) {
    bool isBound = false;
    ko_keep_if([&] {
        face->set_sense(!face->sense());
        isBound = ko_is_bound(face);
        return false; // only a trial
    });
    return isBound;
}

// Two rims with the face between them, as nearly all bores and shafts have. This is seen at once.
bool isPlainTube(FACE const* face) {
    surface const* const ground = detail::surface_of(face);
    if (!is_cone(ground)) return false;
    std::vector<COEDGE const*> rims;
    for (LOOP const* const loop : detail::chain(face->loop()))
        for (COEDGE const* const side : detail::ring(loop)) {
            curve const* const shape = detail::curve_of(side->edge());
            if (shape && is_straight(shape)) continue;
            if (!shape || !is_ellipse(shape) || side->edge()->start() != side->edge()->end()) return false;
            rims.push_back(side);
        }
    if (rims.size() != 2) return false;
    QEBvector const axis = static_cast<cone const*>(ground)->base.normal;
    auto const centre = [](COEDGE const* rim) {
        return static_cast<ellipse const*>(detail::curve_of(rim->edge()))->centre;
    };
    auto const leadsTo = [&](COEDGE const* rim, COEDGE const* other) {
        QEBvector const inwards = ground->unit_normal(rim->start_position()) * wayFrom(rim, false);
        double const way = dot(inwards, axis) * dot(centre(other) - centre(rim), axis);
        return face->sense() ? way < 0.0 : way > 0.0;
    };
    return leadsTo(rims[0], rims[1]) && leadsTo(rims[1], rims[0]);
}

// Whether a face may be unbound because an edge has the wrong sense. That of the face itself, or of a loop, would do as
// well, but then its neighbours disagree with it. Where they meet at corners alone, the other half of a ring can be as
// good a face, so that a seam is doubted only if the volume speaks for the face's sense. A plane tells nothing: either
// arc may bound it. And where some loops run the wrong way as a whole, this one may, too, though its neighbours do so
// as well.
enum class Doubt { none, borders, seamsToo };

Doubt doubtsOf(FACE* face, std::function<bool()> const& areLoopsReversed) {
    if (is_plane(detail::surface_of(face)) || isPlainTube(face) || ko_is_bound(face)) return Doubt::none;
    if (areLoopsReversed() && wouldBeBoundTurned(face)) return Doubt::none;
    Doubt doubt = Doubt::borders;
    for (LOOP const* const loop : detail::chain(face->loop())) {
        if (ko_fit(loop) < 0) return Doubt::none;
        for (COEDGE const* const side : detail::ring(loop)) {
            int const way = ko_goes_on(side);
            if (way < 0) return Doubt::none;
            if (way > 0) doubt = Doubt::seamsToo;
        }
    }
    return doubt == Doubt::borders && needsItsSense(face) ? Doubt::seamsToo : doubt;
}

bool isAnyLoopReversed(ENTITY_LIST const& edges) {
    for (ENTITY* const each : edges) {
        COEDGE const* const side = static_cast<EDGE*>(each)->coedge();
        COEDGE const* const other = side && side->loop() ? ko_other_side(side) : nullptr;
        if (other && other->sense() == side->sense() && other->loop()->face() != side->loop()->face()) return true;
    }
    return false;
}

// Round a closed curve both senses lead from vertex to vertex.
std::vector<EDGE*> edgesInDoubt(ENTITY_LIST const& edges) {
    std::optional<bool> isReversed; // sound bodies never ask
    auto const areLoopsReversed = [&] {
        if (!isReversed) isReversed = isAnyLoopReversed(edges);
        return *isReversed;
    };
    std::unordered_map<FACE*, Doubt> known;
    std::vector<EDGE*> doubted;
    for (ENTITY* const each : edges)
        error_trap([&] {
            auto* const edge = static_cast<EDGE*>(each);
            curve const* const shape = detail::curve_of(edge);
            if (!shape || !(is_ellipse(shape) || shape->closed())) return;
            for (FACE* const face : facesBeside(edge)) {
                auto const [place, isNew] = known.try_emplace(face, Doubt::none);
                if (isNew) place->second = doubtsOf(face, areLoopsReversed);
                if (place->second >= (isSeam(edge) ? Doubt::seamsToo : Doubt::borders)) return doubted.push_back(edge);
            }
        });
    return doubted;
}

// Its two faces lie on different sides of it. The curve that is missing may lead either way round, so it doesn't matter
// which of its coedges had the wrong sense.
void partSides(EDGE const* edge) {
    std::vector<COEDGE*> const sides = detail::ring(edge);
    if (edge->start() == edge->end() && sides.size() == 2 && sides[0]->sense() == sides[1]->sense())
        sides[1]->set_sense(!sides[1]->sense());
}

} // namespace

void ko_add_curves(ENTITY_LIST const& edges) {
    OpenRims rims;
    ENTITY_LIST sides;
    for (ENTITY* const each : edges)
        error_trap([&] {
            auto* const edge = static_cast<EDGE*>(each);
            std::vector<FACE*> const faces = edge->geometry() ? std::vector<FACE*>() : facesBeside(edge);
            if (!faces.empty()) endAtNeighbours(edge);
            std::vector<Way> ways = waysOf(edge, faces.empty() ? Curves() : branchesFor(edge, faces));
            if (ways.empty()) return;
            partSides(edge);
            for (COEDGE* const side : detail::ring(edge)) sides.add(side);
            if (ways.size() > 1) return rims.add(edge, std::move(ways));
            lay(edge, *ways[0].along, ways[0].sense);
        });
    rims.settle();
    for (EDGE* const edge : edgesInDoubt(edges)) rims.doubt(edge);
    rims.settle();
    rims.giveUp();
    for (EDGE const* const edge : rims.turned())
        for (COEDGE* const side : detail::ring(edge)) sides.add(side);
    for (ENTITY* const each : ENTITY_LIST(sides)) {
        auto* const side = static_cast<COEDGE*>(each);
        if (!side->edge()->geometry()) {
            sides.remove(side);
            continue;
        }
        surface const& ground = *detail::surface_of(side);
        if (!ground.closed_u() && !ground.closed_v()) continue;
        for (COEDGE* const other : detail::ring(side->loop())) // without it they may have got the wrong side of a seam
            if (other->edge()->geometry()) sides.add(other);
    }
    ko_renew_pcurves(sides);
}

bool AddCurveToEdge(EDGE* edge) {
    if (!edge || facesBeside(edge).empty()) return false;
    ENTITY_LIST alone;
    alone.add(edge);
    ko_keep_if([&] { // else the curve that is there stays
        edge->set_geometry(nullptr);
        ko_add_curves(alone);
        return edge->geometry() != nullptr;
    });
    return edge->geometry() != nullptr;
}
