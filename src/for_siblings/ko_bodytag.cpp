// For sibling libraries, which call it outside of any block: a body that the kernel can't move stays where it is.

#include "model/ko_bodytag.h"

#include "foundation/conversions.h"
#include "platform/kernel/modelling/copying.h"

void Ko_BodyTag::apply(VORNMorph3D const& morph) {
    api_apply_transf(getDef(), Ko_Morph(morph));
    applyTrans();
}
