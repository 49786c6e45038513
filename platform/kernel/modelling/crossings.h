#pragma once

#include <vector>

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/bspline/intersections.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/edge.h"

#pragma GCC visibility push(default)

// Where edges meet. What lies at a vertex takes its parameter from the vertex point alone, so two edges that share it give
// the same value to the last bit. An edge that runs along the other gives nothing.
struct edge_crossing {                                           // ascending along the first edge
    edge_crossing* next;
    int     kind;                                                // 1 crosses, 0 touches
    double  param, other_param;                                  // edge parameters on the first and second edge
    ENTITY* touched;                                             // the VERTEX when the hit is at one, else the second edge
};
class edge_entity_rel : public kernel_object {
public:
    edge_entity_rel(EDGE*, ENTITY*, ENTITY* = nullptr, optional_ref<QEBtransf const> = NULL_REF, optional_ref<QEBtransf const> = NULL_REF);
    ~edge_entity_rel();                                          // frees its records
    edge_entity_rel(edge_entity_rel const&) = delete;
    edge_entity_rel& operator=(edge_entity_rel const&) = delete;
    void lose();                                                 // deletes one made with new; on the stack none is needed
    int            status;                                       // 0 = valid
    edge_crossing* first;
};
outcome api_intersect_curves(EDGE*, EDGE*, int bounded, edge_crossing*& first, TolmOptions const* = nullptr);

class ff_header;                                                 // the pieces of a line that lie inside a face
// A header that an earlier line on the same, unchanged face left is filled anew, and spares reading the face again.
void sg_trim_curves_to_face(FACE*, QEBtransf const&, surface*, surface* auxiliary, surf_surf_int*& lines, ff_header*& pieces,
                            optional_ref<double const> tol = NULL_REF);
void sg_make_curve_edges(FACE*, QEBtransf const&, surf_surf_int* lines, ff_header* pieces, ENTITY_LIST& out);
void sg_delete_ff_header(ff_header*);                            // null allowed

namespace detail {
// Where an end lies: on a coedge of the face, at a vertex, or at a pole without either (coedge and vertex null).
// At a vertex, `coedge` starts there, and the piece runs in its corner: between it and the one before it.
struct line_end   { double param; COEDGE* coedge; double edge_param; VERTEX* vertex; };  // vertex: null inside an edge
struct line_piece { line_end from, to; };                        // to.param may lie a period behind the line's range
// The line lies on the face's surface. No piece runs nearer than `beside` along an edge that is there.
std::vector<line_piece> inside_pieces(FACE*, curve const& line, double beside = 0.0);
COEDGE* corner_at(FACE*, VERTEX*, QEBposition const& towards);   // the coedge in whose corner that point lies; null: none there
}

#pragma GCC visibility pop
