#pragma once

#include "platform/framework/base/result.h"
#include "platform/framework/base/text.h"
#include "platform/framework/base/files.h"
#include "platform/framework/documents/identifier.h"
#include "platform/framework/documents/document.h"
#include "platform/framework/documents/representation.h"
#include "platform/framework/documents/converter.h"
#include "platform/framework/assembly/assembly_exporter.h"

#pragma GCC visibility push(default)

// Translates the definitions of an assembly by nested conversions, each in a context of its own.
//
// The context has the user options and the document factory of the outer one and knows this importer. Documents translated
// in it outlive it.
class VORNAssemblyImporter : public VORNImportRepresentation {
public:
    explicit VORNAssemblyImporter(VORNDocument* document);
    VORNRepType const& GetType() const override;                     // VornAssembly
    QEBIResult CreateDefinitionContext(VORNConverter** context);     // converter for one nested definition
    QEBIResult ReleaseDefinitionContext(VORNConverter*& context);    // deletes it, leaves null; null is fine
};

class VORNDefaultAssemblyImporter : public VORNAssemblyImporter {
public:
    explicit VORNDefaultAssemblyImporter(VORNDocument* document);    // null allowed
    virtual QEBIResult GetPartPreferredRepresentation(VORNDocument& part, VORNRepTypes& types);   // BRep
    virtual QEBIResult GetPartRepresentations(VORNDocument& part, VORNRepTypes& types);           // BRep, DocumentFeature
    virtual QEBIResult GetPartImportDocumentType(VORNDocument& part, VORNString& type);           // "TOLM"
    virtual QEBIResult GetPartImportDocumentSaveFormatType(VORNDocument& part, VORNString& type);
    virtual QEBIResult GetPartSavePath(VORNAssemblyExporter& source, VORNIdentifier const& definition, VORNFilePath& path, bool create);
    virtual void       Scale(VORNAssemblyComponentTransform& transform) const;                    // nothing
    virtual QEBIResult UpdateUnitOf(QEBIDocument* part);             // gives it the unit of this importer's document, if any
};

#pragma GCC visibility pop
