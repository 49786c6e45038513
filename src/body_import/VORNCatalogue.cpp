/*
 * Keeps items by key, in the order in which they were added. The pairs lie in one array, and a
 * hash table beside it holds only hashes and places in that array. Asking for an unknown key
 * through insert or map makes its item on the spot, while find only looks. Growing the table moves
 * slots but not places.
 */
#include "body_import/VORNCatalogue.h"

#include <tuple>

#include "foundation/hash_list.h"

// Keys that don't override this share one hash. They are still told apart by EqualTo, but each
// search walks past the others.
int Key::GetHashValue() const { return -1; }
void* Key::GetContent() { return nullptr; }

VORNIdentifierKey::VORNIdentifierKey(VORNIdentifier const& identifier) : identifier_(identifier) {}

bool VORNIdentifierKey::EqualTo(Key const& other) const {
    // The cast isn't checked, so a catalogue that holds these keys must not hold other kinds with
    // them.
    return identifier_ == static_cast<VORNIdentifierKey const&>(other).identifier_;
}

int VORNIdentifierKey::GetHashValue() const { return vornHashValue(identifier_); }

void* VORNItem::Content() const { return nullptr; }
void VORNItem::SetContent(void*) {}

VORNCatalogue::Pair::Pair(KeyHandle const& key, VORNItemHandle const& item) : first(key), second(item) {}
void VORNCatalogue::Pair::initSecond() {}
void VORNCatalogue::Pair::fixEntity() const {}

namespace {
// Must be a power of two, as slots are found by masking the hash. Doubling keeps it one.
constexpr std::size_t fewestSlots = 16;
}

VORNCatalogue::VORNCatalogue() : slots_(fewestSlots) {}
VORNCatalogue::~VORNCatalogue() = default;

auto VORNCatalogue::slotOf(Key const& key, int hash) const -> Slot const* {
    std::size_t const last = slots_.size() - 1;
    // With 16 slots a hash of -1 starts at slot 15, and the next one tried is 0. The search ends
    // because add never lets the table fill up.
    std::size_t i = static_cast<std::size_t>(hash) & last;
    auto const isKey = [&](Slot const& slot) {
        return slot.hash == hash && key.EqualTo(*entries_[static_cast<std::size_t>(slot.place)].first);
    };
    while (slots_[i].place >= 0 && !isKey(slots_[i])) i = (i + 1) & last;
    // Either the key's slot or the empty one where it belongs. The pointer holds until the table
    // grows or is cleared.
    return &slots_[i];
}

void VORNCatalogue::add(KeyHandle const& key, VORNItemHandle const& item) {
    // At most three quarters are filled: with 16 slots the twelfth entry still fits (48 against
    // 48), and the thirteenth doubles the table (52 against 48).
    if (4 * (entries_.size() + 1) > 3 * slots_.size()) {
        std::vector<Slot> grown(2 * slots_.size());
        for (Slot const& slot : slots_) {
            std::size_t i = static_cast<std::size_t>(slot.hash) & (grown.size() - 1);
            if (slot.place < 0) continue;
            while (grown[i].place >= 0) i = (i + 1) & (grown.size() - 1);
            // The stored hash is enough here. The keys are known to differ, so none has to be
            // compared.
            grown[i] = slot;
        }
        slots_ = std::move(grown);
    }
    int const hash = key->GetHashValue();
    Slot const* const slot = slotOf(*key, hash);
    // A key that is already present keeps its first item.
    if (slot->place >= 0) return;
    entries_.emplace_back(key, item);
    slots_[static_cast<std::size_t>(slot - slots_.data())] = {hash, GetCount() - 1};
}

VORNCatalogue::PairHandle VORNCatalogue::createPair(KeyHandle const& key, VORNItemHandle const& item) {
    return new Pair(key, item);
}

VORNCatalogue::PairHandle VORNCatalogue::insert(KeyHandle const& key) {
    if (!key.IsValid()) return {};
    // A known key gets a new pair round the same item, and initSecond isn't run again.
    if (VORNItemHandle const known = find(key); known.IsValid()) return createPair(key, known);

    Pair* made = nullptr;
    createPair(&made, key);
    PairHandle const pair(made);
    if (!made) return {};
    // Entered before initSecond runs, so that a nested request for this key finds the item instead
    // of making another without end. The item it gets may be unfinished.
    add(made->first, made->second);
    made->initSecond(); // may come back here, for this key or for others
    return pair;
}

VORNItemHandle VORNCatalogue::map(KeyHandle const& key) {
    PairHandle const pair = insert(key);
    return pair.IsValid() ? pair->second : VORNItemHandle();
}

VORNItemHandle VORNCatalogue::find(KeyHandle const& key) const {
    int const place = key.IsValid() ? slotOf(*key, key->GetHashValue())->place : -1;
    return place >= 0 ? entries_[static_cast<std::size_t>(place)].second : VORNItemHandle();
}

int VORNCatalogue::GetCount() const { return static_cast<int>(entries_.size()); }

void VORNCatalogue::Clear() {
    slots_.assign(fewestSlots, {});
    entries_.clear();
    // Iteration starts over too, since the old position would point past the new entries.
    next_ = 0;
}

void VORNCatalogue::ResetIterator() { next_ = 0; }

bool VORNCatalogue::Next(KeyHandle& key, VORNItemHandle& item) {
    if (next_ >= entries_.size()) return false;
    // The position is an index, so entries added during a walk do no harm and are reached as well.
    // At the end both arguments keep their values.
    std::tie(key, item) = entries_[next_++];
    return true;
}
