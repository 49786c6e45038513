#include "platform/framework/documents/links.h"

#include <algorithm>
#include <mutex>
#include <utility>
#include <vector>

#include "platform/framework/base/option_scope.h"

namespace {

// What all tables share. Never destroyed: documents of static objects may go after it would.
struct Shared {
    std::mutex lock;
    struct Open {
        VORNRepLinker* table;
        std::shared_ptr<framework_detail::option_set> conversion; // by which threads know whose work they do
    };
    std::vector<Open> open; // innermost last
    struct Place {          // the link's place in its table, and the target's in the link
        VORNRepLinker* table;
        std::size_t link;
        int target;
    };
    std::unordered_multimap<void const*, Place> byTarget;
};

Shared& shared() {
    static Shared& all = *new Shared;
    return all;
}

// Where a link has a target; last: nowhere.
auto find_place(void const* target, VORNRepLinker const* table, std::size_t link) {
    auto const [first, last] = shared().byTarget.equal_range(target);
    auto const found = std::find_if(
        first, last, [&](auto const& entry) { return entry.second.table == table && entry.second.link == link; });
    return found == last ? shared().byTarget.end() : found;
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
    std::erase_if(shared().open, [this](auto const& each) { return each.table == this; });
    Clear();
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
    if (first == last || old == by) return first != last;
    std::vector<Shared::Place> places;
    for (auto entry = first; entry != last; ++entry) places.push_back(entry->second);
    shared().byTarget.erase(first, last);
    for (Shared::Place const& place : places) {
        place.table->entries_[place.link].link.targets[place.target] = by;
        shared().byTarget.emplace(by.GetNativeEntity(), place);
    }
    return true;
}

void VORNRepLinker::NotifyPostProcessed() {
    std::lock_guard const guard(shared().lock);
    ++postProcessed_;
}

int VORNRepLinker::GetPostProcessedCount() const {
    std::lock_guard const guard(shared().lock);
    return postProcessed_;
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
        for (auto const& [link, lasting] : Clear()) {
            VORNIdentifiers kept;
            for (int i = 0; i < lasting; ++i) kept.add(link.targets[i]);
            Add(link.source, kept);
        }
    }
    Reopen();
}

std::deque<VORNRepLinker::Entry> VORNRepLinker::Clear() {
    auto& byTarget = shared().byTarget;
    for (Entry const& entry : entries_) {
        VORNIdentifiers const& targets = entry.link.targets;
        for (int i = 0; i < targets.count(); ++i) {
            // All places of this table at once: many links may share the target.
            auto [place, last] = byTarget.equal_range(targets[i].GetNativeEntity());
            while (place != last) place = place->second.table == this ? byTarget.erase(place) : std::next(place);
        }
    }
    bySource_.clear();
    return std::exchange(entries_, {});
}

void VORNRepLinker::Reopen() {
    std::lock_guard const guard(shared().lock);
    everOpened_ = true;
    shared().open.push_back({this, framework_detail::options_at_work()});
}

void VORNRepLinker::Close() {
    std::lock_guard const guard(shared().lock);
    auto& open = shared().open;
    auto const last = std::find_if(open.rbegin(), open.rend(), [this](auto const& each) { return each.table == this; });
    if (last != open.rend()) open.erase(std::prev(last.base()));
}

// The table of the conversion that the thread works for. One that works for none, a host's own, helps the latest.
void VORNRepLinker::Gather(VORNIdentifier const& source, VORNIdentifiers const& created) {
    auto const conversion = framework_detail::options_at_work();
    std::lock_guard const guard(shared().lock);
    auto const& open = shared().open;
    if (!source.IsValid() || open.empty()) return;
    auto const own =
        std::find_if(open.rbegin(), open.rend(), [&](auto const& each) { return each.conversion == conversion; });
    (own == open.rend() ? open.back() : *own).table->Add(source, created);
}

bool VORNRepLinker::IsOpen() const {
    return std::ranges::any_of(shared().open, [this](auto const& each) { return each.table == this; });
}

void VORNRepLinker::Add(VORNIdentifier const& source, VORNIdentifiers const& targets) {
    bool const lasting = !IsOpen();
    for (int i = 0; i < targets.count(); ++i) {
        void const* const target = targets[i].GetNativeEntity();
        if (!target) continue;
        auto const [at, isNew] = bySource_.try_emplace(source.GetNativeEntity(), entries_.size());
        if (isNew)
            entries_.push_back({VORNRepLink(source, {}), 0});
        else if (find_place(target, this, at->second) != shared().byTarget.end())
            continue;
        VORNIdentifiers& known = entries_[at->second].link.targets;
        shared().byTarget.emplace(target, Shared::Place{this, at->second, known.count()});
        known.add(targets[i]);
        if (lasting) entries_[at->second].lasting = known.count();
    }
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
