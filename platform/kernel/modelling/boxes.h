#pragma once

#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/solid.h"

#pragma GCC visibility push(default)

// The hull of a list, exactly. A BODY counts where its transform puts it, all else where its geometry stands.
outcome api_get_entity_box(ENTITY_LIST const&, WCS*, QEBposition& low, QEBposition& high, int = 0, TolmOptions const* = nullptr);
// Boxes in the body's own space, moved by the transform given, if any, and grown by the tolerances of tolerant parts.
// An edge's box comes from its curve alone, so a vertex that has strayed lies outside. A face keeps the one that is asked
// for without a transform.
QEBbox  get_body_box(BODY*, QEBtransf const* = nullptr, int = 0);
QEBbox  get_face_box(FACE*, QEBtransf const* = nullptr, int = 0, QEBbox* = nullptr);
QEBbox  get_loop_box(LOOP*, QEBtransf const* = nullptr);
QEBbox  get_edge_box(EDGE*, QEBtransf const* = nullptr, int = 0, QEBbox* = nullptr);
void    reset_boxes(ENTITY*);
outcome api_reset_boxes(BODY*, TolmOptions const* = nullptr);

#pragma GCC visibility pop
