// Edges that come without a curve get the one along which their two faces meet.

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <memory>
#include <tuple>
#include <unordered_map>
#include <utility>
#include <vector>

#include "cleanup/loops/ko_neighbours.h"
#include "cleanup/loops/ko_turnedges.h"
#include "cleanup/loops/ko_waysround.h"
#include "cleanup/tolerances/edge_repairs.h"
#include "foundation/trial.h"
#include "foundation/units.h"
#include "geometry_import/curves/edge_ends.h"
#include "model/walks.h"
#include "platform/kernel/bspline/common_lines.h"
#include "platform/kernel/bspline/intersections.h"
#include "platform/kernel/bspline/search_limit.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// Both, or none. A seam has the same one twice.
std::vector<FACE*> facesBeside(EDGE const* edge) {
    std::vector<COEDGE*> const sides = detail::ring(edge);
    if (sides.size() != 2 || !detail::surface_of(sides[0]) || !detail::surface_of(sides[1])) return {};
    return {sides[0]->loop()->face(), sides[1]->loop()->face()};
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
            if (isClosed && line) reach |= line->bound(range);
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

// Between planes the edge runs straight, also where they are one. Whatever it was, together they stay as they are.
Curves straightWay(std::vector<FACE*> const& faces, QEBposition const& from, QEBposition const& to) {
    Curves only;
    bool const isInBoth = std::ranges::all_of(faces, [&](FACE* face) {
        surface const& ground = *detail::surface_of(face);
        double const reach = 0.01 * ko_millimetre();
        return is_plane(&ground) && ground.test_point_tol(from, reach) && ground.test_point_tol(to, reach);
    });
    if (isInBoth && from.distance_to_point(to) > QEBresabs)
        only.push_back(std::make_unique<straight>(from, normalise(to - from)));
    return only;
}

Curves branchesFor(EDGE const* edge, std::vector<FACE*> const& faces) {
    detail::search_limit const patience(3000); // surfaces that meet take some hundred searches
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
        if (Curves found = straightWay(faces, start, end); !found.empty()) return found;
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
    Curves only; // it needs no proof, but for an edge from a vertex to itself, which can't lead along an open one
    bool const hasToClose = edge->start() && edge->start() == edge->end();
    if (all && all->cur && (!hasToClose || all->cur->closed())) only.emplace_back(all->cur->copy_curve());
    return only;
}

// Along a closed curve an edge may lead either way.
struct Way {
    std::shared_ptr<curve const> along;
    int sense;
};
using Ways = std::vector<Way>;

Ways waysOf(EDGE const* edge, Curves branches) {
    Ways ways;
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

void lay(EDGE* edge, Way const& way) { ko_lay(edge, *way.along, way.sense); }

auto countUnbound(std::vector<FACE*> const& faces) {
    return std::ranges::count_if(faces, [](FACE* face) { return !ko_is_bound(face); });
}

// Edges that miss their curves together.
class LostCurves {
public:
    void add(EDGE* edge, Ways ways) {
        lay(edge, ways[0]); // so that the others meet something
        edges_.add(edge);
        open_.emplace(edge, std::move(ways));
    }

    ENTITY_LIST settle() {
        for (bool isAgain = true; isAgain;) { // one that is known tells of others
            isAgain = false;
            for (ENTITY* const edge : ENTITY_LIST(edges_)) isAgain |= settleAtCrossing(static_cast<EDGE*>(edge));
        }
        for (ENTITY* const each : ENTITY_LIST(edges_)) {
            auto* const edge = static_cast<EDGE*>(each);
            if (!isAtCrossing(edge)) {
                takeLikelyWay(edge);
                continue;
            }
            edge->set_geometry(nullptr); // nobody can tell
            edges_.remove(edge);
        }
        return edges_;
    }

private:
    bool isAtCrossing(EDGE* edge) const {
        Ways const& ways = open_.at(edge);
        return ways.front().along != ways.back().along;
    }

    // Where branches cross, a face can look right on the wrong one, so that both its faces have to be, whichever way
    // the others run that wait there.
    bool settleAtCrossing(EDGE* edge) {
        if (!isAtCrossing(edge)) return false;
        std::vector<FACE*> const faces = facesBeside(edge);
        std::vector<EDGE*> waiting{edge};
        for (FACE* const face : faces)
            for (EDGE* const other : found<EDGE>(face))
                if (open_.contains(other) && open_.at(other).size() > 1 &&
                    std::ranges::find(waiting, other) == waiting.end())
                    waiting.push_back(other);
        Ways right;
        for (Ways const& choice : choicesFor(waiting)) {
            auto const isKnown = [&](Way const& way) {
                return way.along == choice[0].along && way.sense == choice[0].sense;
            };
            if (std::ranges::none_of(right, isKnown) && areBound(faces, waiting, choice)) right.push_back(choice[0]);
        }
        if (right.size() != 1) return false;
        lay(edge, right[0]);
        open_[edge] = right;
        return true;
    }

    // None: there are too many.
    std::vector<Ways> choicesFor(std::vector<EDGE*> const& edges) const {
        std::size_t constexpr most = 64;
        std::vector<Ways> choices(1);
        for (EDGE* const each : edges) {
            std::vector<Ways> longer;
            for (Ways const& choice : choices)
                for (Way const& way : open_.at(each)) {
                    longer.push_back(choice);
                    longer.back().push_back(way);
                }
            if (longer.size() > most) return {};
            choices = std::move(longer);
        }
        return choices;
    }

    static bool areBound(std::vector<FACE*> const& faces, std::vector<EDGE*> const& edges, Ways const& choice) {
        bool areAll = false;
        ko_keep_if([&] {
            for (std::size_t i = 0; i < edges.size(); ++i) lay(edges[i], choice[i]);
            areAll = std::ranges::all_of(faces, [](FACE* face) { return detail::loop_check(face).is_sound; });
            return false; // only a trial
        });
        return areAll;
    }

    // Not back along its neighbours, then the way that bounds its faces, then the shorter one. If that is wrong, it
    // shows once faces and loops are settled.
    void takeLikelyWay(EDGE* edge) const {
        Ways const& ways = open_.at(edge);
        auto const drawback = [&](Way const& way) {
            lay(edge, way);
            return std::tuple(ko_folds_back(edge), countUnbound(facesBeside(edge)), edge->length(true));
        };
        if (ways.size() == 1) return;
        auto const there = drawback(ways[0]), back = drawback(ways[1]);
        if (there <= back) lay(edge, ways[0]);
    }

    ENTITY_LIST edges_;
    std::unordered_map<EDGE*, Ways> open_;
};

// Its two faces lie on different sides of it. The curve that is missing may lead either way round, so it doesn't matter
// which of its coedges had the wrong sense.
void partSides(EDGE const* edge) {
    std::vector<COEDGE*> const sides = detail::ring(edge);
    if (edge->start() == edge->end() && sides[0]->sense() == sides[1]->sense()) sides[1]->set_sense(!sides[1]->sense());
}

} // namespace

bool ko_lacks_curve(EDGE const* edge) {
    return !edge->geometry() && (edge->start() != edge->end() || detail::ring(edge).size() > 1); // else it is a point
}

void ko_add_curves(ENTITY_LIST const& edges) {
    LostCurves lost;
    for (ENTITY* const each : edges)
        error_trap([&] {
            auto* const edge = static_cast<EDGE*>(each);
            if (edge->geometry()) return;
            std::vector<FACE*> const faces = facesBeside(edge);
            if (faces.empty()) return;
            endAtNeighbours(edge);
            Ways ways = waysOf(edge, branchesFor(edge, faces));
            if (ways.empty()) return;
            partSides(edge);
            lost.add(edge, std::move(ways));
        });
    ko_renew_traces(lost.settle());
}

bool AddCurveToEdge(EDGE* edge) {
    std::vector<FACE*> const faces = edge ? facesBeside(edge) : std::vector<FACE*>();
    if (faces.empty()) return false;
    ENTITY_LIST alone;
    alone.add(edge);
    ko_keep_if([&] { // else the curve that is there stays
        edge->set_geometry(nullptr);
        ko_add_curves(alone);
        if (!edge->geometry()) return false;
        std::vector<Ko_ReadFace> read(faces.begin(), faces.end());
        ko_turn_edges(read);
        return true;
    });
    return edge->geometry() != nullptr;
}
