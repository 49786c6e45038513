#pragma once

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/bspline/definitions.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/geometry/intcurve.h"

#pragma GCC visibility push(default)

// Faults of curves and surfaces, and their repair.
//
// A check answers null or a list of what it found, lowest number first: callers often read the first entry alone. Only
// statuses that were asked for come back, all without a list; an illegal shape is always reported. Lines, conics and the
// analytic surfaces have no faults.
//
//     std::unique_ptr<check_status_list> const asked(check_status_list::add_error(check_self_intersecting));
//     std::unique_ptr<check_status_list> const found(d3_cu_check(shape, NULL_REF, NULL_REF, asked.get()));
enum check_status : int {
    check_irregular = 0, check_self_intersecting = 3, check_bad_closure = 4, check_coincident_ctrlpts = 6,
    check_singular = 8, check_non_G0 = 9, check_illegal = 30
};
class check_status_list : public kernel_object {
public:
    static check_status_list* add_error(check_status_list* list, check_status, void const* details = nullptr);
    static check_status_list* add_error(check_status, void const* details = nullptr);       // a new list
    static void add_error(std::unique_ptr<check_status_list>& list, check_status);          // a failure leaves the list
    static check_status_list* all_errors();                  // a new list of every status
    check_status status() const;
    check_status_list* next() const;
    bool contains(check_status) const;                       // this entry or a later one
    ~check_status_list();                                    // takes the later entries with it
    check_status_list(check_status_list const&) = delete;
    check_status_list& operator=(check_status_list const&) = delete;
private:
    explicit check_status_list(check_status);
    check_status m_status;
    check_status_list* m_next = nullptr;
};
struct check_fix {
    int changed = 0;              // in a result: non-zero when something was changed; in a request 0 or 1, not read
    int spare = 0;
    double point_tol = 0, curve_tol = 0, surface_tol = 0;
    double factor = 0;
    int repairs = 0;              // 0 look only, 0xffff repair what is found
    double knot_tol = 0;
};
check_status_list* d3_cu_check(curve const&, optional_ref<check_fix const> request, optional_ref<check_fix> applied,
                               check_status_list const* asked = nullptr, double tol = 0);
check_status_list* d3_sf_check(surface const&, optional_ref<check_fix const> request = NULL_REF,
                               optional_ref<check_fix> applied = NULL_REF, check_status_list const* asked = nullptr);
check_status_list* bs3_curve_check(bs3_curve_def*, intcurve const&, check_status_list const* asked);
check_status_list* bs3_surface_check(bs3_surf_def*, spline const&, check_fix const& request, check_fix& applied,
                                     check_status_list const* asked);
int check_bs3_curve_self_intersections(bs3_curve_def*);      // non-zero for a SOUND curve, 0 for one that crosses itself
int any_surface_errors(surface const&);                      // 1 when the full check finds anything

// Repairs in place, whatever the request says. They move nothing by more than QEBresabs, and the two records may be one.
void bs3_curve_fix_extra_knots(bs3_curve_def*, check_fix const& request, check_fix& applied);
void bs3_curve_fix_coi_verts(bs3_curve_def*, check_fix const& request, check_fix& applied);
void bs3_surface_fix_degeneracy(bs3_surf_def*, check_fix const& request, check_fix& applied);

#pragma GCC visibility pop
