#pragma once

#include <cmath>
#include <numbers>
#include <random>

#include "platform/kernel/modelling/copying.h"
#include "tests/support/random_parts.h"

// For those who make parts of chance.

class chance {
public:
    explicit chance(unsigned seed) : numbers_(seed) {}

    double between(double low, double high) { return low + (high - low) * (numbers_() / 4294967296.0); }
    int below(int count) { return static_cast<int>(between(0, count)); }
    bool once_in(int count) { return below(count) == 0; }
    double bend() { return between(0.04, 0.15) * (once_in(2) ? 1 : -1); } // a flatter arc's radius takes more digits
    double size(double low, double high) {                                // as a designer chooses it, or as it comes
        double const any = between(low, high);
        return once_in(2) ? std::round(2 * any) / 2 : any;
    }

private:
    std::mt19937 numbers_;
};

// Half of the parts stand as they were made, the others anywhere.
inline random_part placed(chance& any, BODY* body, measures const& by_formula) {
    if (any.once_in(2)) {
        QEBunit_vector const axis(any.between(-1, 1), any.between(-1, 1), any.between(0.1, 1));
        QEBtransf by = rotation_transf(any.between(0, std::numbers::pi), {0, 0, 0}, axis);
        by *= translate_transf({any.between(-200, 200), any.between(-200, 200), any.between(-200, 200)});
        api_apply_transf(body, by);
        api_flatten_body(body);
    }
    return {body, by_formula.area, by_formula.volume};
}
