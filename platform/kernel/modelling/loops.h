#pragma once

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

class ps_polygon {                                               // a loop in the (u, v) plane of its face's surface, unwrapped
public:
    explicit ps_polygon(LOOP*, int = 0);                         // raises without a surface or when a point cannot be inverted
    struct corner { QEBpar_pos uv; COEDGE* coedge; double edge_param; };
    std::vector<corner> const& corners() const;
    int       turns_u() const;                                   // whole periods travelled in one round
    int       turns_v() const;
    double    signed_area() const;                               // in uv units, positive = material inside
    loop_type get_type(int* detail = nullptr) const;
    int       side_of(QEBpar_pos const&) const;                  // a point_containment value
};
enum point_containment { point_unknown = 0, point_inside = 1, point_boundary = 2, point_outside = 3 };

loop_type get_loop_type(LOOP*, int* detail = nullptr);
outcome   api_loop_type(LOOP*, loop_type& type, int* detail = nullptr, TolmOptions const* = nullptr);
outcome   api_loop_external(LOOP*, int& external, TolmOptions const* = nullptr);
outcome   api_check_face_loops(FACE*, int* counts /* five */, TolmOptions const* = nullptr);

int  point_in_loop(QEBposition const&, LOOP*, optional_ref<QEBtransf const> = NULL_REF,
                   optional_ref<ps_polygon const> = NULL_REF, optional_ref<QEBpar_pos const> = NULL_REF);
int  point_in_face(QEBposition const&, FACE*, optional_ref<QEBtransf const> = NULL_REF,
                   optional_ref<QEBpar_pos const> = NULL_REF, int = 0, int = 10);
outcome api_point_in_body(QEBposition const&, BODY*, point_containment& answer, int use_box = 0, TolmOptions const* = nullptr);
bool sg_point_on_boundary(QEBposition const&, FACE*, ENTITY*& boundary, double tol, int = 0);

bool       sg_get_face_par_box(FACE*, QEBpar_box& out);
QEBpar_box sg_get_face_par_box(FACE*, QEBbox const& within);     // same; infinite sides clipped by the 3-D box

class area_property { public: explicit area_property(double a = 0.0); double area() const; };
area_property ent_area_prop(ENTITY*, double accuracy, double& achieved, int = 0);
outcome       api_ent_area(ENTITY*, double accuracy, double& area, double& achieved, TolmOptions const* = nullptr);

namespace detail { std::vector<std::vector<LOOP*>> regions(std::vector<LOOP*> const&); }  // loops of one surface, a group a face

#pragma GCC visibility pop
