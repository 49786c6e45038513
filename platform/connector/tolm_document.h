#pragma once

#include <unordered_set>
#include <vector>

#include "platform/kernel/runtime/history.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"
#include "platform/framework/base/result.h"
#include "platform/framework/base/text.h"
#include "platform/framework/documents/identifier.h"
#include "platform/framework/documents/document.h"
#include "platform/framework/documents/converter.h"

#pragma GCC visibility push(default)

// A document of kernel entities. Translator name "XTolm", document type "TOLM".
//
// It has one live list, which callers may change in place or replace as a whole.
//
// An entity belongs to the document that was last given it; seeds stay the host's. A document that goes deletes what it
// lists, what its collections own and what its assemblies place, unless that belongs to others, and groups in which nothing
// lives any more.
class VORNTolmDocument : public VORNDocument {
public:
    VORNTolmDocument();
    explicit VORNTolmDocument(ENTITY_LIST const& seeds);
    ~VORNTolmDocument() override;
    QEBIResult GetNativeData(ENTITY_LIST*& list, VORNString const& kind) override;    // kinds "ENTITY_LIST" and ""
    void       SetOwnsNativeData(bool owns) override;                // false: it deletes nothing
    QEBIResult GetNativeEntityList(ENTITY_LIST*& list);
    QEBIResult AppendNativeEntityList(ENTITY_LIST* list);            // the living, in order, each once, whatever the list's cursor
    QEBIResult TakeIn(ENTITY_LIST& goods);                           // so importers do: it goes if their conversion breaks off
    struct Piece { ENTITY* whole; ENTITY* piece; };
    QEBIResult RemoveEntity(ENTITY* entity);                         // deletes nothing; an absent one is fine
    void SetLoadStatus(int status);                                  int GetLoadStatus() const;    // 0 at first
    void DropNativeEntityList();                                     // tests: both list queries then answer none

private:
    class Change;                                                    // by a conversion
    bool IsOthers(ENTITY* entity) const;
    void DeleteAll();
    void DeleteEntities();
    void DeleteOneByOne();

    ENTITY_LIST             list_;
    std::unordered_set<int> seeds_;                                  // by entity number: one may leave the list and come again
    std::vector<Change*>    changes_;                                // those that may still be taken back
    std::unordered_set<int> const* takenBack_ = nullptr;             // while one is, nothing else goes
    bool                    owns_ = true, hasList_ = true;
    int                     loadStatus_ = 0;
};

class QEBITolmDocument : public QEBIDocument {                       // round a new VORNTolmDocument
public:
    QEBITolmDocument();
    explicit QEBITolmDocument(ENTITY_LIST const* seed);              // copied: the list may die before the wrapper
};

// Between entities and native pointers of identifiers. Inline: exporters ask both for every step of a walk.
class VORNTolmEntityUtils {
public:
    static void* GetIdentifier(ENTITY* entity) { return entity; }
    static ENTITY* GetEntity(void* native, HISTORY_STREAM* = nullptr)                // null for null and for a dead entity
    {
        auto* const entity = static_cast<ENTITY*>(native);
        return entity && !entity->dead() ? entity : nullptr;
    }
    static ENTITY* GetEntity(VORNIdentifier const& id);              // and for geometry, which goes out as other objects
};
class VORNTolmIdentifierCast : public VORNIdentifierCast {
public:
    explicit VORNTolmIdentifierCast(HISTORY_STREAM* stream);         // null allowed
    HISTORY_STREAM* GetStream() const;
    // The one that all identifiers of a stream may share. It stays for ever and does not count its owners: a walk makes
    // and drops millions of identifiers, and would do little else than count.
    static VORNTolmIdentifierCast* Lasting(HISTORY_STREAM* stream);
private:
    HISTORY_STREAM* stream_;
};

VORNTranslator vornTolmTranslator();                                 // name, type and newDocument; the host adds the factories

#pragma GCC visibility pop
