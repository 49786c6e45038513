#pragma once

#include <functional>

#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/bspline/definitions.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/solid.h"

#pragma GCC visibility push(default)

// Other shapes for the same faces and edges. Topology, ranges and entities stay; a geometry entity is replaced once, however
// many use it, and changed faces get their pcurves anew.
void    trim_edge_geom(EDGE*);                                 // the curve ends where the edge ends
void    trim_face(FACE*, char const* = nullptr);               // a spline surface ends where the face ends
void    trim_body_faces(BODY*, char const* = nullptr);

void    convert_to_spline(ENTITY*);
outcome api_convert_to_spline(ENTITY*, ENTITY*& out, TolmOptions const* = nullptr);   // out = the entity itself
void    sg_convert_to_spline_quintic_nub(ENTITY*, double tol);
outcome api_accurate_bs3_approximation(FACE*, double tol, bs3_surf_def*& out, TolmOptions const* = nullptr);  // the caller's

class simplify_options {
public:
    double simplification_tol() const { return m_tol; }
    bool   do_curve_simplification() const { return m_curves; }
    void   set_simplification_tol(double tol) { m_tol = tol; }
    void   set_do_curve_simplification(int on) { m_curves = on != 0; }
private:
    double m_tol = QEBresabs;
    bool   m_curves = true;
};
// Planes, cylinders, spheres, lines and circles take the place of splines that are one.
outcome api_simplify_entity(ENTITY*&, simplify_options*, TolmOptions const* = nullptr);
class resurface_options {                                        // there is one way to fit a surface: nothing to choose
public:
    void set_use_R10_algorithm(int) {}
    void set_resurface_hint(int) {}
};
// A new fit of a spline face at an even pace; the face is handed back. Fails and changes nothing when the fit does not come
// close, or has a fault as well.
outcome api_spline_resurface(FACE*& out, FACE*, resurface_options const&, TolmOptions const* = nullptr);

namespace detail {
// Marks a spline surface closed where it meets itself and is called open all the same: traces need to know both sides of
// a seam. `change` opens it for that.
void mark_closures(surface const&, std::function<spline&()> const& change);
}

#pragma GCC visibility pop
