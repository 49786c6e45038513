// The links between coedges, loops, shells and their owners, changed one by one.

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/sound_links.h"

namespace detail {
namespace {

// One end of a coedge and the link that belongs to it: next where it ends, previous where it starts.
struct coedge_end {
    COEDGE* coedge;
    bool end;

    VERTEX* vertex() const { return end ? coedge->end() : coedge->start(); }
    COEDGE* link() const { return end ? coedge->next() : coedge->previous(); }
    void link_to(COEDGE* to) const { end ? coedge->set_next(to) : coedge->set_previous(to); }
    bool operator==(coedge_end const&) const = default;
};

// In a wire the links at a vertex circle the ends that meet there: the last one leads back to `from`. A link says whom
// it means, not which end of it. So when both ends of `from` are there, the first way back to it counts.
//
// `seen` gets those on the way, by their starts and by their ends.
coedge_end last_in_circle(coedge_end const from, VERTEX const* vertex, std::unordered_set<COEDGE const*> (&seen)[2]) {
    coedge_end last = from;
    seen[from.end].insert(from.coedge);
    while (COEDGE* to = last.link()) {
        bool const starts = to->start() == vertex, ends = to->end() == vertex;
        if (!starts && !ends) break;
        if (starts && ends && to == from.coedge) break;
        coedge_end next{to, starts && ends ? !last.end : ends};
        if (starts && ends && seen[next.end].contains(to)) next.end = !next.end;
        if (!seen[next.end].insert(to).second) break;
        last = next;
    }
    return last;
}

// Whose link names `at`, when the vertex there is the given one. In a loop that is the neighbour's opposite link.
std::optional<coedge_end> naming(coedge_end at, VERTEX const* vertex) {
    if (at.coedge->wire()) {
        std::unordered_set<COEDGE const*> seen[2];
        coedge_end const last = last_in_circle(at, vertex, seen);
        if (last.link() == at.coedge) return last;
    }
    if (!at.link()) return {};
    coedge_end const opposite{at.link(), !at.end};
    if (opposite.link() == at.coedge) return opposite;
    return {};
}

// The newcomer takes over the neighbour that `at` had there and becomes the neighbour itself.
void insert(coedge_end at, COEDGE* newcomer) {
    coedge_end const outer{newcomer, at.end};
    // An edge that closes at this vertex goes on being reached by its other end, or the circle would fall apart.
    bool const closes = at.coedge->wire() && at.coedge->start() == outer.vertex() && at.coedge->end() == outer.vertex();
    auto const namer = naming({at.coedge, closes ? !at.end : at.end}, outer.vertex());
    bool const free_end = namer == at;
    outer.link_to(free_end ? newcomer : at.link());
    if (namer && !free_end) namer->link_to(newcomer);
    at.link_to(newcomer);
    coedge_end{newcomer, !at.end}.link_to(at.coedge);
    newcomer->set_owner(at.coedge->owner());
}

// The loop or wire that starts with the old coedge starts with the new one.
void exchange_start(COEDGE* old, COEDGE* now) {
    if (LOOP* loop = old->loop(); loop && loop->start() == old) loop->set_start(now);
    if (WIRE* wire = old->wire(); wire && wire->coedge() == old) wire->set_coedge(now);
}

// Takes a part out of the singly linked list that begins with `first`. Nothing when it does not stand there.
template <class Part, class SetFirst>
void take_out(Part* part, Part* first, SetFirst set_first) {
    if (first == part)
        set_first(part->next());
    else {
        Part* before = part->previous();
        if (!before) // not noted: the links may be wrong, and the part may not even stand there
            for (before = first; before && before->next() != part;) before = before->next();
        if (!before) return;
        before->set_next(part->next());
    }
    part->set_next(nullptr);
}

template <class Owner, class Part>
void put_parts(Owner* owner, std::vector<Part*> const& parts, Part* first, void (Owner::*set_first)(Part*, int),
               void (Part::*set_owner)(Owner*, int)) {
    Part* next = nullptr;
    for (auto at = parts.rbegin(); at != parts.rend(); next = *at++) {
        if ((*at)->next() != next) (*at)->set_next(next);
        if ((*at)->owner() != owner) ((*at)->*set_owner)(owner, TRUE);
    }
    if (first != next) (owner->*set_first)(next, TRUE);
}

void touch_loop(LOOP* loop) {
    loop->set_classification(0);
    if (FACE* face = loop->face()) face->boxes().set_box();
}

void touch_edge(EDGE* edge) {
    edge->boxes().set_box();
    for (COEDGE* coedge : on_ring(edge))
        if (LOOP* loop = coedge->loop()) touch_loop(loop);
}

} // namespace

bool sound_links::lead_back(COEDGE const* coedge, bool at_end) {
    coedge_end const end{const_cast<COEDGE*>(coedge), at_end};
    if (!end.link() || m_sound[at_end].contains(coedge)) return true;
    if (!coedge->wire()) return naming(end, end.vertex()).has_value();
    std::unordered_set<COEDGE const*> circle[2];
    if (last_in_circle(end, end.vertex(), circle).link() != coedge) return naming(end, end.vertex()).has_value();
    for (int i : {0, 1}) m_sound[i].merge(circle[i]);
    return true;
}

void link_after(COEDGE* at, COEDGE* c) { insert({at, true}, c); }
void link_before(COEDGE* at, COEDGE* c) { insert({at, false}, c); }

void link_wire(std::vector<COEDGE*> const& coedges, WIRE* wire) {
    std::unordered_map<VERTEX*, std::vector<coedge_end>> met;
    for (COEDGE* coedge : coedges) {
        for (coedge_end const end : {coedge_end{coedge, false}, coedge_end{coedge, true}})
            if (VERTEX* vertex = end.vertex())
                met[vertex].push_back(end);
            else
                end.link_to(coedge);
        coedge->set_owner(wire);
    }
    for (auto const& [vertex, ends] : met)
        for (std::size_t i = 0; i < ends.size(); ++i) ends[i].link_to(ends[(i + 1) % ends.size()].coedge);
    if (!wire->coedge() && !coedges.empty()) wire->set_coedge(coedges.front());
}

void unlink(COEDGE* c) {
    coedge_end const start{c, false}, end{c, true};
    COEDGE* const previous = c->previous();
    COEDGE* const next = c->next();
    auto const before = naming(start, start.vertex());
    auto const after = naming(end, end.vertex());
    // What met at the two ends meets now; a free end of a wire has nothing to offer.
    if (before && before->coedge != c) before->link_to(next == c ? previous : next);
    if (after && after->coedge != c) after->link_to(previous == c ? next : previous);

    exchange_start(c, next != c ? next : previous != c ? previous : nullptr);
    c->set_next(c);
    c->set_previous(c);
    c->set_owner(nullptr);
}

void leave_edge(COEDGE* c) {
    EDGE* const edge = c->edge();
    if (edge && !edge->dead()) {
        std::vector<COEDGE*> rest = ring(edge);
        if (std::erase(rest, c) && !rest.empty()) {
            rest.back()->set_partner(rest.size() > 1 ? rest.front() : nullptr);
            auto const before = std::find_if(rest.begin(), rest.end(), [&](COEDGE* at) { return at->partner() == c; });
            if (before != rest.end()) (*before)->set_partner(c->partner());
        }
        if (edge->coedge() == c) edge->set_coedge(rest.empty() ? nullptr : rest.front());
    }
    c->set_partner(nullptr);
    c->set_edge(nullptr);
}

void join_edge(COEDGE* c, EDGE* e, int sense) {
    leave_edge(c);
    c->set_sense(sense);
    c->set_edge(e);
    std::vector<COEDGE*> const partners = ring(e);
    if (partners.empty())
        e->set_coedge(c);
    else {
        partners.back()->set_partner(c);
        c->set_partner(partners.front());
    }
}

void replace(COEDGE* old, COEDGE* now) {
    now->set_sense(old->sense());
    now->set_edge(old->edge());
    now->set_geometry(old->geometry());
    now->set_owner(old->owner());

    coedge_end const ends[] = {{old, false}, {old, true}};
    std::optional<coedge_end> const namers[] = {naming(ends[0], old->start()), naming(ends[1], old->end())};
    for (int i = 0; i < 2; ++i) {
        coedge_end{now, ends[i].end}.link_to(ends[i].link() == old ? now : ends[i].link());
        if (namers[i] && namers[i]->coedge != old) namers[i]->link_to(now);
    }
    exchange_start(old, now);

    if (EDGE* edge = old->edge()) {
        for (COEDGE* coedge : ring(edge))
            if (coedge->partner() == old) coedge->set_partner(now);
        now->set_partner(old->partner() == old ? now : old->partner());
        if (edge->coedge() == old) edge->set_coedge(now);
    }
    merge_attrib(now, old);
    old->lose();
}

void attach_face(SHELL* shell, FACE* face) {
    face->set_next(nullptr);
    face->set_shell(shell);
    if (FACE* last = shell->last_face())
        last->set_next(face);
    else
        shell->set_face(face);
}

void append(BODY* body, LUMP* lump) {
    std::vector<LUMP*> const lumps = chain(body->lump());
    lump->set_body(body);
    if (lumps.empty())
        body->set_lump(lump);
    else
        lumps.back()->set_next(lump);
}

void detach(LOOP* loop) {
    if (FACE* face = loop->face()) take_out(loop, face->loop(), [&](LOOP* first) { face->set_loop(first); });
    loop->set_face(nullptr);
}

void detach(WIRE* wire) {
    if (SHELL* shell = wire->shell()) take_out(wire, shell->wire(), [&](WIRE* first) { shell->set_wire(first); });
    if (BODY* body = wire->body()) take_out(wire, body->wire(), [&](WIRE* first) { body->set_wire(first); });
    wire->set_shell(nullptr);
    wire->set_body(nullptr);
}

void detach(SHELL* shell) {
    if (LUMP* lump = shell->lump()) take_out(shell, lump->shell(), [&](SHELL* first) { lump->set_shell(first); });
    shell->set_lump(nullptr);
}

void detach(LUMP* lump) {
    if (BODY* body = lump->body()) take_out(lump, body->lump(), [&](LUMP* first) { body->set_lump(first); });
    lump->set_body(nullptr);
}

void detach_face(FACE* face) {
    SHELL* const shell = face->shell();
    if (shell) take_out(face, shell->face(), [&](FACE* first) { shell->set_face(first); });
    face->set_shell(nullptr);
    if (!shell || shell->face() || shell->wire()) return;

    LUMP* const lump = shell->lump();
    if (lump && (lump->shell() != shell || shell->next())) {
        detach(shell);
        shell->lose();
        return;
    }
    BODY* const body = lump ? lump->body() : nullptr;
    if (body && (body->lump() != lump || lump->next())) {
        detach(lump);
        lump->lose();
    }
}

void set_parts(BODY* body, std::vector<LUMP*> const& lumps) {
    put_parts(body, lumps, body->lump(), &BODY::set_lump, &LUMP::set_body);
}

void set_parts(LUMP* lump, std::vector<SHELL*> const& shells) {
    put_parts(lump, shells, lump->shell(), &LUMP::set_shell, &SHELL::set_lump);
}

void set_parts(SHELL* shell, std::vector<FACE*> const& faces) {
    put_parts(shell, faces, shell->face(), &SHELL::set_face, &FACE::set_shell);
}

void set_parts(SHELL* shell, std::vector<WIRE*> const& wires) {
    put_parts(shell, wires, shell->wire(), &SHELL::set_wire, &WIRE::set_shell);
}

void set_parts(FACE* face, std::vector<LOOP*> const& loops) {
    put_parts(face, loops, face->loop(), &FACE::set_loop, &LOOP::set_face);
}

void touch(ENTITY* changed) {
    if (!changed || changed->dead()) return;
    if (is_VERTEX(changed))
        for (EDGE* edge : edges_at(static_cast<VERTEX*>(changed))) touch_edge(edge);
    else if (is_EDGE(changed))
        touch_edge(static_cast<EDGE*>(changed));
    else if (is_COEDGE(changed))
        touch(static_cast<COEDGE*>(changed)->loop());
    else if (is_LOOP(changed))
        touch_loop(static_cast<LOOP*>(changed));
    else if (is_FACE(changed)) {
        FACE* const face = static_cast<FACE*>(changed);
        face->boxes().set_box();
        for (LOOP* loop : on_chain(face->loop())) loop->set_classification(0);
    }
}

} // namespace detail
