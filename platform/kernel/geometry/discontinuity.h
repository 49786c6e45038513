#pragma once

#include <vector>

#pragma GCC visibility push(default)

// Where a curve or surface direction breaks, and in which derivative: order 1 is a kink, 2 a jump in curvature.
// The arrays that it hands out are its own and live until the next change.
class discontinuity_info {
public:
    void add(double t, int order);                                   // orders from 1; ascending, each value once
    void clear();
    double const* discontinuities(int& count, int order) const;      // of all orders up to `order`
    double const* of_order(int& count, int order) const;             // of exactly this order
    int  order_at(double t) const;                                   // 0: none
private:
    struct level { std::vector<double> exact, up_to; };
    std::vector<level> m_levels;                                     // order k at k - 1
};

#pragma GCC visibility pop
