#pragma once

// A quadrant says from where a surface is evaluated at a break: 0 both parameters from above, 1 u from below, 2 both
// from below, 3 v from below. Curves count sides: 0 from above, 1 from below.
namespace detail {
inline int side_in_u(int quadrant) { return quadrant == 1 || quadrant == 2; }
inline int side_in_v(int quadrant) { return quadrant == 2 || quadrant == 3; }
}
