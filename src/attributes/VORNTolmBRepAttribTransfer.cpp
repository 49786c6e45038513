/*
 * Stores what the import knows about its bodies and faces as attributes on the entities
 * themselves, and reads it back from there. Nothing is held outside the model, so the calls share
 * no state and a reader depends only on the mark having been set before. Texts, the plane mark and
 * analytic surfaces go through one helper that turns away null and dead entities; the marks for
 * free geometry go through Ko_AttribTransfer.
 */
#include "attributes/VORNTolmBRepAttribTransfer.h"

#include "attributes/analytic_surface_attrib.h"
#include "model/ko_bodytag.h"
#include "model/named_attributes.h"
#include "model/walks.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/framework/base/text.h"
#include "platform/framework/documents/attribute_exporter.h"
#include "platform/framework/documents/identifier.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/named_attrib.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// The value 1 is never looked at again: the IsFree queries ask only whether the attribute is
// present, so writing 0 would not clear a mark.
void mark(BODY* body, char const* name) { Ko_AttribTransfer::SetIntegerAttrib(body, name, 1, true, 2, 1, 1, 2); }

// Hangs one more attribute on a living entity, which owns it. What the kernel refuses it reports by itself.
template <class Attribute, class... Values>
bool attach(ENTITY* entity, Values... values) {
    return entity && !entity->dead() && api_block([&] { new Attribute(entity, values...); }).ok();
}

bool attachText(ENTITY* entity, char const* name, VORNString const& text) {
    VORNStringAsciiCharUtil const narrow(text);
    // The cast matters: attach deduces its parameter types and would otherwise hand the converter
    // object itself to the attribute.
    if (!text.isEmpty()) attach<ATTRIB_GEN_STRING>(entity, name, static_cast<char const*>(narrow), 1, 1, 1, 2);
    return true;
}

// The face itself or the only one of a body; else null.
ENTITY* singleFace(ENTITY* entity) {
    if (is_FACE(entity)) return entity;
    if (!is_BODY(entity) || !Ko_BodyTag::of(static_cast<BODY*>(entity))->isTrimBody()) return nullptr;
    ENTITY_LIST const faces = found(api_get_faces, entity); // a trim body may have more of them in further shells
    // With no face or with two there is no single answer, so the body counts as having none.
    return faces.count() == 1 ? faces[0] : nullptr;
}

} // namespace

void VORNTolmBRepAttribTransfer::SetFreeSurface(BODY* body) { mark(body, Ko_AttribName::FreeSurface); }
void VORNTolmBRepAttribTransfer::SetFreeCurve(BODY* body) { mark(body, Ko_AttribName::FreeCurve); }
void VORNTolmBRepAttribTransfer::SetFreePoint(BODY* body) { mark(body, Ko_AttribName::FreePoint); }

bool VORNTolmBRepAttribTransfer::IsFreeSurface(BODY* body) {
    return Ko_AttribTransfer::IsAttribPresent(body, Ko_AttribName::FreeSurface);
}
bool VORNTolmBRepAttribTransfer::IsFreeCurve(BODY* body) {
    return Ko_AttribTransfer::IsAttribPresent(body, Ko_AttribName::FreeCurve);
}
bool VORNTolmBRepAttribTransfer::IsFreePoint(BODY* body) {
    return Ko_AttribTransfer::IsAttribPresent(body, Ko_AttribName::FreePoint);
}

bool VORNTolmBRepAttribTransfer::SetPSETIndentifier(ENTITY* entity, VORNString& id) {
    return attachText(entity, Ko_AttribName::PointSet, id);
}
bool VORNTolmBRepAttribTransfer::SetMDIIndentifier(ENTITY* entity, VORNString& id) {
    return attachText(entity, Ko_AttribName::DirectedPointSet, id);
}

bool VORNTolmBRepAttribTransfer::GetPlaneUnboundedness(ENTITY* entity) {
    int mark = 0;
    // Unlike the marks for free geometry, this one counts by its value: an attribute holding 0
    // reads as bounded.
    return ko_named_value(singleFace(entity), Ko_AttribName::UnboundedPlane, mark) && mark == 1;
}

// The mark goes on the very entity given, whereas GetPlaneUnboundedness looks on faces only, so
// pass the face and not its body.
bool VORNTolmBRepAttribTransfer::SetPlaneUnboundedness(ENTITY* entity) {
    return attach<ATTRIB_GEN_INTEGER>(entity, Ko_AttribName::UnboundedPlane, 1, 2, 1, 1, 2);
}

bool VORNTolmBRepAttribTransfer::transferPlaneUnboundedness(ENTITY* created, VORNIdentifier const& source,
                                                            VORNAttributeExporter* exporter) {
    if (!created || !source.IsValid() || !exporter) return false;
    bool unbounded = false;
    // A source that gives no answer counts as bounded. The true below says that the arguments were
    // there, not that a mark was set.
    if (exporter->GetPlaneUnboundedness(source, unbounded) == VORN_S_OK && unbounded) SetPlaneUnboundedness(created);
    return true;
}

bool VORNTolmBRepAttribTransfer::setAnalyticSurface(ENTITY* entity, ENTITY* surface) {
    // Null passes and leaves an attribute without a surface; a dead surface or another kind of
    // entity attaches nothing and gives false.
    bool const usable = !surface || (is_SURFACE(surface) && !surface->dead()); // readers take it for one
    return usable && attach<ATTRIB_ANALYT_SURF>(entity, surface);
}

bool VORNTolmBRepAttribTransfer::getAnalyticSurface(ENTITY* entity, ENTITY*& surface) {
    auto const* const kept = static_cast<ATTRIB_ANALYT_SURF*>(find_attrib(entity, ATTRIB_ANALYT_SURF_TYPE));
    // The output is overwritten in either case, so a null surface has two meanings, and only the
    // result tells "nothing kept" from "kept without a surface".
    surface = kept ? kept->surface() : nullptr;
    return kept;
}
