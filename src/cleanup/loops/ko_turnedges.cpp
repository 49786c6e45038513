#include "cleanup/loops/ko_turnedges.h"

#include <algorithm>
#include <limits>
#include <numbers>
#include <queue>
#include <tuple>
#include <unordered_map>
#include <utility>

#include "cleanup/loops/ko_borders.h"
#include "cleanup/loops/ko_neighbours.h"
#include "cleanup/loops/ko_waysround.h"
#include "foundation/trial.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

class EdgeTurner {
public:
    explicit EdgeTurner(std::vector<Ko_ReadFace>& faces) : faces_(faces) {
        for (Ko_ReadFace& each : faces)
            for (std::size_t i = 0; i < each.loops.size(); ++i) homes_.try_emplace(each.loops[i], &each, i);
    }

    // Faces that no reversal of loops makes sound have an edge that leads the wrong way, and so have faces that cover
    // each other. The change that takes most faults from its two faces is made first: what a wrong arc crosses may seem
    // wrong as well. So a face waits while another one may gain more.
    void turn() {
        ENTITY_LIST turned;
        std::priority_queue<std::tuple<Gain, int, Ko_ReadFace*>> torn; // by what they may gain, then in their order
        int last = 0;
        auto const wait = [&](Ko_ReadFace& each, Gain const& hope) { torn.emplace(hope, --last, &each); };
        auto const check = [&](Ko_ReadFace& each) {
            if (isTorn(each)) wait(each, {std::numeric_limits<int>::max(), 0, 0.0});
        };
        for (Ko_ReadFace& each : faces_) check(each);
        while (!torn.empty()) {
            Ko_ReadFace& each = *std::get<Ko_ReadFace*>(torn.top());
            torn.pop();
            if (!isTorn(each)) continue;
            OtherWay best = bestWayOf(each, turned);
            if (!best.isWorthIt()) continue;
            if (!torn.empty() && best.gain < std::get<Gain>(torn.top())) {
                wait(each, best.gain);
                continue;
            }
            best.take();
            isWrongArc_.clear(); // those beside it may have met it
            turned.add(best.edge);
            for (auto& [face, reading] : best.readings) {
                face->reading = std::move(reading);
                check(*face);
            }
        }
        ko_renew_traces(turned);
    }

private:
    // Planes say nothing of arcs, unless there is nobody else to ask: on a ball or a ring any loop is as good.
    static bool isPlane(FACE const* face) { return is_plane(detail::surface_of(face)); }
    static bool isForPlanes(EDGE const* edge) {
        return std::ranges::all_of(detail::ring(edge), [](COEDGE const* side) {
            surface const* const ground = detail::surface_of(side);
            return is_plane(ground) || (ground && detail::is_whole(*ground));
        });
    }

    bool isTorn(Ko_ReadFace const& each) {
        return !each.reading.isSound || each.reading.bareTip > 0 || coversItsNeighbour(each) || hasWrongArc(each);
    }

    bool hasWrongArc(Ko_ReadFace const& each) {
        auto const isWrong = [&](COEDGE const* side) { // both of its faces ask
            auto const [known, isNew] = isWrongArc_.try_emplace(side->edge());
            if (isNew) known->second = faultsOf(side->edge()) > 0;
            return known->second;
        };
        return std::ranges::any_of(each.loops,
                                   [&](LOOP* loop) { return std::ranges::any_of(detail::ring(loop), isWrong); });
    }

    // Of the edge itself, whatever its faces say.
    int faultsOf(EDGE* edge) {
        int faults = 0;
        if (ko_has_two_ways(edge))
            error_trap(
                [&] { faults = isMet(edge) || isWrongOnABall(edge) ? 2 : ko_runs_back(edge) || ko_runs_far(edge); });
        return faults;
    }

    bool isMet(EDGE* edge) {
        bool isFound = false;
        error_trap([&] { isFound = borders_.isMet(edge); });
        return isFound;
    }

    // There any loop is sound, whichever arc of its circle an edge takes.
    static bool isWrongOnABall(EDGE const* edge) {
        COEDGE const *const side = edge->coedge(), *const other = side ? ko_other_side(side) : nullptr;
        if (!other || other->sense() == side->sense()) return false;
        bool const isBall = is_sphere(detail::surface_of(side)), isOtherBall = is_sphere(detail::surface_of(other));
        if (isBall && isOtherBall) return ko_goes_on(side) == 1 && areShownTwice(side, other);
        if (isBall && is_plane(detail::surface_of(other))) return crossBeyond(side, other);
        return isOtherBall && is_plane(detail::surface_of(side)) && crossBeyond(other, side);
    }

    // Round the wrong arc between them, two parts of a ball show more than all of it.
    static bool areShownTwice(COEDGE const* side, COEDGE const* other) {
        double const radius = static_cast<sphere const*>(detail::surface_of(side))->radius;
        double achieved = 0.0, shown = 0.0;
        for (COEDGE const* const each : {side, other})
            shown += ent_area_prop(each->loop()->face(), 0.001, achieved).area();
        return shown > 1.01 * 4.0 * std::numbers::pi * radius * radius;
    }

    // A plane doesn't say which part of a ball it cuts off. But where the rest of the arc's circle lies in both faces,
    // they cross there: it was meant to be their border.
    static bool crossBeyond(COEDGE const* onBall, COEDGE const* onPlane) {
        EDGE const* const arc = onBall->edge();
        curve const* const shape = detail::shape_of(arc);
        if (!is_ellipse(shape)) return false;
        QEBposition const centre = static_cast<ellipse const*>(shape)->centre;
        QEBposition const rest = centre + (centre - arc->middle_position());
        if (point_in_face(rest, onBall->loop()->face()) != point_inside ||
            point_in_face(rest, onPlane->loop()->face()) != point_inside)
            return false;
        // Another arc of the same rim may lead there, a hair beside both faces.
        double const hair = 1e-3 * arc->length(true);
        return std::ranges::none_of(detail::ring(onBall->loop()), [&](COEDGE const* at) {
            return detail::nearest_on_edge(at->edge(), rest).distance <= hair;
        });
    }

    // Two faces in one plane lie on either side of an arc between them.
    bool coversItsNeighbour(Ko_ReadFace const& each) const {
        if (!isPlane(each.face)) return false;
        for (LOOP const* const loop : each.loops)
            for (COEDGE const* const side : detail::on_ring(loop)) {
                COEDGE const* const other = ko_other_side(side);
                if (!other || !isPlane(other->loop()->face()) || !ko_has_two_ways(side->edge())) continue;
                if (homes_.contains(other->loop()) && dot(sideOf(side), sideOf(other)) > 0.0) return true;
            }
        return false;
    }

    // Where a plane lies beside an edge, whatever way it looks: a direction across the plane, by which both can be
    // told.
    QEBvector sideOf(COEDGE const* side) const {
        auto const& [owner, place] = homes_.at(side->loop());
        bool const isRight = (side->sense() != 0) != owner->reading.isOdd[place];
        QEBvector const normal = static_cast<plane const*>(detail::surface_of(owner->face))->normal;
        return isRight != (owner->face->sense() != 0) ? -normal : normal;
    }

    // What the faces beside an edge would say if it led the other way round its curve, or if one of them saw it run the
    // other way.
    using Gain = std::tuple<int, int, double>; // fewer faults, fewer folds, less length
    struct OtherWay {
        EDGE* edge = nullptr;
        COEDGE* side = nullptr; // null: all sides
        std::vector<std::pair<Ko_ReadFace*, Ko_FaceReading>> readings{};
        Gain gain{};

        void take() const { side ? side->set_sense(!side->sense()) : ko_turn_round(edge); }
        // A bare tip alone turns nothing: the cone may be meant so, whatever steps its rim has.
        bool isWorthIt() const {
            auto const& [faults, folds, length] = gain;
            return faults > 1 || (faults == 1 && folds > 0);
        }
    };

    OtherWay bestWayOf(Ko_ReadFace const& each, ENTITY_LIST const& turned) {
        OtherWay best;
        auto const consider = [&](EDGE* edge, COEDGE* side) {
            if (OtherWay other = otherWayOf(edge, side); other.gain > best.gain) best = std::move(other);
        };
        for (LOOP const* const loop : each.loops)
            for (COEDGE* const side : detail::ring(loop)) {
                if (side->next() == side || turned.lookup(side->edge()) >= 0) continue;
                if (isPlane(each.face) && !isForPlanes(side->edge())) continue;
                if (ko_has_two_ways(side->edge())) consider(side->edge(), nullptr);
                COEDGE const* const other = ko_other_side(side);
                bool const leadsOnBackwards = side->previous() && side->end() == side->previous()->end();
                if (leadsOnBackwards && other && other->sense() == side->sense()) consider(side->edge(), side);
            }
        return best;
    }

    OtherWay otherWayOf(EDGE* edge, COEDGE* side) {
        OtherWay other{edge, side};
        auto& [faults, folds, length] = other.gain;
        for (COEDGE const* const each : detail::ring(edge)) {
            auto const home = homes_.find(each->loop());
            if (home == homes_.end()) return {}; // that face stays as it is
            Ko_ReadFace* const face = home->second.first;
            auto const isFace = [&](auto const& known) { return known.first == face; };
            if ((side && each != side) || std::ranges::any_of(other.readings, isFace)) continue;
            other.readings.emplace_back(face, face->reading);
            faults += face->reading.faults();
        }
        // Planes may have any number of loops. They are read last, if they still matter.
        std::ranges::stable_partition(other.readings, [](auto const& known) { return !isPlane(known.first->face); });
        auto const add = [&](int sign) {
            faults += sign * faultsOf(edge);
            folds += sign * ko_folds_back(edge);
            length += sign * edge->length(true);
        };
        add(1);
        ko_keep_if([&] {
            other.take();
            add(-1);
            for (auto& [face, reading] : other.readings) {
                if (!other.isWorthIt()) break;
                reading = face->readAgain();
                faults -= reading.faults();
            }
            return false; // only a trial
        });
        return other;
    }

    std::vector<Ko_ReadFace>& faces_;
    std::unordered_map<LOOP const*, std::pair<Ko_ReadFace*, std::size_t>> homes_; // and the loop's place there
    Ko_Borders borders_;
    std::unordered_map<EDGE const*, bool> isWrongArc_;
};

} // namespace

Ko_ReadFace::Ko_ReadFace(FACE* read) : face(read), loops(detail::chain(read->loop())), reading(readAgain()) {}

Ko_FaceReading Ko_ReadFace::readAgain() const {
    Ko_FaceReading found(loops.size());
    error_trap([&] { found = Ko_FaceReading(face, loops); });
    return found;
}

void ko_turn_edges(std::vector<Ko_ReadFace>& faces) { EdgeTurner(faces).turn(); }
