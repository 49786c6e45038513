#include "body_import/VORNCatalogue.h"

#include <tuple>

int Key::GetHashValue() const { return -1; }
void* Key::GetContent() { return nullptr; }

VORNIdentifierKey::VORNIdentifierKey(VORNIdentifier const& identifier) : identifier_(identifier) {}

bool VORNIdentifierKey::EqualTo(Key const& other) const {
    return identifier_ == static_cast<VORNIdentifierKey const&>(other).identifier_;
}

int VORNIdentifierKey::GetHashValue() const { return vornHashValue(identifier_); }

void* VORNItem::Content() const { return nullptr; }
void VORNItem::SetContent(void*) {}

VORNCatalogue::Pair::Pair(KeyHandle const& key, VORNItemHandle const& item) : first(key), second(item) {}
void VORNCatalogue::Pair::initSecond() {}
void VORNCatalogue::Pair::fixEntity() const {}

namespace {

int hashOf(KeyHandle const& key) { return key->GetHashValue(); }
bool areEqual(KeyHandle const& asked, KeyHandle const& stored) { return asked->EqualTo(*stored); }

} // namespace

VORNCatalogue::VORNCatalogue() : places_(17, 0.75f, hashOf, areEqual) {}
VORNCatalogue::~VORNCatalogue() = default;

VORNCatalogue::PairHandle VORNCatalogue::createPair(KeyHandle const& key, VORNItemHandle const& item) {
    return new Pair(key, item);
}

VORNCatalogue::PairHandle VORNCatalogue::insert(KeyHandle const& key) {
    if (!key.IsValid()) return {};
    if (VORNItemHandle const known = find(key); known.IsValid()) return createPair(key, known);

    Pair* made = nullptr;
    createPair(&made, key);
    PairHandle const pair(made);
    if (!made) return {};
    if (places_.Add(made->first, GetCount())) entries_.emplace_back(made->first, made->second);
    made->initSecond(); // may come back here, for this key or for others
    return pair;
}

VORNItemHandle VORNCatalogue::map(KeyHandle const& key) {
    PairHandle const pair = insert(key);
    return pair.IsValid() ? pair->second : VORNItemHandle();
}

VORNItemHandle VORNCatalogue::find(KeyHandle const& key) const {
    int const* const place = key.IsValid() ? places_.Find(key) : nullptr;
    return place ? entries_[static_cast<std::size_t>(*place)].second : VORNItemHandle();
}

int VORNCatalogue::GetCount() const { return static_cast<int>(entries_.size()); }

void VORNCatalogue::Clear() {
    places_.Clear();
    entries_.clear();
    next_ = 0;
}

void VORNCatalogue::ResetIterator() { next_ = 0; }

bool VORNCatalogue::Next(KeyHandle& key, VORNItemHandle& item) {
    if (next_ >= entries_.size()) return false;
    std::tie(key, item) = entries_[next_++];
    return true;
}
