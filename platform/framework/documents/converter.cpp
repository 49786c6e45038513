/*
 * Holds the state around a conversion and leaves the conversion itself to
 * framework_detail::conversion. Begin ties two documents to the converter and opens a fresh option
 * set; End closes the links and drops the option scope, whose presence marks the converter as
 * open. Both documents stay held after End, until the next Begin or the destructor. QEBIConverter
 * collects options and passes them on with the documents.
 */
#include "platform/framework/documents/converter.h"

#include <utility>

#include "platform/framework/base/option_scope.h"
#include "platform/framework/documents/conversion.h"
#include "platform/framework/documents/internal_options.h"
#include "platform/framework/documents/links.h"

// The deleter does nothing, for self_ points at the converter itself. Documents hold a weak
// pointer to it, which expires when self_ goes.
VORNConverter::VORNConverter() : factory_(new VORNDocumentFactory), self_(this, [](VORNConverter*) {}) {}

VORNConverter::~VORNConverter() {
    // First, for bodies still under repair need the conversions in kept_, which are released
    // below, newest first.
    framework_detail::conversion::leave_batch(*this);
    End();
    while (!kept_.empty()) kept_.pop_back();
}

void VORNConverter::Begin(VORNDocument* source, VORNDocument* target) {
    // Has to come before source_ changes, for End closes the links of the document that source_
    // still holds.
    End();
    source_ = VORNDocumentHandle(source);
    target_ = VORNDocumentHandle(target);
    if (source) source->SetTranslationContext(this);
    if (target) target->SetTranslationContext(this);
    options_ = framework_detail::new_option_set();
    Open(false);
}

void VORNConverter::Open(bool again) {
    scope_ = std::make_unique<framework_detail::option_scope>(options_);
    // Without a source there is a scope, but neither a unit nor links.
    if (!source_.IsValid()) return;

    // A source without a unit clears the setting, so that no earlier unit is taken for its own.
    if (VORNUnit unit{}; source_->GetUnit(unit).IsSuccess())
        set_sending_system_unit(unit);
    else
        clear_sending_system_unit();
    VORNRepLinker* links = nullptr;
    source_->GetRepLinker(links, true);
    if (again)
        links->Reopen();
    else
        links->Open();
}

void VORNConverter::End() {
    if (!scope_) return;
    VORNRepLinker* links = nullptr;
    // Asks without creating, so that closing never makes a link table.
    if (source_.IsValid() && source_->GetRepLinker(links, false).IsSuccess()) links->Close();
    scope_.reset();
}

VORNOptions& VORNConverter::UserOptions() { return userOptions_; }

QEBIResult VORNConverter::GetScaleFactor(double& scale) const {
    // Callers preset 0.0, which would put every origin into one point.
    if (!framework_detail::length_scale(target_, source_, scale)) scale = 1.0;
    return VORN_S_OK;
}

VORNDocument* VORNConverter::GetInputDocument() const { return source_; }

VORNAssemblyImporter* VORNConverter::GetAssemblyContext() const { return assemblyContext_; }
void VORNConverter::SetAssemblyContext(VORNAssemblyImporter* importer) { assemblyContext_ = importer; }

VORNDocumentFactoryHandle VORNConverter::GetDocumentFactory() const { return factory_; }
void VORNConverter::SetDocumentFactory(VORNDocumentFactoryHandle const& factory) { factory_ = factory; }

void VORNConverter::GetRepresentations(VORNRepTypes& types) const {
    // An empty list counts as not set, so setting one brings back the computed types.
    types = representations_.count() ? representations_ : framework_detail::conversion::both_sides(source_, target_);
}

void VORNConverter::SetRepresentations(VORNRepTypes const& types) { representations_ = types; }

bool VORNConverter::IsUMBMultiThreadEnabled() const { return enabledMultiThread_; }
void VORNConverter::EnableUMBMultiThread(bool enable) { enabledMultiThread_ = enable; }
bool VORNConverter::IsConverterUsingMultiThread() const { return usesMultiThread_; }
void VORNConverter::SetMultiThreadFlag(bool uses) { usesMultiThread_ = uses; }
bool VORNConverter::IsLastInstance() const { return lastInstance_; }
void VORNConverter::SetLastInstanceFlag(bool last) { lastInstance_ = last; }

QEBIDocument::QEBIDocument(VORNDocumentHandle document) : document_(std::move(document)) {}

VORNDocument* QEBIDocument::GetDocument() const { return document_; }

void QEBIDocument::DetachDocument(VORNDocumentHandle& document) {
    document = std::exchange(document_, VORNDocumentHandle());
}

QEBIConverter::QEBIConverter(VORNConverter* context) : context_(context) {}

void QEBIConverter::AppendOptions(QEBIOptions const& options) {
    // Options add up over calls and stay after Convert, so a second Convert on this object gets
    // them too.
    framework_detail::for_each_option(
        options, [&](VORNString const& name, VORNValue const& value) { options_.AddOption(name, value); });
}

QEBIResult QEBIConverter::Convert(QEBIDocument const& source, QEBIDocument const& target) {
    if (!context_ || !source.GetDocument() || !target.GetDocument()) return VORN_E_FAIL;
    return framework_detail::conversion::run(*context_, source.GetDocument(), target.GetDocument(), options_);
}
