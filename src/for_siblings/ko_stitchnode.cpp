#include "for_siblings/ko_stitchnode.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>
#include <unordered_map>
#include <utility>

#include "for_siblings/ko_stitchce.h"
#include "geometry_import/curves/ko_edgefit.h"
#include "model/ko_coedgetag.h"
#include "model/ko_facetag.h"
#include "model/walks.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/modelling/links.h"

namespace {

using Coedges = VORNDynamicArray<Ko_CoedgeTag*>;

constexpr double cycleStitchStart = 0.0001;
constexpr double cycleStitchFact = 5.0;
constexpr double cycleStitchFinish = 0.1;
thread_local double cycleStitchTol = cycleStitchStart; // of the sweep that runs on this thread

bool isFree(COEDGE const* coedge) { return !otherSide(coedge); }

// Coedges that wait for their other side, in the order of adding.
//
// They are looked up by the point halfway between their ends, which both sides have in common: neither the number of
// coedges that wait nor of those that meet at one vertex counts. What has no length waits, too, but fits nobody.
class FreeCoedges {
public:
    explicit FreeCoedges(double tolerance) : m_tolerance(tolerance) {}

    void add(COEDGE* coedge) {
        m_coedges.add(coedge);
        enter(coedge);
    }

    void add(Coedges const& coedges) {
        for (Ko_CoedgeTag* const coedge : coedges)
            if (coedge) add(coedge->getDef());
    }

    // The first one that can be its partner; null: none.
    COEDGE* fitting(COEDGE* coedge) const {
        Gk_ErrMgr::checkAbort();
        if (!hasLength(coedge)) return nullptr;
        std::set<int> near;
        forEachCell(coedge, m_tolerance, [&](std::size_t cell) {
            for (auto [at, end] = m_places.equal_range(cell); at != end; ++at)
                near.insert(m_coedges.lookup(at->second));
        });
        for (int const position : near) {
            auto* const waiting = static_cast<COEDGE*>(m_coedges[position]);
            if (waiting && areCoedgesPairable(Ko_CoedgeTag::of(coedge), Ko_CoedgeTag::of(waiting), m_tolerance))
                return waiting;
        }
        return nullptr;
    }

    // One has got its partner. Its ends may have moved by that, and those of its neighbours with them.
    void remove(COEDGE* sewn) {
        m_coedges.remove(sewn);
        for (VERTEX* const end : {sewn->start(), sewn->end()})
            for (COEDGE* const neighbour : detail::around(end))
                if (m_coedges.lookup(neighbour) >= 0) enter(neighbour);
    }

    bool isEmpty() const { return m_coedges.iteration_count() == 0; }
    Coedges list() const { return listOf<Ko_CoedgeTag>(m_coedges); }

private:
    // Ends that lie apart tell without the length, which is an integral.
    bool hasLength(COEDGE const* coedge) const {
        if (!coedge->edge()) return false;
        return coedge->start_position().distance_to_point(coedge->end_position()) > m_tolerance ||
               !Gk_Func::equal(coedge->edge()->length(), 0.0, m_tolerance);
    }

    // One that has moved stands in its old cell as well. Whoever finds it there looks at it itself.
    void enter(COEDGE* coedge) {
        if (hasLength(coedge)) forEachCell(coedge, 0.0, [&](std::size_t cell) { m_places.emplace(cell, coedge); });
    }

    // The cells of a grid that lie within the reach of the middle: up to two each way.
    template <class Use>
    void forEachCell(COEDGE const* coedge, double reach, Use const& use) const {
        QEBposition const a = coedge->start_position(), b = coedge->end_position();
        double const size = 4.0 * m_tolerance;
        auto const cellsAt = [&](double sum) {
            return std::set<double>{std::floor((0.5 * sum - reach) / size), std::floor((0.5 * sum + reach) / size)};
        };
        std::hash<double> const hash;
        for (double const x : cellsAt(a.x + b.x))
            for (double const y : cellsAt(a.y + b.y))
                for (double const z : cellsAt(a.z + b.z)) use((hash(x) * 31 + hash(y)) * 31 + hash(z));
    }

    double m_tolerance;
    ENTITY_LIST m_coedges;
    std::unordered_multimap<std::size_t, COEDGE*> m_places;
};

// Sews a patch to coedges that come to it, one to one. False: nothing fits.
bool sew(FreeCoedges& patch, Coedges const& coming) {
    bool sewn = false;
    for (Ko_CoedgeTag* const coedge : coming) {
        COEDGE* const waiting = coedge ? patch.fitting(coedge->getDef()) : nullptr;
        if (!waiting) continue;
        stitch_coedge_pair(waiting, coedge->getDef(), true);
        patch.remove(waiting);
        sewn = true;
    }
    return sewn;
}

// The patch takes in all that is left of the cover, which is empty then.
bool takeIn(FreeCoedges& patch, Ko_StCover& cover) {
    Coedges coming;
    cover.fetchCoedges(coming);
    if (!sew(patch, coming)) return false;
    for (Ko_CoedgeTag* const coedge : coming)
        if (isFree(coedge->getDef())) patch.add(coedge->getDef());
    cover = Ko_StCover({});
    return true;
}

Coedges coedgesOf(Ko_StCover const& cover) {
    Coedges coedges;
    cover.fetchCoedges(coedges);
    return coedges;
}

} // namespace

Ko_StCycle::Ko_StCycle(Coedges coedges) : coedges_(std::move(coedges)) {}

bool Ko_StCycle::mergeCycle(Ko_StCycle& other) {
    FreeCoedges own(cycleStitchTol);
    own.add(coedges_);
    if (!sew(own, other.coedges_)) return false;
    for (Coedges* const slots : {&coedges_, &other.coedges_})
        for (Ko_CoedgeTag*& slot : *slots)
            if (slot && !isFree(slot->getDef())) slot = nullptr;
    return true;
}

void Ko_StCycle::fetchCoedges(Coedges& coedges) const {
    for (Ko_CoedgeTag* const coedge : coedges_)
        if (coedge) coedges.add(coedge);
}

Ko_StCover::Ko_StCover(Coedges coedges) : cycles_(processCoedgeList(std::move(coedges))) {}

bool Ko_StCover::mergeCover(Ko_StCover& other) {
    FreeCoedges patch(cycleStitchTol);
    patch.add(coedgesOf(*this));
    if (!takeIn(patch, other)) return false;
    *this = Ko_StCover(patch.list());
    return true;
}

void Ko_StCover::fetchCoedges(Coedges& coedges) const {
    for (Ko_StCycle const& cycle : cycles_) cycle.fetchCoedges(coedges);
}

Ko_StEnvelope::Ko_StEnvelope(VORNDynamicArray<Ko_FaceTag*> faces) {
    cycleStitchTol = cycleStitchStart;
    for (Ko_FaceTag* const face : faces) covers_.add(Ko_StCover(face ? face->getCoedges() : Coedges()));
}

bool Ko_StEnvelope::runStitch() {
    auto const base = std::find_if(covers_.begin(), covers_.end(), [](auto const& cover) { return !cover.isEmpty(); });
    if (base == covers_.end()) return false;
    // One patch for the whole sweep: to arrange its boundary anew after each face would cost the square of many faces.
    FreeCoedges patch(cycleStitchTol);
    patch.add(coedgesOf(*base));
    bool hasGrown = false;
    for (auto cover = base + 1; cover != covers_.end() && !patch.isEmpty(); ++cover)
        if (!cover->isEmpty() && takeIn(patch, *cover)) hasGrown = true;
    if (hasGrown) *base = Ko_StCover(patch.list());
    return hasGrown;
}

bool Ko_StEnvelope::doMerge() {
    cycleStitchTol = cycleStitchStart;
    bool hasGrown = false;
    do {
        bool const grows = runStitch();
        hasGrown = hasGrown || grows;
        cycleStitchTol *= cycleStitchFact;
        if (hasGrown && !grows) break;
    } while (cycleStitchTol <= cycleStitchFinish);
    return true;
}

VORNDynamicArray<Ko_StCycle> processCoedgeList(Coedges coedges) {
    FreeCoedges waiting(cycleStitchTol * cycleStitchFact);
    for (Ko_CoedgeTag* const view : coedges) {
        COEDGE* const coedge = view ? view->getDef() : nullptr;
        if (!coedge) continue;
        bool isSewn = false;
        while (COEDGE* const partner = waiting.fitting(coedge)) {
            stitch_coedge_pair(coedge, partner, true);
            waiting.remove(partner);
            isSewn = true;
        }
        if (!isSewn) waiting.add(coedge);
    }

    VORNDynamicArray<Ko_StCycle> cycles;
    ENTITY_LIST met;
    for (Ko_CoedgeTag* const first : waiting.list()) {
        Coedges ring;
        for (COEDGE* at = first->getDef(); at && met.lookup(at) < 0; at = clockwise_bdy(at)) {
            met.add(at);
            ring.add(Ko_CoedgeTag::of(at));
        }
        if (ring.count() > 0) cycles.add(Ko_StCycle(std::move(ring)));
    }
    return cycles;
}

COEDGE* clockwise_bdy(COEDGE* coedge) {
    auto const across = [](COEDGE const* at) { return at->next() ? at->next()->partner() : nullptr; };
    for (COEDGE* const at : linked(coedge, across))
        if (at->next() && isFree(at->next())) return at->next();
    return nullptr;
}
