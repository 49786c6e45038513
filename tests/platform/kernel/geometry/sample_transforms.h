/*
 * Supplies named transforms for the tests, four that keep angles and one that does not.
 */
#pragma once

#include <vector>

#include "platform/kernel/geometry/transform.h"

struct named_transform {
    char const* name;
    QEBtransf by;
};

inline std::vector<named_transform> similarities() {
    /* Each step extends the one before. Tests also pick entries by index, so their order matters. */
    QEBtransf placed = rotation_transf(0.7, {1, 2, 3}, QEBunit_vector(1, -2, 0.5));
    placed *= translate_transf({4, -5, 6});
    QEBtransf grown = placed;
    grown *= scale_transf(2.5, 2.5, 2.5);
    QEBtransf mirrored = grown;
    mirrored *= scale_transf(1, -1, 1);
    return {
        {"placed", placed}, {"grown", grown}, {"mirrored", mirrored}, {"turned inside out", scale_transf(-1, -1, -1)}};
}

inline named_transform sheared() {
    /* The rows (1, 0.5, 0) and (0, 2, 0.25) have the dot product 1, so right angles are lost. */
    return {"sheared", QEBtransf(QEBmatrix(1, 0.5, 0, 0, 2, 0.25, -0.5, 0, 1), {1, 1, 1}, 1.5, 0, 0, 1)};
}
