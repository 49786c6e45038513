#pragma once

#include "platform/kernel/geometry/pcurve.h"
#include "tests/support/body_variants.h"

// Every side of every edge has a parameter curve, and both run at the same pace.
inline void expectTracesAlongEdges(BODY* body) {
    for (ENTITY* const entity : edgesOf(body))
        for (COEDGE const* const side : detail::ring(static_cast<EDGE*>(entity))) {
            ASSERT_TRUE(side->geometry());
            pcurve const trace = side->geometry()->equation();
            double const t = side->param_range().interpolate(0.3);
            QEBposition const onEdge = side->edge()->position_at(side->sense() ? -t : t);
            EXPECT_LT(onEdge.distance_to_point(trace.surf()->eval_position(trace.eval_position(t))), QEBresfit);
        }
}
