#pragma once

#pragma GCC visibility push(default)

namespace detail {
// Where `value` is least between low and high, by golden section: for values that fall and then rise, with a kink or not.
template<class Value>
double least_at(double low, double high, Value const& value)
{
    constexpr double golden = 0.6180339887498949;
    double inner = high - golden * (high - low), outer = low + golden * (high - low);
    double at_inner = value(inner), at_outer = value(outer);
    for (int i = 0; i < 50; ++i) {
        if (at_inner < at_outer) {
            high = outer, outer = inner, at_outer = at_inner;
            at_inner = value(inner = high - golden * (high - low));
        } else {
            low = inner, inner = outer, at_inner = at_outer;
            at_outer = value(outer = low + golden * (high - low));
        }
    }
    return at_inner < at_outer ? inner : outer;
}
}

#pragma GCC visibility pop
