#pragma once

#include "platform/framework/base/result.h"
#include "platform/framework/base/reference.h"
#include "platform/framework/base/text.h"
#include "platform/framework/base/options.h"
#include "platform/framework/documents/identifier.h"
#include "platform/framework/documents/document.h"

#pragma GCC visibility push(default)

class VORNAttributeExporter;  class VORNRepLinker;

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
    virtual QEBIResult SetOption(VORNString const& name, VORNValue const& value);
    virtual QEBIResult GetOption(VORNString name, VORNOption*& option);
    virtual QEBIResult GetUserOption(VORNString const& name, VORNOption*& option);
    virtual QEBIResult ProcessUserOptions();                         // 0
    void SetUserOption(VORNString const& name, VORNValue const& value);
    using OptionSink = void (*)(VORNDocument* document, VORNString const& name, VORNValue const& value);
    static inline OptionSink optionSink = nullptr;                   // the connector sets it at load
};

class VORNExportRepresentation : public VORNRepresentation {
public:
    explicit VORNExportRepresentation(VORNDocument* document);
    bool IsExporter() const override;                                // true
    virtual QEBIResult GetRequiredOptions(VORNOptions& options);     // 0, adds nothing
    virtual QEBIResult GetAttributeExporter(VORNAttributeExporter*& exporter);
    virtual QEBIResult DoPreProcess();                               // 0; 2: nothing to translate
    virtual QEBIResult DoPostProcess();                              // 0
    virtual QEBIResult GetKeyValue(int index, VORNString const& key, VORNString& value);
};

class VORNImporterSummary {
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
};

class VORNImportRepresentation : public VORNRepresentation {
public:
    explicit VORNImportRepresentation(VORNDocument* document);
    bool IsExporter() const override;                                // false
    virtual QEBIResult DeclareLinks(VORNExportRepresentation* source, VORNRepLinker* linker);   // 0, adds nothing
    virtual QEBIResult GetEntitiesCreatedFrom(VORNIdentifier& source, VORNIdentifiers& created);
    virtual QEBIResult ProcessOptions(VORNExportRepresentation* source);                        // 0
    virtual QEBIResult GetSummary(VORNImporterSummary*& summary);
    virtual QEBIResult SetRequiredOptions(VORNOptions const& options);
    virtual QEBIResult SetExporterOptions(VORNExportRepresentation* source);                    // 0
    virtual QEBIResult DoImport(VORNExportRepresentation* source);
    virtual QEBIResult SetUnit(VORNExportRepresentation* source);
    virtual QEBIResult DoPostProcess();                                                         // 0
    void InitializeVORNImporterSummary();                            // makes a VORNDefaultImporterSummary
};

#pragma GCC visibility pop
