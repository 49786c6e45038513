#pragma once

#include <cstddef>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/framework/base/result.h"
#include "platform/framework/base/events.h"
#include "platform/framework/documents/identifier.h"

#pragma GCC visibility push(default)

struct VORNRepLink {
    VORNRepLink(VORNIdentifier const& source, VORNIdentifiers const& targets) : source(source), targets(targets) {}
    VORNIdentifier  source;
    VORNIdentifiers targets;
};

// What became of the entities of a source document, for the features that refer to them.
//
// Exporters declare links by hand; those from source entities to created ones are gathered from the entity events
// below while a converter has the table open. Entities are found by native pointer, whatever their tags. Threads of
// the pool reach the table too: one lock guards all tables.
class VORNRepLinker {
public:
    VORNRepLinker() = default;
    ~VORNRepLinker();
    VORNRepLinker(VORNRepLinker const&) = delete;
    VORNRepLinker& operator=(VORNRepLinker const&) = delete;

    QEBIResult DeclareLink(VORNRepLink const& link);                 // a source already there gets the new targets as well

    // Adds the targets and returns 0, also when there are none. A link from an entity to itself answers only in a
    // table that no converter has opened: else source entities would end up in target groups.
    QEBIResult GetLinkedEntities(VORNIdentifier const& source, VORNIdentifiers& targets) const;
    QEBIResult GetFirstLinkedEntity(VORNIdentifier const& source, VORNIdentifiers& targets) const;     // with its pieces

    static bool Replace(VORNIdentifier const& old, VORNIdentifier const& by);  // wherever old is a target; false: nowhere
    static bool IsTarget(VORNIdentifier const& entity);              // anywhere

    // What becomes of entities while nobody announces it: wherever one is a target, another takes its place, or a piece of it
    // joins it. Both answer how to take that back; nothing, where it is none.
    using TakeBack = std::function<void()>;
    static TakeBack Follow(void* old, void* successor);
    static TakeBack FollowPiece(void* whole, void* piece);
    void       NotifyPostProcessed();                                // told by the post-processing thread; counted only
    int        GetPostProcessedCount() const;
    int        GetNumberOfLinks() const;
    VORNRepLink const& GetLinkAt(int index) const;

    // For converters: events between Open and Close add to this table, or to the one that the same conversion opened after it.
    void Open();                                                     // forgets what an earlier conversion linked
    void Reopen();                                                   // goes on with it
    void Close();
    static void Gather(VORNIdentifier const& source, VORNIdentifier const& created);

private:
    friend class VORNStandIns;
    struct Entry {
        VORNRepLink link;
        int         lasting;                                         // so many targets came outside any conversion
        std::vector<int> wholes{};                                   // which target each is a piece of; behind the end: none
        int WholeOf(int target) const;                               // itself, when it is no piece
    };
    static std::unique_lock<std::mutex> Look();                      // at any table, with all that was told
    static void ReadAll();
    void Note(VORNIdentifier const& source, VORNIdentifier const& created);
    template <class Use> void ForEachTarget(VORNIdentifier const& source, Use use) const;      // use(entry, index)
    void Add(VORNIdentifier const& source, VORNIdentifier const& target, bool lasts);    // each target once
    void Append(std::size_t link, VORNIdentifier const& target);
    void Put(std::size_t link, int target, VORNIdentifier const& by);
    static TakeBack PutBack(VORNIdentifier const& old, VORNRepLinker* table, std::size_t link, int target);
    void LeaveIndices();                                             // with all entries; needs no memory
    bool IsOpen() const;

    VORNIdentifierRow                            sources_, created_; // of links that nobody has looked at yet
    std::deque<Entry>                            entries_;           // one a source
    std::unordered_map<void const*, std::size_t> bySource_;
    std::shared_ptr<void const>                  content_;           // is another one once the table has been cleared
    bool                                         everOpened_ = false;
    int                                          postProcessed_ = 0;
};

// Both events say "from A to B" and come from threads of the pool too.
//
// When A is a target already and names no representation (a vertex that became a tolerant one), B takes its place in
// whatever table, if it hasn't yet: bodies of an earlier document may still be in repair. Else A is a source entity, which names its
// exporter, and the link from A to B joins the open table.
class VORNEndTranslateEntityEvent : public QEBCEventOf<VORNEndTranslateEntityEvent> {
public:
    VORNEndTranslateEntityEvent(QEBIResult result, VORNIdentifier const& source, VORNIdentifier const& created);
    VORNEndTranslateEntityEvent(QEBIResult result, VORNIdentifier const& source, VORNIdentifiers const& created);
    static void Fire(QEBIResult result, VORNIdentifier const& source, VORNIdentifier const& created);
    static void Fire(QEBIResult result, VORNIdentifier const& source, VORNIdentifiers const& created);
    std::string Describe() const override;
    QEBIResult result;  VORNIdentifier source;  VORNIdentifiers created;
};

class VORNEndProcessEntityEvent : public QEBCEventOf<VORNEndProcessEntityEvent> {
public:
    VORNEndProcessEntityEvent(QEBIResult result, VORNIdentifier const& replaced, VORNIdentifier const& by, bool first, bool second);
    static void Fire(QEBIResult result, VORNIdentifier const& replaced, VORNIdentifier const& by, bool first, bool second);
    std::string Describe() const override;
    QEBIResult result;  VORNIdentifier replaced, by;  bool first, second;      // always true, false here
};

#pragma GCC visibility pop
