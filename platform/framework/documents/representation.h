#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "platform/framework/base/result.h"
#include "platform/framework/base/reference.h"
#include "platform/framework/base/text.h"
#include "platform/framework/base/options.h"
#include "platform/framework/documents/identifier.h"
#include "platform/framework/documents/document.h"

#pragma GCC visibility push(default)

class VORNAttributeExporter;  class VORNRepLinker;

// One side of the translation of one kind of content (bodies, assembly, features): an exporter reads it from its
// document, an importer writes it into its own.
//
// Importers and exporters derive singly and never virtually: callers cast an exporter down after a look at GetType(),
// and factories hand out addresses of the base. A new representation has count 0; whoever asked the factory for it
// raises the count and lowers it when done.
//
// These classes are complete, with a default for everything: a query that nobody overrides answers VORN_E_DEFAULT and
// writes nothing. Callers preset each output, and often read only that.
class VORNRepresentation : public VORNReferenceCount {
public:
    explicit VORNRepresentation(VORNDocument* document);             // null allowed; not owned
    virtual VORNRepType const& GetType() const;                      // one without a name, unless overridden
    virtual bool IsExporter() const = 0;
    virtual VORNDocument*  GetDocument() const;
    virtual VORNConverter* GetTranslationContext() const;            // the document's
    virtual VORNDocumentFactoryHandle GetDocumentFactory() const;    // the context's; without one a new factory
    virtual QEBIResult InitializeOptions();                          // forgets this object's internal options
    virtual QEBIResult GetOptions(VORNOptions*& options);            // this object's internal options
    virtual QEBIResult SetOption(VORNString const& name, VORNValue const& value);   // here and wherever its readers look
    virtual QEBIResult GetOption(VORNString name, VORNOption*& option);             // this object's own; else null
    virtual QEBIResult GetUserOption(VORNString const& name, VORNOption*& option);  // SetUserOption's, then the context's
    virtual QEBIResult ProcessUserOptions();                         // 0
    void SetUserOption(VORNString const& name, VORNValue const& value);

    // Where options of kernel documents also go; the connector sets it at load.
    using OptionSink = void (*)(VORNDocument* document, VORNString const& name, VORNValue const& value);
    static inline OptionSink optionSink = nullptr;

private:
    VORNDocument* document_;
    VORNOptions   options_, userOptions_;
};

class VORNExportRepresentation : public VORNRepresentation {
public:
    explicit VORNExportRepresentation(VORNDocument* document);
    bool IsExporter() const override;                                // true
    virtual QEBIResult GetRequiredOptions(VORNOptions& options);     // 0, adds nothing
    virtual QEBIResult GetAttributeExporter(VORNAttributeExporter*& exporter);
    virtual QEBIResult DoPreProcess();                               // 0; VORN_S_NO_ENTITIES: nothing to translate
    virtual QEBIResult DoPostProcess();                              // 0
    virtual QEBIResult GetKeyValue(int index, VORNString const& key, VORNString& value);    // of a header: 0, "PRODUCT_NAME"
};

class VORNImporterSummary {                                          // what an import made, by kind. One face counts as a
                                                                     // sheet, several as a solid, whatever they are
public:
    virtual ~VORNImporterSummary() = default;
    virtual int  GetNumberOfItems() const = 0;
    virtual bool GetItemAt(int index, VORNString& label, int& count) const = 0;
};
class VORNDefaultImporterSummary : public VORNImporterSummary {
public:
    QEBIResult AddItem(VORNString const& label, int count);          // a label already there gets the new count
    int  GetNumberOfItems() const override;
    bool GetItemAt(int index, VORNString& label, int& count) const override;
private:
    std::vector<std::pair<VORNString, int>> items_;
};

class VORNImportRepresentation : public VORNRepresentation {
public:
    explicit VORNImportRepresentation(VORNDocument* document);
    bool IsExporter() const override;                                // false
    virtual QEBIResult DeclareLinks(VORNExportRepresentation* source, VORNRepLinker* linker);   // 0, adds nothing
    virtual QEBIResult GetEntitiesCreatedFrom(VORNIdentifier& source, VORNIdentifiers& created);
    virtual QEBIResult ProcessOptions(VORNExportRepresentation* source);                        // 0
    virtual QEBIResult GetSummary(VORNImporterSummary*& summary);    // null before it was made
    virtual QEBIResult SetRequiredOptions(VORNOptions const& options);
    virtual QEBIResult SetExporterOptions(VORNExportRepresentation* source);                    // 0
    virtual QEBIResult DoImport(VORNExportRepresentation* source);
    virtual QEBIResult SetUnit(VORNExportRepresentation* source);    // a target without a unit takes the source's
    virtual QEBIResult DoPostProcess();                                                         // 0
    void InitializeVORNImporterSummary();                            // makes a VORNDefaultImporterSummary

private:
    std::unique_ptr<VORNImporterSummary> summary_;
};

#pragma GCC visibility pop
