#include "platform/framework/base/tolerance.h"

#include <cmath>

bool Gk_Func::equal(double a, double b, double tolerance) {
    return a == b || std::abs(a - b) <= tolerance; // the first test also serves equal infinities
}

bool Gk_Func::lesseq(double a, double b, double tolerance) { return a <= b + tolerance; }
