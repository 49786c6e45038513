#include "model/ko_lumptag.h"

#include "model/ko_shelltag.h"
#include "model/linked.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/queries.h"

bool Ko_LumpTag::isSolid() const { return is_closed_solid_body(getDef()->body()); }

int Ko_LumpTag::getNumberOfShells() const { return countLinked(getDef()->shell(), byNext); }

Ko_ShellTag* Ko_LumpTag::getShellAt(int i) const { return Ko_ShellTag::of(linkedAt(getDef()->shell(), byNext, i)); }

VORNDynamicArray<Ko_ShellTag*> Ko_LumpTag::getShells() const {
    return linkedViews<Ko_ShellTag>(getDef()->shell(), byNext);
}
