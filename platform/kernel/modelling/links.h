#pragma once

#include <iterator>
#include <vector>

#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/solid.h"

#pragma GCC visibility push(default)

// The links of a model: how to walk them and how to change them. No other code sets a topology link.
//
// In a sound model next and previous are inverse and a lone coedge is its own neighbour; the partners of an edge
// form a ring, null for a single coedge; every coedge of a loop names it. In a wire the links circle the ends that
// meet at a vertex: previous where a coedge starts, next where it ends. A vertex names one edge a fan, which is a set
// of edges joined by partners and by neighbours in a loop. Models on their way in may break all of this: the walks
// accept it.
namespace detail {
void need(void const* argument);                     // a null argument is the general failure
[[noreturn]] void fail();                            // raises it

// Walks. They end at null, at the start or at anything seen before, skip the dead, and stand links that change meanwhile.
// Who changes none on the way does without a list:
//
//     for (COEDGE* coedge : on_ring(loop))
//     for (LOOP* loop : on_chain(face->loop()))
std::vector<COEDGE*> ring(COEDGE* first);            // along next
std::vector<COEDGE*> ring(LOOP const*);              // loop order from the start coedge
std::vector<COEDGE*> ring(EDGE const*);              // the edge's first coedge, then its partners
std::vector<COEDGE*> ring(WIRE const*);              // closure over next, then previous
std::vector<COEDGE*> around(VERTEX const*);          // every coedge that starts or ends there, fan by fan
std::vector<EDGE*>   edges_at(VERTEX const*);        // the referenced edges and those of around()
std::vector<std::vector<EDGE*>> fans(VERTEX const*); // the same edges, a list a fan
std::vector<LUMP*>   chain(LUMP* first);             // the given one and those behind it
std::vector<SHELL*>  chain(SHELL* first);
std::vector<FACE*>   chain(FACE* first);
std::vector<LOOP*>   chain(LOOP* first);
std::vector<WIRE*>   chain(WIRE* first);

template<class Element, class Next>
class way {                                          // the walk itself
public:
    explicit way(Element* first);
    struct place {
        Element* at;
        int      left;                               // with this one
        Element* operator*() const { return at; }
        place&   operator++()      { step(); return skip_dead(); }
        bool     operator==(std::default_sentinel_t) const { return left == 0; }
        void     step()            { at = Next()(at); --left; }
        place&   skip_dead()       { while (left > 0 && at->dead()) step(); return *this; }
    };
    place begin() const                  { return place(m_start).skip_dead(); }
    std::default_sentinel_t end() const  { return {}; }
    int   count() const                  { return m_start.left; }            // with the dead
private:
    place m_start;
};
struct next_link    { template<class Element> Element* operator()(Element* at) const { return at->next(); } };
struct partner_link { COEDGE* operator()(COEDGE* at) const { return at->partner(); } };

inline way<COEDGE, next_link>    on_ring(LOOP const* loop) { return way<COEDGE, next_link>(loop ? loop->start() : nullptr); }
inline way<COEDGE, partner_link> on_ring(EDGE const* edge) { return way<COEDGE, partner_link>(edge ? edge->coedge() : nullptr); }
template<class Element>
way<Element, next_link>          on_chain(Element* first)  { return way<Element, next_link>(first); }

// Most ways end at null or where they began. Others run into a ring behind a tail; a landmark that moves on at each doubling
// of the way meets it again then, without a set of all seen.
template<class Element, class Next>
way<Element, Next>::way(Element* first) : m_start{first, 0}
{
    Next const next;
    int& count = m_start.left;
    Element* landmark = nullptr;
    int      landmark_at = 0;
    for (Element* at = first; at; at = next(at), ++count) {
        if (count > 0 && at == first) return;
        if (at == landmark) {
            int const round = count - landmark_at;
            Element *behind = first, *ahead = first;
            for (int i = 0; i < round; ++i) ahead = next(ahead);
            for (count = round; behind != ahead; ++count) behind = next(behind), ahead = next(ahead);
            return;
        }
        if (count > 2 * landmark_at) landmark = at, landmark_at = count;
    }
}

// Parameters. range_between is declared in entities' edge.h.
double      curve_param (EDGE const*, double edge_param);
QEBinterval curve_range (EDGE const*);               // the edge's range in the parameters of its curve
QEBinterval coedge_range(COEDGE const*);             // a TCOEDGE's own; else the edge's, turned with the sense

// Link edits. Each sets both sides of every link that it names.
void link_after (COEDGE* at, COEDGE* c);             // c follows at and gets its owner
void link_before(COEDGE* at, COEDGE* c);
void link_wire  (std::vector<COEDGE*> const&, WIRE*);    // all of a wire's coedges at once, whatever links they had
void unlink     (COEDGE* c);                         // closes the gap, moves the owner's start on, leaves c alone in itself
void join_edge  (COEDGE* c, EDGE* e, int sense);     // leaves the old edge, enters e's partner ring
void leave_edge (COEDGE* c);                         // one coedge left: its partner is null; e->coedge() moves on or is null
void settle     (VERTEX*, std::vector<EDGE*> const& also = {});  // exactly one edge reference a fan, the earliest kept
void attach_face(SHELL*, FACE*);                     // last in the shell's list
void append     (BODY*, LUMP*);                      // last in the body's list
void detach_face(FACE*);                             // emptied shells and lumps leave their chain, unless the only one
void detach     (LOOP*);                             // each out of its list, whole; nothing when it does not stand there
void detach     (WIRE*);
void detach     (SHELL*);
void detach     (LUMP*);
void set_parts  (BODY*,  std::vector<LUMP*>  const&);    // exactly these, in this order; who held one before is not asked
void set_parts  (LUMP*,  std::vector<SHELL*> const&);
void set_parts  (SHELL*, std::vector<FACE*>  const&);
void set_parts  (SHELL*, std::vector<WIRE*>  const&);
void set_parts  (FACE*,  std::vector<LOOP*>  const&);
void touch      (ENTITY* changed);                   // forgets the cached boxes and loop classifications that it has a part in

// The two Euler edits inside one face, and the replacements: the new one stands exactly where the old one stood.
LOOP* add_edge (COEDGE* a, COEDGE* b, EDGE* e);      // from the start of a to the start of b; the new loop, or null when two became one
LOOP* drop_edge(EDGE* e);                            // the inverse; a free vertex and an emptied loop go along
void  replace  (COEDGE* old, COEDGE* now);           // on the same edge, with the same pcurve
void  replace  (EDGE* old, EDGE* now);               // the new one brings its curve and range
void  replace  (VERTEX* old, VERTEX* now);           // the new one brings its point
}

#pragma GCC visibility pop
