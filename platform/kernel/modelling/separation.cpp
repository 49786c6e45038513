/*
 * Takes a body apart into pieces that hang together, and lists the edges and vertices where faces
 * meet as in no solid. Faces and wires are first grouped through the edges and vertices they
 * share, and each group gets a shell. The shells are then probed as regions of space, so that a
 * void ends up in one lump with the shell round it. The public calls run these two passes in that
 * order. Unstitching comes before both: it gives meeting faces edges and vertices of their own,
 * which is what lets the passes tell them apart.
 */
#include "platform/kernel/modelling/separation.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/box_tree.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/containment.h"
#include "platform/kernel/modelling/disjoint_sets.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/spaces.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/memory.h"

namespace {

// Only what hangs on lumps is found; a wire listed directly by the body is not. The order is that
// of the lists, and the lump pass lets the first group that claims a lump keep it.
std::vector<SHELL*> shells_of(BODY* body) {
    std::vector<SHELL*> shells;
    for (LUMP* lump : detail::chain(body->lump()))
        for (SHELL* shell : detail::chain(lump->shell())) shells.push_back(shell);
    return shells;
}

// What a shell holds: faces that share edges, and wires with whatever they share a vertex with.
struct connected_part {
    std::vector<FACE*> faces;
    std::vector<WIRE*> wires;
    SHELL* home = nullptr; // of its first face or wire
};

// Gives faces the numbers 0 to F-1 and wires the numbers from F on, then joins the numbers that
// meet. With 4 faces, the second wire is number 5. The model itself stays as it is, so callers can
// rewrite its lists from the result.
std::vector<connected_part> connected_parts(std::vector<SHELL*> const& shells) {
    std::vector<FACE*> faces;
    std::vector<WIRE*> wires;
    std::vector<SHELL*> face_homes, wire_homes; // who lists them: a part on its way in may not name its shell yet
    for (SHELL* shell : shells) {
        for (FACE* face : detail::chain(shell->face())) faces.push_back(face);
        for (WIRE* wire : detail::chain(shell->wire())) wires.push_back(wire);
        // Fills only the new places, so that the homes stay parallel to the faces. A shell A with
        // 2 faces and then B with 3 give A A B B B.
        face_homes.resize(faces.size(), shell);
        wire_homes.resize(wires.size(), shell);
    }
    detail::disjoint_sets joined(faces.size() + wires.size());
    std::unordered_map<ENTITY*, std::size_t> first_at; // an edge, or a vertex
    for (std::size_t i = 0; i < faces.size(); ++i)
        for (LOOP* loop : detail::chain(faces[i]->loop()))
            for (COEDGE* coedge : detail::ring(loop)) {
                // The first user of an edge is remembered and later ones are joined to it. For the
                // first user itself this joins a number with itself, which changes nothing.
                if (coedge->edge()) joined.join(first_at.try_emplace(coedge->edge(), i).first->second, i);
                // Faces record their vertices but are not joined through them: two that touch only
                // at a corner stay apart. Where several do, a wire at that corner goes with the
                // face recorded first.
                if (coedge->start()) first_at.try_emplace(coedge->start(), i);
            }
    // Must follow the faces, whose vertices are by then recorded. A vertex that no face has is
    // recorded for the wire, so that a later wire can join it there.
    for (std::size_t i = 0; i < wires.size(); ++i)
        for (COEDGE* coedge : detail::ring(wires[i]))
            for (VERTEX* vertex : {coedge->start(), coedge->end()})
                if (vertex) joined.join(first_at.try_emplace(vertex, faces.size() + i).first->second, faces.size() + i);

    std::vector<connected_part> parts;
    for (auto const& members : joined.sets()) {
        connected_part& part = parts.emplace_back();
        std::size_t const first = members.front();
        part.home = first < faces.size() ? face_homes[first] : wire_homes[first - faces.size()];
        for (std::size_t i : members)
            if (i < faces.size())
                part.faces.push_back(faces[i]);
            else
                part.wires.push_back(wires[i - faces.size()]);
    }
    return parts;
}

// A shell as a bounded region of space.
struct region {
    SHELL* shell;
    std::vector<FACE*> faces;
    QEBposition place; // on its faces
    QEBbox box;
    std::optional<detail::enclosure> inside; // of a closed one
    bool closed = false, inside_out = false;

    explicit region(SHELL* shell) : shell(shell), faces(detail::chain(shell->face())) {
        auto const has_surface = [](FACE* face) { return face->geometry() && face->geometry()->equation(); };
        // The box and the side tests below need surfaces, so a closed shell with a face that has
        // none is treated like an open one.
        closed = shell->is_closed() && std::all_of(faces.begin(), faces.end(), has_surface);
        if (!closed) return; // such a shell may be endless, and nobody asks for its size
        place = detail::place_on(faces);
        for (FACE* face : faces) box |= get_face_box(face);
        inside.emplace(faces);
        // The probe lies beyond the box: for one from 0 to 10 on each axis it is (21, 21.1, 21.2).
        // No bounded solid reaches there, so finding it inside means that the faces enclose the
        // outside, as those of a void do. The added vector keeps the probe off the box even when
        // that has no extent. The box and the enclosure must be ready first.
        inside_out = holds(box.high() + (box.high() - box.low()) + QEBvector(1.0, 1.1, 1.2));
    }

    // A failure is caught and leaves the side unknown, which counts as not inside. Only for closed
    // regions, since others have no enclosure.
    bool holds(auto const& there) const { // not where no ray can tell
        point_containment side = point_unknown;
        outcome untold;
        detail::trap(untold, [&] { side = inside->side_of(there); });
        return side == point_inside;
    }

    // The order matters: closed guards the enclosure that holds() uses, and the box test spares
    // the costly one. A region is never round itself, and an inside-out one is round nothing.
    bool is_round(region const& other) const {
        return closed && !inside_out && other.shell != shell && box >> other.place && holds(other.faces);
    }
};

} // namespace

// A void belongs to the smallest region round it.
std::vector<std::vector<SHELL*>> detail::solids_among(std::vector<SHELL*> const& shells) {
    // Regions, boxes and the numbers that the tree reports share one order, that of the given
    // shells.
    std::vector<region> const regions(shells.begin(), shells.end());
    std::vector<QEBbox> boxes;
    for (region const& each : regions) boxes.push_back(each.box);
    detail::box_tree const places(std::move(boxes));
    auto const host_of = [&](region const& hollow) -> region const* {
        std::vector<region const*> around;
        places.visit([&](QEBbox const& box) { return box >> hollow.place; },
                     [&](std::size_t i) { around.push_back(&regions[i]); });
        // Smallest first, so that the first region that really is round the hollow one is the
        // nearest. If diagonals 30 and 10 both qualify, 10 is taken.
        std::ranges::stable_sort(around, {}, [](region const* each) { return each->box.diagonal(); });
        auto const host = std::ranges::find_if(around, [&](region const* each) { return each->is_round(hollow); });
        return host == around.end() ? nullptr : *host;
    };

    std::vector<std::vector<SHELL*>> groups;
    std::unordered_map<SHELL*, std::size_t> group_of;
    std::vector<std::pair<SHELL*, SHELL*>> voids;
    for (region const& here : regions) {
        region const* const host = here.inside_out ? host_of(here) : nullptr;
        // Voids wait until the groups are complete, because a host may come later in the list than
        // its void. An inside-out shell without a host gets a group of its own.
        if (host)
            voids.emplace_back(here.shell, host->shell);
        else {
            // The size before the push is the index of the new group.
            group_of[here.shell] = groups.size();
            groups.push_back({here.shell});
        }
    }
    // The host is sure to have a group: is_round() refuses inside-out regions, and only those
    // become voids. Appending keeps the outer shell in front, where separate_body_lumps() looks
    // for it.
    for (auto const& [hollow, host] : voids) groups[group_of[host]].push_back(hollow);
    return groups;
}

namespace {

// Counts uses, not distinct faces: a face that runs along the edge twice, as at a seam, counts 2.
// Coedges of wires have no loop and are left out.
int face_uses(EDGE* edge) {
    std::vector<COEDGE*> const users = detail::ring(edge);
    return static_cast<int>(std::count_if(users.begin(), users.end(), [](COEDGE* coedge) { return coedge->loop(); }));
}

// The wall bounds both cells. The second one gets a face of its own, back to back with the first.
void double_wall(FACE* wall) {
    // The new face has its own surface and the opposite sense, so that its normal points into the
    // other cell.
    auto* const back = new FACE(nullptr, nullptr, make_surface(*wall->geometry()->equation()), !wall->sense());
    std::vector<LOOP*> loops;
    for (LOOP* loop : detail::chain(wall->loop())) {
        COEDGE* last = nullptr;
        for (COEDGE* coedge : detail::ring(loop)) {
            COEDGE* const made = is_TCOEDGE(coedge) ? new TCOEDGE : new COEDGE;
            // Copied with the sense of the original, because reverse_loop() turns the finished
            // loop as a whole. The edge is still shared afterwards; unstitch_edge() separates the
            // two sides.
            detail::join_edge(made, coedge->edge(), coedge->sense());
            if (PCURVE* own = coedge->geometry()) made->set_geometry(new PCURVE(own->equation()));
            if (is_TCOEDGE(coedge)) static_cast<TCOEDGE*>(made)->set_param_range(coedge->param_range());
            last ? detail::link_after(last, made) : detail::unlink(made);
            last = made;
        }
        loops.push_back(new LOOP(last->next()));
        reverse_loop(loops.back());
    }
    detail::set_parts(back, loops);
    for (FACE* side : {wall, back}) side->set_sides(0);
    copy_attrib(wall, back);
    // Both faces stay in one shell for now. The shell pass moves them apart once they share no
    // edge.
    detail::attach_face(wall->shell(), back);
}

// Those with material between them stay together, and each other one is alone. The users turn counter-clockwise about
// the edge: one against the edge has its material ahead, one along the edge has it behind.
void add_pairs(std::vector<COEDGE*> const& users, std::vector<std::vector<COEDGE*>>& groups) {
    std::unordered_set<COEDGE*> placed;
    for (std::size_t i = 0; i < users.size(); ++i) {
        // The last user is followed by the first. With senses against, along, against, along, the
        // pairs are 0 with 1 and 2 with 3. No coedge gets into two pairs, as the leading one must
        // run against the edge and the other along it. A single user is its own neighbour and
        // fails that test.
        COEDGE* const ahead = users[(i + 1) % users.size()];
        if (users[i]->loop() && ahead->loop() && users[i]->sense() && !ahead->sense()) {
            groups.push_back({users[i], ahead});
            placed.insert({users[i], ahead});
        }
    }
    for (COEDGE* user : users)
        if (!placed.contains(user)) groups.push_back({user});
}

// Leaves at most two faces at an edge. Each further pair gets an edge of its own, and so does everybody without a
// neighbour. Those that bound something find each other first, whatever ends between them.
void unstitch_edge(EDGE* edge, std::unordered_set<FACE*> const& ending) {
    // The pairing needs the users in their order about the edge, and double_wall() may have added
    // some since they were last sorted.
    sort_coedges(edge);
    std::vector<COEDGE*> bounds, others;
    for (COEDGE* user : detail::ring(edge))
        (user->loop() && !ending.contains(user->loop()->face()) ? bounds : others).push_back(user);
    std::vector<std::vector<COEDGE*>> groups;
    // Bounding faces are paired without the others in between. For a bounding face, an ending one
    // and another bounding face in a row, the outer two become neighbours and can pair, and the
    // ending one is left alone.
    add_pairs(bounds, groups);
    add_pairs(others, groups);
    // The first group keeps the old edge. Four users in two pairs therefore need one new edge. It
    // keeps the old vertices, which unstitch_vertex() divides later.
    for (std::size_t i = 1; i < groups.size(); ++i) {
        EDGE* const own = detail::twin(edge, edge->start(), edge->end());
        for (COEDGE* coedge : groups[i]) detail::move_to(own, coedge);
    }
    detail::settle(edge->start(), {edge});
    detail::settle(edge->end(), {edge});
}

// Both ends are tested because a closed edge starts and ends at the same vertex. The references
// that the old vertex holds to its edges are not touched here, so callers settle it once all fans
// are moved.
void move_to(VERTEX* own, VERTEX* vertex, std::vector<EDGE*> const& fan) {
    for (EDGE* edge : fan) {
        if (edge->start() == vertex) edge->set_start(own);
        if (edge->end() == vertex) edge->set_end(own);
    }
    own->add_edge(fan.front());
}

// The first fan keeps the vertex and each further one gets a twin: three fans make two new
// vertices. The fans are collected before any of them moves.
void unstitch_vertex(VERTEX* vertex) {
    auto const fans = detail::fans(vertex);
    for (std::size_t i = 1; i < fans.size(); ++i) move_to(detail::twin(vertex), vertex, fans[i]);
    if (fans.size() > 1) detail::settle(vertex);
}

// Goes by the first coedge, through its loop or its wire. Null when the edge has no use, or when
// that use has no owner.
LUMP* lump_of(EDGE const* edge) {
    COEDGE const* const use = edge->coedge();
    if (!use) return nullptr;
    SHELL const* const shell = use->loop()   ? use->loop()->face()->shell()
                               : use->wire() ? use->wire()->shell()
                                             : nullptr;
    return shell ? shell->lump() : nullptr;
}

// Lumps that touch at a vertex share it. On their way into bodies of their own each gets one: else whoever moves or
// deletes one body would change the others.
void give_lumps_their_own(VERTEX* vertex) {
    if (!vertex->edge(1)) return; // one reference leads to one fan
    std::unordered_map<LUMP*, VERTEX*> owned;
    for (auto const& fan : detail::fans(vertex)) {
        VERTEX*& own = owned[lump_of(fan.front())];
        // The lookup has just added the entry, so a size of 1 means the first lump, which keeps
        // the vertex. With fans in lumps A, B, A, B gets a twin and the third fan finds A's vertex
        // again.
        if (!own) own = owned.size() == 1 ? vertex : detail::twin(vertex);
        if (own != vertex) move_to(own, vertex, fan);
    }
    if (owned.size() > 1) detail::settle(vertex);
}

// Null for no lumps, so callers must test the result. The transform is copied to keep the lumps
// where they are in space.
BODY* body_with(std::vector<LUMP*> const& lumps, BODY* like) {
    if (lumps.empty()) return nullptr;
    BODY* const made = new BODY;
    detail::set_parts(made, lumps);
    made->set_transform(detail::copied_transform(like));
    return made;
}

} // namespace

// A shell that falls into three unconnected parts keeps one, and two new shells take the rest.
// Where faces of two shells share an edge, the part goes to one of them and the other shell may be
// deleted.
void separate_body_shells(BODY* body) {
    TOLMExceptionCheck("separate_body_shells");
    if (!body) return;
    std::vector<SHELL*> const shells = shells_of(body);
    std::vector<connected_part> parts = connected_parts(shells);

    std::unordered_map<LUMP*, std::vector<SHELL*>> by_lump;
    std::unordered_set<SHELL*> taken;
    for (connected_part& part : parts) {
        // Read before the home may be replaced, since a new shell has no lump yet.
        LUMP* const lump = part.home->lump();
        if (SHELL* const old = part.home; !taken.insert(old).second) {
            part.home = new SHELL;
            split_attrib(old, part.home);
        }
        by_lump[lump].push_back(part.home);
    }
    // Lists are rewritten only when all homes are fixed; the parts hold the faces and wires
    // meanwhile.
    for (connected_part const& part : parts) {
        detail::set_parts(part.home, part.faces);
        detail::set_parts(part.home, part.wires);
    }
    for (LUMP* lump : detail::chain(body->lump()))
        if (by_lump.contains(lump)) detail::set_parts(lump, by_lump[lump]);
    // A body without faces and wires keeps its shells and lumps; the loops below would delete
    // them.
    if (parts.empty()) return;
    for (SHELL* shell : shells) { // those whose parts belong to an earlier shell
        if (taken.contains(shell)) continue;
        // Emptied before deletion, as its faces and wires now hang on another shell.
        detail::set_parts(shell, std::vector<FACE*>());
        detail::set_parts(shell, std::vector<WIRE*>());
        shell->lose();
    }
    for (LUMP* lump : detail::chain(body->lump()))
        if (!lump->shell()) lump->lose();
}

void separate_body_lumps(BODY* body) {
    TOLMExceptionCheck("separate_body_lumps");
    if (!body) return;
    std::vector<SHELL*> const shells = shells_of(body);
    if (shells.size() < 2) return;
    std::vector<std::vector<SHELL*>> const groups = detail::solids_among(shells);

    // Kept aside because the body's own list is replaced before the leftover lumps are deleted.
    std::vector<LUMP*> const old_lumps = detail::chain(body->lump());
    std::vector<LUMP*> lumps;
    std::unordered_set<LUMP*> taken;
    for (auto const& group : groups) {
        // The first group from a lump keeps it, and later ones get new lumps with split
        // attributes. Two separate cubes in one lump give one new lump; a cube and its void are
        // one group and give none.
        LUMP* lump = group.front()->lump();
        if (!taken.insert(lump).second) {
            LUMP* const first = lump;
            lump = new LUMP;
            split_attrib(first, lump);
        }
        lumps.push_back(lump);
    }
    for (std::size_t i = 0; i < groups.size(); ++i) detail::set_parts(lumps[i], groups[i]);
    detail::set_parts(body, lumps);
    for (LUMP* lump : old_lumps) {
        // Happens when all shells of a lump went to groups led from elsewhere, such as a void that
        // had a lump to itself.
        if (taken.contains(lump)) continue;
        detail::set_parts(lump, std::vector<SHELL*>());
        lump->lose();
    }
}

outcome api_separate_body(BODY* body, int& count, BODY**& bodies, TolmOptions const*) {
    return api_call("api_separate_body", [&] {
        detail::need(body);
        separate_body_shells(body);
        separate_body_lumps(body);
        std::vector<LUMP*> const lumps = detail::chain(body->lump());
        // A body without lumps reports 1 as well.
        if (lumps.size() < 2) {
            count = 1;
            bodies = nullptr;
            return;
        }
        ENTITY_LIST vertices;
        // Must happen while all lumps still hang on the body, as only those are searched for
        // vertices.
        get_vertices(body, vertices);
        for (ENTITY* vertex : vertices) give_lumps_their_own(static_cast<VERTEX*>(vertex));
        tolm_array_ptr<BODY*> made(tolm_array<BODY*>(lumps.size()));
        made[0] = body;
        detail::set_parts(body, {lumps.front()});
        for (std::size_t i = 1; i < lumps.size(); ++i) {
            made[i] = body_with({lumps[i]}, body);
            split_attrib(body, made[i]);
        }
        // Set last, so that a failure on the way leaves the caller's count and array pointer
        // unchanged.
        count = static_cast<int>(lumps.size());
        bodies = made.release();
    });
}

outcome api_manifold_class(BODY* body, ENTITY_LIST*& o1, ENTITY_LIST*& o2, ENTITY_LIST&, ENTITY_LIST&, ENTITY_LIST*& o5,
                           ENTITY_LIST*& o6, TolmOptions const*) {
    return api_call("api_manifold_class", [&] {
        detail::need(body);
        // Arrays of one list, because callers release them with delete[]. The first two are handed
        // out empty, and the two lists passed by reference are not touched.
        std::unique_ptr<ENTITY_LIST[]> first(new ENTITY_LIST[1]), second(new ENTITY_LIST[1]);
        std::unique_ptr<ENTITY_LIST[]> bad_edges(new ENTITY_LIST[1]), bad_vertices(new ENTITY_LIST[1]);
        ENTITY_LIST edges, vertices;
        get_edges(body, edges);
        for (ENTITY* entity : edges) {
            auto* const edge = static_cast<EDGE*>(entity);
            if (face_uses(edge) > 2) bad_edges[0].add(edge);
            for (VERTEX* vertex : {edge->start(), edge->end()})
                if (vertex && vertex->edge(1)) vertices.add(vertex); // one reference leads to one fan
        }
        for (ENTITY* vertex : vertices) {
            auto const fans = detail::fans(static_cast<VERTEX*>(vertex));
            // Fans of wires alone don't count. Two cones that touch at their tips give two fans
            // with faces, and the vertex is listed; a cone with a wire at its tip gives one, and
            // it is not.
            auto const has_face = [](auto const& fan) { return std::any_of(fan.begin(), fan.end(), face_uses); };
            if (std::count_if(fans.begin(), fans.end(), has_face) > 1) bad_vertices[0].add(vertex);
        }
        o1 = first.release();
        o2 = second.release();
        o5 = bad_edges.release();
        o6 = bad_vertices.release();
    });
}

namespace {

// The later passes look only below lumps and would miss these wires. Each gets its own lump;
// connected ones are brought together again by the shell pass.
void put_loose_wires_into_lumps(BODY* body) {
    for (WIRE* loose : detail::chain(body->wire())) {
        detail::detach(loose);
        SHELL* const shell = new SHELL;
        detail::set_parts(shell, {loose});
        detail::append(body, new LUMP(shell));
    }
}

// Takes all apart that meets as in no solid.
void unstitch(BODY* body) {
    ENTITY_LIST edges, faces, vertices;
    get_edges(body, edges);
    for (ENTITY* edge : edges) sort_coedges(static_cast<EDGE*>(edge));
    get_faces(body, faces);
    // Judged before anything is doubled. The face list is fixed by then too, so the new backs are
    // not examined in turn.
    detail::spaces const parted(faces, edges);
    std::unordered_set<FACE*> ending;
    for (ENTITY* entity : faces) {
        auto* const face = static_cast<FACE*>(entity);
        if (parted.parts_nothing(face)) ending.insert(face);
        if (parted.parts_cells(face)) double_wall(face);
    }
    for (ENTITY* entity : edges) {
        auto* const edge = static_cast<EDGE*>(entity);
        int const uses = face_uses(edge);
        // Faces must be there as well: an edge used by wires alone is left whole, so that they
        // stay connected. Two faces and a wire give 3 users against 2 uses, and the edge is taken
        // apart. Doubled walls already count twice here.
        bool const has_wires = uses > 0 && detail::ring(edge).size() > static_cast<std::size_t>(uses);
        if (uses > 2 || has_wires) unstitch_edge(edge, ending);
    }
    // Only after the edges, because twins still share the old vertices and the fans fall apart
    // only once the edges are divided.
    get_vertices(body, vertices);
    for (ENTITY* vertex : vertices) unstitch_vertex(static_cast<VERTEX*>(vertex));
}

// The tests run in this order: no face at all makes a wire lump, all shells closed a solid, and
// anything else a sheet. One open shell beside closed ones is enough for a sheet.
struct lumps_by_kind {
    std::vector<LUMP*> solids, sheets, wires;

    explicit lumps_by_kind(BODY const* body) {
        for (LUMP* lump : detail::chain(body->lump())) {
            std::vector<SHELL*> const shells = detail::chain(lump->shell());
            auto const closed = [](SHELL* shell) { return shell->is_closed(); };
            if (std::none_of(shells.begin(), shells.end(), [](SHELL* shell) { return shell->face(); }))
                wires.push_back(lump);
            else if (std::all_of(shells.begin(), shells.end(), closed))
                solids.push_back(lump);
            else
                sheets.push_back(lump);
        }
    }
};

} // namespace

outcome api_unstitch_nonmani(BODY* body, BODY*& b1, BODY*& b2, BODY*& b3, BODY*& b4, unstitch_nm_options*,
                             TolmOptions const*) {
    return api_call("api_unstitch_nonmani", [&] {
        detail::need(body);
        // Has to come first, since unstitching and both separations rely on what hangs below
        // lumps.
        put_loose_wires_into_lumps(body);
        unstitch(body);
        separate_body_shells(body);
        separate_body_lumps(body);

        lumps_by_kind const pieces(body);
        // The lumps leave the old body before new ones take them; from here on only the three
        // vectors know them.
        detail::set_parts(body, std::vector<LUMP*>());
        BODY* const made[] = {body_with(pieces.solids, body), body_with(pieces.sheets, body),
                              body_with(pieces.wires, body)};
        // Each new body gets its copy before the originals are deleted from the emptied one.
        for (BODY* piece : made)
            if (piece) copy_attrib(body, piece);
        while (ATTRIB* attribute = body->first_attribute()) attribute->lose(); // the empty body leaves its groups
        b1 = made[0];
        b2 = made[1];
        b3 = nullptr;
        b4 = made[2];
    });
}
