#include "cleanup/loops/ko_settlesenses.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <numeric>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "cleanup/loops/ko_loopcontainment.h"
#include "cleanup/loops/ko_neighbours.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/nesting.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

using Flags = std::vector<bool>;

// Questions

namespace {

// They are answered by yes or no. Known is of which the answers are the same, and of which opposite: these form a
// group.
class Questions {
public:
    std::size_t add() {
        leader_.push_back(leader_.size());
        differs_.push_back(false);
        return leader_.size() - 1;
    }
    std::size_t count() const { return leader_.size(); }

    struct Place {
        std::size_t group; // its first question
        bool differs;      // from the answer to that
    };
    Place find(std::size_t question) {
        bool differs = false;
        while (leader_[question] != question) {
            std::size_t const next = leader_[question];
            differs_[question] = differs_[question] != differs_[next];
            leader_[question] = leader_[next];
            differs = differs != differs_[question];
            question = leader_[question];
        }
        return {question, differs};
    }

    // False: the opposite is known already, and stays.
    bool tie(std::size_t a, std::size_t b, bool differ) {
        Place first = find(a), second = find(b);
        if (first.group == second.group) return (first.differs != second.differs) == differ;
        if (first.group > second.group) std::swap(first, second);
        leader_[second.group] = first.group;
        differs_[second.group] = (first.differs != second.differs) != differ;
        return true;
    }

private:
    std::vector<std::size_t> leader_;
    Flags differs_;
};

} // namespace

// One face

namespace {

// What its loops say of each other and of its sense.
struct Reading {
    Flags isOdd;         // those that contradict the sense as it is told
    bool isSound = true; // once they are reversed
    bool isOpen = false; // seen from the other side, they bound the rest of the surface: as good a face
};

// What a loop bounds on a plane, below zero when the material is outside. 0: a few points of each edge don't tell.
double roughAreaOf(LOOP const* loop, QEBvector const& up) {
    std::vector<QEBposition> corners;
    double bulges = 0.0, size = 0.0;
    for (COEDGE const* const coedge : detail::ring(loop)) {
        EDGE const* const edge = coedge->edge();
        curve const* const shape = edge ? detail::shape_of(edge) : nullptr;
        if (!shape) continue;
        if (!is_straight(shape) && !is_ellipse(shape)) return 0.0;
        QEBinterval const range = edge->param_range();
        int const pieces = is_straight(shape) ? 1 : 4;
        auto const at = [&](double place) {
            return edge->position_at(range.interpolate(coedge->sense() ? 1.0 - place / pieces : place / pieces));
        };
        for (int i = 0; i < pieces; ++i) {
            corners.push_back(at(i));
            if (pieces == 1) continue;
            double const bulge = dot((at(i + 0.5) - corners.back()) * (at(i + 1) - corners.back()), up) * 2.0 / 3.0;
            bulges += bulge;
            size += std::abs(bulge);
        }
    }
    double area = bulges;
    for (std::size_t i = 2; i < corners.size(); ++i)
        area += 0.5 * dot((corners[i - 1] - corners[0]) * (corners[i] - corners[0]), up);
    return std::abs(area) > 0.05 * size ? area : 0.0;
}

// Of its surface, as a share.
double partShown(FACE* face) {
    auto const area = [&] {
        double achieved = 0.0;
        return std::abs(ent_area_prop(face, 0.001, achieved).area());
    };
    double const shown = area();
    reverse_loops(face);
    double const rest = area();
    reverse_loops(face);
    return shown / (shown + rest);
}

// One periphery and smaller holes, or all of that the other way round: so are nearly all faces.
bool isPlain(std::vector<double> const& areas) {
    auto const size = [](double area) { return std::abs(area); };
    double const largest = *std::ranges::max_element(areas, {}, size);
    double const others = std::accumulate(areas.begin(), areas.end(), -largest);
    auto const isOpposite = [&](double area) { return area * largest < 0.0; };
    return std::ranges::count_if(areas, isOpposite) + 1 == std::ssize(areas) && size(others) < size(largest);
}

bool goesRound(ps_polygon const& polygon) { return polygon.turns_u() || polygon.turns_v(); }

// Which loops may be the odd ones, the likeliest guess first.
std::vector<Flags> guesses(std::vector<ps_polygon> const& polygons, bool isWhole) {
    Flags isPeriphery;
    std::vector<std::size_t> rings;
    for (std::size_t i = 0; i < polygons.size(); ++i) {
        isPeriphery.push_back(!goesRound(polygons[i]) && polygons[i].signed_area() > 0.0);
        if (goesRound(polygons[i])) rings.push_back(i);
    }
    std::vector<Flags> found;
    if (!rings.empty()) { // they bound a band, in which all others are holes
        for (unsigned way = 0; way < 1u << rings.size() && rings.size() <= 2; ++way) {
            found.push_back(isPeriphery);
            for (std::size_t i = 0; i < rings.size(); ++i) found.back()[rings[i]] = way >> i & 1;
        }
        return found;
    }
    detail::nesting const nesting = ko_nesting_of(polygons);
    if (!nesting.undecided.empty()) return {};
    auto const outermost = std::ranges::count(nesting.depth, 0);
    if (outermost == 1 && (!isWhole || std::ranges::max(nesting.depth) < 2)) {
        found.push_back(isPeriphery);
        for (std::size_t i = 0; i < polygons.size(); ++i) {
            bool const isHole = nesting.depth[i] % 2 == 1;
            found[0][i] = isPeriphery[i] == isHole;
        }
    }
    if (isWhole && outermost == std::ssize(polygons)) found.push_back(isPeriphery); // holes in the whole surface
    return found;
}

// Turns the face to ask, and back.
bool wouldBeSound(FACE* face, std::vector<LOOP*> const& loops, Flags const& isOdd) {
    bool const turnsFace = 2 * std::ranges::count(isOdd, true) > std::ssize(isOdd);
    auto const turn = [&] {
        for (std::size_t i = 0; i < loops.size(); ++i)
            if (isOdd[i] != turnsFace) reverse_loop(loops[i]);
        if (turnsFace) face->set_sense(!face->sense());
    };
    int counts[5];
    turn();
    bool const isSound = api_check_face_loops(face, counts).ok();
    turn();
    return isSound;
}

Reading readingOf(FACE* face, std::vector<LOOP*> const& loops) {
    Reading const told{Flags(loops.size())};
    surface const* const ground = detail::surface_of(face);
    if (!ground || loops.empty()) return told;
    std::vector<double> areas;
    auto const allLike = [&](double largest) { return Reading{Flags(loops.size(), largest < 0.0)}; };
    auto const sum = [&] { return std::accumulate(areas.begin(), areas.end(), 0.0); };
    if (is_plane(ground)) {
        QEBvector const up = ground->unit_normal(QEBpar_pos{});
        for (LOOP const* const loop : loops) areas.push_back(roughAreaOf(loop, face->sense() ? -up : up));
        if (isPlain(areas)) return allLike(sum());
        areas.clear();
    }

    std::vector<ps_polygon> polygons;
    polygons.reserve(loops.size());
    for (LOOP* const loop : loops) {
        polygons.emplace_back(loop);
        areas.push_back(goesRound(polygons.back()) ? 0.0 : polygons.back().signed_area());
    }
    bool const isWhole = detail::is_whole(*ground);
    if (isWhole && loops.size() == 1 && areas[0] != 0.0) {
        int const side = ko_side_of_seam(polygons[0]);
        return {{side < 0}, true, side == 0};
    }
    if (!isWhole && isPlain(areas)) return allLike(sum());
    std::vector<Flags> const found = guesses(polygons, isWhole);
    for (Flags const& guess : found)
        if (wouldBeSound(face, loops, guess)) return {guess, true, isWhole && std::ranges::all_of(polygons, goesRound)};
    // With an island in a hole, it is still to be split: then how its loops nest tells.
    return {!isWhole && found.size() == 1 ? found[0] : told.isOdd, false};
}

} // namespace

// All of them

namespace {

class Settlement {
public:
    explicit Settlement(ENTITY_LIST const& faces) {
        owners_.push_back(0);
        for (ENTITY* const entity : faces) {
            auto* const face = static_cast<FACE*>(entity);
            faces_.push_back({face, detail::chain(face->loop()), questions_.count()});
            questions_.add();
            for (LOOP* const loop : faces_.back().loops) questionOf_.emplace(loop, questions_.add());
            owners_.resize(questions_.count(), faces_.size() - 1);
        }
    }

    void settle() {
        tieByEdges();
        tieByFaces();
        tieBySmoothEdges();
        answer();
        answerOpen();
        turn();
    }

private:
    // With the questions whether it looks the wrong way and whether its loops run there.
    struct Face {
        FACE* face;
        std::vector<LOOP*> loops;
        std::size_t sense; // the loops follow
        Reading reading{};
        bool isTurned = false;
        Flags isReversed{};

        std::size_t loop(std::size_t i) const { return sense + 1 + i; }
        bool isChanged() const { return isTurned || std::ranges::count(isReversed, true) > 0; }
    };

    std::size_t questionOf(LOOP const* loop) const {
        auto const known = questionOf_.find(loop);
        return known == questionOf_.end() ? truth_ : known->second;
    }
    std::size_t senseBeside(LOOP const* loop) const {
        std::size_t const question = questionOf(loop);
        return question == truth_ ? truth_ : faces_[owners_[question]].sense;
    }

    // Two loops see their edge run opposite ways. Of those that are not listed, most are right.
    void tieByEdges() {
        for (Face const& each : faces_)
            for (std::size_t i = 0; i < each.loops.size(); ++i) {
                int fit = 0;
                for (COEDGE const* const coedge : detail::ring(each.loops[i])) {
                    COEDGE const* const other = ko_other_side(coedge);
                    if (!other || other->loop() == each.loops[i]) continue;
                    bool const differ = other->sense() == coedge->sense();
                    std::size_t const beside = questionOf(other->loop());
                    if (beside == truth_)
                        fit += differ ? -1 : 1;
                    else if (!questions_.tie(each.loop(i), beside, differ))
                        twisted_.push_back(beside);
                }
                if (fit != 0) questions_.tie(each.loop(i), truth_, fit < 0);
            }
    }

    void tieByFaces() {
        for (Face& each : faces_) {
            Reading const told{Flags(each.loops.size()), false};
            each.reading = told;
            error_trap([&] { each.reading = readingOf(each.face, each.loops); });
        }
        for (bool const isSound : {true, false}) // one that is still to be split tells less
            for (Face const& each : faces_) {
                if (each.loops.empty() || each.reading.isSound != isSound) continue;
                Flags const& isOdd = each.reading.isOdd;
                for (std::size_t i = 1; i < each.loops.size(); ++i)
                    questions_.tie(each.loop(0), each.loop(i), isOdd[0] != isOdd[i]);
                if (!each.reading.isOpen) questions_.tie(each.sense, each.loop(0), isOdd[0]);
            }
    }

    // The face goes on where its neighbour ends. Where it is folded back over that, it may look the wrong way, or both
    // are sound and meet in a knife edge. So a fold tells only if no other smooth edge contradicts it, and if the face
    // shows the larger part of its surface, as one does that was turned by mistake.
    void tieBySmoothEdges() {
        for (Face const& each : faces_) {
            if (!each.reading.isOpen) continue;
            std::vector<std::pair<std::size_t, bool>> beside; // and whether it is folded back over that
            for (LOOP const* const loop : each.loops)
                for (COEDGE const* const coedge : detail::ring(loop))
                    if (int const way = ko_goes_on(coedge); way != 0)
                        beside.emplace_back(senseBeside(ko_other_side(coedge)->loop()), way < 0);
            for (auto const& [sense, isFolded] : beside)
                if (!isFolded) questions_.tie(each.sense, sense, false);
            auto const mayTell = [&](auto const& fold) {
                auto const [group, differs] = questions_.find(fold.first);
                return std::ranges::all_of(beside, [&](auto const& other) {
                    auto const known = questions_.find(other.first);
                    return known.group != group || (known.differs != other.second) != differs;
                });
            };
            for (auto const& fold : beside)
                if (fold.second && mayTell(fold) && partShown(each.face) > 0.505)
                    questions_.tie(each.sense, fold.first, true);
        }
    }

    // What follows for a group when its first question is answered by no, and what when by yes.
    struct Votes {
        std::array<int, 2> changedFaces{}, turnedSenses{};
        std::array<FACE*, 2> lastChanged{};
        int readable = 0;      // faces whose loops tell of their sense
        int contradicting = 0; // those of them where all loops contradict it
        bool isTwisted = false;

        bool areAllLoopsWrong() const { return readable > 0 && contradicting == readable; }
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
            return !votes_[group].isTwisted && differs != (group != truth_ && votes_[group].isYes());
        };
        for (Face& each : faces_) {
            each.isTurned = isYes(each.sense);
            for (std::size_t i = 0; i < each.loops.size(); ++i) each.isReversed.push_back(isYes(each.loop(i)));
        }
    }

    // Open faces that nothing ties to their loops hang together with others of their kind at most. Of these, those
    // whose loops are right tell.
    void answerOpen() {
        std::unordered_map<std::size_t, std::array<int, 2>> turned; // of these, by the answer to the first question
        std::vector<Face*> open;
        for (Face& each : faces_) {
            auto const [group, differs] = questions_.find(each.sense);
            if (!each.reading.isOpen || group == truth_ || group == questions_.find(each.loop(0)).group) continue;
            open.push_back(&each);
            if (!each.isReversed[0]) ++turned[group][!differs];
        }
        for (Face* const each : open) {
            auto const [group, differs] = questions_.find(each->sense);
            auto const [byNo, byYes] = turned[group];
            each->isTurned = false;
            if (votes_[questions_.find(each->loop(0)).group].areAllLoopsWrong()) continue;
            if (byNo != byYes)
                each->isTurned = differs != (byYes < byNo);
            else if (each->isReversed[0])
                answerAlone(*each);
        }
    }

    // Either it looks the wrong way with its loops, or these are at fault alone, and it shows the rest of its surface.
    // A bend is rather less than half of its ring; a ball may be a knob or a dimple, and stays.
    static void answerAlone(Face& each) {
        if (!detail::singular_lines(*detail::surface_of(each.face)).empty()) {
            each.isReversed.assign(each.loops.size(), false);
            return;
        }
        auto const area = [&] {
            double achieved = 0.0;
            return std::abs(ent_area_prop(each.face, 0.001, achieved).area());
        };
        double const shown = area();
        reverse_loops(each.face);
        each.isTurned = shown < area();
        reverse_loops(each.face);
    }

    void turn() {
        std::unordered_set<LUMP*> lumps;
        for (Face const& each : faces_) {
            if (!each.isChanged()) continue;
            for (std::size_t i = 0; i < each.loops.size(); ++i)
                if (each.isReversed[i]) reverse_loop(each.loops[i]);
            if (each.isTurned) each.face->set_sense(!each.face->sense());
            if (SHELL* const shell = each.face->shell(); shell && shell->lump()) lumps.insert(shell->lump());
        }
        // All of a piece may have followed the wrong half of it.
        for (LUMP* const lump : lumps)
            ko_turn_outwards(lump, [&](FACE* face) { return questionOf(face->loop()) != truth_; });
    }

    Questions questions_;
    std::size_t const truth_ = questions_.add(); // the answer is no
    std::vector<Face> faces_;
    std::unordered_map<LOOP const*, std::size_t> questionOf_;
    std::vector<std::size_t> owners_;  // of each question, its place among the faces
    std::vector<std::size_t> twisted_; // loops that contradict themselves along their edges
    std::vector<Votes> votes_;         // of each group
};

} // namespace

void ko_settle_senses(ENTITY_LIST const& faces) { Settlement(faces).settle(); }
