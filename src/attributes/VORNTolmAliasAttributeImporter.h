#pragma once

#include "platform/framework/base/result.h"
#include "platform/framework/documents/identifier.h"

class ENTITY;
class VORNAttributeExporter;

// Ties created entities to the source objects they came from, and gives them the source's other names for those.
//
//     VORNTolmAliasAttributeImporter importer;
//     importer.SetAttributeExporter(sourceAttributes);
//     importer.TransferAlias(sourceFace, createdFace);        // tags the face, then copies its aliases
//     importer.TransferAlias(copyOfFace);                     // copies the aliases: the tag came with the copy
//
// The first form works only while the option XTolm_UseAttributeImporter is on.
class VORNTolmAliasAttributeImporter {
public:
    VORNTolmAliasAttributeImporter();
    VORNTolmAliasAttributeImporter(VORNTolmAliasAttributeImporter&);           // takes nothing over; disabled
    VORNTolmAliasAttributeImporter& operator=(VORNTolmAliasAttributeImporter const&) = delete;
    virtual ~VORNTolmAliasAttributeImporter();

    QEBIResult CheckEnabled();                                 // reads the option again; without one nothing changes
    bool       IsEnabled() const { return !disabled_; }

    QEBIResult SetAttributeExporter(VORNAttributeExporter* exporter);          // not owned; VORN_E_FAIL for null
    QEBIResult SetPublisher(VORNIdentifier const& publisher);                  // whose names count; empty at first
    QEBIResult SetContext(VORNIdentifier const& context);                      // and where; empty at first

    QEBIResult TransferAlias(VORNIdentifier const& source, VORNIdentifier& target);
    QEBIResult TransferAlias(ENTITY* entity);                                  // always 0
    QEBIResult SetSourceAttribute(VORNIdentifier const& source, ENTITY* entity);    // the tag alone; VORN_E_FAIL: none

private:
    VORNAttributeExporter* exporter_ = nullptr;
    VORNIdentifier         context_;
    VORNIdentifier         publisher_;
    bool                   disabled_ = true;
};
