#include "model/ko_lumptag.h"

#include "model/ko_bodytag.h"
#include "model/ko_shelltag.h"
#include "model/walks.h"
#include "platform/kernel/entities/solid.h"

bool Ko_LumpTag::isSolid() const { return getDef()->body() && Ko_BodyTag::of(getDef()->body())->isClosedSolid(); }
int Ko_LumpTag::getNumberOfShells() const { return countOf<Ko_ShellTag>(linked(getDef()->shell())); }
Ko_ShellTag* Ko_LumpTag::getShellAt(int i) const { return elementAt<Ko_ShellTag>(linked(getDef()->shell()), i); }
VORNDynamicArray<Ko_ShellTag*> Ko_LumpTag::getShells() const { return listOf<Ko_ShellTag>(linked(getDef()->shell())); }
