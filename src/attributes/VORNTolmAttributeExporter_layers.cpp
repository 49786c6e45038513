// Layers, as the attribute exporter tells them.

#include "attributes/VORNTolmAttributeExporter.h"

#include "foundation/options.h"
#include "model/groups.h"
#include "model/ko_doctag.h"
#include "model/named_attributes.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/entities/collection.h"

// The layer of an entity.

namespace {

// An entity can sit in several collections at once, each tied to it by its own attribute, so the
// whole chain is walked. Selection sets and layer filters are groups as well; isLayer tells them
// apart, and the first layer met wins.
QEBGROUP* ownLayer(ENTITY const* entity) {
    for (ATTRIB const* each = find_attrib(entity, ATTRIB_QEBCOLLECTION_TYPE); each;
         each = find_next_attrib(each, ATTRIB_QEBCOLLECTION_TYPE)) {
        QEBCOLLECTION* const collection = static_cast<ATTRIB_QEBCOLLECTION const*>(each)->collection();
        if (is_QEBGROUP(collection) && Ko_AttribTransfer::isLayer(collection))
            return static_cast<QEBGROUP*>(collection);
    }
    return nullptr;
}

} // namespace

QEBIResult VORNTolmAttributeExporter::GetLayer(Id const& id, QEBGROUP*& group) const {
    bool const ownersToo = optionValue(Ko_OptionDoc::SearchLayersThruMultipleLevels, true);
    // With the option on, the owners follow one by one, so the nearest layer wins: a face without
    // one gets that of its body, unless an owner in between has its own. An identifier without an
    // entity skips the loop and fails.
    for (ENTITY const* entity = entityOf(id); entity; entity = ownersToo ? entity->owner() : nullptr)
        if (QEBGROUP* const layer = ownLayer(entity)) {
            group = layer;
            return VORN_S_OK;
        }
    return VORN_E_FAIL;
}

QEBIResult VORNTolmAttributeExporter::GetLayerName(Id const& id, VORNString& name) const {
    // Only the entity's own attribute counts here, not one of its owners. A layer group without a
    // name passes on the error of GetName.
    if (ko_named_value(entityOf(id), Ko_AttribName::LayerName, name)) return VORN_S_OK;
    QEBGROUP* group = nullptr;
    return GetLayer(id, group).IsSuccess() ? self().GetName(idOf(group), name) : VORN_E_FAIL;
}

QEBIResult VORNTolmAttributeExporter::GetLayerColor(Id const& id, double* rgba) const {
    QEBGROUP* group = nullptr;
    return GetLayer(id, group).IsSuccess() ? self().GetColor(idOf(group), rgba) : VORN_E_FAIL;
}

// A layer that never got the mark answers too, and leaves the flag as it was.
QEBIResult VORNTolmAttributeExporter::GetLayerState(Id const& id, bool& current) const {
    QEBGROUP* group = nullptr;
    QEBIResult const result = GetLayer(id, group);
    Ko_AttribTransfer::getCurrent(group, current);
    return result;
}

// A layer by its number.

bool VORNTolmAttributeExporter::GetLayer(int number, QEBGROUP*& group) const {
    // The map serves only an exporter without a document, such as the one that
    // VORNTolmDocFeatureExporter fills in DoPreProcess.
    if (!document_) return layers_.Get(number, group);
    group = nullptr;
    return findGroupById(number, document_->GetLayers(), group);
}

QEBIResult VORNTolmAttributeExporter::GetLayerName(int number, VORNString& name) const {
    QEBGROUP* group = nullptr;
    return GetLayer(number, group) ? self().GetName(idOf(group), name) : VORN_E_FAIL;
}

QEBIResult VORNTolmAttributeExporter::GetLayerColor(int number, double* rgba) const {
    QEBGROUP* group = nullptr;
    return GetLayer(number, group) ? self().GetColor(idOf(group), rgba) : VORN_E_FAIL;
}

QEBIResult VORNTolmAttributeExporter::GetLayerState(int number, bool& current) const {
    QEBGROUP* group = nullptr;
    // Here getCurrent must succeed too, while the query by identifier goes by GetLayer alone.
    return GetLayer(number, group) && Ko_AttribTransfer::getCurrent(group, current) ? VORN_S_OK : VORN_E_FAIL;
}

// Replaces the whole earlier map. The groups are borrowed, so set it anew when they change.
void VORNTolmAttributeExporter::SetLayerMap(VORNHashMap<int, QEBGROUP*>& map) { layers_ = map; }
