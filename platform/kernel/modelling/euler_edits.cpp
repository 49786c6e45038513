// Edges that loops gain and lose, and edges and vertices that others replace.

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <unordered_set>

#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/runtime/blocks.h"

namespace detail {
namespace {

// Either may be missing, where a damaged loop lies open.
void couple(COEDGE* first, COEDGE* second) {
    if (first) first->set_next(second);
    if (second) second->set_previous(first);
}

void give_to(LOOP* loop, std::vector<COEDGE*> const& ring) {
    for (COEDGE* coedge : ring)
        if (coedge->owner() != loop) coedge->set_owner(loop);
}

// A loop whose coedges another one took over.
void lose_emptied(LOOP* loop, LOOP* heir) {
    loop->set_start(nullptr);
    detach(loop);
    if (heir) merge_attrib(heir, loop);
    loop->lose();
}

LOOP* new_loop_behind(LOOP* loop, COEDGE* start) {
    LOOP* const made = new LOOP(start, loop->next());
    made->set_face(loop->face());
    loop->set_next(made);
    return made;
}

bool contains(std::vector<COEDGE*> const& ring, COEDGE* coedge) {
    return std::find(ring.begin(), ring.end(), coedge) != ring.end();
}

std::optional<QEBinterval> worked_range(EDGE const* edge) {
    std::optional<QEBinterval> range;
    outcome unusable; // a range that cannot be worked out is none to keep
    if (edge->geometry()) trap(unusable, [&] { range = edge->param_range(); });
    return range;
}

std::vector<EDGE*> references_of(VERTEX const* vertex) {
    std::vector<EDGE*> references;
    for (int i = 0; EDGE* edge = vertex->edge(i); ++i) references.push_back(edge);
    return references;
}

QEBinterval in_turn_of(QEBinterval const& place, QEBinterval const& range, curve const& shape) {
    double const period = shape.param_period();
    if (!(period > 0.0) || !place.is_finite()) return range;
    double const way = period * std::round((place.mid_pt() - range.mid_pt()) / period);
    return {range.low() + way, range.high() + way};
}

// The references of a vertex, with the new edge where the old one stood and nowhere else.
void exchange_reference(VERTEX* vertex, EDGE* old, EDGE* now) {
    if (!vertex) return;
    std::vector<EDGE*> references = references_of(vertex);
    std::erase(references, now);
    std::replace(references.begin(), references.end(), old, now);
    vertex->set_edges(std::move(references));
}

// Shares out what is left round a dropped edge between the two loops that it had, which may be one. The rests lead to
// all of it. Returns the new loop when one loop fell in two.
LOOP* share_rests(LOOP* kept, LOOP* other, COEDGE* start, std::array<COEDGE*, 2> const& rests) {
    if (!start) {
        if (other != kept) lose_emptied(other, nullptr);
        lose_emptied(kept, nullptr);
        return nullptr;
    }
    if (start != kept->start()) kept->set_start(start);
    std::vector<COEDGE*> const rest = ring(start);
    give_to(kept, rest);
    LOOP* made = nullptr;
    if (other != kept)
        lose_emptied(other, kept);
    else
        for (COEDGE* second : rests)
            if (second && !made && !contains(rest, second) &&
                !contains(ring(second), start)) // one open loop leads there
                made = new_loop_behind(kept, second);
    touch(kept);
    return made;
}

// The two sides of an edge that goes. Who arrives where one of them began goes on behind the other.
struct both_sides {
    COEDGE *c, *d, *behind_c, *behind_d;

    bool goes(COEDGE const* coedge) const { return coedge == c || coedge == d; }
    COEDGE* onwards(COEDGE* coedge) const { // the coedge itself, or the next one that stays; null: none does
        for (int passed = 0; goes(coedge) && passed < 2; ++passed) coedge = coedge == c ? behind_c : behind_d;
        return goes(coedge) ? nullptr : coedge;
    }
    std::array<COEDGE*, 2> take_out() const { // answers what is left behind each
        std::array<COEDGE*, 2> const rests{onwards(c), onwards(d)};
        COEDGE* const before[] = {c->previous(), d->previous()};
        for (int i : {0, 1})
            if (!goes(before[i])) couple(before[i], rests[i]);
        for (COEDGE* side : {c, d}) {
            couple(side, side);
            side->set_owner(nullptr);
        }
        return rests;
    }
};

} // namespace

LOOP* add_edge(COEDGE* a, COEDGE* b, EDGE* e) {
    auto const new_coedge = [&]() -> COEDGE* { return is_TEDGE(e) ? new TCOEDGE : new COEDGE; };
    COEDGE* const along = new_coedge();
    COEDGE* const against = new_coedge();
    join_edge(along, e, 0);
    join_edge(against, e, 1);

    COEDGE* const before_a = a->previous();
    COEDGE* const before_b = b->previous();
    couple(before_a, along);
    couple(along, b);
    couple(before_b, against);
    couple(against, a);
    if (a == b) couple(along, along); // a closed edge that leaves and returns in one corner bounds what is on its left

    LOOP* const kept = a->loop();
    LOOP* const other = b->loop();
    LOOP* made = nullptr;
    if (kept == other) {
        std::vector<COEDGE*> const rest = ring(along);
        bool const kept_is_along = contains(rest, kept->start());
        give_to(kept, kept_is_along ? rest : std::vector<COEDGE*>{against});
        made = new_loop_behind(kept, kept_is_along ? against : along);
        touch(made);
    } else {
        give_to(kept, ring(along));
        lose_emptied(other, kept);
    }
    settle(e->start(), {e});
    settle(e->end(), {e});
    touch(kept);
    return made;
}

LOOP* drop_edge(EDGE* e) {
    std::vector<COEDGE*> const sides = ring(e);
    if (sides.size() != 2) fail();
    LOOP* kept = sides[0]->loop();
    LOOP* other = sides[1]->loop();
    if (!kept || !other || kept->face() != other->face()) fail();
    if (other->next() == kept) std::swap(kept, other);

    VERTEX* const ends[] = {e->start(), e->end()};
    std::vector<EDGE*> const neighbours[] = {edges_at(ends[0]), edges_at(ends[1])};
    COEDGE* const start = kept->start();
    both_sides const both{sides[0], sides[1], sides[1]->next(), sides[0]->next()};
    std::array<COEDGE*, 2> const rests = both.take_out();
    COEDGE* const first = both.onwards(start) ? both.onwards(start) : rests[0] ? rests[0] : rests[1];
    LOOP* const made = share_rests(kept, other, first, rests);

    for (COEDGE* const side : sides) side->lose();
    e->lose();
    for (int i = 0; i < (ends[0] == ends[1] ? 1 : 2); ++i) {
        if (!ends[i]) continue;
        settle(ends[i], neighbours[i]);
        if (!ends[i]->edge()) ends[i]->lose();
    }
    return made;
}

void replace(EDGE* old, EDGE* now) {
    VERTEX* const start = old->start();
    VERTEX* const end = old->end();
    for (VERTEX* own : {now->start(), now->end()})
        if (own && own != start && own != end) own->delete_edge(now);
    if (now->start() != start) now->set_start(start);
    if (now->end() != end) now->set_end(end);
    exchange_reference(start, old, now);
    if (end != start) exchange_reference(end, old, now);

    std::vector<COEDGE*> const coedges = ring(old);
    std::vector<COEDGE*> const own = ring(now);
    if (!coedges.empty()) {
        COEDGE* const last = coedges.back();
        if (!own.empty()) {
            last->set_partner(own.front());
            own.back()->set_partner(coedges.front());
        }
        now->set_coedge(coedges.front());
        for (COEDGE* coedge : coedges) coedge->set_edge(now);
        old->set_coedge(nullptr);
    }
    merge_attrib(now, old);
    old->lose();
}

void replace(VERTEX* old, VERTEX* now) {
    for (EDGE* edge : edges_at(old)) {
        // The pcurves cover the edge's stretch of curve as it is. Without any it may close a last gap between its ends,
        // and lies in the same turn.
        std::vector<COEDGE*> const sides = ring(edge);
        bool const closes = edge->start() != edge->end() && (edge->start() == now || edge->end() == now) &&
                            std::none_of(sides.begin(), sides.end(), [](COEDGE* side) { return side->geometry(); });
        std::optional<QEBinterval> range = worked_range(edge);
        if (edge->start() == old) edge->set_start(now);
        if (edge->end() == old) edge->set_end(now);
        std::optional<QEBinterval> const worked = worked_range(edge);
        if (closes && range && worked) range = in_turn_of(*range, *worked, *edge->geometry()->equation());
        if (range && worked != range) edge->set_param_range(*range);
    }
    std::vector<EDGE*> references = references_of(now);
    std::unordered_set<EDGE*> known(references.begin(), references.end());
    for (EDGE* edge : references_of(old))
        if (known.insert(edge).second) references.push_back(edge);
    old->set_edges({});
    now->set_edges(std::move(references));
    merge_attrib(now, old);
    old->lose();
}

} // namespace detail
