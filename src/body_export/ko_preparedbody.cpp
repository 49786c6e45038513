/*
 * Keeps the topology records of one body and its shells, and finds members by index for an
 * exporter's walk. prepare() takes shared ownership of the records, so they outlast the shared
 * maps; answer() and contentsOf() turn to them first and go elsewhere for other entities. The
 * indexed lookups and the two edge lists share recent_, which is reached through recent() so that
 * nothing from before a prune is followed. Call prepare() ahead of a walk and release() before the
 * body changes.
 */
#include "body_export/ko_preparedbody.h"

#include "model/ko_bodytag.h"
#include "model/ko_coedgetag.h"
#include "model/ko_doctag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/ko_looptag.h"
#include "model/ko_lumptag.h"
#include "model/ko_shelltag.h"
#include "model/ko_vertextag.h"
#include "model/walks.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/queries.h"

namespace {

// The record from the shared map. Another thread's new document may just have emptied that.
template <class Record, class Map, class View>
std::shared_ptr<Record const> recordOf(Map const& map, View* view) {
    // One lookup gives both the test and the result, so a map emptied in between can't turn a hit
    // into null.
    if (auto known = map.find(view)) return known;
    // This record isn't entered in the map: it belongs to whoever holds the pointer.
    auto const own = std::make_shared<Record>();
    own->Fill(view);
    return own;
}

} // namespace

void Ko_PreparedBody::prepare(Ko_BodyTag* body) {
    *this = Ko_PreparedBody();
    topology_ = recordOf<VORNKOBodyCache>(Ko_DocumentTag::bodyCacheMap, body);
    for (Ko_ShellTag* const shell : topology_->getShells())
        shells_.Add(shell->getDef()->number(), recordOf<VORNKOShellCache>(Ko_DocumentTag::shellCacheMap, shell));
    // Set last: if a record can't be filled and that throws, body_ is still -1 and the body
    // doesn't count as prepared.
    body_ = body->getDef()->number();
}

void Ko_PreparedBody::release(Ko_BodyTag const* body) {
    if (topologyOf(*body)) *this = Ko_PreparedBody();
    // Dropped for any body, since a lookup may have left a place in one that was never prepared.
    recent_ = Recent();
}

VORNKOBodyCache const* Ko_PreparedBody::topologyOf(Ko_BodyTag const& body) const {
    return body_ == body.getDef()->number() ? topology_.get() : nullptr;
}

VORNKOShellCache const* Ko_PreparedBody::topologyOf(Ko_ShellTag const& shell) const {
    auto const* const record = shells_.Find(shell.getDef()->number());
    return record ? record->get() : nullptr;
}

std::shared_ptr<VORNKOBodyContents const> Ko_PreparedBody::contentsOf(Ko_BodyTag const& body) const {
    auto const record = topologyOf(body) ? topology_ : Ko_DocumentTag::bodyCacheMap.find(&body);
    // The pointer leads to the contents but owns the whole record, so they stay valid while the
    // caller holds it.
    if (record) return {record, &record->getContents()};
    return std::make_shared<VORNKOBodyContents const>(&body);
}

// Chains and rings

Ko_PreparedBody::Recent& Ko_PreparedBody::recent() const {
    // The new Recent reads the counter as it is built, so the next call finds the two equal and
    // keeps what was gathered.
    if (recent_.prunes != detail::prunes.load(std::memory_order_relaxed)) recent_ = Recent();
    return recent_;
}

namespace {

template <class View>
auto* entityOrNull(View const* view) {
    return view ? view->getDef() : nullptr;
}

// Member i of an owner: the last answer or the next member when i says so, else by `find`.
template <class Place, class Next, class Find>
auto* memberAt(Place& last, ENTITY const* owner, int i, Next const& next, Find const& find) {
    int const number = owner->number();
    bool const isNext = last.index + 1 == i;
    // With owner 7 at index 3, asking for 3 gives the same member, 4 takes one step, and 9 goes
    // through find. The owner is compared first because an unused place has a null member.
    bool const isNear = last.owner == number && (isNext || last.index == i) && !last.member->dead();
    auto* const member = !isNear ? find(i) : isNext ? next(last.member) : last.member;
    // A null leaves the place where it was, so a question past the end doesn't lose the last good
    // member.
    if (member) last = {number, i, member};
    return member;
}

} // namespace

Ko_ShellTag* Ko_PreparedBody::shellOf(Ko_LumpTag const& lump, int i) const {
    auto const next = [](SHELL const* last) { return last->next(); };
    auto const find = [&](int index) { return entityOrNull(lump.getShellAt(index)); };
    return Ko_ShellTag::of(memberAt(recent().shell, lump.getDef(), i, next, find));
}

Ko_FaceTag* Ko_PreparedBody::faceOf(Ko_ShellTag const& shell, int i) const {
    auto const next = [](FACE const* last) { return last->next(); };
    // A step and a lookup must agree on index i, so the lists behind getFaceAt have to run in the
    // order of next().
    auto const find = [&](int index) {
        return entityOrNull(answer(&shell, [index](auto const& faces) { return faces.getFaceAt(index); }));
    };
    return Ko_FaceTag::of(memberAt(recent().face, shell.getDef(), i, next, find));
}

Ko_LoopTag* Ko_PreparedBody::loopOf(Ko_FaceTag const& face, int i) const {
    auto const next = [](LOOP const* last) { return last->next(); };
    auto const find = [&](int index) { return entityOrNull(face.getLoopAt(index)); };
    return Ko_LoopTag::of(memberAt(recent().loop, face.getDef(), i, next, find));
}

Ko_CoedgeTag* Ko_PreparedBody::coedgeOf(Ko_LoopTag const& loop, int i) const {
    auto const next = [&](COEDGE const* last) {
        COEDGE* const following = last->next();
        // The ring closes at its start: in a loop of four, the step from index 3 comes back there,
        // and index 4 is null.
        return following != loop.getDef()->start() ? following : nullptr;
    };
    auto const find = [&](int index) { return entityOrNull(loop.getCoedgeAt(index)); };
    return Ko_CoedgeTag::of(memberAt(recent().coedge, loop.getDef(), i, next, find));
}

Ko_CoedgeTag* Ko_PreparedBody::coedgeOf(Ko_EdgeTag const& edge, int i) const {
    auto const next = [&](COEDGE const* last) {
        // An edge with a single coedge may have no partner; that null ends the walk just as the
        // return to the first coedge does.
        COEDGE* const following = last->partner();
        return following != edge.getDef()->coedge() ? following : nullptr;
    };
    auto const find = [&](int index) { return entityOrNull(edge.getCoedgeAt(index)); };
    return Ko_CoedgeTag::of(memberAt(recent().use, edge.getDef(), i, next, find));
}

VORNDynamicArray<Ko_EdgeTag*> const& Ko_PreparedBody::edgesAt(Ko_VertexTag const& vertex, bool anew) const {
    Recent& last = recent();
    int const number = vertex.getDef()->number();
    // One vertex is remembered at a time. The returned reference is to that one list, so a
    // question about another vertex replaces what an earlier caller still refers to.
    if (anew || last.vertex != number) {
        last.vertex = number;
        last.vertexEdges = vertex.getEdges();
    }
    return last.vertexEdges;
}

ENTITY_LIST const& Ko_PreparedBody::edgesOf(WIRE* wire, bool anew) const {
    Recent& last = recent();
    if (anew || last.wire != wire->number()) {
        last.wire = wire->number();
        last.wireEdges = found(api_get_edges, wire);
    }
    return last.wireEdges;
}
