/*
 * Keeps tables of which targets came from which sources, and corrects them as entities are
 * replaced, copied or split. Events either move an existing link with Replace or have Gather note
 * a new one in an open table; Look turns notes into entries before somebody reads. Tables share
 * one mutex and an index by target, through which a change finds the places it affects. The mutex
 * is not recursive: helpers such as Add, Append, Put, LeaveIndices and IsOpen expect it held,
 * while take-back functions lock it themselves and must run without it.
 */
#include "platform/framework/documents/links.h"

#include <algorithm>
#include <mutex>
#include <utility>
#include <vector>

#include "platform/framework/base/option_scope.h"
#include "platform/framework/documents/stand_ins.h"

namespace {

// What all tables share. Never destroyed: documents of static objects may go after it would.
struct Shared {
    std::mutex lock;
    struct Open {
        VORNRepLinker* table;
        std::shared_ptr<framework_detail::option_set> conversion; // by which threads know whose work they do
    };
    std::vector<Open> open;             // innermost last
    std::vector<VORNRepLinker*> unread; // tables that have been told of links
    struct Place {                      // the link's place in its table, and the target's in the link
        VORNRepLinker* table;
        std::size_t link;
        int target;
        bool operator==(Place const&) const = default;
    };
    // Must agree with the targets in the entries, so Append and Put change both together. A target
    // that several links share has several places here.
    std::unordered_multimap<void const*, Place> byTarget;
    struct Original {
        void* entity;
        VORNStandIns const* owner;
        VORNRepLinker const* linked = nullptr; // where the stand-in has led to something
    };
    std::unordered_map<void const*, Original> originals; // by what stands in for them
};

Shared& shared() {
    static Shared& all = *new Shared;
    return all;
}

// The entity itself, or the original that it stands in for.
void* meant_by(VORNIdentifier const& entity) {
    auto const& originals = shared().originals;
    void* const native = entity.GetNativeEntity();
    auto const known = originals.empty() ? originals.end() : originals.find(native);
    return known == originals.end() ? native : known->second.entity;
}

// What becomes of a copy stands in for the original as well.
VORNRepLinker::TakeBack stand_in_too(void const* copy, void const* successor) {
    auto& originals = shared().originals;
    auto const known = originals.empty() ? originals.end() : originals.find(copy);
    if (known == originals.end()) return nullptr;
    VORNStandIns const* const owner = known->second.owner;
    // A successor that already stands in for something keeps that, and there is nothing to take
    // back.
    if (!originals.try_emplace(successor, Shared::Original{known->second.entity, owner}).second) return nullptr;
    // Holds address and owner instead of an iterator, which later insertions may invalidate. The
    // owner is compared because the address may by then stand in on behalf of another
    // VORNStandIns.
    return [successor, owner] {
        std::lock_guard const guard(shared().lock);
        auto const now = shared().originals.find(successor);
        if (now != shared().originals.end() && now->second.owner == owner) shared().originals.erase(now);
    };
}

VORNIdentifier named_for(void* native, VORNIdentifier const& entity) {
    VORNIdentifier named = entity;
    named.SetNativeEntity(native);
    return named;
}

// True once a stand-in and table.
bool leads_first(VORNIdentifier const& source, VORNRepLinker const* table) {
    auto const known = shared().originals.find(source.GetNativeEntity());
    // Asking also records the table, so the next question for the same table gives false.
    return known != shared().originals.end() && std::exchange(known->second.linked, table) != table;
}

// Of a link: the next target will be a piece of this one.
template <class Entry>
void expect_piece(Entry& entry, int whole) {
    // Up to here each target without an entry is its own whole. With two targets and a piece of
    // target 0 to come, wholes becomes 0, 1, 0. A piece of target 2 would get 0 as well, because
    // WholeOf leads to the first whole and no chains arise.
    for (int i = static_cast<int>(entry.wholes.size()); i < entry.link.targets.count(); ++i) entry.wholes.push_back(i);
    entry.wholes.push_back(entry.WholeOf(whole));
}

// The second half of a step. Without memory for it the first one is taken back: the link may be read again.
template <class Half, class Undo>
auto finish_or_undo(Half half, Undo undo) {
    try {
        return half();
    } catch (...) {
        undo();
        throw;
    }
}

// Where a link has a target; last: nowhere.
auto find_place(void const* target, VORNRepLinker const* table, std::size_t link) {
    auto const [first, last] = shared().byTarget.equal_range(target);
    // A target may belong to many links, so table and link must both fit; the same target in
    // another link is no duplicate.
    auto const found = std::find_if(
        first, last, [&](auto const& entry) { return entry.second.table == table && entry.second.link == link; });
    return found == last ? shared().byTarget.end() : found;
}

// A copy, because Put and Append change byTarget while the caller goes through the places.
std::vector<Shared::Place> places_of(void const* target) {
    std::vector<Shared::Place> places;
    auto const [first, last] = shared().byTarget.equal_range(target);
    for (auto entry = first; entry != last; ++entry) places.push_back(entry->second);
    return places;
}

VORNIdentifiers list_of(VORNIdentifier const& identifier) {
    VORNIdentifiers list;
    list.add(identifier);
    return list;
}

// Null when nothing was changed; otherwise the steps run in the order in which they were gathered.
VORNRepLinker::TakeBack together(std::vector<VORNRepLinker::TakeBack> steps) {
    if (steps.empty()) return nullptr;
    return [steps = std::move(steps)] {
        for (VORNRepLinker::TakeBack const& step : steps) step();
    };
}

void link(VORNIdentifier const& from, VORNIdentifier const& to) {
    // An entity without a representation was itself created, so its links move on instead of
    // starting a new one: after S to A, the event A to B leaves S leading to B.
    bool const created = !from.GetRepresentation();
    if (created && to.IsValid() && VORNRepLinker::Replace(from, to)) return;
    VORNRepLinker::Gather(from, to);
}

} // namespace

VORNRepLinker::~VORNRepLinker() {
    // Other threads reach tables by pointer through the shared lists, so the table leaves them
    // under the lock.
    std::lock_guard const guard(shared().lock);
    std::erase_if(shared().open, [this](auto const& each) { return each.table == this; });
    LeaveIndices();
}

// Most links are never asked for. So what events tell of them is only noted, and enters its table once somebody looks
// at any.
void VORNRepLinker::Note(VORNIdentifier const& source, VORNIdentifier const& created) {
    if (!shared().originals.empty()) return Add(source, created, false);
    // The first note puts the table on the unread list. ReadAll empties the rows, so the next note
    // after it does so again.
    if (sources_.count() == 0) shared().unread.push_back(this);
    if (created_.count() < sources_.count()) created_.add({}); // there was no memory for that one
    sources_.add(source);
    created_.add(created);
}

void VORNRepLinker::ReadAll() {
    // A table leaves the list only after its rows are read and emptied. If Add finds no memory,
    // the notes are read again later, and those already entered are dropped as duplicates.
    for (auto& unread = shared().unread; !unread.empty(); unread.pop_back()) {
        VORNRepLinker& table = *unread.back();
        // Goes by created_, which is one shorter than sources_ if memory ran out between the two.
        for (std::size_t i = 0; i < table.created_.count(); ++i) table.Add(table.sources_[i], table.created_[i], false);
        table.sources_ = table.created_ = {};
    }
}

// Returns with the lock still held, so no new note can slip in before the caller has looked.
std::unique_lock<std::mutex> VORNRepLinker::Look() {
    std::unique_lock guard(shared().lock);
    ReadAll();
    return guard;
}

QEBIResult VORNRepLinker::DeclareLink(VORNRepLink const& link) {
    if (!link.source.IsValid()) return VORN_E_INVALID_ARGUMENT;
    auto const guard = Look();
    // Targets declared while the table is not open are marked as lasting and survive the next
    // Open; those of a running conversion do not. Add passes over targets that name nothing.
    for (int i = 0; i < link.targets.count(); ++i) Add(link.source, link.targets[i], !IsOpen());
    return VORN_S_OK;
}

int VORNRepLinker::Entry::WholeOf(int target) const {
    return target < static_cast<int>(wholes.size()) ? wholes[static_cast<std::size_t>(target)] : target;
}

template <class Use>
void VORNRepLinker::ForEachTarget(VORNIdentifier const& source, Use use) const {
    // The lock is held while use runs, so use must not call anything that takes it again.
    auto const guard = Look();
    void const* const original = meant_by(source);
    auto const found = bySource_.find(original);
    if (found == bySource_.end()) return;
    Entry const& entry = entries_[found->second];
    // Once the table has been opened, a target that is the source itself is left out.
    for (int i = 0; i < entry.link.targets.count(); ++i)
        if (!everOpened_ || entry.link.targets[i].GetNativeEntity() != original) use(entry, i);
}

QEBIResult VORNRepLinker::GetLinkedEntities(VORNIdentifier const& source, VORNIdentifiers& targets) const {
    ForEachTarget(source, [&](Entry const& entry, int i) { targets.add(entry.link.targets[i]); });
    return VORN_S_OK;
}

QEBIResult VORNRepLinker::GetFirstLinkedEntity(VORNIdentifier const& source, VORNIdentifiers& targets) const {
    int first = -1;
    ForEachTarget(source, [&](Entry const& entry, int i) {
        // The first target reported sets the whole, and its pieces follow: with wholes 0, 1, 0 the
        // answer is targets 0 and 2.
        if (first < 0) first = i;
        if (entry.WholeOf(i) == first) targets.add(entry.link.targets[i]);
    });
    return VORN_S_OK;
}

bool VORNRepLinker::Replace(VORNIdentifier const& old, VORNIdentifier const& by) {
    auto const guard = Look();
    std::vector<Shared::Place> const places = places_of(old.GetNativeEntity());
    if (!(old == by))
        for (Shared::Place const& place : places) place.table->Put(place.link, place.target, by);
    // True says that old is a target somewhere, even if by is the same entity and nothing moved;
    // callers then add no second link.
    return !places.empty();
}

// The table may be another one by then, or gone.
VORNRepLinker::TakeBack VORNRepLinker::PutBack(VORNIdentifier const& old, VORNRepLinker* table, std::size_t link,
                                               int target) {
    // An expired content_ means that the table was reopened or destroyed, and its pointer is then
    // left alone. The lock comes first, because the destructor takes it too and so cannot run
    // between the test and Put.
    return [old, table, link, target, content = std::weak_ptr(table->content_)] {
        auto const guard = Look();
        if (!content.expired()) table->Put(link, target, old);
    };
}

VORNRepLinker::TakeBack VORNRepLinker::Follow(void* old, void* successor) {
    auto const guard = Look();
    std::vector<TakeBack> steps;
    if (TakeBack const step = stand_in_too(old, successor)) steps.push_back(step);
    if (old != successor)
        for (Shared::Place const& place : places_of(old)) {
            // A copy, since Put overwrites this target in place and the way back needs the old
            // identifier.
            VORNIdentifier const before = place.table->entries_[place.link].link.targets[place.target];
            VORNIdentifier now = before;
            now.SetNativeEntity(successor);
            steps.push_back(PutBack(before, place.table, place.link, place.target));
            place.table->Put(place.link, place.target, now);
        }
    return together(std::move(steps));
}

VORNRepLinker::TakeBack VORNRepLinker::FollowPiece(void* whole, void* piece) {
    auto const guard = Look();
    std::vector<TakeBack> steps;
    if (TakeBack const step = stand_in_too(whole, piece)) steps.push_back(step);
    for (Shared::Place const& place : places_of(whole)) {
        Entry& entry = place.table->entries_[place.link];
        VORNIdentifiers const& targets = entry.link.targets;
        VORNIdentifier const before = targets[place.target];
        // Has to precede Append: it records the whole for the target that comes next.
        expect_piece(entry, place.target);
        VORNIdentifier now = before;
        now.SetNativeEntity(piece);
        // The count is still the index that the piece will get, 2 after two targets. Taking back
        // puts the whole's identifier there instead of removing the place, so the numbers of later
        // targets stay right.
        steps.push_back(PutBack(before, place.table, place.link, targets.count()));
        place.table->Append(place.link, now);
    }
    return together(std::move(steps));
}

bool VORNRepLinker::IsTarget(VORNIdentifier const& entity) {
    auto const guard = Look();
    return shared().byTarget.contains(entity.GetNativeEntity());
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
    auto const guard = Look();
    return static_cast<int>(entries_.size());
}

VORNRepLink const& VORNRepLinker::GetLinkAt(int index) const {
    auto const guard = Look();
    // The reference outlives the lock. Links added later do not move it, as the entries are in a
    // deque, but Open discards it. The index is not checked.
    return entries_[static_cast<std::size_t>(index)].link;
}

void VORNRepLinker::Open() {
    VORNIdentifierRow sources; // these go without the lock: what they keep alive may have links of its own
    std::deque<Entry> entries;
    {
        std::lock_guard const guard(shared().lock);
        // Reads entries_ to find the places in the index, so it must run before they are swapped
        // out.
        LeaveIndices();
        std::swap(sources, sources_);
        created_ = {};
        entries.swap(entries_);
        // Only the first lasting targets of a link return: of three with lasting 2, the third is
        // forgotten. Adding them anew also fills the indices again.
        for (auto const& [link, lasting, wholes] : entries)
            for (int i = 0; i < lasting; ++i) Add(link.source, link.targets[i], !IsOpen());
    }
    // Outside the block, because Reopen takes the lock itself.
    Reopen();
}

void VORNRepLinker::LeaveIndices() {
    std::erase(shared().unread, this);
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
    // Disarms the take-back functions made so far, whose link and target numbers mean nothing in
    // the table's next content.
    content_.reset();
}

void VORNRepLinker::Reopen() {
    std::lock_guard const guard(shared().lock);
    everOpened_ = true;
    shared().open.push_back({this, framework_detail::options_at_work()});
}

void VORNRepLinker::Close() {
    std::lock_guard const guard(shared().lock);
    auto& open = shared().open;
    // Searches from the back and removes one opening: with A, B, A open, closing A leaves A, B.
    // The base of a reverse iterator lies one past its element, hence prev.
    auto const last = std::find_if(open.rbegin(), open.rend(), [this](auto const& each) { return each.table == this; });
    if (last != open.rend()) open.erase(std::prev(last.base()));
}

// The table of the conversion that the thread works for. One that works for none, a host's own, helps the latest.
void VORNRepLinker::Gather(VORNIdentifier const& source, VORNIdentifier const& created) {
    auto const conversion = framework_detail::options_at_work();
    std::lock_guard const guard(shared().lock);
    auto const& open = shared().open;
    // A link with an end that names nothing, or with no table open, is dropped.
    if (!source.IsValid() || !created.IsValid() || open.empty()) return;
    // From the back, so that a conversion with several open tables fills its innermost one.
    auto const own =
        std::find_if(open.rbegin(), open.rend(), [&](auto const& each) { return each.conversion == conversion; });
    (own == open.rend() ? open.back() : *own).table->Note(source, created);
}

bool VORNRepLinker::IsOpen() const {
    return std::ranges::any_of(shared().open, [this](auto const& each) { return each.table == this; });
}

void VORNRepLinker::Add(VORNIdentifier const& named, VORNIdentifier const& created, bool lasts) {
    void* const source = meant_by(named);
    void* const target = meant_by(created);
    if (!target) return;
    auto known = bySource_.find(source);
    if (known == bySource_.end()) {
        entries_.push_back({VORNRepLink(named_for(source, named), {}), 0}); // first: no number may lead past the end
        known = finish_or_undo([&] { return bySource_.emplace(source, entries_.size() - 1).first; },
                               [&] { entries_.pop_back(); });
    } else if (find_place(target, this, known->second) != shared().byTarget.end()) {
        return;
    }
    Entry& entry = entries_[known->second];
    // Example: O leads to T0, and C stands in for O. The link C to T1 goes to O's entry with T1 as
    // a piece of T0, so GetFirstLinkedEntity gives both. A following link C to T2 makes T2 a whole
    // of its own.
    if (leads_first(named, this)) { // to a piece, unless nothing has come of the original yet
        int whole = 0;
        while (whole < entry.link.targets.count() && entry.link.targets[whole].GetNativeEntity() == source) ++whole;
        if (whole < entry.link.targets.count()) expect_piece(entry, whole);
    }
    Append(known->second, named_for(target, created));
    // Counted from the front, so the targets before a lasting one last as well.
    if (lasts) entry.lasting = entry.link.targets.count();
}

void VORNStandIns::Add(void const* copy, void* original) {
    auto const guard = VORNRepLinker::Look(); // what was told before has no part in this
    hasAny_ = true;
    // A copy that is added again gets the new original and this owner.
    shared().originals[copy] = {original, this};
}

void VORNStandIns::Inherit(void const* standIn, void const* successor) {
    std::lock_guard const guard(shared().lock);
    // The successor is entered for the owner of standIn, whose Clear then removes both.
    stand_in_too(standIn, successor);
}

void VORNStandIns::Clear() {
    // An object that has added nothing since the last Clear gets by without the lock.
    if (!std::exchange(hasAny_, false)) return;
    std::lock_guard const guard(shared().lock);
    std::erase_if(shared().originals, [this](auto const& each) { return each.second.owner == this; });
}

VORNStandIns::~VORNStandIns() { Clear(); }

void VORNRepLinker::Append(std::size_t link, VORNIdentifier const& target) {
    // Holds no data: PutBack watches its lifetime to tell whether the entries are still the same
    // ones.
    if (!content_) content_ = std::make_shared<char>();
    VORNIdentifiers& targets = entries_[link].link.targets;
    // The count before adding is the index of the new target. If the list cannot grow, the place
    // is taken out again, so that the index never names a missing target.
    auto const place = shared().byTarget.emplace(target.GetNativeEntity(), Shared::Place{this, link, targets.count()});
    finish_or_undo([&] { targets.add(target); }, [&] { shared().byTarget.erase(place); });
}

void VORNRepLinker::Put(std::size_t link, int target, VORNIdentifier const& by) {
    VORNIdentifier& present = entries_[link].link.targets[target];
    auto& byTarget = shared().byTarget;
    byTarget.emplace(by.GetNativeEntity(), Shared::Place{this, link, target}); // may find no memory: first
    // Looked up after the insertion, which may rehash and invalidate iterators. Comparing the
    // whole Place singles out this one among other links to the same target.
    auto [entry, last] = byTarget.equal_range(present.GetNativeEntity());
    while (entry != last && !(entry->second == Shared::Place{this, link, target})) ++entry;
    if (entry != last) byTarget.erase(entry);
    present = by;
}

// A single entity travels as a list of one, even if it names nothing, so count() is 1 then too.
VORNEndTranslateEntityEvent::VORNEndTranslateEntityEvent(QEBIResult result, VORNIdentifier const& source,
                                                         VORNIdentifier const& created)
    : VORNEndTranslateEntityEvent(result, source, list_of(created)) {}

VORNEndTranslateEntityEvent::VORNEndTranslateEntityEvent(QEBIResult result, VORNIdentifier const& source,
                                                         VORNIdentifiers const& created)
    : result(result), source(source), created(created) {}

void VORNEndTranslateEntityEvent::Fire(QEBIResult result, VORNIdentifier const& source, VORNIdentifier const& created) {
    // Made whatever the result and whether or not anybody listens, and before the event goes out,
    // so that listeners already find the link.
    link(source, created);
    if (QEBCEventBus::HasListeners()) QEBCEventBus::Fire(VORNEndTranslateEntityEvent(result, source, created));
}

void VORNEndTranslateEntityEvent::Fire(QEBIResult result, VORNIdentifier const& source,
                                       VORNIdentifiers const& created) {
    // One entity takes the single path, where it can replace an earlier target; several cannot
    // share its place and are gathered. An empty list makes no link but still reaches the
    // listeners.
    if (created.count() == 1) return Fire(result, source, created[0]);
    for (int i = 0; i < created.count(); ++i) VORNRepLinker::Gather(source, created[i]);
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
    bool const created = !replaced.GetRepresentation();
    // IsTarget covers links that already lead to the new entity, for instance after Follow. Only
    // if neither holds is a link from the replaced entity itself gathered, and Gather drops it if
    // by names nothing.
    bool const isFollowed =
        created && by.IsValid() && (VORNRepLinker::Replace(replaced, by) || VORNRepLinker::IsTarget(by));
    if (!isFollowed) VORNRepLinker::Gather(replaced, by);
    if (QEBCEventBus::HasListeners()) {
        QEBCEventBus::Fire(VORNEndProcessEntityEvent(result, replaced, by, first, second));
    }
}

std::string VORNEndProcessEntityEvent::Describe() const {
    return framework_detail::event_line("VORNEndProcessEntityEvent")
           << result << std::string(replaced.GetClassName()) << std::string(by.GetClassName()) << first << second;
}
