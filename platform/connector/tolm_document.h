#pragma once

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

class VORNTolmDocument : public VORNDocument {                       // translator name "XTolm", document type "TOLM"
public:
    VORNTolmDocument();
    explicit VORNTolmDocument(ENTITY_LIST const& entities);          // a seed: they stay the caller's
    ~VORNTolmDocument() override;
    QEBIResult GetNativeData(ENTITY_LIST*& list, VORNString const& kind) override;
    void       SetOwnsNativeData(bool owns) override;
    QEBIResult GetNativeEntityList(ENTITY_LIST*& list);
    QEBIResult AppendNativeEntityList(ENTITY_LIST* list);
    QEBIResult RemoveEntity(ENTITY* entity);
    void SetLoadStatus(int status);                                  int GetLoadStatus() const;    // 0 at first
    void DropNativeEntityList();                                     // tests: both list queries then answer none
};

class QEBITolmDocument : public QEBIDocument {                       // round a new VORNTolmDocument
public:
    QEBITolmDocument();
    explicit QEBITolmDocument(ENTITY_LIST const* seed);              // copied: the list may die before the wrapper
};

class VORNTolmEntityUtils {
public:
    static void*   GetIdentifier(ENTITY* entity);                    // the pointer itself; null for null
    static ENTITY* GetEntity(void* native, HISTORY_STREAM* stream = nullptr);
};
class VORNTolmIdentifierCast : public VORNIdentifierCast {
public:
    explicit VORNTolmIdentifierCast(HISTORY_STREAM* stream);         // null allowed
    HISTORY_STREAM* GetStream() const;
};

VORNTranslator vornTolmTranslator();                                 // name, type and newDocument; the host adds the factories

#pragma GCC visibility pop
