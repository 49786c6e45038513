#pragma once

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/tolerant.h"

#pragma GCC visibility push(default)

class tolerize_options {                                         // accepted; the pcurves that are there serve as they are
public:
    void set_make_C2_pcurves(int) {}
    void set_pcurve_req_tol(double) {}
};
struct teo_data {};

// Edges that lie off their faces, and vertices off their edges, get a tolerance: new TEDGEs and TVERTEXes take their places.
// Those that are tolerant already but too narrow are widened in place. The checks list what exceeds `tol` in `bad`, and at
// the same index in the replacements what stands there now, which for the widened ones is themselves.
outcome api_get_edges_needing_tolerization(ENTITY_LIST const& edges, ENTITY_LIST& needy, double tol, TolmOptions const* = nullptr);
double  calculate_edge_error(EDGE*, double tol, int, int);       // detail::edge_gap

outcome api_replace_edge_with_tedge(EDGE*, TEDGE*& out, TolmOptions const* = nullptr);
outcome api_replace_edge_with_tedge(EDGE*, TolmOptions const* = nullptr);
bool    replace_edge_with_tedge(EDGE*, int, int, TEDGE*& out, optional_ref<double const> tol = NULL_REF, tolerize_options const* = nullptr);
outcome api_replace_tedge_with_edge(TEDGE*, EDGE*& out, TolmOptions const* = nullptr);
outcome api_replace_vertex_with_tvertex(VERTEX*, TVERTEX*& out, TolmOptions const* = nullptr);

void    update_edge_tolerance  (EDGE*, int = 0);
void    update_vertex_tolerance(VERTEX*, int = 0);
void    update_tolerance       (ENTITY*, int = 0);               // all tolerant edges and vertices below

void    check_edge_error(ENTITY_LIST const& edges, ENTITY_LIST& bad, ENTITY*& worst, optional_ref<double> worst_error, double tol, int,
                         optional_ref<ENTITY_LIST> replacements, int, teo_data*);
outcome api_check_edge_errors(ENTITY_LIST const& edges, ENTITY_LIST& bad, ENTITY*& worst, double& worst_error, double tol, int,
                              ENTITY_LIST& replacements, TolmOptions const* = nullptr);
void    check_vertex_error(ENTITY_LIST const& vertices, ENTITY_LIST& bad, ENTITY*& worst, optional_ref<double> worst_error, double tol, int,
                           optional_ref<ENTITY_LIST> replacements, int, optional_ref<int>, optional_ref<error_info_list>, teo_data*);
outcome api_check_vertex_errors(ENTITY_LIST const& vertices, ENTITY_LIST& bad, ENTITY*& worst, double& worst_error, double tol, int,
                                ENTITY_LIST& replacements, TolmOptions const* = nullptr);

class tm_check_result : public kernel_object {
public:
    virtual ~tm_check_result() = default;
    virtual int type() const = 0;                                // compared with the kinds' id()
    TCOEDGE* coedge() const { return m_coedge; }
protected:
    explicit tm_check_result(TCOEDGE* coedge) : m_coedge(coedge) {}
private:
    TCOEDGE* m_coedge;
};
class tcoedge_bs2_outside_sf : public tm_check_result {          // the pcurve leaves the surface
public:
    explicit tcoedge_bs2_outside_sf(TCOEDGE* coedge, double param = 0.0) : tm_check_result(coedge), m_param(param) {}
    static int id() { return 1; }
    int        type() const override { return id(); }
    double     param() const { return m_param; }                 // where it is farthest out
private:
    double m_param;
};
class tedge_tcoedge_ranges : public tm_check_result {            // the pcurve does not cover the coedge's range
public:
    explicit tedge_tcoedge_ranges(TCOEDGE* coedge) : tm_check_result(coedge) {}
    static int id() { return 2; }
    int        type() const override { return id(); }
};
class tedge_tcoedge_bad_geom : public tm_check_result {          // it strays from the edge's curve
public:
    explicit tedge_tcoedge_bad_geom(TCOEDGE* coedge) : tm_check_result(coedge) {}
    static int id() { return 3; }
    int        type() const override { return id(); }
};
tm_check_result* tm_check_tcoedge_bs2_outside_sf(TCOEDGE*);      // the caller deletes a result; null = sound
tm_check_result* tm_check_tedge_tcoedge_bad_geom(TCOEDGE*);

bool stch_tti_error_present_in_tedge(TEDGE*, int& kind);
int  stch_fix_tti(TEDGE*, int kind);                             // exactly 1 = fixed
void stch_check_and_fix_tedges_in_entity(ENTITY*);

// Who decides what about an edge:
// - edge_gap, whether it is tolerant. It doesn't look at traces, which are fits: a bad one must not make a sound edge faulty.
// - needed_tolerance, by how much. Its own traces count there, as they follow it a little farther off than its faces are; one
//   that is more than twice as far off belongs elsewhere.
// - strays, whether a trace does.
// What is measured at a few hundred places may be read a little low, so a tolerance is a little wider than its gap, and all
// checks allow the slack that plain entities have: what just got its tolerance is sound.
namespace detail {
double tolerance_for(double gap);
bool   exceeds  (double gap, double tolerance);      // 0: a plain entity's
double edge_gap (EDGE const*);     // the largest curve_surface_gap (bspline) over the edge's faces, or to the pole where a trace ends
double needed_tolerance(EDGE const*);
double vertex_gap(VERTEX const*);  // vertex point to the ends of its edges' curves and its TCOEDGEs' 3-D curves
double track_gap(COEDGE const*, double slight = QEBresabs);      // edge curve to S(pcurve) at equal parameters; below `slight` not exact

// Farther from its edge than the tolerance and this share of the length allow, which at most is QEBresfit.
bool strays(COEDGE const*, double share);
double constexpr stray_share = 1e-3, stray_share_of_repairs = 1e-5;        // between them lies what was fitted before its curve moved
}

#pragma GCC visibility pop
