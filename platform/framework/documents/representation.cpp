#include "platform/framework/documents/representation.h"

#include <algorithm>

#include "platform/framework/documents/converter.h"
#include "platform/framework/documents/internal_options.h"

namespace {

QEBIResult find_option(VORNOptions const& options, VORNString const& name, VORNOption*& option) {
    option = options.GetOption(name);
    return option ? VORN_S_OK : VORN_E_ERROR;
}

} // namespace

VORNRepresentation::VORNRepresentation(VORNDocument* document) : document_(document) {}

VORNRepType const& VORNRepresentation::GetType() const {
    static constexpr VORNRepType nameless("");
    return nameless;
}

VORNDocument* VORNRepresentation::GetDocument() const { return document_; }

VORNConverter* VORNRepresentation::GetTranslationContext() const {
    VORNDocument* const document = GetDocument();
    return document ? document->GetTranslationContext() : nullptr;
}

VORNDocumentFactoryHandle VORNRepresentation::GetDocumentFactory() const {
    VORNConverter* const context = GetTranslationContext();
    return context ? context->GetDocumentFactory() : VORNDocumentFactoryHandle(new VORNDocumentFactory);
}

QEBIResult VORNRepresentation::InitializeOptions() {
    options_ = VORNOptions();
    return VORN_S_OK;
}

QEBIResult VORNRepresentation::GetOptions(VORNOptions*& options) {
    options = &options_;
    return VORN_S_OK;
}

QEBIResult VORNRepresentation::SetOption(VORNString const& name, VORNValue const& value) {
    options_.AddOption(name, value);
    VORNDocument* const document = GetDocument();
    if (document && optionSink) optionSink(document, name, value); // first, and so sees what is new
    if (char const* translator = VORNDocumentUtils::GetXType(document)) {
        framework_detail::put_option(VORNInternalOptionManager::MakePath(translator, name), value);
    }
    return VORN_S_OK;
}

QEBIResult VORNRepresentation::GetOption(VORNString name, VORNOption*& option) {
    return find_option(options_, name, option);
}

QEBIResult VORNRepresentation::GetUserOption(VORNString const& name, VORNOption*& option) {
    if (find_option(userOptions_, name, option).IsSuccess()) return VORN_S_OK;
    VORNConverter* const context = GetTranslationContext();
    return context ? find_option(context->UserOptions(), name, option) : VORN_E_ERROR;
}

QEBIResult VORNRepresentation::ProcessUserOptions() { return VORN_S_OK; }

void VORNRepresentation::SetUserOption(VORNString const& name, VORNValue const& value) {
    userOptions_.AddOption(name, value);
}

VORNExportRepresentation::VORNExportRepresentation(VORNDocument* document) : VORNRepresentation(document) {}

bool VORNExportRepresentation::IsExporter() const { return true; }
QEBIResult VORNExportRepresentation::GetRequiredOptions(VORNOptions&) { return VORN_S_OK; }
QEBIResult VORNExportRepresentation::GetAttributeExporter(VORNAttributeExporter*&) { return VORN_E_DEFAULT; }
QEBIResult VORNExportRepresentation::DoPreProcess() { return VORN_S_OK; }
QEBIResult VORNExportRepresentation::DoPostProcess() { return VORN_S_OK; }
QEBIResult VORNExportRepresentation::GetKeyValue(int, VORNString const&, VORNString&) { return VORN_E_DEFAULT; }

QEBIResult VORNDefaultImporterSummary::AddItem(VORNString const& label, int count) {
    auto const found = std::ranges::find_if(items_, [&](auto const& item) { return item.first.equals(label); });
    if (found != items_.end())
        found->second = count;
    else
        items_.emplace_back(label, count);
    return VORN_S_OK;
}

int VORNDefaultImporterSummary::GetNumberOfItems() const { return static_cast<int>(items_.size()); }

bool VORNDefaultImporterSummary::GetItemAt(int index, VORNString& label, int& count) const {
    if (index < 0 || index >= GetNumberOfItems()) return false;
    std::tie(label, count) = items_[static_cast<std::size_t>(index)];
    return true;
}

VORNImportRepresentation::VORNImportRepresentation(VORNDocument* document) : VORNRepresentation(document) {}

bool VORNImportRepresentation::IsExporter() const { return false; }
QEBIResult VORNImportRepresentation::DeclareLinks(VORNExportRepresentation*, VORNRepLinker*) { return VORN_S_OK; }
QEBIResult VORNImportRepresentation::GetEntitiesCreatedFrom(VORNIdentifier&, VORNIdentifiers&) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNImportRepresentation::ProcessOptions(VORNExportRepresentation*) { return VORN_S_OK; }

QEBIResult VORNImportRepresentation::GetSummary(VORNImporterSummary*& summary) {
    summary = summary_.get();
    return VORN_S_OK;
}

QEBIResult VORNImportRepresentation::SetRequiredOptions(VORNOptions const& options) {
    framework_detail::for_each_option(options,
                                      [&](VORNString const& name, VORNValue const& value) { SetOption(name, value); });
    return VORN_S_OK;
}

QEBIResult VORNImportRepresentation::SetExporterOptions(VORNExportRepresentation*) { return VORN_S_OK; }
QEBIResult VORNImportRepresentation::DoImport(VORNExportRepresentation*) { return VORN_E_DEFAULT; }

QEBIResult VORNImportRepresentation::SetUnit(VORNExportRepresentation* source) {
    VORNDocument* const from = source ? source->GetDocument() : nullptr;
    VORNDocument* const to = GetDocument();
    VORNUnit unit{};
    if (from && to && !to->GetUnit(unit).IsSuccess() && from->GetUnit(unit).IsSuccess()) to->SetUnit(unit);
    return VORN_S_OK;
}

QEBIResult VORNImportRepresentation::DoPostProcess() { return VORN_S_OK; }

void VORNImportRepresentation::InitializeVORNImporterSummary() {
    summary_ = std::make_unique<VORNDefaultImporterSummary>();
}
