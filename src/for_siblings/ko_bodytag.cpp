#include "model/ko_bodytag.h"

#include "foundation/conversions.h"
#include "foundation/kernel_check.h"
#include "model/ko_doctag.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/editing.h"

QEBIResult Ko_BodyTag::GetBoundingBox(VORNBox3D& box) const {
    QEBposition low, high;
    box.Set(Ko_Pt3(low), Ko_Pt3(high), Gk_Def::FuzzKnot);
    ENTITY_LIST bodies;
    bodies.add(getEntity());
    if (!api_get_entity_box(bodies, nullptr, low, high).ok()) return VORN_E_FAIL;
    return box.Set(Ko_Pt3(low), Ko_Pt3(high), Gk_Def::FuzzKnot);
}

void Ko_BodyTag::release() {
    Ko_DocumentTag::ReleaseCache(this);
    ko_check_outcome(api_del_entity(getEntity()), "ko_bodytag", 262);
}
