#pragma once

#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/entity_class.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/transform_pass.h"

// Base of the persisted assembly entities: each has a TRANSFORM of its own, which places what it names.
//
// They own nothing that they name. Losing or transforming one leaves the bodies, lists and sub-assemblies behind it
// alone; Ko_AssemDeleteMgr deletes a whole structure. Self shows its TRANSFORM through placement().
template <class Self>
class ko_placed : public entity_class<Self, ENTITY> {
public:
    int  is_deepcopyable() const override { return 0; }
    int  apply_transform(QEBtransf const& then, ENTITY_LIST& done, int, int) override;     // once a pass; always 1
    void lose() override {}
};

template <class Self>
int ko_placed<Self>::apply_transform(QEBtransf const& then, ENTITY_LIST& done, int, int)
{
    return detail::transform_once(this, then, done, [&] {
        TRANSFORM*& placement = static_cast<Self*>(this)->placement();
        if (!placement) {
            this->before_change();
            placement = new TRANSFORM;
        }
        *placement *= then;
    });
}
