/*
 * Tags created entities with a pointer to their source object, and uses that tag to ask the
 * exporter for the object's other names. An exporter has to be set first, or neither step does
 * anything; publisher and context are passed along with each lookup. Because the tag stays on the
 * entity, the names can be fetched later from the entity alone.
 */
#include "attributes/VORNTolmAliasAttributeImporter.h"

#include "foundation/options.h"
#include "model/named_attributes.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/base/option_names.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/runtime/blocks.h"

VORNTolmAliasAttributeImporter::VORNTolmAliasAttributeImporter() { CheckEnabled(); }
// The members keep their defaults and CheckEnabled isn't called, so disabled_ stays true until
// someone calls it.
VORNTolmAliasAttributeImporter::VORNTolmAliasAttributeImporter(VORNTolmAliasAttributeImporter&) {}
VORNTolmAliasAttributeImporter::~VORNTolmAliasAttributeImporter() = default;

QEBIResult VORNTolmAliasAttributeImporter::CheckEnabled() {
    // The present state serves as fallback: with disabled_ true and no option set, optionValue
    // gets false and disabled_ stays true.
    disabled_ =
        !optionValue(VORNInternalOptionManager::GetOption(VORNOptionName::XTolm_UseAttributeImporter), !disabled_);
    return VORN_S_OK;
}

QEBIResult VORNTolmAliasAttributeImporter::SetAttributeExporter(VORNAttributeExporter* exporter) {
    exporter_ = exporter;
    return exporter ? VORN_S_OK : VORN_E_FAIL;
}

QEBIResult VORNTolmAliasAttributeImporter::SetPublisher(VORNIdentifier const& publisher) {
    publisher_ = publisher;
    return VORN_S_OK;
}

QEBIResult VORNTolmAliasAttributeImporter::SetContext(VORNIdentifier const& context) {
    context_ = context;
    return VORN_S_OK;
}

QEBIResult VORNTolmAliasAttributeImporter::TransferAlias(VORNIdentifier const& source, VORNIdentifier& target) {
    // Only this form obeys the option; tagging alone and the lookup by entity work regardless.
    if (disabled_) return VORN_S_OK;
    ENTITY* const entity = VORNTolmEntityUtils::GetEntity(target);
    // The tag comes first because the lookup reads it back from the entity. The result speaks of
    // the tag alone, and the lookup runs even if tagging failed.
    QEBIResult const result = SetSourceAttribute(source, entity);
    TransferAlias(entity);
    return result;
}

QEBIResult VORNTolmAliasAttributeImporter::SetSourceAttribute(VORNIdentifier const& source, ENTITY* entity) {
    void* object = nullptr;
    if (!exporter_ || !entity || !exporter_->GetNativePointer(source, object).IsSuccess() || !object)
        return VORN_E_FAIL;
    outcome const result =
        api_block([&] { new VORN_SOURCE_OBJECT_ATTRIB(entity, Ko_AttribName::SourceEntity, object, 1, 1, 1, 2); });
    return result.ok() ? VORN_S_OK : VORN_E_FAIL;
}

namespace {

// The source's own object, by which its exporter knows the entity; an empty identifier when nothing tells.
VORNIdentifier sourceOf(ENTITY* entity) {
    VORNIdentifier source;
    ATTRIB_GEN_NAME* found = nullptr;
    api_find_named_attribute(entity, Ko_AttribName::SourceEntity, found);
    // Another class of attribute may bear the same name, and the cast below would then be wrong.
    if (!found || found->identity() != VORN_SOURCE_OBJECT_ATTRIB_TYPE) return source;
    source.SetNativeEntity(static_cast<VORN_SOURCE_OBJECT_ATTRIB*>(found)->value());
    if (is_BODY(entity)) source.SetClassName("body");
    return source;
}

} // namespace

QEBIResult VORNTolmAliasAttributeImporter::TransferAlias(ENTITY* entity) {
    if (!exporter_ || !entity) return VORN_S_OK;
    VORNIdentifier const source = sourceOf(entity);
    int count = 0;
    VORNString* aliases = nullptr;
    if (!source.IsValid() || !exporter_->GetAlias(source, publisher_, context_, count, aliases).IsSuccess())
        return VORN_S_OK;
    for (int i = 0; aliases && i < count; ++i)
        if (!aliases[i].isEmpty())
            api_add_generic_named_attribute(entity, Ko_AttribName::Alias, VORNStringAsciiCharUtil(aliases[i]), 1, 1, 1,
                                            2);
    // The array is the exporter's and goes back only after the last name has been read; a return
    // inside the loop would skip this.
    exporter_->ReleaseAlias(count, aliases);
    return VORN_S_OK;
}
