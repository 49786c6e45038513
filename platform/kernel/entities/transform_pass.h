#pragma once

#include "platform/kernel/entities/attrib.h"

namespace detail {

// One entity's part in moving a model: shared ones are reached several times and move once. Its attributes hear of it.
template <class Move>
int transform_once(ENTITY* entity, QEBtransf const& transform, ENTITY_LIST& done, Move move)
{
    if (done.lookup(entity) >= 0) return 1;
    done.add(entity);
    move();
    trans_attrib(entity, transform, &done);
    return 1;
}
}
