#pragma once

#include "foundation/export.h"
#include "attributes/ko_attprav.h"
#include "attributes/persisted_attrib.h"

// The geometric attributes of this library's family; like its parent without data.
EXPORTED_ENTITY_CLASS(AttPV_Mivex);
class VORN_TOLM_EXPORT AttPV_Mivex : public persisted_attrib<AttPV_Mivex, ATTRIB_MIVEX_GEOMETRIC> {
public:
    using persisted_attrib::persisted_attrib;                  // (ENTITY* owner); null: unowned
};
