#include "cleanup/loops/ko_settlesenses.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <numbers>
#include <queue>
#include <tuple>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "cleanup/loops/ko_borders.h"
#include "cleanup/loops/ko_facereading.h"
#include "cleanup/loops/ko_neighbours.h"
#include "cleanup/loops/ko_questions.h"
#include "cleanup/loops/ko_scars.h"
#include "cleanup/loops/ko_waysround.h"
#include "foundation/trial.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/modelling/volumes.h"
#include "platform/kernel/runtime/blocks.h"

using Flags = std::vector<bool>;

namespace {

class Settlement {
public:
    explicit Settlement(ENTITY_LIST const& faces) {
        owners_.push_back(0);
        faces_.reserve(faces.count());
        questionOf_.reserve(faces.count());
        for (ENTITY* const entity : faces) {
            auto* const face = static_cast<FACE*>(entity);
            std::vector<LOOP*> const loops = detail::chain(face->loop());
            faces_.push_back({face, loops, questions_.count(), read(face, loops)});
            questions_.add();
            for (LOOP* const loop : loops) questionOf_.emplace(loop, questions_.add());
            owners_.resize(questions_.count(), faces_.size() - 1);
        }
    }

    // Faces that no reversal of loops makes sound have an edge that leads the wrong way, and so have faces that cover
    // each other. The change that takes most faults from its two faces is made first: what a wrong arc crosses may seem
    // wrong as well. So a face waits while another one may gain more.
    void turnEdges() {
        ENTITY_LIST turned;
        std::priority_queue<std::tuple<Gain, int, Face*>> torn; // by what they may gain, then in their order
        int last = 0;
        auto const wait = [&](Face& each, Gain const& hope) { torn.emplace(hope, --last, &each); };
        auto const check = [&](Face& each) {
            if (isTorn(each)) wait(each, {std::numeric_limits<int>::max(), 0, 0.0});
        };
        for (Face& each : faces_) check(each);
        while (!torn.empty()) {
            Face& each = *std::get<Face*>(torn.top());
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

    void settle(bool areToldAnyWay) {
        tieByEdges();
        tieByFaces();
        answer();
        areToldAnyWay ? takeSmallerSides() : answerOpen();
        turn();
    }

private:
    // With the questions whether it looks the wrong way and whether its loops run there.
    struct Face {
        FACE* face;
        std::vector<LOOP*> loops;
        std::size_t sense; // the loops follow
        Ko_FaceReading reading;
        bool isTurned = false;
        bool isUnsure = false; // a band or a part of a ball, and the rest between its rims is as good
        Flags isReversed{};

        std::size_t loop(std::size_t i) const { return sense + 1 + i; }
        bool isWhollyReversed() const { return std::ranges::all_of(isReversed, std::identity()); }
        void reverseLoops() const {
            for (std::size_t i = 0; i < loops.size(); ++i)
                if (isReversed[i]) reverse_loop(loops[i]);
        }
        bool isChanged() const { return isTurned || std::ranges::count(isReversed, true) > 0; }
    };

    std::size_t questionOf(LOOP const* loop) const {
        auto const known = questionOf_.find(loop);
        return known == questionOf_.end() ? unlisted_ : known->second;
    }

    static Ko_FaceReading read(FACE* face, std::vector<LOOP*> const& loops) {
        Ko_FaceReading reading(loops.size());
        error_trap([&] { reading = Ko_FaceReading(face, loops); });
        return reading;
    }

    // Planes say nothing of arcs, unless there is nobody else to ask: on a ball or a ring any loop is as good.
    static bool isPlane(FACE const* face) { return is_plane(detail::surface_of(face)); }
    static bool isForPlanes(EDGE const* edge) {
        return std::ranges::all_of(detail::ring(edge), [](COEDGE const* side) {
            surface const* const ground = detail::surface_of(side);
            return is_plane(ground) || (ground && detail::is_whole(*ground));
        });
    }

    bool isTorn(Face const& each) {
        return !each.reading.isSound || each.reading.bareTip > 0 || coversItsNeighbour(each) || hasWrongArc(each);
    }

    bool hasWrongArc(Face const& each) {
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
    bool coversItsNeighbour(Face const& each) const {
        if (!isPlane(each.face)) return false;
        for (LOOP const* const loop : each.loops)
            for (COEDGE const* const side : detail::on_ring(loop)) {
                COEDGE const* const other = ko_other_side(side);
                if (!other || !isPlane(other->loop()->face()) || !ko_has_two_ways(side->edge())) continue;
                if (questionOf(other->loop()) != unlisted_ && dot(sideOf(side), sideOf(other)) > 0.0) return true;
            }
        return false;
    }

    // Where a plane lies beside an edge, whatever way it looks: a direction across the plane, by which both can be
    // told.
    QEBvector sideOf(COEDGE const* side) const {
        std::size_t const question = questionOf(side->loop());
        Face const& owner = faces_[owners_[question]];
        bool const isRight = (side->sense() != 0) != owner.reading.isOdd[question - owner.loop(0)];
        QEBvector const normal = static_cast<plane const*>(detail::surface_of(owner.face))->normal;
        return isRight != (owner.face->sense() != 0) ? -normal : normal;
    }

    // What the faces beside an edge would say if it led the other way round its curve, or if one of them saw it run the
    // other way.
    using Gain = std::tuple<int, int, double>; // fewer faults, fewer folds, less length
    struct OtherWay {
        EDGE* edge = nullptr;
        COEDGE* side = nullptr; // null: all sides
        std::vector<std::pair<Face*, Ko_FaceReading>> readings{};
        Gain gain{};

        void take() const { side ? side->set_sense(!side->sense()) : ko_turn_round(edge); }
        // A bare tip alone turns nothing: the cone may be meant so, whatever steps its rim has.
        bool isWorthIt() const {
            auto const& [faults, folds, length] = gain;
            return faults > 1 || (faults == 1 && folds > 0);
        }
    };

    OtherWay bestWayOf(Face const& each, ENTITY_LIST const& turned) {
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
            std::size_t const question = questionOf(each->loop());
            if (question == unlisted_) return {}; // that face stays as it is
            Face* const face = &faces_[owners_[question]];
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
                reading = read(face->face, face->loops);
                faults -= reading.faults();
            }
            return false; // only a trial
        });
        return other;
    }

    // Two loops see their edge run opposite ways. Of those that are not listed, most are right.
    void tieByEdges() {
        for (Face const& each : faces_)
            for (std::size_t i = 0; i < each.loops.size(); ++i) {
                int fit = 0;
                for (COEDGE const* const coedge : detail::on_ring(each.loops[i])) {
                    COEDGE const* const other = ko_other_side(coedge);
                    if (!other || other->loop() == each.loops[i]) continue;
                    bool const differ = other->sense() == coedge->sense();
                    std::size_t const beside = questionOf(other->loop());
                    if (beside == unlisted_)
                        fit += differ ? -1 : 1;
                    else if (!questions_.tie(each.loop(i), beside, differ))
                        twisted_.push_back(beside);
                }
                if (fit != 0) questions_.tie(each.loop(i), unlisted_, fit < 0);
            }
    }

    void tieByFaces() {
        for (bool const isSound : {true, false}) // one that is still to be split tells less
            for (Face const& each : faces_) {
                if (each.loops.empty() || each.reading.isSound != isSound) continue;
                Flags const& isOdd = each.reading.isOdd;
                for (std::size_t i = 1; i < each.loops.size(); ++i)
                    questions_.tie(each.loop(0), each.loop(i), isOdd[0] != isOdd[i]);
                if (!each.reading.isOpen) questions_.tie(each.sense, each.loop(0), isOdd[0]);
            }
    }

    // What follows for a group when its first question is answered by no, and what when by yes.
    struct Votes {
        std::array<int, 2> changedFaces{}, turnedSenses{};
        std::array<FACE*, 2> lastChanged{};
        int readable = 0;      // faces whose loops tell of their sense
        int contradicting = 0; // those of them where all loops contradict it
        bool isTwisted = false;

        bool areAllLoopsWrong() const { // a few that can be read say nothing of all the others
            return contradicting == readable && 2 * readable > std::max(changedFaces[0], changedFaces[1]);
        }
        bool isYes() const {
            if (!areAllLoopsWrong() && changedFaces[0] != changedFaces[1]) return changedFaces[1] < changedFaces[0];
            return turnedSenses[1] < turnedSenses[0];
        }
    };

    void answer() {
        votes_.resize(questions_.count());
        for (std::size_t const question : twisted_) votes_[questions_.find(question).group].isTwisted = true;
        for (Face const& each : faces_) {
            for (std::size_t i = 0; i <= each.loops.size(); ++i) {
                auto const [group, differs] = questions_.find(each.sense + i);
                Votes& votes = votes_[group];
                votes.turnedSenses[!differs] += i == 0;
                votes.changedFaces[!differs] += std::exchange(votes.lastChanged[!differs], each.face) != each.face;
            }
            if (each.reading.isOpen || each.loops.empty()) continue;
            Votes& votes = votes_[questions_.find(each.sense).group];
            ++votes.readable;
            votes.contradicting += std::ranges::all_of(each.reading.isOdd, std::identity());
        }
        auto const isYes = [&](std::size_t question) {
            auto const [group, differs] = questions_.find(question);
            return !votes_[group].isTwisted && differs != (group != unlisted_ && votes_[group].isYes());
        };
        for (Face& each : faces_) {
            each.isTurned = isYes(each.sense);
            for (std::size_t i = 0; i < each.loops.size(); ++i) each.isReversed.push_back(isYes(each.loop(i)));
        }
    }

    // Seen from either side, an open face is as good as its loops are. It stays as it is told, unless the faces tell
    // that it meets smoothly: there it goes on, once these look the right way. Those that are open as well tell in
    // turn.
    void answerOpen() {
        std::vector<Face*> open;
        for (Face& each : faces_)
            if (each.reading.isOpen) open.push_back(&each);
        std::unordered_set<Face const*> unknown(open.begin(), open.end());
        std::vector<Face*> waiting = open;
        auto const know = [&](Face const& each) { // those beside it are asked again
            unknown.erase(&each);
            for (LOOP const* const loop : each.loops)
                for (COEDGE const* const coedge : detail::ring(loop))
                    if (Face* const beside = faceBeside(coedge); unknown.contains(beside)) waiting.push_back(beside);
        };
        auto const ask = [&] {
            while (!waiting.empty()) {
                Face* const each = waiting.back();
                waiting.pop_back();
                int const way = unknown.contains(each) ? goesOn(*each, unknown) : 0;
                if (way == 0) continue;
                each->isTurned = way < 0;
                know(*each);
            }
        };
        ask();
        // The others are as they were told. But of two that are folded over each other, the one that shows less is.
        std::vector<std::pair<double, Face*>> told;
        for (Face* const each : open)
            if (unknown.contains(each) && !each->isWhollyReversed())
                told.emplace_back(isFolded(*each) ? partShown(*each) : 0.0, each);
        std::ranges::stable_sort(told, {}, &std::pair<double, Face*>::first);
        for (auto const& [part, each] : told) {
            if (part > 0.0) ask();
            if (!unknown.contains(each)) continue;
            each->isUnsure = each->loops.size() > 1 || hasPoles(*each);
            know(*each);
        }
        ask();
        for (Face* const each : open)
            if (unknown.contains(each)) answerAlone(*each);
    }

    // A ball that ends at one circle round its axis stays: sources that draw no seam there tell which part they mean.
    // Of two that are nearly equal, the one that was told is the better guess.
    void takeSmallerSides() {
        double constexpr clearlyMore = 0.55;
        for (Face& each : faces_) {
            if (!each.reading.isOpen) continue;
            LOOP* const first = each.loops[0];
            bool const isRim =
                each.loops.size() == 1 && first->start()->next() == first->start() && get_loop_type(first) > 2;
            if (!isRim && partShown(each) > clearlyMore) each.isReversed.flip();
        }
    }

    Face* faceBeside(COEDGE const* coedge) { // null: nobody is listed there
        COEDGE const* const other = ko_other_side(coedge);
        std::size_t const question = other ? questionOf(other->loop()) : unlisted_;
        return question == unlisted_ ? nullptr : &faces_[owners_[question]];
    }

    // 1: a smooth neighbour goes on from it, -1: it is folded back over all that it has, 0: nobody tells. Sound faces
    // may meet in a knife edge, where one seems to be folded back. So a fold tells only of a face that shows the larger
    // part of its surface, as one does that was turned by mistake, or has the same surface.
    int goesOn(Face const& each, std::unordered_set<Face const*> const& unknown) {
        int found = 0;
        bool isSure = false;
        for (LOOP const* const loop : each.loops)
            for (COEDGE const* const coedge : detail::on_ring(loop)) {
                int const way = ko_goes_on(coedge);
                if (way == 0) continue;
                Face const* const beside = faceBeside(coedge);
                if (unknown.contains(beside)) continue;
                if (way == (beside && beside->isTurned ? -1 : 1)) return 1;
                found = -1;
                isSure |= beside && *detail::surface_of(beside->face) == *detail::surface_of(each.face);
            }
        return found < 0 && !isSure && !each.isWhollyReversed() && partShown(each) < halfShown ? 1 : found;
    }

    static constexpr double halfShown = 0.505; // with what rounding adds

    // Once its loops run the right way.
    static double partShown(Face const& each) {
        each.reverseLoops();
        double const part = ko_part_shown(each.face);
        each.reverseLoops();
        return part;
    }

    // Either it looks the wrong way with its loops, or these are at fault alone, and it shows the rest of its surface.
    // Few faces are more than half of theirs. Half a ball may be a knob or a dimple, and stays.
    static void answerAlone(Face& each) {
        double const part = partShown(each);
        each.isTurned = part > halfShown;
        if (!each.isTurned && part > 1.0 - halfShown && hasPoles(each))
            each.isReversed.assign(each.loops.size(), false);
    }

    void turn() {
        std::unordered_set<LUMP*> lumps;
        for (Face const& each : faces_) {
            if (!each.isChanged()) continue;
            each.reverseLoops();
            if (each.isTurned) each.face->set_sense(!each.face->sense());
            if (SHELL* const shell = each.face->shell(); shell && shell->lump()) lumps.insert(shell->lump());
        }
        settleRings();
        // All of a piece may have followed the wrong half of it.
        for (LUMP* const lump : lumps)
            ko_turn_outwards(lump, [&](FACE* face) { return questionOf(face->loop()) != unlisted_; });
    }

    // A face that alone looks the wrong way on a ring may show the other part of it instead: its seam says where it is,
    // and that may be what was told wrongly. A real solid tells, as two halves that coincide enclose nothing. Else it
    // shows the smaller part, if that is much smaller, as of bends and fillets. Where the face is folded back over its
    // neighbours now, the other half of the ring will do, too: so end rounded walls. Without a seam, and on a ball, it
    // only turns if the solid asks for it, and not for a larger one that is inside out as a whole, nor for more of the
    // ball.
    void settleRings() {
        ENTITY_LIST turned;
        struct Enclosed {
            int sign = 1; // -1: a cavity, whose faces look inwards
            double volume = 0.0;
        };
        std::unordered_map<SHELL const*, Enclosed> enclosed;
        for (Face& each : faces_) {
            surface const* const ground = detail::surface_of(each.face);
            if ((!each.isTurned && !each.isUnsure) || !ground || !detail::is_whole(*ground)) continue;
            bool const isBall = hasPoles(each);
            bool const isTurnedAlone = !isBall && each.isTurned && std::ranges::count(each.isReversed, true) == 0;
            EDGE* const seam = isTurnedAlone ? seamOf(each) : nullptr;
            SHELL* const shell = each.face->shell();
            if (!shell || !(seam || (each.isUnsure && shell->is_closed()))) continue;
            auto const [known, isNew] = enclosed.try_emplace(shell);
            auto& [sign, volume] = known->second;
            if (isNew && shell->is_closed()) {
                volume = detail::enclosed_volume(detail::chain(shell->face()), 0.01);
                if (volume < 0.0 && ko_is_cavity(shell)) sign = -1; // else it is still to be turned
                volume *= sign;
            }
            if (!seam && volume > 0.0) continue;
            auto const measure = [&] {
                double achieved = 0.0;
                return std::pair(std::abs(ent_area_prop(each.face, 0.001, achieved).area()),
                                 sign * detail::enclosed_volume({each.face}, 0.01));
            };
            auto const [area, own] = measure();
            double const share = isFolded(each) ? 1.01 : 0.5;
            bool const isBetter = ko_keep_if([&] {
                each.face->set_sense(!each.face->sense());
                if (seam) ko_turn_round(seam);
                auto const [otherArea, other] = measure();
                double const otherVolume = volume - own + other; // each as exact as it was measured
                bool const isSolid = volume > 0.01 * std::abs(own), isOtherSolid = otherVolume > 0.01 * std::abs(other);
                if (!seam && (otherVolume > -volume || (isBall && otherArea > 0.98 * area))) return false;
                if (isSolid != isOtherSolid ? isSolid : !seam || otherArea >= share * area) return false;
                volume = otherVolume;
                return true;
            });
            if (isBetter && seam) turned.add(seam);
        }
        ko_renew_traces(turned);
    }

    static bool hasPoles(Face const& each) { return !detail::singular_lines(*detail::surface_of(each.face)).empty(); }

    static bool isFolded(Face const& each) {
        for (LOOP const* const loop : each.loops)
            for (COEDGE const* const side : detail::ring(loop))
                if (ko_goes_on(side) < 0) return true;
        return false;
    }

    static EDGE* seamOf(Face const& each) { // the only one
        EDGE* seam = nullptr;
        for (LOOP const* const loop : each.loops)
            for (COEDGE const* const side : detail::ring(loop)) {
                COEDGE const* const other = ko_other_side(side);
                if (!other || other->loop() != loop || side->edge() == seam || !ko_has_two_ways(side->edge())) continue;
                if (seam) return nullptr;
                seam = side->edge();
            }
        return seam;
    }

    Ko_Borders borders_;
    std::unordered_map<EDGE const*, bool> isWrongArc_;
    Ko_Questions questions_;
    std::size_t const unlisted_ = questions_.add(); // of all loops that aren't listed: none is wrong
    std::vector<Face> faces_;
    std::unordered_map<LOOP const*, std::size_t> questionOf_;
    std::vector<std::size_t> owners_;  // of each question, its place among the faces
    std::vector<std::size_t> twisted_; // loops that contradict themselves along their edges
    std::vector<Votes> votes_;         // of each group
};

} // namespace

void ko_settle_senses(ENTITY_LIST const& faces, bool areToldAnyWay) {
    for (ENTITY* const face : faces) error_trap([&] { ko_remove_scars(static_cast<FACE*>(face)); });
    Settlement settlement(faces);
    settlement.turnEdges();
    settlement.settle(areToldAnyWay);
}

void ko_turn_edges(ENTITY_LIST const& faces) { Settlement(faces).turnEdges(); }
