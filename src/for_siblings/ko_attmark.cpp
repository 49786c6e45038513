/*
 * Keeps marks as attributes on entities, told apart by their marker. The static operations find a
 * mark through markOf, which searches the attributes of this type on the entity, and then make,
 * lose or read it. clone, split_owner and merge_owner decide what becomes of a mark when its
 * entity is copied, split or merged.
 */
#include "for_siblings/ko_attmark.h"

#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/printing.h"

static mmgr_start const start;
REGISTER_ENTITY_CLASS(AttPV_Mark, AttPV_Mivex, "AttPV_Mark");

namespace {

// The entity's mark of this marker, the first if there are several. Null: none.
AttPV_Mark* markOf(ENTITY const* entity, Gk_Marker const& marker) {
    // An entity can carry marks of several markers, so the search goes on past those that don't
    // match.
    for (ATTRIB* each = find_attrib(entity, ATTRIB_MIVEX_GEOMETRIC_TYPE, AttPV_Mivex_TYPE, AttPV_Mark_TYPE); each;
         each = find_next_attrib(each, ATTRIB_MIVEX_GEOMETRIC_TYPE, AttPV_Mivex_TYPE, AttPV_Mark_TYPE))
        if (auto* const mark = static_cast<AttPV_Mark*>(each); marker == mark->marker()) return mark;
    return nullptr;
}

} // namespace

AttPV_Mark::AttPV_Mark(ENTITY* owner, Gk_Marker const& marker, void* pointer)
    : persisted_attrib(owner), marker_(marker), pointer_(pointer) {}

void AttPV_Mark::setMark(ENTITY* entity, Gk_Marker const& marker) {
    if (entity && !markOf(entity, marker)) new AttPV_Mark(entity, marker); // its owner's from now on
}

int AttPV_Mark::testMark(ENTITY* entity, Gk_Marker const& marker) { return markOf(entity, marker) != nullptr; }

void AttPV_Mark::deleteMark(ENTITY* entity, Gk_Marker const& marker) {
    if (AttPV_Mark* const mark = markOf(entity, marker)) mark->lose();
}

void AttPV_Mark::setPtr(ENTITY* entity, Gk_Marker const& marker, void* pointer) {
    // Null takes the mark away even if setMark made it and it never had a pointer.
    if (!pointer)
        deleteMark(entity, marker);
    else if (entity && !markOf(entity, marker))
        new AttPV_Mark(entity, marker, pointer); // its owner's from now on
}

void* AttPV_Mark::getPtr(ENTITY* entity, Gk_Marker const& marker) {
    AttPV_Mark const* const mark = markOf(entity, marker);
    // Null alone doesn't say whether there is a mark; testMark tells the two cases apart.
    return mark ? mark->pointer_ : nullptr;
}

AttPV_Mark* AttPV_Mark::clone(ENTITY* entity) { return new AttPV_Mark(entity, marker_); }

// The clone takes the marker but not the pointer, so on the piece testMark gives 1 and getPtr
// null.
void AttPV_Mark::split_owner(ENTITY* piece) { clone(piece); }

void AttPV_Mark::merge_owner(ENTITY* other, int owner_goes) {
    // If the other entity has an equal mark, this one stays with the owner that goes, and the
    // survivor keeps its own mark and pointer. If the owner doesn't go, nothing moves.
    if (owner_goes && !markOf(other, marker_)) move(other);
}

void AttPV_Mark::debug_ent(std::FILE* file) const {
    persisted_attrib::debug_ent(file);
    // A marker equal to a default one prints as none; for another it says only that it is set, not
    // its value.
    if (file) tolm_fprintf(file, "\tMarker Desc\t: %s\n", marker_ == Gk_Marker() ? "none" : "set");
}
