#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/framework/base/result.h"
#include "platform/framework/base/reference.h"
#include "platform/framework/base/text.h"
#include "platform/framework/base/files.h"
#include "platform/framework/base/units.h"

#pragma GCC visibility push(default)

class ENTITY_LIST;  class VORNConverter;  class VORNRepLinker;  class VORNExportRepresentation;

class VORNRepType {                                                  // usable in static initialisers
public:
    explicit constexpr VORNRepType(char const* name) : name_(name) {}
    constexpr char const* GetName() const { return name_; }
    bool operator==(VORNRepType const& other) const { return std::string_view(name_) == other.name_; }
    bool operator!=(VORNRepType const& other) const { return !(*this == other); }
private:
    char const* name_;                                               // a literal
};
constexpr VORNRepType VornBRep("BRep"), VornAssembly("Assembly"), VornVisualization("Visualization"),
                      VornMesh("Mesh"), VornPMI("PMI"), VornManufacturing("Manufacturing"),
                      VornDocumentFeature("DocumentFeature"), VornHeader("Header"), VornGeometry("Geometry");

class VORNRepTypes {
public:
    void add(VORNRepType const& type) { if (!contains(type)) types_.push_back(type); }        // each type once
    int  count() const { return static_cast<int>(types_.size()); }
    VORNRepType const& operator[](int index) const { return types_[static_cast<std::size_t>(index)]; }
    bool contains(VORNRepType const& type) const;
private:
    std::vector<VORNRepType> types_;
};

// One file's or model's worth of data, on either side of a conversion.
//
// A plain VORNDocument is a complete document in memory: the Set... functions give the answers, and a question that
// nobody answered returns VORN_E_ERROR and leaves its output alone. Documents are made with new and live by their
// handles; a host that keeps one elsewhere raises its count once.
class VORNDocument : public VORNReferenceCount {
public:
    VORNDocument();
    ~VORNDocument() override;
    virtual QEBIResult GetUnit(VORNUnit& unit);                      // length unit; without one a conversion runs unscaled
    virtual QEBIResult GetFormatName(VORNString& name);              // "INVENTOR" is tested
    virtual QEBIResult GetProductIdentifier(VORNString& product);    // "GENERIC", "MARROWAY", "UG" are tested
    virtual QEBIResult GetFileHandle(VORNFile& file);
    virtual QEBIResult GetNativeData(ENTITY_LIST*& list, VORNString const& kind);   // kernel documents have some
    virtual void       SetOwnsNativeData(bool owns);
    virtual QEBIResult GetExportRep(VORNRepType const& type, VORNExportRepresentation*& exporter);
    QEBIResult     GetRepLinker(VORNRepLinker*& linker, bool create);    // false never makes a link table; the document owns it
    VORNConverter* GetTranslationContext() const;                    // the running converter, or null

    // what the answers above come from
    void SetUnit(VORNUnit const& unit);            void ClearUnit();
    void SetFormatName(VORNString const& name);    void SetProductIdentifier(VORNString const& product);
    void SetFile(VORNFile const& file);            void SetHeaderValue(VORNString const& key, VORNString const& value);
    void SetTranslatorName(char const* name);                        // null: none
    char const* GetTranslatorName() const;
    void SetTranslationContext(VORNConverter* converter);            // forgotten by itself when the converter goes
    void SetExportRep(VORNExportRepresentation* exporter);           // raises its count; one for each type

protected:
    void ReleaseExportReps();                                        // exporters read their document until they go: a class
                                                                     // with data of its own begins its destructor with this
private:
    using ExporterHandle = VORNHandleOf<VORNExportRepresentation>;

    std::optional<VORNUnit>        unit_;
    std::optional<VORNString>      formatName_, productIdentifier_;
    std::optional<VORNFile>        file_;
    std::optional<std::string>     translatorName_;
    std::weak_ptr<VORNConverter>   context_;
    std::unique_ptr<VORNRepLinker> linker_;
    std::vector<ExporterHandle>    exporters_;
    ExporterHandle                 header_;                          // over the header values; null without any
};

using VORNDocumentHandle = VORNHandleOf<VORNDocument>;

class VORNDocumentUtils {
public:
    // The translator's name; null for none or no document. Known are "XTolm" (kernel documents) and "Tavisk" (kernel
    // documents of the Inventor-format reader): bodies between equal names, and from Tavisk to XTolm, are copied
    // instead of rebuilt.
    static char const* GetXType(VORNDocument* document);
};

class VORNDocumentFactory : public VORNReferenceCount {              // makes documents of the registered types
public:
    // The new document (count 0) has its translator's name, and `context` as its translation context. Unknown type: null and
    // VORN_E_ERROR.
    virtual QEBIResult CreateDocument(VORNString type, VORNConverter* context, VORNDocument*& document, int mode = 0);
};
using VORNDocumentFactoryHandle = VORNHandleOf<VORNDocumentFactory>;

namespace framework_detail {
// How many target units make one source unit. False, and scale untouched, when a document or its unit is missing.
bool length_scale(VORNDocument* target, VORNDocument* source, double& scale);
}

#pragma GCC visibility pop
