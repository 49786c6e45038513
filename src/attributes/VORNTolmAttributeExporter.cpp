/*
 * Answers questions about colour, line font, numbers, names and unbounded geometry from what is
 * noted on kernel entities. A query turns its identifier into an entity through entityOf, reads
 * the matching attribute and tells by its result whether there was one. GetColor also climbs to
 * the owners when an entity has no colour itself. GetAlias hands out an array that the caller has
 * to give back through ReleaseAlias.
 */
#include "attributes/VORNTolmAttributeExporter.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "model/named_attributes.h"
#include "model/walks.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/tolm_document.h"
#include "platform/kernel/entities/colour_attrib.h"
#include "platform/kernel/entities/solid.h"

VORNTolmAttributeExporter::VORNTolmAttributeExporter(Ko_DocumentTag* document) : document_(document) {}

VORNTolmAttributeExporter::~VORNTolmAttributeExporter() = default;

ENTITY* VORNTolmAttributeExporter::entityOf(Id const& id) { return VORNTolmEntityUtils::GetEntity(id); }

// The way back from entityOf, needed where GetColor asks itself about an owner.
VORNIdentifier VORNTolmAttributeExporter::idOf(ENTITY* entity) {
    Id id;
    id.SetNativeEntity(VORNTolmEntityUtils::GetIdentifier(entity));
    return id;
}

// Colours.

namespace {

// An index beats an own red, green and blue, and these beat a material.
std::optional<rgb_color> ownColour(ENTITY const* entity) {
    // Indices wrap at 8, and the absolute value keeps negative ones in range: 10 gives 2, -3 gives
    // 3.
    if (ATTRIB const* const found = find_attrib(entity, get_ATTRIB_TSL_TYPE(), ATTRIB_COL_TYPE))
        return rgb_color(std::abs(static_cast<ATTRIB_COL const*>(found)->color() % 8));
    if (ATTRIB const* const found = find_attrib(entity, ATTRIB_ST_TYPE, ATTRIB_RGB_TYPE))
        return static_cast<ATTRIB_RGB const*>(found)->color();
    double red = 0.0, green = 0.0, blue = 0.0;
    ATTRIB const* const found = find_attrib(entity, ATTRIB_RH_TYPE, ATTRIB_RENDER_TYPE);
    // A material that yields no colour counts as none at all, so the caller goes on to the owner.
    if (!found || !rh_get_material_color(static_cast<ATTRIB_RENDER const*>(found)->material(), red, green, blue))
        return std::nullopt;
    return rgb_color(red, green, blue);
}

// The edges and vertices of a face don't show its colour, those of a wire do.
bool takesOwnersColour(ENTITY* entity) {
    if (!is_EDGE(entity) && !is_VERTEX(entity)) return true;
    // An edge or vertex without a wire is taken to bound faces, and the search for its colour ends
    // here.
    return found(api_get_wires, entity).count() != 0;
}

} // namespace

QEBIResult VORNTolmAttributeExporter::GetColor(Id const& id, double* rgba) {
    ENTITY* const entity = entityOf(id);
    if (!entity) return VORN_E_INVALID_ARGUMENT;
    if (std::optional<rgb_color> const colour = ownColour(entity)) {
        rgba[0] = colour->red();
        rgba[1] = colour->green();
        rgba[2] = colour->blue();
        // The fourth number is 0 for every colour found. When none is found, rgba stays as the
        // caller left it.
        rgba[3] = 0.0;
        return VORN_S_OK;
    }
    // Climbs one owner at a time until a colour turns up. A failure further up comes out as
    // VORN_E_ERROR, so VORN_E_INVALID_ARGUMENT is left for an id that has no entity.
    bool const isOwners = takesOwnersColour(entity) && GetColor(idOf(entity->owner()), rgba).IsSuccess();
    return isOwners ? VORN_S_OK : VORN_E_ERROR;
}

// Lines.

QEBIResult VORNTolmAttributeExporter::GetLineFont(Id const& id, int& font) {
    ENTITY const* const entity = entityOf(id);
    // The generic font wins: the other name is asked only where that one is missing.
    bool const known = ko_named_value(entity, Ko_AttribName::GenericLineFont, font) ||
                       ko_named_value(entity, Ko_AttribName::LineFont, font);
    return known ? VORN_S_OK : VORN_E_ERROR;
}

QEBIResult VORNTolmAttributeExporter::GetLineStyle(Id const& id, VORN_Attribute_Line_Font& font,
                                                   VORN_Attribute_Line_Cap&, VORN_Attribute_Line_Cap&,
                                                   VORN_Attribute_Line_Join&, VORN_Attribute_Line_Cap&,
                                                   VORN_Attribute_Line_Cap&) {
    // Without a font the caller gets code 0 along with the error, so the result has to be checked
    // before font is used. Caps and joins are left untouched.
    int code = 0;
    QEBIResult const result = GetLineFont(id, code);
    font = static_cast<VORN_Attribute_Line_Font>(code);
    return result;
}

// These four answer VORN_E_ERROR for every entity and leave their output as it was.
QEBIResult VORNTolmAttributeExporter::GetLineWeight(Id const&, int&) { return VORN_E_ERROR; }
QEBIResult VORNTolmAttributeExporter::GetFillPattern(Id const&, VORN_Attribute_Fill_Pattern&) { return VORN_E_ERROR; }
QEBIResult VORNTolmAttributeExporter::GetPenPattern(Id const&, VORN_Attribute_Pen_Pattern&) { return VORN_E_ERROR; }
QEBIResult VORNTolmAttributeExporter::GetOverlapControl(Id const&, VORN_Attribute_Overlap_Control&) {
    return VORN_E_ERROR;
}

// Numbers and aliases.

QEBIResult VORNTolmAttributeExporter::GetID(Id const& id, int& value) {
    return Ko_AttribTransfer::getID(entityOf(id), value) ? VORN_S_OK : VORN_E_FAIL;
}

// Differs from GetID in more than case: the type of value picks the getID that fills a string.
QEBIResult VORNTolmAttributeExporter::GetId(Id const& id, VORNString& value) {
    return Ko_AttribTransfer::getID(entityOf(id), value) ? VORN_S_OK : VORN_E_FAIL;
}

// Reads the one attribute called Alias, while GetAlias below collects those called Name.
QEBIResult VORNTolmAttributeExporter::GetAlias2(Id const& id, VORNString& alias) {
    ENTITY const* const entity = entityOf(id);
    if (!entity) return VORN_E_INVALID_ARGUMENT;
    return ko_named_value(entity, Ko_AttribName::Alias, alias) ? VORN_S_OK : VORN_E_FAIL;
}

// The names of an entity are its aliases. Wide ones count only where no narrow text of any name stands beside them.
QEBIResult VORNTolmAttributeExporter::GetAlias(Id const& id, Id&, Id&, int& count, VORNString*& names) {
    // Reset before the first return, so that a failed call leaves zero and null behind.
    count = 0;
    names = nullptr;
    ENTITY const* const entity = entityOf(id);
    if (!entity) return VORN_E_INVALID_ARGUMENT;

    int const kind = find_attrib(entity, ATTRIB_GEN_STRING_TYPE) ? ATTRIB_GEN_STRING_TYPE : ATTRIB_GEN_WSTRING_TYPE;
    VORNDynamicArray<VORNString> found;
    VORNString name;
    // An entity may carry several attributes of this name, and each one that fits becomes an
    // alias.
    for (auto* each = find_named_attribute(entity, Ko_AttribName::Name); each; each = find_next_named_attribute(each))
        if (each->identity() == kind && ko_attribute_text(each, name)) found.add(name);
    // Tested before the allocation, so a failure leaves nothing to release.
    if (found.count() == 0) return VORN_E_FAIL;

    count = found.count();
    names = new VORNString[found.count()]; // the caller's, until ReleaseAlias
    std::copy(found.begin(), found.end(), names);
    return VORN_S_OK;
}

// Geometry without bounds.

QEBIResult VORNTolmAttributeExporter::GetSurfaceUnboundedness(Id const& id, bool& unbounded) {
    // Starts at 0, so a surface without the mark comes out as bounded; only the result tells it
    // from one whose mark is 0.
    int mark = 0;
    bool const known = ko_named_value(entityOf(id), Ko_AttribName::UnboundedSurface, mark);
    unbounded = mark != 0;
    return known ? VORN_S_OK : VORN_E_ERROR;
}

QEBIResult VORNTolmAttributeExporter::GetPlaneUnboundedness(Id const& id, bool& unbounded) {
    ENTITY* const entity = entityOf(id);
    if (!is_BODY(entity) && !is_FACE(entity)) return VORN_E_FAIL;
    unbounded = VORNTolmBRepAttribTransfer::GetPlaneUnboundedness(entity);
    // Success means only that the question suits the entity; unlike with surfaces, the answer is
    // in unbounded alone.
    return VORN_S_OK;
}
