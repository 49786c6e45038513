#pragma once

#include "platform/framework/base/result.h"
#include "platform/framework/base/reference.h"
#include "platform/framework/base/text.h"
#include "platform/framework/base/files.h"
#include "platform/framework/base/units.h"

#pragma GCC visibility push(default)

class ENTITY_LIST;  class VORNConverter;  class VORNRepLinker;  class VORNExportRepresentation;

class VORNRepType {                                                  // usable in static initialisers
public:
    explicit VORNRepType(char const* name);
    char const* GetName() const;
    bool operator==(VORNRepType const& other) const;                 // by name
    bool operator!=(VORNRepType const& other) const;
};
const VORNRepType VornBRep("BRep"), VornAssembly("Assembly"), VornVisualization("Visualization"),
                  VornMesh("Mesh"), VornPMI("PMI"), VornManufacturing("Manufacturing"),
                  VornDocumentFeature("DocumentFeature"), VornHeader("Header"), VornGeometry("Geometry");

class VORNRepTypes {
public:
    void add(VORNRepType const& type);                               // each type once
    int  count() const;
    VORNRepType const& operator[](int index) const;
    bool contains(VORNRepType const& type) const;
};

class VORNDocument : public VORNReferenceCount {
public:
    VORNDocument();
    ~VORNDocument() override;
    virtual QEBIResult GetUnit(VORNUnit& unit);                      // length unit
    virtual QEBIResult GetFormatName(VORNString& name);              // "INVENTOR" is tested
    virtual QEBIResult GetProductIdentifier(VORNString& product);    // "GENERIC", "MARROWAY", "UG" are tested
    virtual QEBIResult GetFileHandle(VORNFile& file);
    virtual QEBIResult GetNativeData(ENTITY_LIST*& list, VORNString const& kind);
    virtual void       SetOwnsNativeData(bool owns);
    virtual QEBIResult GetExportRep(VORNRepType const& type, VORNExportRepresentation*& exporter);
    QEBIResult     GetRepLinker(VORNRepLinker*& linker, bool create);
    VORNConverter* GetTranslationContext() const;                    // the running converter, or null

    // what the answers above come from
    void SetUnit(VORNUnit const& unit);            void ClearUnit();
    void SetFormatName(VORNString const& name);    void SetProductIdentifier(VORNString const& product);
    void SetFile(VORNFile const& file);            void SetHeaderValue(VORNString const& key, VORNString const& value);
    void SetTranslatorName(char const* name);                        // null: none
    char const* GetTranslatorName() const;
    void SetTranslationContext(VORNConverter* converter);
    void SetExportRep(VORNExportRepresentation* exporter);           // raises its count; one for each type
};

using VORNDocumentHandle = VORNHandleOf<VORNDocument>;

class VORNDocumentUtils {
public:
    static char const* GetXType(VORNDocument* document);             // translator name; null for none or no document
};

class VORNDocumentFactory : public VORNReferenceCount {
public:
    virtual QEBIResult CreateDocument(VORNString type, VORNConverter* context, VORNDocument*& document, int mode = 0);
};
using VORNDocumentFactoryHandle = VORNHandleOf<VORNDocumentFactory>;

#pragma GCC visibility pop
