#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/runtime/numbers.h"
#include "tests/support/faults.h"
#include "tests/support/structure.h"

// Scaled by the kernel itself: what lay just near enough before may be too far off now.
inline BODY* scaledCopy(BODY* body, double scale)
{
    BODY* copy = nullptr;
    api_copy_body(body, copy);
    api_apply_transf(copy, scale_transf(scale, scale, scale));
    api_flatten_body(copy);
    return copy;
}

// What must hold for a body that came back: one structure, and each part where the original has it, `scale` times as large.
// Faces look the same way, seen beside each of their edges.
inline void expectSameBody(BODY* was, BODY* is, double scale = 1.0, double tolerance = 1e-6)
{
    EXPECT_EQ(structureOf(is), structureOf(was));
    ENTITY_LIST edges;
    api_get_edges(was, edges);
    bool isTolerant = false;                                   // what lies apart there does so without its tolerances, too
    for (ENTITY* const edge : edges) isTolerant |= is_TEDGE(edge);
    BODY* const want = scaledCopy(was, scale);
    EXPECT_TRUE(isTolerant || faultsOf(is) == faultsOf(want)) << faultsOf(is);
    auto const [low, high] = boxOf(want);
    auto const [newLow, newHigh] = boxOf(is);
    double const margin = 2e-3 + 1e-3 * (high - low).len();    // boxes of approximated surfaces have some
    EXPECT_LE(std::max((newLow - low).len(), (newHigh - high).len()), margin) << "the box has changed";
    double const area = areaOf(was) * scale * scale;
    EXPECT_NEAR(areaOf(is), area, 1e-5 * area + QEBresabs * std::sqrt(area)); // a tiny body's outline may move as far as any
    double worst = 0;
    auto const compare = [&](QEBposition const& a, QEBposition const& b) { // as far as the source has a placement
        worst = std::max(worst, ((b - QEBposition()) - (a - QEBposition()) * scale).len());
    };
    QEBtransf const placed = get_owner_transf(was);
    ENTITY_LIST newEdges;                                      // a wire may list its vertices from the other end
    api_get_edges(is, newEdges);
    for (int i = 0; i < std::min(edges.count(), newEdges.count()); ++i) {
        auto *const a = static_cast<EDGE*>(edges[i]), *const b = static_cast<EDGE*>(newEdges[i]);
        compare(a->start_position() * placed, b->start_position());
        compare(a->end_position() * placed, b->end_position());
    }
    EXPECT_LE(worst, tolerance) << "a vertex has moved";
    worst = 0;
    ENTITY_LIST uses, newUses;
    api_get_coedges(was, uses);
    api_get_coedges(is, newUses);
    double agreement = 1;
    for (int i = 0; i < std::min(uses.count(), newUses.count()); ++i) {
        auto* const a = static_cast<COEDGE*>(uses[i]);
        auto* const b = static_cast<COEDGE*>(newUses[i]);
        if (!a->edge()->geometry() || !b->edge()->geometry()) continue;
        QEBposition const middle = a->edge()->middle_position(), newMiddle = b->edge()->middle_position();
        compare(middle * placed, newMiddle);
        if (!a->loop() || !b->loop()) continue;
        auto const outwards = [](COEDGE const* coedge, QEBposition const& at) {
            FACE const* const face = coedge->loop()->face();
            QEBvector const normal = face->geometry()->equation()->unit_normal(at);
            return face->sense() ? -normal : normal;
        };
        QEBvector const before = outwards(a, middle) * placed, now = outwards(b, newMiddle);
        agreement = std::min(agreement, dot(before, now) / before.len());
    }
    EXPECT_LE(worst, tolerance) << "an edge has moved";
    EXPECT_GT(agreement, 0.99) << "a face looks elsewhere";
}
