#pragma once

#include <vector>

#include "healing/pipelines/VORNkorepairutils.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/links.h"
#include "tests/support/sample_bodies.h"

// One body of what were the only shells or lumps of several.
inline BODY* joined(std::vector<BODY*> const& bodies, VORNKoRepairUtils::Component component) {
    BODY* const body = new BODY;
    std::vector<SHELL*> shells;
    std::vector<LUMP*> lumps;
    for (BODY* const each : bodies) {
        lumps.push_back(each->lump());
        shells.push_back(each->lump()->shell());
        each->ENTITY::lose();
    }
    if (component == VORNKoRepairUtils::Shells) {
        for (LUMP* const lump : lumps) lump->ENTITY::lose();
        lumps = {new LUMP};
        detail::set_parts(lumps[0], shells);
    }
    detail::set_parts(body, lumps);
    return body;
}

// Unit blocks along the diagonal. With a step of 1, each has a corner where the next one has its own.
inline BODY* row_of_blocks(int count, double step, VORNKoRepairUtils::Component component) {
    std::vector<BODY*> blocks;
    for (int i = 0; i < count; ++i)
        blocks.push_back(make_block({i * step, i * step, i * step}, {i * step + 1, i * step + 1, i * step + 1}));
    return joined(blocks, component);
}
