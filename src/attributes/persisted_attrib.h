#pragma once

#include <cstdio>

#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/entity_class.h"

class pointer_map;

// Base of the library's persisted attributes: an entity_class that is not deep-copyable and prints no fields.
//
// Plain fields go into fields(), as in every entity class. A class whose record or copy follows rules of its own
// declares write_own, read_own or copy_own instead; each runs after the parent's part. A member that stands in neither
// is kept by undo alone: files and copies start with its initial value.
template <class Self, class Parent>
class persisted_attrib : public entity_class<Self, Parent> {
    using record = entity_class<Self, Parent>;

public:
    using entity_class<Self, Parent>::entity_class;

    int  is_deepcopyable() const override { return 0; }
    void debug_ent(std::FILE* file) const override { Parent::debug_ent(file); }

    void save_common(ENTITY_LIST& saved) const { record::save_common(saved); self().write_own(); }
    void restore_common() { record::restore_common(); self().read_own(); }
    void copy_common(ENTITY_LIST& scanned, Self const* from, pointer_map* copies, int asked_for, SCAN_TYPE scan)
    {
        record::copy_common(scanned, from, copies, asked_for, scan);
        self().copy_own(*from);
    }

    void write_own() const {}
    void read_own() {}
    void copy_own(Self const&) {}

protected:
    Self const& self() const { return static_cast<Self const&>(*this); }
    Self&       self() { return static_cast<Self&>(*this); }
};
