/*
 * Wraps standard square root, sine and cosine; only the root checks its argument.
 */
#include "platform/kernel/runtime/numbers.h"

#include <cmath>

double tolm_sqrt(double x) { return x > 0.0 ? std::sqrt(x) : 0.0; }
double tolm_sin(double angle) { return std::sin(angle); }
double tolm_cos(double angle) { return std::cos(angle); }
