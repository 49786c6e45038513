#pragma once

#include <chrono>

#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/conversion.h"
#include "tests/support/sample_bodies.h"

// Bodies of as many faces as a benchmark wants, and a stopwatch.

// Blocks with a round hole, side by side: seven faces each, fifteen edges, two of them circles.
inline BODY* drilled(int faces) {
    BODY* const body = make_drilled_block({0, 0, 0}, {2, 2, 1}, 0.5);
    for (int i = 1; i < faces / 7; ++i) {
        double const x = 3.0 * (i % 100), y = 3.0 * (i / 100);
        LUMP* const next = make_drilled_block({x, y, 0}, {x + 2, y + 2, 1}, 0.5)->lump();
        next->set_next(body->lump());
        body->set_lump(next);
        next->set_body(body);
    }
    return body;
}

inline BODY* ofSplines(int faces) {
    BODY* const body = drilled(faces);
    convert_to_spline(body);
    return body;
}

inline BODY* zigzag(int edges) { // a wire
    std::vector<QEBposition> points{{0, 0, 0}};
    std::vector<std::pair<int, int>> lines;
    for (int i = 1; i <= edges; ++i) {
        points.push_back({1.0 * i, 1.0 * (i % 2), 0});
        lines.push_back({i - 1, i});
    }
    return make_wire(points, lines);
}

inline double secondsOf(auto const& run) {
    using Clock = std::chrono::steady_clock;
    Clock::time_point const begin = Clock::now();
    run();
    return std::chrono::duration<double>(Clock::now() - begin).count();
}
