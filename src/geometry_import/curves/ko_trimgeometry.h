#pragma once

#include <memory>

#include "platform/framework/geometry/knots.h"

class curve;
class int_cur;
class intcurve;
class pcurve;
class surface;
struct QEBinterval;
struct QEBposition;
struct QEBvector;
struct bs2_curve_def;
struct bs3_curve_def;

// Repairs imported geometry in place, before entities are made of it.
class Ko_RepairGeom {
public:
    static void repair(curve& shape);                          // leaves very short ones alone
    static void repair(pcurve& shape);                         // moves an end onto the pole that it just misses
    static void repair(surface& shape);
};

// Gives a parameter curve its 3-D curve: an intersection curve on the same surface, over the same parameters.
//
//     intcurve made(Ko_ParIntCurve(equation, 5).make_int_cur());
//     if (made.cur_present()) ...
class Ko_ParIntCurve {
public:
    Ko_ParIntCurve(pcurve const& equation, int samples);       // samples: the fewest steps for each knot span
    ~Ko_ParIntCurve();

    int_cur* make_int_cur();                                   // once; the caller's; null: there is no curve

private:
    bool createIsoParam();                                     // takes the surface's own parameter line, if it is one
    bool isIsoParam(bool& constantU) const;
    void createSampled(int samples);
    std::unique_ptr<bs3_curve_def> sampledSpan(double from, double to, int steps) const;
    // side: 1 above a knot, -1 below, as the parameter curve runs.
    QEBposition eval(double t, QEBvector* derivative = nullptr, int side = 0) const;

    pcurve const&                  equation_;                  // the caller's
    std::unique_ptr<bs3_curve_def> curve_;                     // until make_int_cur hands it on
};

// That curve over a stretch of the parameter curve. Null: there is none, or it has no length in space, as at a pole.
std::unique_ptr<intcurve> curveInSpace(pcurve const& trace, QEBinterval const& range);

Gk_Partition ko_bs2_curve_knots(bs2_curve_def* bs2);          // in the framework's terms
