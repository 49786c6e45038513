#pragma once

#include <cmath>
#include <functional>

#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/geometry/box.h"

#pragma GCC visibility push(default)

// What the shapes built on an axis have in common: directions across the axis, and tight boxes.
namespace detail {
constexpr double full_turn = 6.283185307179586476925;

// No coordinate, parameter or factor of a sound shape is larger: out there neighbouring numbers lie a unit apart.
constexpr double largest_measure = 1e16;
inline bool is_measure(double value) { return std::abs(value) <= largest_measure; }          // nor is one what is no number
inline bool is_measure(QEBvector const& v) { return is_measure(v.x) && is_measure(v.y) && is_measure(v.z); }

inline QEBvector without_part_along(QEBvector const& v, QEBunit_vector const& axis) { return v - dot(v, axis) * axis; }
QEBunit_vector across(QEBunit_vector const& axis);          // the x axis laid across it; y when it runs along x
inline QEBvector across(QEBunit_vector const& axis, QEBvector const& wanted)  // the part across it, or the default
{
    QEBvector const part = without_part_along(wanted, axis);
    return part.len_sq() > QEBresmch * QEBresmch * wanted.len_sq() ? part : across(axis);
}

void want_similarity(QEBtransf const&);                     // raises for a transform that does not keep angles

// Files round their matrices, most of them to six or seven digits. One that is so near to a turn, at any size, means that
// turn exactly: else circles would become ellipses, and edges leave their faces. So does one with four or five decimals whose
// numbers are those of a turn. Others stay as they are.
constexpr double rounded_turn = 1e-5;
QEBtransf without_rounding(QEBtransf const&);

bool same_point(QEBposition const&, QEBposition const&);    // within QEBresabs
bool same_length(double, double);
bool same_direction(QEBvector const&, QEBvector const&);    // within QEBresnor
bool same_number(double, double);

QEBinterval arc_extent(double a, double b, QEBinterval const& angles);        // of a cos t + b sin t

// Where a change at t is measured: a little to both sides of it, but not beyond an end, where a pole may turn normals over.
QEBinterval beside(double t, QEBinterval const& range, double period);

// The box of a moved shape out of its extent (of dot(point, direction)) along any direction. It is as tight under a
// shear or mirror as without one.
QEBbox box_of_extents(std::function<QEBinterval(QEBvector const& direction)> const& extent,
                      optional_ref<QEBtransf const>);
}

#pragma GCC visibility pop
