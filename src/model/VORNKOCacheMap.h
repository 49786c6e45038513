#pragma once

#include <memory>
#include <mutex>

#include "foundation/hash_map.h"

class Ko_BodyTag;
class Ko_ShellTag;
class VORNKOBodyCache;
class VORNKOShellCache;

// Topology records by the view that they describe, for all documents and threads of the process.
//
// Whoever finds a record shares it, so it stays whole in one thread's hands while another thread's new
// document cleans the map.
template <class View, class Record>
class VORNKORecordMap {
public:
    using RecordPointer = std::shared_ptr<Record const>;

    RecordPointer find(View const* key) const;                 // null: absent
    void get(View const* key, RecordPointer& record) const;    // the same, into record
    void set(View const* key, RecordPointer record);           // in place of the one that the key had
    void clean();
    int  count() const;

protected:
    void drop(View const* key);

private:
    mutable std::mutex                      mutex_;
    VORNHashMap<View const*, RecordPointer> records_;
};

class VORNKOCacheMap : public VORNKORecordMap<Ko_BodyTag, VORNKOBodyCache> {
public:
    void remove(Ko_BodyTag const* body);
};

class VORNKOShellCacheMap : public VORNKORecordMap<Ko_ShellTag, VORNKOShellCache> {
public:
    void Remove(Ko_ShellTag const* shell);
};
