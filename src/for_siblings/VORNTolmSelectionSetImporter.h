#pragma once

#include "platform/framework/base/result.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class ENTITY;
class QEBGROUP;
class VORNAttributeExporter;
class VORNString;

// For sibling libraries; VORNTolmDocFeatureImporter brings in the sets of a conversion.
//
// Holds the selection sets of a target document and finds one by the name that the attribute exporter reads of it. Of
// several with one name the first counts.
class VORN_TOLM_EXPORT VORNTolmSelectionSetImporter {
public:
    VORNTolmSelectionSetImporter();
    ~VORNTolmSelectionSetImporter();

    bool       SetSelectionSetList(VORNDynamicArray<QEBGROUP*>& sets);              // copied; always true
    QEBIResult GetSelectionSet(VORNString const& name, QEBGROUP*& set) const;       // VORN_E_FAIL and null: none
    QEBIResult TransferSelectionSets(ENTITY*, void*, VORNAttributeExporter*);       // not supported: VORN_E_FAIL

private:
    VORNDynamicArray<QEBGROUP*> sets_;
};
