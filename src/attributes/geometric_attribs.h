#pragma once

#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/entity_class.h"

#include "foundation/export.h"
#include "attributes/persisted_attrib.h"

// Root of the geometric attributes. It carries nothing but its place in the family, and only restored models have one of exactly
// this class.
EXPORTED_ENTITY_CLASS(ATTRIB_MIVEX_GEOMETRIC);
class VORN_TOLM_EXPORT ATTRIB_MIVEX_GEOMETRIC : public entity_class<ATTRIB_MIVEX_GEOMETRIC, ATTRIB> {
public:
    using entity_class::entity_class;                          // (ENTITY* owner); null: unowned
};

// Those of this library; like their root without data.
EXPORTED_ENTITY_CLASS(AttPV_Mivex);
class VORN_TOLM_EXPORT AttPV_Mivex : public persisted_attrib<AttPV_Mivex, ATTRIB_MIVEX_GEOMETRIC> {
public:
    using persisted_attrib::persisted_attrib;                  // (ENTITY* owner); null: unowned
};
