#include "platform/framework/documents/links.h"

#include <algorithm>
#include <mutex>
#include <utility>
#include <vector>

namespace {

// What all tables share. Never destroyed: documents of static objects may go after it would.
struct Shared {
    std::mutex lock;
    std::vector<VORNRepLinker*> open; // innermost last
    struct Place {
        VORNRepLinker* table;
        void const* source;
    };
    std::unordered_multimap<void const*, Place> byTarget;
};

Shared& shared() {
    static Shared& all = *new Shared;
    return all;
}

bool contains(VORNIdentifiers const& list, VORNIdentifier const& identifier) {
    for (int i = 0; i < list.count(); ++i)
        if (list[i] == identifier) return true;
    return false;
}

void forget_target(void const* target, VORNRepLinker const* table, void const* source) {
    auto& places = shared().byTarget;
    auto [first, last] = places.equal_range(target);
    auto const found = std::find_if(
        first, last, [&](auto const& entry) { return entry.second.table == table && entry.second.source == source; });
    if (found != last) places.erase(found);
}

VORNIdentifiers list_of(VORNIdentifier const& identifier) {
    VORNIdentifiers list;
    list.add(identifier);
    return list;
}

void link(VORNIdentifier const& from, VORNIdentifiers const& to) {
    bool const created = !from.GetRepresentation();
    if (created && to.count() == 1 && to[0].IsValid() && VORNRepLinker::Replace(from, to[0])) return;
    VORNRepLinker::Gather(from, to);
}

} // namespace

VORNRepLinker::~VORNRepLinker() {
    std::lock_guard const guard(shared().lock);
    std::erase(shared().open, this);
    for (auto const& [link, lasting] : entries_)
        for (int i = 0; i < link.targets.count(); ++i)
            forget_target(link.targets[i].GetNativeEntity(), this, link.source.GetNativeEntity());
}

QEBIResult VORNRepLinker::DeclareLink(VORNRepLink const& link) {
    if (!link.source.IsValid()) return VORN_E_INVALID_ARGUMENT;
    std::lock_guard const guard(shared().lock);
    Add(link.source, link.targets);
    return VORN_S_OK;
}

QEBIResult VORNRepLinker::GetLinkedEntities(VORNIdentifier const& source, VORNIdentifiers& targets) const {
    std::lock_guard const guard(shared().lock);
    auto const found = bySource_.find(source.GetNativeEntity());
    if (found == bySource_.end()) return VORN_S_OK;
    VORNIdentifiers const& linked = entries_[found->second].link.targets;
    for (int i = 0; i < linked.count(); ++i)
        if (!everOpened_ || !(linked[i] == source)) targets.add(linked[i]);
    return VORN_S_OK;
}

bool VORNRepLinker::Replace(VORNIdentifier const& old, VORNIdentifier const& by) {
    std::lock_guard const guard(shared().lock);
    auto const [first, last] = shared().byTarget.equal_range(old.GetNativeEntity());
    if (old == by) return first != last;
    std::vector<Shared::Place> places;
    for (auto entry = first; entry != last; ++entry) places.push_back(entry->second);
    shared().byTarget.erase(first, last);

    for (auto const& [table, source] : places) {
        auto& [link, lasting] = table->entries_[table->bySource_.at(source)];
        VORNIdentifiers const before = std::exchange(link.targets, {});
        bool const known = contains(before, by);
        for (int i = 0; i < before.count(); ++i) {
            if (!(before[i] == old))
                link.targets.add(before[i]);
            else if (!known)
                link.targets.add(by);
            else if (i < lasting)
                --lasting;
        }
        if (!known) shared().byTarget.emplace(by.GetNativeEntity(), Shared::Place{table, source});
    }
    return !places.empty();
}

void VORNRepLinker::NotifyPostProcessed() {
    std::lock_guard const guard(shared().lock);
    ++postProcessed_;
}

int VORNRepLinker::GetNumberOfLinks() const {
    std::lock_guard const guard(shared().lock);
    return static_cast<int>(entries_.size());
}

VORNRepLink const& VORNRepLinker::GetLinkAt(int index) const {
    std::lock_guard const guard(shared().lock);
    return entries_[static_cast<std::size_t>(index)].link;
}

void VORNRepLinker::Open() {
    {
        std::lock_guard const guard(shared().lock);
        std::deque<Entry> const before = std::exchange(entries_, {});
        bySource_.clear();
        for (auto const& [link, lasting] : before) {
            VORNIdentifiers kept;
            for (int i = 0; i < link.targets.count(); ++i) {
                forget_target(link.targets[i].GetNativeEntity(), this, link.source.GetNativeEntity());
                if (i < lasting) kept.add(link.targets[i]);
            }
            if (lasting) Add(link.source, kept);
        }
    }
    Reopen();
}

void VORNRepLinker::Reopen() {
    std::lock_guard const guard(shared().lock);
    everOpened_ = true;
    shared().open.push_back(this);
}

void VORNRepLinker::Close() {
    std::lock_guard const guard(shared().lock);
    auto& open = shared().open;
    auto const last = std::find(open.rbegin(), open.rend(), this);
    if (last != open.rend()) open.erase(std::prev(last.base()));
}

void VORNRepLinker::Gather(VORNIdentifier const& source, VORNIdentifiers const& created) {
    std::lock_guard const guard(shared().lock);
    if (source.IsValid() && !shared().open.empty()) shared().open.back()->Add(source, created);
}

bool VORNRepLinker::IsOpen() const { return std::ranges::find(shared().open, this) != shared().open.end(); }

void VORNRepLinker::Add(VORNIdentifier const& source, VORNIdentifiers const& targets) {
    VORNIdentifiers fresh;
    auto const found = bySource_.find(source.GetNativeEntity());
    Entry* entry = found == bySource_.end() ? nullptr : &entries_[found->second];
    for (int i = 0; i < targets.count(); ++i) {
        bool const known = contains(fresh, targets[i]) || (entry && contains(entry->link.targets, targets[i]));
        if (targets[i].IsValid() && !known) fresh.add(targets[i]);
    }
    if (!fresh.count()) return;

    if (!entry) {
        bySource_.emplace(source.GetNativeEntity(), entries_.size());
        entry = &entries_.emplace_back(Entry{VORNRepLink(source, {}), 0});
    }
    for (int i = 0; i < fresh.count(); ++i) {
        entry->link.targets.add(fresh[i]);
        shared().byTarget.emplace(fresh[i].GetNativeEntity(), Shared::Place{this, source.GetNativeEntity()});
    }
    if (!IsOpen()) entry->lasting = entry->link.targets.count();
}

VORNEndTranslateEntityEvent::VORNEndTranslateEntityEvent(QEBIResult result, VORNIdentifier const& source,
                                                         VORNIdentifier const& created)
    : VORNEndTranslateEntityEvent(result, source, list_of(created)) {}

VORNEndTranslateEntityEvent::VORNEndTranslateEntityEvent(QEBIResult result, VORNIdentifier const& source,
                                                         VORNIdentifiers const& created)
    : result(result), source(source), created(created) {}

void VORNEndTranslateEntityEvent::Fire(QEBIResult result, VORNIdentifier const& source, VORNIdentifier const& created) {
    Fire(result, source, list_of(created));
}

void VORNEndTranslateEntityEvent::Fire(QEBIResult result, VORNIdentifier const& source,
                                       VORNIdentifiers const& created) {
    link(source, created);
    if (QEBCEventBus::HasListeners()) QEBCEventBus::Fire(VORNEndTranslateEntityEvent(result, source, created));
}

std::string VORNEndTranslateEntityEvent::Describe() const {
    return framework_detail::event_line("VORNEndTranslateEntityEvent")
           << result << std::string(source.GetClassName()) << created.count();
}

VORNEndProcessEntityEvent::VORNEndProcessEntityEvent(QEBIResult result, VORNIdentifier const& replaced,
                                                     VORNIdentifier const& by, bool first, bool second)
    : result(result), replaced(replaced), by(by), first(first), second(second) {}

void VORNEndProcessEntityEvent::Fire(QEBIResult result, VORNIdentifier const& replaced, VORNIdentifier const& by,
                                     bool first, bool second) {
    link(replaced, list_of(by));
    if (QEBCEventBus::HasListeners()) {
        QEBCEventBus::Fire(VORNEndProcessEntityEvent(result, replaced, by, first, second));
    }
}

std::string VORNEndProcessEntityEvent::Describe() const {
    return framework_detail::event_line("VORNEndProcessEntityEvent")
           << result << std::string(replaced.GetClassName()) << std::string(by.GetClassName()) << first << second;
}
