#pragma once

#include <cstdio>

#include "platform/framework/base/marker.h"

#include "foundation/export.h"
#include "attributes/geometric_attribs.h"

// For sibling libraries: a flag on an entity, told from others by its marker, with room for one pointer of the caller's.
//
//     AttPV_Mark::setMark(face, visited);
//     if (AttPV_Mark::testMark(face, visited)) ...
//
// These operations keep at most one mark of a marker on an entity. Marks follow their entity through splits and merges.
// The pointer is never followed or freed. Files and copies of a model keep the mark, but neither marker nor pointer.
EXPORTED_ENTITY_CLASS(AttPV_Mark);
class VORN_TOLM_EXPORT AttPV_Mark : public persisted_attrib<AttPV_Mark, AttPV_Mivex> {
public:
    explicit AttPV_Mark(ENTITY* owner = nullptr, Gk_Marker const& marker = {}, void* pointer = nullptr);

    static void  setMark(ENTITY* entity, Gk_Marker const& marker);             // nothing when it is marked already
    static int   testMark(ENTITY* entity, Gk_Marker const& marker);            // 1: marked
    static void  deleteMark(ENTITY* entity, Gk_Marker const& marker);

    // Marks with a pointer, or unmarks with a null one. A mark that is there keeps the pointer that it was made with.
    static void  setPtr(ENTITY* entity, Gk_Marker const& marker, void* pointer);
    static void* getPtr(ENTITY* entity, Gk_Marker const& marker);              // null: not marked, or without one

    Gk_Marker const& marker() const { return marker_; }
    void*            pointer() const { return pointer_; }

    virtual AttPV_Mark* clone(ENTITY* entity);                 // a new mark without a pointer, even beside an equal one
    void split_owner(ENTITY* piece) override;                  // the piece gets a clone
    void merge_owner(ENTITY* other, int owner_goes) override;  // moves to the survivor, unless that is marked itself
    void debug_ent(std::FILE* file) const override;

private:
    Gk_Marker marker_;
    void*     pointer_;
};
