#include "platform/kernel/modelling/links.h"

#include <algorithm>
#include <unordered_set>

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
    std::size_t landmark = 0;
    for (T* at = first; at; at = next(at)) {
        if (!found.empty() && at == first) break;
        found.push_back(at);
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
    std::erase_if(found, [](T* element) { return element->dead(); });
    return found;
}

template <class T>
std::vector<T*> walk_next(T* first) {
    return walk(first, [](T* element) { return element->next(); });
}

bool touches(EDGE const* edge, VERTEX const* vertex) {
    return edge && !edge->dead() && (edge->start() == vertex || edge->end() == vertex);
}

struct fan {
    std::vector<EDGE*> edges;
    std::vector<COEDGE*> coedges; // those that start or end at the vertex
};

// The fans at a vertex, found from its references and from further edges that may lie there.
std::vector<fan> find_fans(VERTEX const* vertex, std::vector<EDGE*> const& also = {}) {
    std::vector<fan> fans;
    std::unordered_set<EDGE*> seen;
    auto const explore = [&](EDGE* seed) {
        if (!touches(seed, vertex) || !seen.insert(seed).second) return;
        fan& here = fans.emplace_back();
        here.edges.push_back(seed);
        auto const reach = [&](COEDGE* neighbour) {
            EDGE* const edge = neighbour ? neighbour->edge() : nullptr;
            if (touches(edge, vertex) && seen.insert(edge).second) here.edges.push_back(edge);
        };
        for (std::size_t i = 0; i < here.edges.size(); ++i)
            for (COEDGE* coedge : ring(here.edges[i])) {
                if (coedge->edge() != here.edges[i]) continue;
                here.coedges.push_back(coedge);
                if (coedge->start() == vertex) reach(coedge->previous());
                if (coedge->end() == vertex) reach(coedge->next());
            }
    };
    if (!vertex || vertex->dead()) return fans;
    for (int i = 0; EDGE* edge = vertex->edge(i); ++i) explore(edge);
    for (EDGE* edge : also) explore(edge);
    return fans;
}

} // namespace

std::vector<COEDGE*> ring(COEDGE* first) { return walk_next(first); }
std::vector<COEDGE*> ring(LOOP const* loop) { return ring(loop ? loop->start() : nullptr); }

std::vector<COEDGE*> ring(EDGE const* edge) {
    return walk(edge ? edge->coedge() : nullptr, [](COEDGE* coedge) { return coedge->partner(); });
}

std::vector<COEDGE*> ring(WIRE const* wire) {
    std::vector<COEDGE*> found;
    std::unordered_set<COEDGE*> seen;
    auto const follow = [&](COEDGE* coedge) {
        for (; coedge && !coedge->dead() && seen.insert(coedge).second; coedge = coedge->next())
            found.push_back(coedge);
    };
    if (wire) follow(wire->coedge());
    for (std::size_t i = 0; i < found.size(); ++i) follow(found[i]->previous());
    return found;
}

std::vector<COEDGE*> around(VERTEX const* vertex) {
    std::vector<COEDGE*> found;
    for (fan const& here : find_fans(vertex)) found.insert(found.end(), here.coedges.begin(), here.coedges.end());
    return found;
}

std::vector<EDGE*> edges_at(VERTEX const* vertex) {
    std::vector<EDGE*> found;
    for (fan const& here : find_fans(vertex)) found.insert(found.end(), here.edges.begin(), here.edges.end());
    return found;
}

std::vector<std::vector<EDGE*>> fans(VERTEX const* vertex) {
    std::vector<std::vector<EDGE*>> found;
    for (fan& here : find_fans(vertex)) found.push_back(std::move(here.edges));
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
    for (fan const& here : find_fans(vertex, also)) wanted.push_back(here.edges.front());
    if (referenced != wanted) vertex->set_edges(std::move(wanted));
}

} // namespace detail
