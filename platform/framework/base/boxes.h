#pragma once

#include "platform/framework/base/result.h"
#include "platform/framework/base/points.h"
#include "platform/framework/base/morphs.h"
#include "platform/framework/base/parameters.h"

#pragma GCC visibility push(default)

namespace framework_detail {
// A box along the axes, or nothing at all while it is empty.
//
// The corners are kept exactly as given, also when low lies above high: what went in must come out again.
template <class Point, class Morph, int N> class box_of {
public:
    box_of() = default;                                       // empty
    box_of(Point const& low, Point const& high, double tolerance) { box_of::Set(low, high, tolerance); }
    box_of(box_of const&) = default;
    box_of& operator=(box_of const&) = default;
    virtual void Reset();                                     // empty again
    virtual void expand(double distance);                     // each side outwards; an empty box stays empty
    virtual int GetDimension() const;
    virtual ~box_of() = default;
    virtual QEBIResult Set(Point const& low, Point const& high, double tolerance);   // refuses what is not a number
    virtual void ExtendTo(Point const& point);
    virtual void ExtendTo(box_of const& box);
    virtual Point low() const;                                // the origin when empty
    virtual Point high() const;
    virtual double diagonal() const;                          // its length
    virtual void apply(Morph const& morph);                   // box of the moved corners
    virtual bool isContained(box_of const& other) const;      // other lies in this one, within the tolerance
    virtual bool isEqual(box_of const& other) const;          // within the tolerance
    bool isEmpty() const;
private:
    Gk_Domain sides_[N];                                      // without limits when empty
};
extern template class box_of<VORNPoint2D, VORNMorph2D, 2>;
extern template class box_of<VORNPoint3D, VORNMorph3D, 3>;
}
class VORNBox2D : public framework_detail::box_of<VORNPoint2D, VORNMorph2D, 2> { using box_of::box_of; };
class VORNBox3D : public framework_detail::box_of<VORNPoint3D, VORNMorph3D, 3> { using box_of::box_of; };

#pragma GCC visibility pop
