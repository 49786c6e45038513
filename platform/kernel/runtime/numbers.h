#pragma once

#pragma GCC visibility push(default)

inline constexpr int TRUE = 1;               // the usual last argument of entity setters

// How near counts as equal. Read them at each use: tests change them.
inline constinit double QEBresabs = 1e-6;    // lengths: closer is the same point
inline constinit double QEBresfit = 1e-3;    // fitting
inline constinit double QEBresnor = 1e-10;   // directions, angles, knots
inline constinit double QEBresmch = 1e-12;   // machine

double tolm_sqrt(double x);                  // 0.0 for a negative number or NaN
double tolm_sin(double angle);
double tolm_cos(double angle);

#pragma GCC visibility pop
