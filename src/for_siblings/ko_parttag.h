#pragma once

#include "platform/framework/base/morphs.h"

#include "foundation/export.h"

class KO_PART;
class Ko_BodyTag;

// A body placed in an assembly. A Ko_PartTag* is the KO_PART* itself (see Ko_EntityTag).
class VORN_TOLM_EXPORT Ko_PartTag {
public:
    Ko_PartTag(Ko_PartTag const&) = delete;
    static Ko_PartTag* of(KO_PART* part) { return reinterpret_cast<Ko_PartTag*>(part); }
    KO_PART* getDef() const { return reinterpret_cast<KO_PART*>(const_cast<Ko_PartTag*>(this)); }

    Ko_BodyTag* getSolid() const;
    VORNMorph3D getMorph() const;                              // where it is placed; the identity without a transform
};
