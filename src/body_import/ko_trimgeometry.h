#pragma once

#include <memory>

#include "platform/framework/base/points.h"
#include "platform/framework/geometry/knots.h"

class curve;
class int_cur;
class pcurve;
class surface;
struct bs2_curve_def;
struct bs3_curve_def;

// Repairs imported geometry in place, before entities are made of it.
class Ko_RepairGeom {
public:
    static void repair(curve& shape);                          // leaves very short ones alone
    static void repair(pcurve& shape);                         // moves an end onto the pole that it just misses
    static void repair(surface& shape);
};

// Gives a parameter curve its 3-D curve: an intersection curve on the same surface.
//
//     intcurve made(Ko_ParIntCurve(equation, 5).make_int_cur());
//     if (made.cur_present()) ...
class Ko_ParIntCurve {
public:
    Ko_ParIntCurve(pcurve const& equation, int samples);       // samples: the fewest steps for each knot span
    ~Ko_ParIntCurve();

    int_cur* make_int_cur();                                   // once; the caller's

private:
    bool        createIsoParam();                              // takes the surface's own parameter line, if it is one
    bool        isIsoParam(bool& constantU, double& value, bool& increasing) const;
    VORNPoint3D eval(double t, VORNPoint3D* derivative = nullptr, int side = 0) const; // side: 1 above a knot, -1 below

    pcurve const&                  equation_;                  // the caller's
    std::unique_ptr<bs3_curve_def> curve_;                     // until make_int_cur hands it on
    double                         highU_ = 0.0, highV_ = 0.0; // the surface's next discontinuities above the start
};

Gk_Partition ko_bs2_curve_knots(bs2_curve_def* bs2);
