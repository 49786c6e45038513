/*
 * Implements documents that answer from stored values, and the factory that makes documents of
 * registered types. Setters fill optionals, which the queries read through answer(); header values
 * go into a small exporter of their own, which steps in when no header exporter was set. The link
 * table is made on first demand, and the converter is known only through a weak pointer. A
 * conversion's length scale comes from the units that its two documents answer.
 */
#include "platform/framework/documents/document.h"

#include <algorithm>
#include <map>

#include "platform/framework/documents/converter.h"
#include "platform/framework/documents/links.h"
#include "platform/framework/documents/representation.h"

namespace {

// On VORN_E_ERROR the output keeps what the caller put there, so a preset default survives.
template <class T>
QEBIResult answer(std::optional<T> const& stored, T& output) {
    if (!stored) return VORN_E_ERROR;
    output = *stored;
    return VORN_S_OK;
}

// Answers the header queries of a document that has header values but no exporter of its own for them.
class HeaderValues : public VORNExportRepresentation {
public:
    using VORNExportRepresentation::VORNExportRepresentation;

    VORNRepType const& GetType() const override { return VornHeader; }

    QEBIResult GetKeyValue(int index, VORNString const& key, VORNString& value) override {
        auto const found = values_.find(key.wide());
        // There is one set of values, so any index but 0 fails, as an unknown key does.
        if (index != 0 || found == values_.end()) return VORN_E_ERROR;
        value = found->second;
        return VORN_S_OK;
    }

    void set(VORNString const& key, VORNString const& value) { values_[key.wide()] = value; }

private:
    std::map<std::wstring, VORNString> values_;
};

} // namespace

bool VORNRepTypes::contains(VORNRepType const& type) const { return std::ranges::find(types_, type) != types_.end(); }

VORNDocument::VORNDocument() = default;
// Defined here because the header only declares VORNRepLinker, and unique_ptr needs the complete
// type to delete it.
VORNDocument::~VORNDocument() = default;

QEBIResult VORNDocument::GetUnit(VORNUnit& unit) { return answer(unit_, unit); }
QEBIResult VORNDocument::GetFormatName(VORNString& name) { return answer(formatName_, name); }
QEBIResult VORNDocument::GetProductIdentifier(VORNString& product) { return answer(productIdentifier_, product); }
QEBIResult VORNDocument::GetFileHandle(VORNFile& file) { return answer(file_, file); }
QEBIResult VORNDocument::GetNativeData(ENTITY_LIST*&, VORNString const&) { return VORN_E_ERROR; }
void VORNDocument::SetOwnsNativeData(bool) {}

QEBIResult VORNDocument::GetExportRep(VORNRepType const& type, VORNExportRepresentation*& exporter) {
    // An exporter that was set for the header wins over the stored header values. The pointer
    // handed out stays owned by the document.
    auto const found = std::ranges::find_if(exporters_, [&](auto const& own) { return own->GetType() == type; });
    if (found != exporters_.end())
        exporter = *found;
    else if (type == VornHeader && header_.IsValid())
        exporter = header_;
    else
        return VORN_E_ERROR;
    return VORN_S_OK;
}

QEBIResult VORNDocument::GetRepLinker(VORNRepLinker*& linker, bool create) {
    if (!linker_ && create) linker_ = std::make_unique<VORNRepLinker>();
    if (!linker_) return VORN_E_ERROR;
    linker = linker_.get();
    return VORN_S_OK;
}

// The locked pointer is gone when this returns, so the result doesn't keep the converter alive.
VORNConverter* VORNDocument::GetTranslationContext() const { return context_.lock().get(); }

void VORNDocument::SetUnit(VORNUnit const& unit) { unit_ = unit; }
void VORNDocument::ClearUnit() { unit_.reset(); }
void VORNDocument::SetFormatName(VORNString const& name) { formatName_ = name; }
void VORNDocument::SetProductIdentifier(VORNString const& product) { productIdentifier_ = product; }
void VORNDocument::SetFile(VORNFile const& file) { file_ = file; }

void VORNDocument::SetHeaderValue(VORNString const& key, VORNString const& value) {
    if (!header_.IsValid()) header_ = ExporterHandle(new HeaderValues(this));
    // The cast holds because header_ is assigned nowhere but in the line above.
    static_cast<HeaderValues&>(*header_.operator->()).set(key, value);
}

void VORNDocument::SetTranslatorName(char const* name) {
    if (name)
        translatorName_ = name;
    else
        translatorName_.reset();
}

// Points into the stored string, so it is good only until the name is set again or the document
// goes.
char const* VORNDocument::GetTranslatorName() const { return translatorName_ ? translatorName_->c_str() : nullptr; }

void VORNDocument::SetTranslationContext(VORNConverter* converter) {
    if (converter)
        context_ = converter->self_;
    else
        context_.reset();
}

void VORNDocument::SetExportRep(VORNExportRepresentation* exporter) {
    if (!exporter) return;
    // Taken before the erase: if this same exporter is already in the list, erasing it could drop
    // its last reference and delete it.
    ExporterHandle const kept(exporter);
    std::erase_if(exporters_, [&](auto const& own) { return own->GetType() == exporter->GetType(); });
    exporters_.push_back(kept);
}

// The stored header values stay, for header_ is not in this list.
void VORNDocument::ReleaseExportReps() { exporters_.clear(); }

char const* VORNDocumentUtils::GetXType(VORNDocument* document) {
    return document ? document->GetTranslatorName() : nullptr;
}

QEBIResult VORNDocumentFactory::CreateDocument(VORNString type, VORNConverter* context, VORNDocument*& document, int) {
    VORNTranslator const* translator = VORNTranslators::FindByDocumentType(type);
    // Unlike the queries above, this writes its output on failure too: null for an unknown type or
    // one without a newDocument function.
    document = translator && translator->newDocument ? translator->newDocument(context) : nullptr;
    if (!document) return VORN_E_ERROR;
    document->SetTranslatorName(translator->name.c_str());
    document->SetTranslationContext(context);
    return VORN_S_OK;
}

bool framework_detail::length_scale(VORNDocument* target, VORNDocument* source, double& scale) {
    VORNUnit sourceUnit{}, targetUnit{};
    if (!source || !target || !source->GetUnit(sourceUnit).IsSuccess() || !target->GetUnit(targetUnit).IsSuccess()) {
        return false;
    }
    Gk_Unit from, to;
    if (!GetGkUnitFromVORNUnit(sourceUnit, from).IsSuccess() || !GetGkUnitFromVORNUnit(targetUnit, to).IsSuccess()) {
        return false;
    }
    // mapTo counts source units in one target unit, hence the inversion. From inches to
    // millimetres it gives 1/25.4, and scale becomes 25.4.
    scale = 1.0 / to.mapTo(from);
    return true;
}
