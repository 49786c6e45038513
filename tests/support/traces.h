#pragma once

#include "platform/kernel/modelling/links.h"
#include "tests/support/body_variants.h"
#include "tests/support/soundness.h"

// A sound body whose every side of every edge has a parameter curve, also where its surface could do without.
inline void expectTracesAlongEdges(BODY* body) {
    for (ENTITY* const edge : edgesOf(body))
        for (COEDGE const* const side : detail::ring(static_cast<EDGE*>(edge))) EXPECT_TRUE(side->geometry());
    EXPECT_EQ(flawsOf(body), "");
}
