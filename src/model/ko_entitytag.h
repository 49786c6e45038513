#pragma once

#include "platform/framework/base/result.h"

#include "foundation/export.h"

class ENTITY;
class VORNBox3D;
class Ko_BodyTag;

// Any kernel entity, for the questions that all kinds answer alike.
//
// All views follow one pattern: a Ko_EntityTag* is the ENTITY* itself under a typed name. A view holds nothing and is
// never made or copied; every answer is the model's at the moment of the call, and lists are snapshots. `of` and
// `getDef` are the only way from one pointer to the other. Test for null before you call a member: none does it.
class VORN_TOLM_EXPORT Ko_EntityTag {
public:
    Ko_EntityTag(Ko_EntityTag const&) = delete;
    static Ko_EntityTag* of(ENTITY* entity) { return reinterpret_cast<Ko_EntityTag*>(entity); }
    ENTITY* getDef() const { return reinterpret_cast<ENTITY*>(const_cast<Ko_EntityTag*>(this)); }

    Ko_BodyTag* getBody() const;                               // the body that owns it, or null
    QEBIResult GetBoundingBox(VORNBox3D& box) const;           // of this entity alone
};

// The body that owns an entity, found by climbing its owners. Null for loose entities, for geometry and for null.
Ko_BodyTag* bodyFromEntity(ENTITY* entity);
