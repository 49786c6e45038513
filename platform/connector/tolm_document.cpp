#include "platform/connector/tolm_document.h"

#include <mutex>
#include <string_view>
#include <unordered_map>

#include "platform/connector/attrib_transfer.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/documents/conversion.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/emptied_collections.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/scope.h"

namespace {

// Which document has an entity: the one that was last given it, or else the first that was seeded with it.
class Holders {
public:
    VORNTolmDocument const* of(ENTITY const* entity) { // null: none
        std::lock_guard const guard(lock_);
        auto const known = holders_.find(entity->number());
        return known == holders_.end() ? nullptr : known->second;
    }
    void give(ENTITY const* entity, VORNTolmDocument const* holder) {
        std::lock_guard const guard(lock_);
        held_[holder].insert(entity->number()); // first: memory may end here, and one too many does no harm
        holders_[entity->number()] = holder;
    }
    void take(ENTITY const* entity, VORNTolmDocument const* holder) { // if it is the one
        std::lock_guard const guard(lock_);
        drop(entity->number(), holder);
    }
    void forget(VORNTolmDocument const* holder) { // the next document may stand at its address
        std::lock_guard const guard(lock_);
        auto const held = held_.extract(holder);
        if (held.empty()) return;
        for (int const number : held.mapped()) drop(number, holder);
    }

private:
    void drop(int number, VORNTolmDocument const* holder) {
        auto const known = holders_.find(number);
        if (known != holders_.end() && known->second == holder) holders_.erase(known);
    }

    std::mutex lock_;
    std::unordered_map<int, VORNTolmDocument const*> holders_; // by entity number; compared, never followed
    std::unordered_map<VORNTolmDocument const*, std::unordered_set<int>> held_; // all that each was ever given
};

Holders& holders() { // never destroyed: static documents may go after it would
    static Holders& all = *new Holders;
    return all;
}

bool isEmptied(ENTITY* collection) {
    for (ENTITY* const member : static_cast<QEBCOLLECTION*>(collection)->members())
        if (!member->dead()) return false;
    return true;
}

} // namespace

VORNTolmDocument::VORNTolmDocument() {
    holders(); // now: when this goes there may be no memory to make it
    SetTranslatorName("XTolm");
}

// When memory ends on the way, the destructor runs: by then it must know a seed from what is the document's.
VORNTolmDocument::VORNTolmDocument(ENTITY_LIST const& seeds) : VORNTolmDocument() {
    for (ENTITY* const seed : seeds) {
        seeds_.insert(seed->number());
        if (!holders().of(seed)) holders().give(seed, this);
        list_.add(seed);
    }
}

VORNTolmDocument::~VORNTolmDocument() {
    ReleaseExportReps();
    if (owns_) DeleteAll();
    holders().forget(this);
}

// No kernel error may leave a destructor; what it kept from being deleted lives on.
void VORNTolmDocument::DeleteAll() {
    long const shortages = memory_shortages();
    absorb_all([this] { DeleteEntities(); });
    if (memory_shortages() != shortages) DeleteOneByOne();
}

// Taken back, what was taken in since is deleted. What the host has done to the document meanwhile stays.
class VORNTolmDocument::Change final : public framework_detail::target_change {
public:
    explicit Change(VORNTolmDocument& document) : document_(document) { document_.changes_.push_back(this); }
    ~Change() override {
        std::erase(document_.changes_, this);
        if (isKept_ || takenIn_.empty()) return;
        document_.takenBack_ = &takenIn_;
        document_.DeleteAll();
        document_.takenBack_ = nullptr;
        for (ENTITY* const entity : document_.list_)
            if (takenIn_.contains(entity->number())) document_.RemoveEntity(entity);
    }
    void note(ENTITY const* entity) { takenIn_.insert(entity->number()); }
    void hand_on() override {
        if (memory_shortages() != shortages_) throw VORNAllocException();
        isKept_ = true;
    }
    void keep() override { // a batch that is still under way has noted it, too
        hand_on();
        for (Change* const other : document_.changes_)
            if (other != this)
                for (int const number : takenIn_) other->takenIn_.erase(number);
    }

private:
    static inline bool const isKnown = [] {
        begin = [](VORNDocument* target) -> std::unique_ptr<target_change> {
            auto* const document = dynamic_cast<VORNTolmDocument*>(target);
            return document ? std::make_unique<Change>(*document) : nullptr;
        };
        return true;
    }();

    VORNTolmDocument& document_;
    std::unordered_set<int> takenIn_; // by entity number, like the seeds
    long const shortages_ = memory_shortages();
    bool isKept_ = false;
};

QEBIResult VORNTolmDocument::GetNativeData(ENTITY_LIST*& list, VORNString const& kind) {
    return kind.isEmpty() || kind.equals("ENTITY_LIST") ? GetNativeEntityList(list) : VORN_E_ERROR;
}

void VORNTolmDocument::SetOwnsNativeData(bool owns) { owns_ = owns; }

QEBIResult VORNTolmDocument::GetNativeEntityList(ENTITY_LIST*& list) {
    if (!hasList_) return VORN_E_ERROR;
    list = &list_;
    return VORN_S_OK;
}

QEBIResult VORNTolmDocument::AppendNativeEntityList(ENTITY_LIST* list) {
    if (!list) return VORN_E_INVALID_ARGUMENT;
    if (!hasList_) return VORN_E_ERROR;
    int const before = list_.count();
    bool isWhole = false;
    scope_exit const takeBack([&] { // when memory ends: all stay with the caller, who may delete them
        for (int i = before; !isWhole && i < list_.count(); ++i) RemoveEntity(list_[i]);
    });
    for (ENTITY* const entity : *list) {
        if (entity->dead()) continue; // a layer may have gone with its last member
        list_.add(entity);
        if (!seeds_.contains(entity->number())) holders().give(entity, this);
    }
    isWhole = true;
    return VORN_S_OK;
}

QEBIResult VORNTolmDocument::TakeIn(ENTITY_LIST& goods) {
    for (ENTITY* const entity : goods)
        if (list_.lookup(entity) < 0)
            for (Change* const change : changes_) change->note(entity);
    return AppendNativeEntityList(&goods);
}

QEBIResult VORNTolmDocument::RemoveEntity(ENTITY* entity) {
    list_.remove(entity);
    if (entity) holders().take(entity, this);
    return VORN_S_OK;
}

void VORNTolmDocument::SetLoadStatus(int status) { loadStatus_ = status; }
int VORNTolmDocument::GetLoadStatus() const { return loadStatus_; }
void VORNTolmDocument::DropNativeEntityList() { hasList_ = false; }

// What nobody was given is whose the collection is that owns it.
bool VORNTolmDocument::IsOthers(ENTITY* entity) const {
    if (seeds_.contains(entity->number())) return true;
    if (takenBack_ && !takenBack_->contains(entity->number()) && list_.lookup(entity) >= 0) return true;
    if (auto const* const holder = holders().of(entity)) return holder != this;
    for (ATTRIB* each = find_attrib(entity, ATTRIB_QEBCOLLECTION_TYPE); each;
         each = find_next_attrib(each, ATTRIB_QEBCOLLECTION_TYPE)) {
        auto const* const collection = static_cast<ATTRIB_QEBCOLLECTION*>(each)->collection();
        auto const* const holder = collection ? holders().of(collection) : nullptr;
        if (holder && holder != this && collection->owns(entity)) return true;
    }
    return false;
}

// When there is no memory for lists. Collections come last, after the members that are theirs. Those in which others
// live go with the last of them.
void VORNTolmDocument::DeleteOneByOne() {
    auto const lose = [this](ENTITY* entity) {
        if (!entity->dead() && !IsOthers(entity)) absorb_all([entity] { entity->lose(); });
    };
    for (ENTITY* const each : list_)
        if (!is_QEBCOLLECTION(each)) lose(each);
    for (ENTITY* const each : list_) {
        if (!is_QEBCOLLECTION(each) || each->dead() || IsOthers(each)) continue;
        auto* const collection = static_cast<QEBCOLLECTION*>(each);
        for (ENTITY* const member : collection->members())
            if (collection->owns(member)) lose(member);
        if (isEmptied(each)) lose(each);
        if (!each->dead()) collection->set_collection_empty_behavior(1);
    }
}

void VORNTolmDocument::DeleteEntities() {
    ENTITY_LIST going;
    for (ENTITY* const entity : list_)
        if (!entity->dead() && !IsOthers(entity)) going.add(entity);

    emptied_collections emptied;
    for (ENTITY* const each : going) { // and whoever comes in here
        if (!is_QEBCOLLECTION(each)) continue;
        auto const* const collection = static_cast<QEBCOLLECTION*>(each);
        if (collection->members().iteration_count() == 0) emptied.add(each);
        for (ENTITY* const member : collection->members())
            if (collection->owns(member) && !IsOthers(member)) going.add(member);
    }
    ENTITY_LIST placed; // assemblies refuse a plain lose(), and nobody else would delete what they place
    for (ENTITY* const each : going) {
        if (is_QEBCOLLECTION(each)) continue;
        absorb_all([each] { each->lose(); });
        if (!each->dead()) placed.add(each);
    }
    for (int i = 0; i < placed.count(); ++i) // which grows
        if (!is_BODY(placed[i]) && !IsOthers(placed[i])) placed[i]->copy_scan(placed, scan_copy_alone, 0);
    for (ENTITY* const each : placed)
        if (!IsOthers(each)) absorb_all([each] { is_BODY(each) ? each->lose() : each->ENTITY::lose(); });
    for (ENTITY* const each : emptied) // and those that they leave empty
        if (!IsOthers(each)) absorb_all([each] { each->lose(); });
}

QEBITolmDocument::QEBITolmDocument() : QEBIDocument(VORNDocumentHandle(new VORNTolmDocument)) {}
QEBITolmDocument::QEBITolmDocument(ENTITY_LIST const* seed)
    : QEBIDocument(VORNDocumentHandle(seed ? new VORNTolmDocument(*seed) : new VORNTolmDocument)) {}

ENTITY* VORNTolmEntityUtils::GetEntity(VORNIdentifier const& id) {
    bool const isGeometry = std::string_view(id.GetTypeTag()).starts_with("VORNGeometryType");
    return isGeometry ? nullptr : GetEntity(id.GetNativeEntity());
}

VORNTolmIdentifierCast::VORNTolmIdentifierCast(HISTORY_STREAM* stream) : stream_(stream) {}
HISTORY_STREAM* VORNTolmIdentifierCast::GetStream() const { return stream_; }

VORNTolmIdentifierCast* VORNTolmIdentifierCast::Lasting(HISTORY_STREAM* stream) {
    struct Uncounted final : VORNTolmIdentifierCast {
        using VORNTolmIdentifierCast::VORNTolmIdentifierCast;
        void RaiseReference() override {}
        void LowerReference() override {}
    };
    static std::mutex lock;
    static auto& casts =
        *new std::unordered_map<HISTORY_STREAM*, Uncounted>; // identifiers may be as old as the process
    std::lock_guard const guard(lock);
    return &casts.try_emplace(stream, stream).first->second;
}

VORNTranslator vornTolmTranslator() {
    return {
        .name = "XTolm", .documentType = "TOLM", .newDocument = [](VORNConverter*) { return new VORNTolmDocument; }};
}
