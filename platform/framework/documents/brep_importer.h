#pragma once

#include "platform/framework/base/result.h"
#include "platform/framework/documents/identifier.h"
#include "platform/framework/documents/document.h"
#include "platform/framework/documents/representation.h"

#pragma GCC visibility push(default)

class Gk_ImportContext;  class VORNBRepExporter;

// Puts bodies into its document. The writer of a format derives from it:
//
//     SetExporterOptions            asks the source's exporter for the format's preparation (VORNTranslator)
//     DoImport                      reads that exporter, a VORNBRepExporter: PreProcessBody, the parts of the body,
//                                   PostProcessBody. The converter calls its DoPreProcess and DoPostProcess
class VORNBRepImporter : public VORNImportRepresentation {
public:
    explicit VORNBRepImporter(VORNDocument* document);
    VORNRepType const& GetType() const override;                     // VornBRep
};

// With a function for each kind of body that an import may meet. An importer overrides those that it takes; the others
// answer VORN_E_DEFAULT.
class VORNDefaultBRepImporter : public VORNBRepImporter {
public:
    explicit VORNDefaultBRepImporter(VORNDocument* document);        // null allowed
    explicit VORNDefaultBRepImporter(VORNDocument& document);
    virtual bool AddBody(void* body);                                // false
    virtual QEBIResult AddCopiedBodyToLayer(void* body, void* copy);
    virtual QEBIResult ImportSolid(VORNBRepExporter* source, void* body, Gk_ImportContext* context);
    virtual QEBIResult ImportTopology(VORNBRepExporter* source, void* body, Gk_ImportContext* context);
    virtual QEBIResult ImportTrim(VORNBRepExporter* source, void* body, Gk_ImportContext* context, bool stitch);
    virtual QEBIResult ImportWire(VORNBRepExporter* source, void* body, Gk_ImportContext* context);
    virtual QEBIResult ImportTopologyAsTrim(VORNBRepExporter* source, void* body, Gk_ImportContext* context, bool stitch);
    virtual QEBIResult ImportTopologyAsWire(VORNBRepExporter* source, void* body, Gk_ImportContext* context);
    virtual QEBIResult ImportProperly(VORNImportRepresentation* other);
    virtual QEBIResult GetIdsCreatedFrom(VORNIdentifier const& source, VORNIdentifiers& created);
    virtual bool AddAssembly(void* assembly);                        // false
};

#pragma GCC visibility pop
