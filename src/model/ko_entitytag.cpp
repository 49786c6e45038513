/*
 * Finds the body that owns an entity and the box around that entity alone. Both answers come from
 * the kernel at each call.
 */
#include "model/ko_entitytag.h"

#include "foundation/conversions.h"
#include "foundation/kernel_check.h"
#include "model/ko_bodytag.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/queries.h"

Ko_BodyTag* bodyFromEntity(ENTITY* entity) {
    if (is_ATTRIB(entity)) return nullptr; // it has an owner, but is no part of the body
    return Ko_BodyTag::of(detail::body_above(entity));
}

Ko_BodyTag* Ko_EntityTag::getBody() const { return bodyFromEntity(getDef()); }

QEBIResult Ko_EntityTag::GetBoundingBox(VORNBox3D& box) const {
    ENTITY_LIST alone;
    alone.add(getDef());
    QEBposition low, high;
    bool const known = ko_check_outcome(api_get_entity_box(alone, nullptr, low, high), "ko_entitytag", 92);
    // The box is written even when the query failed, so callers must go by the result: a failed
    // query outranks what Set answers.
    QEBIResult const result = box.Set(Ko_Pt3(low), Ko_Pt3(high), Gk_Def::FuzzKnot);
    return known ? result : QEBIResult(VORN_E_FAIL);
}
