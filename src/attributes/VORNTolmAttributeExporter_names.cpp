// Names and looks, as the attribute exporter tells them; also those of older models.

#include "attributes/VORNTolmAttributeExporter.h"

#include "foundation/options.h"
#include "model/named_attributes.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/entities/collection.h"

using namespace Ko_AttribName;

// What other software writes comes first under its generic name, then what the import wrote, then, on request, the
// names that old models have.

namespace {

template <class Value>
bool readOld(ENTITY const* entity, char const* old, Value& value) {
    return optionValue(Ko_OptionDoc::TranslateOldTolmGenericAttributes) && ko_named_value(entity, old, value);
}

template <class Value>
bool read(ENTITY const* entity, char const* generic, char const* own, char const* old, Value& value) {
    return ko_named_value(entity, generic, value) || ko_named_value(entity, own, value) || readOld(entity, old, value);
}

} // namespace

// The layer group that the entity is on stands between our own name and the old one.
QEBIResult VORNTolmAttributeExporter::GetLayer(Id const& id, int& number) {
    ENTITY const* const entity = entityOf(id);
    if (!entity) return VORN_E_INVALID_ARGUMENT;
    number = 0;
    if (ko_named_value(entity, GenericLayer, number) || ko_named_value(entity, Layer, number)) return VORN_S_OK;
    QEBGROUP* group = nullptr;
    if (GetLayer(id, group).IsSuccess()) return GetID(idOf(group), number);
    return readOld(entity, OldLayer, number) ? VORN_S_OK : VORN_E_FAIL;
}

QEBIResult VORNTolmAttributeExporter::GetName(Id const& id, VORNString& name) {
    ENTITY const* const entity = entityOf(id);
    if (!entity) return VORN_E_INVALID_ARGUMENT;
    return read(entity, GenericName, Name, OldName, name) ? VORN_S_OK : VORN_E_ERROR;
}

QEBIResult VORNTolmAttributeExporter::GetThickness(Id const& id, double& thickness) {
    ENTITY const* const entity = entityOf(id);
    if (!entity) return VORN_E_ERROR;
    thickness = -1.0;
    return read(entity, GenericThickness, Thickness, OldThickness, thickness) ? VORN_S_OK : VORN_E_ERROR;
}

QEBIResult VORNTolmAttributeExporter::GetPick(Id const& id, bool& pickable) {
    ENTITY const* const entity = entityOf(id);
    if (!entity) return VORN_E_ERROR;
    int flag = 0;
    bool const known = read(entity, GenericPick, Pick, OldPick, flag);
    pickable = flag != 0;
    return known ? VORN_S_OK : VORN_E_ERROR;
}

// What nobody has hidden is visible.
QEBIResult VORNTolmAttributeExporter::GetShow(Id const& id, bool& visible) {
    ENTITY const* const entity = entityOf(id);
    if (!entity) return VORN_E_ERROR;
    int flag = 1;
    read(entity, GenericShow, Show, OldShow, flag);
    visible = flag != 0;
    return VORN_S_OK;
}

QEBIResult VORNTolmAttributeExporter::GetLineType(Id const& id, int& type) {
    return read(entityOf(id), GenericLineType, LineType, OldLineType, type) ? VORN_S_OK : VORN_E_ERROR;
}
