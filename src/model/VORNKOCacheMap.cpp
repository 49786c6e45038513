/*
 * Keeps shared records in a hash map, with one mutex around each access to it. A lookup copies the
 * shared pointer while the lock is held, so a record that is replaced or dropped afterwards lives
 * on for whoever found it.
 */
#include "model/VORNKOCacheMap.h"

#include "model/VORNKOBodyCache.h"
#include "model/VORNKOShellCache.h"

template <class View, class Record>
auto VORNKORecordMap<View, Record>::find(View const* key) const -> RecordPointer {
    std::lock_guard const lock(mutex_);
    RecordPointer const* const known = records_.Find(key);
    return known ? *known : nullptr;
}

// Takes no lock itself: find does, and a std::mutex must not be locked twice by one thread. An
// absent key resets the caller's pointer to null.
template <class View, class Record>
void VORNKORecordMap<View, Record>::get(View const* key, RecordPointer& record) const {
    record = find(key);
}

template <class View, class Record>
void VORNKORecordMap<View, Record>::set(View const* key, RecordPointer record) {
    // After the swap the old record sits in the parameter, which outlives the lock, so its release
    // happens once the mutex is free.
    std::lock_guard const lock(mutex_);
    if (RecordPointer* const known = records_.Find(key))
        known->swap(record);
    else
        records_.Add(key, record);
}

template <class View, class Record>
void VORNKORecordMap<View, Record>::clean() {
    std::lock_guard const lock(mutex_);
    records_.Clear();
}

template <class View, class Record>
int VORNKORecordMap<View, Record>::count() const {
    std::lock_guard const lock(mutex_);
    return records_.GetCount();
}

template <class View, class Record>
void VORNKORecordMap<View, Record>::drop(View const* key) {
    std::lock_guard const lock(mutex_);
    records_.Remove(key);
}

// The member templates are defined in this source, so another pair of view and record needs its
// own instantiation here.
template class VORNKORecordMap<Ko_BodyTag, VORNKOBodyCache>;
template class VORNKORecordMap<Ko_ShellTag, VORNKOShellCache>;

void VORNKOCacheMap::remove(Ko_BodyTag const* body) { drop(body); }

void VORNKOShellCacheMap::Remove(Ko_ShellTag const* shell) { drop(shell); }
