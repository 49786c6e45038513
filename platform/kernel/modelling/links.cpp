/*
 * Turns the links of a model into lists and finds out which edges meet at a vertex. The simple
 * walks copy a way into a vector, so a caller may relink the elements while going through it.
 * Whatever concerns a vertex rests on find_fans, so around, edges_at, fans and settle agree on the
 * edges and their order. The general failure that argument checks raise is here too.
 */
#include "platform/kernel/modelling/links.h"

#include <algorithm>

#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"

namespace detail {

void fail() { sys_error(qebtolm_api_errmod.message_code(0)); }

void need(void const* argument) {
    if (!argument) fail();
}

namespace {

template <class Element, class Next>
std::vector<Element*> listed(way<Element, Next> const& walk) {
    std::vector<Element*> found;
    // The count includes the dead, which the loop skips, so this is an upper bound.
    found.reserve(walk.count());
    for (Element* element : walk) found.push_back(element);
    return found;
}

bool touches(EDGE const* edge, VERTEX const* vertex) {
    return edge && !edge->dead() && (edge->start() == vertex || edge->end() == vertex);
}

// The edges that meet at a vertex, fan by fan.
struct fans_at {
    ENTITY_LIST edges;
    std::vector<int> starts; // where in `edges` each fan begins

    EDGE* edge(int i) const { return static_cast<EDGE*>(edges[i]); }
};

// Found from the vertex's references and from further edges that may lie there.
fans_at find_fans(VERTEX const* vertex, std::vector<EDGE*> const& also = {}) {
    fans_at here;
    auto const reach = [&](EDGE* edge) {
        int const known = here.edges.count();
        // add() gives the place of the entity, old or new. Only a newcomer lands at the former
        // count, so this is true once for an edge.
        return touches(edge, vertex) && here.edges.add(edge) == known;
    };
    auto const reach_edge_of = [&](COEDGE* neighbour) {
        if (neighbour) reach(neighbour->edge());
    };
    auto const explore = [&](EDGE* seed) {
        // A seed that an earlier fan has reached opens no fan of its own, so two references into
        // one fan count once.
        if (!reach(seed)) return;
        here.starts.push_back(here.edges.count() - 1);
        // The list grows while it is walked: edges reached from this one are appended and get
        // their turn, until the fan is complete.
        for (int i = here.starts.back(); i < here.edges.count(); ++i)
            for (COEDGE* coedge : on_ring(here.edge(i))) {
                // A partner ring may be broken and lead to coedges of another edge; those say
                // nothing about this one.
                if (coedge->edge() != here.edge(i)) continue;
                // Both tests can hold, for an edge that closes at the vertex; then both neighbours
                // count.
                if (coedge->start() == vertex) reach_edge_of(coedge->previous());
                if (coedge->end() == vertex) reach_edge_of(coedge->next());
            }
    };
    if (!vertex || vertex->dead()) return here;
    // References come before `also`, so a fan that the vertex knows keeps its earliest live
    // reference as its first edge.
    for (int i = 0; EDGE* edge = vertex->edge(i); ++i) explore(edge);
    for (EDGE* edge : also) explore(edge);
    return here;
}

} // namespace

std::vector<COEDGE*> ring(COEDGE* first) { return listed(on_chain(first)); }
std::vector<COEDGE*> ring(LOOP const* loop) { return listed(on_ring(loop)); }
std::vector<COEDGE*> ring(EDGE const* edge) { return listed(on_ring(edge)); }

std::vector<COEDGE*> ring(WIRE const* wire) {
    std::vector<COEDGE*> found;
    ENTITY_LIST seen;
    auto const follow = [&](COEDGE* coedge) {
        // `seen` and `found` grow in step, so a new coedge gets the place found.size() and a known
        // one a smaller place, which ends the walk.
        for (; coedge && !coedge->dead() && seen.add(coedge) == static_cast<int>(found.size()); coedge = coedge->next())
            found.push_back(coedge);
    };
    if (wire) follow(wire->coedge());
    // Coedges found here are visited in turn. If a leads to b and back to c by previous, the first
    // walk gives a, b and this one adds c with what follows it.
    for (std::size_t i = 0; i < found.size(); ++i) follow(found[i]->previous());
    return found;
}

std::vector<COEDGE*> around(VERTEX const* vertex) {
    fans_at const here = find_fans(vertex);
    std::vector<COEDGE*> coedges;
    for (int i = 0; i < here.edges.count(); ++i)
        for (COEDGE* coedge : on_ring(here.edge(i)))
            if (coedge->edge() == here.edge(i)) coedges.push_back(coedge);
    return coedges;
}

std::vector<EDGE*> edges_at(VERTEX const* vertex) {
    fans_at const here = find_fans(vertex);
    std::vector<EDGE*> edges;
    edges.reserve(here.edges.count());
    for (int i = 0; i < here.edges.count(); ++i) edges.push_back(here.edge(i));
    return edges;
}

std::vector<std::vector<EDGE*>> fans(VERTEX const* vertex) {
    fans_at const here = find_fans(vertex);
    std::vector<std::vector<EDGE*>> found;
    for (int i = 0; i < here.edges.count(); ++i) {
        // The first start is 0, so a list is there before back() is used. Starts {0, 2} with three
        // edges give lists of two and one.
        if (found.size() < here.starts.size() && here.starts[found.size()] == i) found.emplace_back();
        found.back().push_back(here.edge(i));
    }
    return found;
}

std::vector<LUMP*> chain(LUMP* first) { return listed(on_chain(first)); }
std::vector<SHELL*> chain(SHELL* first) { return listed(on_chain(first)); }
std::vector<FACE*> chain(FACE* first) { return listed(on_chain(first)); }
std::vector<LOOP*> chain(LOOP* first) { return listed(on_chain(first)); }
std::vector<WIRE*> chain(WIRE* first) { return listed(on_chain(first)); }

// A set sense negates: edge parameter 2 is -2 on the curve. The same formula leads back.
double curve_param(EDGE const* edge, double edge_param) { return edge->sense() ? -edge_param : edge_param; }

QEBinterval curve_range(EDGE const* edge) {
    QEBinterval const range = edge->param_range();
    return edge->sense() ? -range : range;
}
QEBinterval coedge_range(COEDGE const* coedge) { return coedge->param_range(); }

void settle(VERTEX* vertex, std::vector<EDGE*> const& also) {
    if (!vertex || vertex->dead()) return;
    fans_at const here = find_fans(vertex, also);
    int const fans = static_cast<int>(here.starts.size());
    // A reference beyond the last fan means that there are too many. Two references into one fan
    // give one fan, and the second is dropped.
    bool is_settled = !vertex->edge(fans);
    for (int i = 0; i < fans; ++i) is_settled &= vertex->edge(i) == here.edge(here.starts[i]);
    // Nothing is written when the references are right already.
    if (is_settled) return;
    std::vector<EDGE*> wanted;
    for (int start : here.starts) wanted.push_back(here.edge(start));
    vertex->set_edges(std::move(wanted));
}

} // namespace detail
