/*
 * Builds a bumpy bicubic net from computed poles, new at each call.
 */
#pragma once

#include <cmath>
#include <vector>

#include "platform/kernel/bspline/nets.h"

// A hill over [0, 2] x [0, 3], bicubic, in two spans.
inline bs3_surf_def* hill() {
    std::vector<QEBposition> poles;
    // The v index runs fastest, four poles for each u.
    for (int i = 0; i < 5; ++i)
        for (int j = 0; j < 4; ++j)
            poles.push_back({i + 0.1 * j * j, j - 0.05 * i * j, std::sin(1.3 * i) * std::cos(0.9 * j)});
    // Each count is poles plus degree plus one: 5 + 3 + 1 = 9 and 4 + 3 + 1 = 8.
    double const u[] = {0, 0, 0, 0, 0.8, 2, 2, 2, 2}, v[] = {0, 0, 0, 0, 3, 3, 3, 3};
    int no_pole_u = 0, no_pole_v = 0;
    return bs3_surface_from_ctrlpts(3, 0, 0, no_pole_u, 5, 3, 0, 0, no_pole_v, 4, poles.data(), nullptr, 1e-6, 9, u, 8,
                                    v, 1e-10);
}
