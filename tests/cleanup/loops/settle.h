/*
 * Gathers the faces of a body and settles their senses together.
 */
#pragma once

#include "cleanup/loops/ko_settlesenses.h"
#include "platform/kernel/modelling/queries.h"

inline void settle(BODY* body) {
    ENTITY_LIST faces;
    api_get_faces(body, faces);
    ko_settle_senses(faces);
}
