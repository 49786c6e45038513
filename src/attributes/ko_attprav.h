#pragma once

#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/entity_class.h"

#include "foundation/export.h"

// Root of the geometric attributes; AttPV_Mivex and AttPV_Mark derive from it. It carries nothing but its place in the
// family, and only restored models have one of exactly this class.
EXPORTED_ENTITY_CLASS(ATTRIB_MIVEX_GEOMETRIC);
class VORN_TOLM_EXPORT ATTRIB_MIVEX_GEOMETRIC : public entity_class<ATTRIB_MIVEX_GEOMETRIC, ATTRIB> {
public:
    using entity_class::entity_class;                          // (ENTITY* owner); null: unowned
};
