#pragma once

#pragma GCC visibility push(default)

class discontinuity_info {
public:
    void add(double t, int order);                                   // orders from 1; ascending, each value once
    void clear();
    double const* discontinuities(int& count, int order) const;      // of all orders up to `order`
    double const* of_order(int& count, int order) const;             // of exactly this order
    int  order_at(double t) const;                                   // 0: none
};

#pragma GCC visibility pop
