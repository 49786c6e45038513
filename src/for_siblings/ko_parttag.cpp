/*
 * Reads a part's body and placement from the KO_PART on each call, so nothing is kept here.
 */
#include "for_siblings/ko_parttag.h"

#include "foundation/conversions.h"
#include "model/ko_bodytag.h"
#include "model/ko_part.h"

Ko_BodyTag* Ko_PartTag::getSolid() const { return Ko_BodyTag::of(getDef()->body); }

VORNMorph3D Ko_PartTag::getMorph() const {
    TRANSFORM const* const placement = getDef()->transform;
    return Ko_Morph(placement ? placement->value() : QEBtransf());
}
