#pragma once

#include <unordered_map>
#include <vector>

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/solid.h"

#pragma GCC visibility push(default)

// A loop in the (u, v) plane of its face's surface, unwrapped: where the loop crosses a seam, the polygon just goes on.
//
// Each coedge has a corner at both of its ends. The way from one coedge to the next has no length, or runs
// along a pole past the material; the last corner leads to the first one, `turns` whole periods further on.
class ps_polygon {
public:
    explicit ps_polygon(LOOP*, int = 0);                         // raises without a surface or when a point cannot be inverted
    struct corner {
        QEBpar_pos uv;
        COEDGE*    coedge;
        double     edge_param;
        double     bend = 0.0;                                   // from the middle of the way to the next corner to that of the coedge
    };
    std::vector<corner> const& corners() const { return m_corners; }
    std::size_t first_of(COEDGE const*) const;                   // its first corner, the others follow; corners().size(): none
    int       turns_u() const { return m_turns_u; }              // whole periods travelled in one round
    int       turns_v() const { return m_turns_v; }
    double    signed_area() const;                               // in uv units, positive = material inside
    loop_type get_type(int* detail = nullptr) const;
    int       side_of(QEBpar_pos const&) const;                  // a point_containment value

    LOOP*          loop() const { return m_loop; }
    surface const& surf() const { return *m_surface; }
    QEBpar_vec     periods() const { return m_periods; }
    int            left() const { return m_left; }               // 1: material lies left of the coedges in this plane, -1: right
    corner         after(std::size_t i) const;                   // the corner that follows; behind the last the first, unwrapped
    bool           on_coedge(std::size_t i) const;               // the way there runs along the corner's coedge, not on to the next
    bool           is_curved(std::size_t i) const;               // between the corner and the next one, its coedge may leave the way
    QEBpar_box     box() const;                                  // of the corners
    void           shift(QEBpar_vec const&);                     // by whole periods
private:
    LOOP*               m_loop;
    surface const*      m_surface = nullptr;
    std::vector<corner> m_corners;
    mutable std::unordered_map<COEDGE const*, std::size_t> m_first;      // made at the first question
    QEBpar_vec          m_periods;
    int                 m_turns_u = 0, m_turns_v = 0;
    int                 m_left = 1;
};
enum point_containment { point_unknown = 0, point_inside = 1, point_boundary = 2, point_outside = 3 };

loop_type get_loop_type(LOOP*, int* detail = nullptr);             // two ints, always 0
outcome   api_loop_type(LOOP*, loop_type& type, int* detail = nullptr, TolmOptions const* = nullptr);
outcome   api_loop_external(LOOP*, int& external, TolmOptions const* = nullptr);
outcome   api_check_face_loops(FACE*, int* counts /* loop_check::kinds */, TolmOptions const* = nullptr);

int  point_in_loop(QEBposition const&, LOOP*, optional_ref<QEBtransf const> = NULL_REF,
                   optional_ref<ps_polygon const> = NULL_REF, optional_ref<QEBpar_pos const> = NULL_REF);
int  point_in_face(QEBposition const&, FACE*, optional_ref<QEBtransf const> = NULL_REF,
                   optional_ref<QEBpar_pos const> = NULL_REF, int = 0, int = 10);
outcome api_point_in_body(QEBposition const&, BODY*, point_containment& answer, int use_box = 0, TolmOptions const* = nullptr);
bool sg_point_on_boundary(QEBposition const&, FACE*, ENTITY*& boundary, double tol, int = 0);

bool       sg_get_face_par_box(FACE*, QEBpar_box& out);
QEBpar_box sg_get_face_par_box(FACE*, QEBbox const& within);     // same; infinite sides clipped by the 3-D box

class area_property {
public:
    explicit area_property(double a = 0.0) : m_area(a) {}
    double area() const { return m_area; }
private:
    double m_area;
};
area_property ent_area_prop(ENTITY*, double accuracy, double& achieved, int = 0);
outcome       api_ent_area(ENTITY*, double accuracy, double& area, double& achieved, TolmOptions const* = nullptr);

namespace detail {
// What api_check_face_loops says of a face.
struct loop_check {
    // How many loops of each kind there are: round a piece of the surface, round a hole, and round the surface itself, in v
    // and in u.
    enum { peripheries, holes, rings_in_v, rings_in_u, others, kinds };
    int  counts[kinds] = {};
    bool is_sound;                                            // they bound one region

    explicit loop_check(FACE* face) : is_sound(api_check_face_loops(face, counts).ok()) {}
};

double enclosed_volume(BODY*, double accuracy);              // below zero when its faces look inwards; as areas, without its transform

std::vector<std::vector<LOOP*>> regions(std::vector<LOOP*> const&);                     // loops of one surface, a group a face

std::vector<ps_polygon> polygons_of(FACE*);                  // of its loops that have coedges; two rings as the band between them
int material_end(ps_polygon const&);         // of a loop that turns: 1 the material lies towards high u (v when it turns in u), -1 low
int side_of(std::vector<ps_polygon> const&, QEBposition const&, QEBpar_pos const&);     // a point_containment value
// A place well inside the face, another one at each attempt; false: none found on this one's line.
bool interior_point(std::vector<ps_polygon> const&, surface const&, QEBpar_pos& inside, int attempt);
// The box of the loops, whole where they turn, up to a pole that a ring alone closes over; false: without bounds.
bool range_of(std::vector<ps_polygon> const&, surface const&, bool with_apex, QEBpar_box& out);
}

#pragma GCC visibility pop
