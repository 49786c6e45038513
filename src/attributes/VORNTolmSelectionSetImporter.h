#pragma once

#include <string>
#include <unordered_map>

#include "platform/framework/base/result.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class ENTITY;
class QEBGROUP;
class VORNAttributeExporter;
class VORNString;

// Holds the selection sets of a target document and finds one by its name, as the attribute exporter reads names. Of
// several with one name the first counts. A set is known by the name that it had when it came.
class VORN_TOLM_EXPORT VORNTolmSelectionSetImporter {
public:
    VORNTolmSelectionSetImporter();
    ~VORNTolmSelectionSetImporter();

    bool       SetSelectionSetList(VORNDynamicArray<QEBGROUP*>& sets);              // copied; always true
    void       addSelectionSet(QEBGROUP* set);
    VORNDynamicArray<QEBGROUP*> const& getSelectionSetList() const { return sets_; }
    QEBIResult GetSelectionSet(VORNString const& name, QEBGROUP*& set) const;       // VORN_E_FAIL and null: none
    QEBIResult TransferSelectionSets(ENTITY*, void*, VORNAttributeExporter*);       // not supported: VORN_E_FAIL

private:
    void indexByName(QEBGROUP* set);

    VORNDynamicArray<QEBGROUP*>                 sets_;
    std::unordered_map<std::wstring, QEBGROUP*> byName_;
};
