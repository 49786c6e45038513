/*
 * Places a body by pairing it with a TRANSFORM; place() swaps the body and leaves that TRANSFORM
 * as it is.
 */
#pragma once

#include <tuple>

#include "platform/kernel/entities/solid.h"

#include "foundation/export.h"
#include "model/ko_placed.h"

// A body placed in an assembly.
EXPORTED_ENTITY_CLASS(KO_PART);
class VORN_TOLM_EXPORT KO_PART : public ko_placed<KO_PART> {
public:
    BODY*      body      = nullptr;
    TRANSFORM* transform = nullptr;

    KO_PART() = default;
    KO_PART(BODY* placed, QEBtransf const& where) : body(placed), transform(new TRANSFORM(where)) {}

    void place(BODY* instead)
    {
        // Must come before the write, so that the kernel can still record the former body.
        before_change();
        body = instead;
    }
    TRANSFORM*& placement() { return transform; }
    static constexpr auto fields()
    {
        return std::tuple(part_field("body", &KO_PART::body), part_field("transform", &KO_PART::transform));
    }
};
