/*
 * Places a sub-assembly by pairing it with a TRANSFORM, which the ko_placed base moves through
 * placement().
 */
#pragma once

#include <tuple>

#include "foundation/export.h"
#include "model/ko_assembly.h"
#include "model/ko_placed.h"

// A sub-assembly placed in an assembly.
EXPORTED_ENTITY_CLASS(KO_FORMATION);
class VORN_TOLM_EXPORT KO_FORMATION : public ko_placed<KO_FORMATION> {
public:
    KO_ASSEMBLY* assembly       = nullptr;
    TRANSFORM*   transformation = nullptr;

    // Both members start out null; apply_transform in ko_placed makes a missing TRANSFORM before
    // it multiplies into it.
    KO_FORMATION() = default;
    KO_FORMATION(KO_ASSEMBLY* placed, QEBtransf const& where) : assembly(placed), transformation(new TRANSFORM(where)) {}

    TRANSFORM*& placement() { return transformation; }
    static constexpr auto fields()
    {
        return std::tuple(part_field("assembly", &KO_FORMATION::assembly),
                          part_field("transformation", &KO_FORMATION::transformation));
    }
};
