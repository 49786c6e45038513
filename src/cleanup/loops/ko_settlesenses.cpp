#include "cleanup/loops/ko_settlesenses.h"

#include <algorithm>
#include <array>
#include <functional>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "cleanup/loops/ko_facereading.h"
#include "cleanup/loops/ko_neighbours.h"
#include "cleanup/loops/ko_questions.h"
#include "cleanup/loops/ko_rings.h"
#include "cleanup/loops/ko_scars.h"
#include "cleanup/loops/ko_turnedges.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

using Flags = std::vector<bool>;

namespace {

class Settlement {
public:
    explicit Settlement(std::vector<Ko_ReadFace> const& faces) {
        owners_.push_back(0);
        faces_.reserve(faces.size());
        questionOf_.reserve(faces.size());
        for (Ko_ReadFace const& each : faces) {
            faces_.push_back({each, questions_.add()});
            for (LOOP* const loop : each.loops) questionOf_.emplace(loop, questions_.add());
            owners_.resize(questions_.count(), faces_.size() - 1);
        }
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
    struct Face : Ko_ReadFace {
        std::size_t sense; // the loops follow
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
                told.emplace_back(ko_is_folded(each->face) ? partShown(*each) : 0.0, each);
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
        std::vector<Ko_RingFace> rings;
        for (Face const& each : faces_) {
            bool const isTurnedAlone = each.isTurned && std::ranges::count(each.isReversed, true) == 0;
            if (isTurnedAlone || each.isUnsure) rings.push_back({each.face, isTurnedAlone, each.isUnsure});
        }
        ko_settle_rings(rings);
        // All of a piece may have followed the wrong half of it.
        for (LUMP* const lump : lumps)
            ko_turn_outwards(lump, [&](FACE* face) { return questionOf(face->loop()) != unlisted_; });
    }

    static bool hasPoles(Face const& each) { return !detail::singular_lines(*detail::surface_of(each.face)).empty(); }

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
    std::vector<Ko_ReadFace> read;
    for (ENTITY* const face : faces) read.emplace_back(static_cast<FACE*>(face));
    ko_turn_edges(read);
    Settlement(read).settle(areToldAnyWay);
}
