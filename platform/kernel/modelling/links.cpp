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

// The living elements from `first` on, each once. Most lists end at null or where they began. Others run into a ring
// behind a tail; a landmark that moves on at each doubling of the way meets it again then, without a set of all seen.
template <class T, class Next>
std::vector<T*> walk(T* first, Next next) {
    std::vector<T*> found;
    if (first) found.reserve(4); // as many as most lists have
    bool has_dead = false;
    std::size_t landmark = 0;
    for (T* at = first; at; at = next(at)) {
        if (!found.empty() && at == first) break;
        found.push_back(at);
        has_dead |= at->dead();
        std::size_t const last = found.size() - 1;
        if (last > landmark && at == found[landmark]) {
            std::size_t const round = last - landmark;
            std::size_t tail = 0;
            while (found[tail] != found[tail + round]) ++tail;
            found.resize(tail + round);
            break;
        }
        if (last > 2 * landmark) landmark = last;
    }
    if (has_dead) std::erase_if(found, [](T* element) { return element->dead(); });
    return found;
}

template <class T>
std::vector<T*> walk_next(T* first) {
    return walk(first, [](T* element) { return element->next(); });
}

bool touches(EDGE const* edge, VERTEX const* vertex) {
    return edge && !edge->dead() && (edge->start() == vertex || edge->end() == vertex);
}

// What meets at a vertex, fan by fan.
struct fans_at {
    ENTITY_LIST edges;
    std::vector<int> starts;      // where in `edges` each fan begins
    std::vector<COEDGE*> coedges; // those that start or end there

    EDGE* edge(int i) const { return static_cast<EDGE*>(edges[i]); }
};

// Found from the vertex's references and from further edges that may lie there.
fans_at find_fans(VERTEX const* vertex, std::vector<EDGE*> const& also = {}) {
    fans_at here;
    auto const reach = [&](EDGE* edge) {
        int const known = here.edges.count();
        return touches(edge, vertex) && here.edges.add(edge) == known;
    };
    auto const reach_edge_of = [&](COEDGE* neighbour) {
        if (neighbour) reach(neighbour->edge());
    };
    auto const explore = [&](EDGE* seed) {
        if (!reach(seed)) return;
        here.starts.push_back(here.edges.count() - 1);
        for (int i = here.starts.back(); i < here.edges.count(); ++i)
            for (COEDGE* coedge : ring(here.edge(i))) {
                if (coedge->edge() != here.edge(i)) continue;
                here.coedges.push_back(coedge);
                if (coedge->start() == vertex) reach_edge_of(coedge->previous());
                if (coedge->end() == vertex) reach_edge_of(coedge->next());
            }
    };
    if (!vertex || vertex->dead()) return here;
    here.coedges.reserve(8); // two for each edge of a usual corner
    for (int i = 0; EDGE* edge = vertex->edge(i); ++i) explore(edge);
    for (EDGE* edge : also) explore(edge);
    return here;
}

} // namespace

std::vector<COEDGE*> ring(COEDGE* first) { return walk_next(first); }
std::vector<COEDGE*> ring(LOOP const* loop) { return ring(loop ? loop->start() : nullptr); }

std::vector<COEDGE*> ring(EDGE const* edge) {
    return walk(edge ? edge->coedge() : nullptr, [](COEDGE* coedge) { return coedge->partner(); });
}

std::vector<COEDGE*> ring(WIRE const* wire) {
    std::vector<COEDGE*> found;
    ENTITY_LIST seen;
    auto const follow = [&](COEDGE* coedge) {
        for (; coedge && !coedge->dead() && seen.add(coedge) == static_cast<int>(found.size()); coedge = coedge->next())
            found.push_back(coedge);
    };
    if (wire) follow(wire->coedge());
    for (std::size_t i = 0; i < found.size(); ++i) follow(found[i]->previous());
    return found;
}

std::vector<COEDGE*> around(VERTEX const* vertex) { return find_fans(vertex).coedges; }

std::vector<EDGE*> edges_at(VERTEX const* vertex) {
    fans_at const here = find_fans(vertex);
    std::vector<EDGE*> edges;
    for (int i = 0; i < here.edges.count(); ++i) edges.push_back(here.edge(i));
    return edges;
}

std::vector<std::vector<EDGE*>> fans(VERTEX const* vertex) {
    fans_at const here = find_fans(vertex);
    std::vector<std::vector<EDGE*>> found;
    for (int i = 0; i < here.edges.count(); ++i) {
        if (found.size() < here.starts.size() && here.starts[found.size()] == i) found.emplace_back();
        found.back().push_back(here.edge(i));
    }
    return found;
}

std::vector<LUMP*> chain(LUMP* first) { return walk_next(first); }
std::vector<SHELL*> chain(SHELL* first) { return walk_next(first); }
std::vector<FACE*> chain(FACE* first) { return walk_next(first); }
std::vector<LOOP*> chain(LOOP* first) { return walk_next(first); }
std::vector<WIRE*> chain(WIRE* first) { return walk_next(first); }

double curve_param(EDGE const* edge, double edge_param) { return edge->sense() ? -edge_param : edge_param; }

QEBinterval curve_range(EDGE const* edge) {
    QEBinterval const range = edge->param_range();
    return edge->sense() ? -range : range;
}
QEBinterval coedge_range(COEDGE const* coedge) { return coedge->param_range(); }

void settle(VERTEX* vertex, std::vector<EDGE*> const& also) {
    if (!vertex || vertex->dead()) return;
    std::vector<EDGE*> referenced, wanted;
    for (int i = 0; EDGE* edge = vertex->edge(i); ++i) referenced.push_back(edge);
    fans_at const here = find_fans(vertex, also);
    for (int start : here.starts) wanted.push_back(here.edge(start));
    if (referenced != wanted) vertex->set_edges(std::move(wanted));
}

} // namespace detail
