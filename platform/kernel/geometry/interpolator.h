#pragma once

#include <memory>
#include <vector>

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/bspline/definitions.h"
#include "platform/kernel/geometry/intcurve.h"

#pragma GCC visibility push(default)

struct point_slot { QEBposition pos; QEBunit_vector dir; double size = 1.0; };
struct point_data { double param = 0.0; point_slot data; };

// Fits a B-spline to a true curve that only a derived class knows. A cubic through the given points serves as a guide;
// each point that the fit asks for starts on the guide and is put onto the true curve by `true_point`.
class curve_interp {                                   // callers derive from it
public:
    curve_interp(int n, QEBposition const* points, QEBvector const* derivs, double tol, int = 0);
    virtual ~curve_interp();
    virtual void     true_point(double t, point_data& record) const;     // overridden: puts record on the true curve
    virtual int_cur* make_int_cur();                                     // overridden
    virtual int      proj_cur() const;                                   // 0
    virtual int      check_and_fix_middle_uv(point_data const&, point_data const&, point_data&, int);   // 1
    void fit(optional_ref<QEBbox const> region = NULL_REF);
    bs3_curve_def* obj_bs(int = 0);                                      // the caller's; null before fit
protected:
    int          count = 0;                            // below 0: a periodic curve of -count points
    double*      params = nullptr;
    QEBposition* points = nullptr;
    QEBvector*   derivs = nullptr;                     // all three belong to the derived class
    std::vector<double> breaks;                        // inner parameters where the true curve has a corner
private:
    double m_tol;
    std::unique_ptr<bs3_curve_def> m_fitted;
};

#pragma GCC visibility pop
