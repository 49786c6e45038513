#include "platform/connector/tolm_document.h"

#include <algorithm>
#include <mutex>
#include <string_view>
#include <unordered_map>

#include "platform/connector/attrib_transfer.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// What all documents share. Never destroyed: static documents may go after it would.
struct Shared {
    std::mutex lock;
    std::unordered_set<VORNTolmDocument const*> documents;
    std::unordered_map<int, VORNTolmDocument const*> lastGivenTo; // by entity number; compared, never followed
};

Shared& shared() {
    static Shared& all = *new Shared;
    return all;
}

// Adds the collections that an entity itself is in.
void add_collections_of(ENTITY const* entity, ENTITY_LIST& collections) {
    for (ATTRIB* found = find_attrib(entity, ATTRIB_QEBCOLLECTION_TYPE); found;
         found = find_next_attrib(found, ATTRIB_QEBCOLLECTION_TYPE)) {
        collections.add(static_cast<ATTRIB_QEBCOLLECTION*>(found)->collection());
    }
}

// And those of everything below it.
void add_collections_below(ENTITY* entity, ENTITY_LIST& collections) {
    ENTITY_LIST parts;
    parts.add(entity);
    get_faces(entity, parts);
    get_edges(entity, parts);
    get_vertices(entity, parts);
    for (ENTITY const* part : parts) add_collections_of(part, collections);
}

} // namespace

VORNTolmDocument::VORNTolmDocument() : VORNTolmDocument(ENTITY_LIST()) {}

// Registered last: from then on others ask it, on any thread.
VORNTolmDocument::VORNTolmDocument(ENTITY_LIST const& entities) {
    SetTranslatorName("XTolm");
    list_.add(entities);
    for (ENTITY const* entity : list_) seeds_.insert(entity->number());
    std::lock_guard const guard(shared().lock);
    shared().documents.insert(this);
}

VORNTolmDocument::~VORNTolmDocument() {
    ReleaseExportReps();
    // No kernel error may leave a destructor; what it kept from being deleted lives on.
    if (owns_) absorb_all([this] { DeleteEntities(); });
    std::lock_guard const guard(shared().lock);
    shared().documents.erase(this);
}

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
    std::lock_guard const guard(shared().lock);
    for (ENTITY* entity : *list) {
        if (entity->dead()) continue; // a layer may have gone with its last member
        list_.add(entity);
        shared().lastGivenTo[entity->number()] = this;
    }
    return VORN_S_OK;
}

QEBIResult VORNTolmDocument::AppendPieces(std::vector<Piece> const& pieces) {
    if (!hasList_) return VORN_E_ERROR;
    std::unordered_map<ENTITY const*, std::vector<ENTITY*>> byWhole;
    for (Piece const& each : pieces) byWhole[each.whole].push_back(each.piece);
    ENTITY_LIST list;
    std::lock_guard const guard(shared().lock);
    for (ENTITY* entity : list_) {
        list.add(entity);
        auto const found = byWhole.find(entity);
        if (found == byWhole.end()) continue;
        bool const isSeed = seeds_.contains(entity->number());
        auto const given = shared().lastGivenTo.find(entity->number());
        auto const* const owner = given == shared().lastGivenTo.end() ? nullptr : given->second;
        for (ENTITY* piece : found->second) {
            list.add(piece);
            if (isSeed) seeds_.insert(piece->number());
            if (owner) shared().lastGivenTo[piece->number()] = owner;
        }
    }
    list_ = list;
    return VORN_S_OK;
}

QEBIResult VORNTolmDocument::RemoveEntity(ENTITY* entity) {
    std::lock_guard const guard(shared().lock); // threads repair one document while another one goes and asks it
    list_.remove(entity);
    return VORN_S_OK;
}

void VORNTolmDocument::SetLoadStatus(int status) { loadStatus_ = status; }
int VORNTolmDocument::GetLoadStatus() const { return loadStatus_; }
void VORNTolmDocument::DropNativeEntityList() { hasList_ = false; }

bool VORNTolmDocument::Knows(ENTITY const& entity) const {
    return list_.lookup(&entity) >= 0 || seeds_.contains(entity.number());
}

bool VORNTolmDocument::Owns(ENTITY const& entity) const {
    if (entity.dead() || seeds_.contains(entity.number())) return false;
    std::lock_guard const guard(shared().lock);
    auto const last = shared().lastGivenTo.find(entity.number());
    return last == shared().lastGivenTo.end() || last->second == this;
}

bool VORNTolmDocument::IsListedElsewhere(ENTITY const& entity) const {
    std::lock_guard const guard(shared().lock);
    return std::ranges::any_of(shared().documents,
                               [&](auto const* document) { return document != this && document->Knows(entity); });
}

bool VORNTolmDocument::IsOthers(ENTITY const& entity) const {
    return (Knows(entity) && !Owns(entity)) || IsListedElsewhere(entity);
}

bool VORNTolmDocument::IsOwnedByOthers(ENTITY const& member) const {
    ENTITY_LIST collections;
    add_collections_of(&member, collections);
    for (ENTITY const* collection : collections)
        if (static_cast<QEBCOLLECTION const*>(collection)->owns(&member) && IsOthers(*collection)) return true;
    return false;
}

void VORNTolmDocument::DeleteEntities() {
    ENTITY_LIST collections, others;
    for (ENTITY* entity : list_)
        if (Owns(*entity)) (is_QEBCOLLECTION(entity) ? collections : others).add(entity);

    // The walk meets the collections that it adds, too.
    for (ENTITY* each : collections) {
        auto const* const collection = static_cast<QEBCOLLECTION*>(each);
        for (ENTITY* member : collection->members())
            if (collection->owns(member) && !IsOthers(*member) && !IsOwnedByOthers(*member))
                (is_QEBCOLLECTION(member) ? collections : others).add(member);
    }
    for (ENTITY* entity : others) {
        add_collections_below(entity, collections);
        absorb_all([entity] { entity->lose(); });
    }
    DeleteEmpty(collections);

    // A collection that stays belongs to the other documents that list it.
    std::lock_guard const guard(shared().lock);
    for (ENTITY const* entity : list_) {
        auto const given = shared().lastGivenTo.find(entity->number());
        if (given != shared().lastGivenTo.end() && given->second == this) shared().lastGivenTo.erase(given);
    }
}

// The row grows by what a deleted one was in. A collection may come again: it is only now that its last member has
// gone.
void VORNTolmDocument::DeleteEmpty(ENTITY_LIST collections) {
    for (ENTITY* collection : collections) {
        if (collection->dead() || static_cast<QEBCOLLECTION*>(collection)->members().iteration_count()) continue;
        if (IsOthers(*collection)) continue;
        ENTITY_LIST holders;
        add_collections_of(collection, holders);
        absorb_all([collection] { collection->lose(); });
        collections.add(holders, 0);
    }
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
