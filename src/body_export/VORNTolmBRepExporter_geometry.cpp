// Curves, surfaces, points and boxes, as the exporter answers them.

#include "body_export/VORNTolmBRepExporter.h"

#include "model/ko_bodytag.h"
#include "model/ko_coedgetag.h"
#include "model/ko_edgetag.h"
#include "model/ko_entitytag.h"
#include "model/ko_facetag.h"
#include "model/ko_vertextag.h"
#include "platform/framework/documents/gk_geometry_exporter.h"
#include "platform/framework/geometry/curves.h"
#include "platform/framework/geometry/surfaces.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/queries.h"

namespace {

using Geometry = VORNGeometryExporter;

// The identifier keeps the object: callers hold on to it after they have released the geometry, and must not take the
// next object at that address for this one.
template <class Handle>
VORNIdentifier identify(Handle const& object, char const* typeTag, VORNRepresentation* owner, char const* className) {
    void* native = nullptr;
    // The handle is tested first because the call goes through it. A pointee without
    // GetNativePointer(), such as a point, is named by its own address.
    if constexpr (requires { object->GetNativePointer(); })
        native = object.IsValid() ? object->GetNativePointer() : nullptr;
    else
        native = static_cast<VORNPoint3D*>(object);
    // An empty identifier is how identify() says that there is no geometry; answer() then fails
    // and keeps nothing.
    if (!native) return {};
    return {native, typeTag, owner, className, VORNIdentifierCastHandle(new VORNKeptAlive(object))};
}

void writeCorners(VORNBox3D const& box, double* low, double* high) {
    VORNGetDoublesFromVORNPoint3D(box.low(), low);
    VORNGetDoublesFromVORNPoint3D(box.high(), high);
}

} // namespace

// Answers are kept by address, and an address may have come to serve another entity: the number tells. An entity
// without geometry is asked again each time.
template <class Make>
QEBIResult VORNTolmBRepExporter::answer(Answers& known, Id const& topology, int (*isKind)(ENTITY const*), Id& geometry,
                                        Make const& make) {
    // A bad identifier and a wrong kind of entity give different codes, and both return before
    // geometry is touched.
    if (!topology.IsValid()) return VORN_E_INVALID_ARGUMENT;
    ENTITY* const entity = entityOf(topology);
    if (!isKind(entity)) return VORN_E_FAIL;

    auto const kept = known.find(entity);
    // Suppose face 12 was answered for and deleted, and face 40 now lives at its address: the
    // lookup finds the entry, 12 differs from 40, and the surface is made anew. The new entry
    // overwrites the old one, so an address has at most one answer.
    if (kept != known.end() && kept->second.entity == entity->number()) {
        geometry = kept->second.geometry;
        return VORN_S_OK;
    }
    // Runs only when no kept answer fits. geometry is written last, so a failure leaves the
    // caller's identifier as it was.
    Id const made = make(entity);
    if (!made.IsValid()) return VORN_E_FAIL;
    known[entity] = {entity->number(), made};
    geometry = made;
    return VORN_S_OK;
}

// The identifier names geometry_ as its representation, as those of curves and pcurves do; the
// analytic surface and the vertex point name this exporter instead.
QEBIResult VORNTolmBRepExporter::GetFaceSurface(Id const& face, Id& surface) {
    return answer(faceSurfaces_, face, is_FACE, surface, [this](ENTITY* entity) {
        Gk_Surface3Handle const made = Ko_FaceTag::of(static_cast<FACE*>(entity))->GetSurface();
        return identify(made, Geometry::VORNGeometryTypeSurface, geometry_, "Gk_Surface3");
    });
}

// Kept apart from the answers of GetFaceSurface: both are looked up by the same FACE, so in one
// shared table the first answer would be handed out for the second question.
QEBIResult VORNTolmBRepExporter::GetFaceSurfaceAnalytic(Id const& face, Id& surface) {
    return answer(analyticSurfaces_, face, is_FACE, surface, [this](ENTITY* entity) {
        Gk_Surface3Handle const made = Ko_FaceTag::of(static_cast<FACE*>(entity))->GetSurfaceAnalytic();
        return identify(made, Geometry::VORNGeometryTypeSurface, this, "Ko_Surface");
    });
}

QEBIResult VORNTolmBRepExporter::GetEdgeCurve(Id const& edge, Id& curve) {
    return answer(edgeCurves_, edge, is_EDGE, curve, [this](ENTITY* entity) {
        VORNCurve3DHandle const made = Ko_EdgeTag::of(static_cast<EDGE*>(entity))->GetCurve();
        return identify(made, Geometry::VORNGeometryTypeCurve, geometry_, "VORNCurve3D");
    });
}

QEBIResult VORNTolmBRepExporter::GetCoedgePCurve(Id const& coedge, Id& pcurve) {
    return answer(coedgePCurves_, coedge, is_COEDGE, pcurve, [this](ENTITY* entity) {
        VORNCurve2DHandle const made = Ko_CoedgeTag::of(static_cast<COEDGE*>(entity))->GetPCurve();
        return identify(made, Geometry::VORNGeometryTypePCurve, geometry_, "VORNCurve2D");
    });
}

QEBIResult VORNTolmBRepExporter::GetVertexPoint(Id const& vertex, Id& point) {
    return answer(vertexPoints_, vertex, is_VERTEX, point, [this](ENTITY* entity) {
        // The point is copied to the heap because identify() needs an object with an address of
        // its own to name and keep; a local one would be gone after the call.
        VORNPoint3DHandle const made(new VORNPoint3D(Ko_VertexTag::of(static_cast<VERTEX*>(entity))->getPoint()));
        return identify(made, Geometry::VORNGeometryTypePoint, this, "Ko_Point");
    });
}

// Drops the answer kept under the identifier's native entity. A kind without a case changes
// nothing.
QEBIResult VORNTolmBRepExporter::ReleaseGeometryOfTopology(Id const& topology, int kind) {
    switch (kind) {
    case 0: vertexPoints_.erase(topology.GetNativeEntity()); break;
    case 1: edgeCurves_.erase(topology.GetNativeEntity()); break;
    case 2: coedgePCurves_.erase(topology.GetNativeEntity()); break;
    case 4: faceSurfaces_.erase(topology.GetNativeEntity()); break;
    default: break;
    }
    return VORN_E_FAIL; // nobody reads it
}

// Boxes

QEBIResult VORNTolmBRepExporter::GetBoundingBox(Id const& id, double* low, double* high) {
    if (!id.IsValid()) return VORN_E_INVALID_ARGUMENT;
    ENTITY* const entity = entityOf(id);
    if (!entity) return VORN_E_FAIL;
    VORNBox3D box;
    QEBIResult const result = Ko_EntityTag::of(entity)->GetBoundingBox(box);
    // The corners are written only for a box that was found; otherwise low and high stay as the
    // caller set them.
    if (result.IsSuccess()) writeCorners(box, low, high);
    return result;
}

// body must be a Ko_BodyTag, not a kernel entity: a void pointer carries no type to test. Null
// gives success with low and high untouched, so a caller that may pass null has to fill them
// first.
QEBIResult VORNTolmBRepExporter::GetBoundingBox(void* body, double* low, double* high) {
    if (!body) return VORN_S_OK;
    VORNBox3D box;
    static_cast<Ko_BodyTag*>(body)->GetBoundingBox(box);
    writeCorners(box, low, high);
    return VORN_S_OK;
}

// lump is read as a Ko_EntityTag; null is treated as it is for a body.
QEBIResult VORNTolmBRepExporter::GetBoundingBoxOfLump(void* lump, double* low, double* high) {
    if (!lump) return VORN_S_OK;
    VORNBox3D box;
    static_cast<Ko_EntityTag*>(lump)->GetBoundingBox(box);
    writeCorners(box, low, high);
    return VORN_S_OK;
}

// Here the pointer is a kernel ENTITY, unlike the views that the two box questions above take. id
// is written only when the kernel has given a number.
QEBIResult VORNTolmBRepExporter::GetPersistentIdentifier(void* entity, unsigned long& id) const {
    int number = -1;
    if (!entity || !api_get_entity_id(static_cast<ENTITY*>(entity), number).ok()) return VORN_E_FAIL;
    id = static_cast<unsigned long>(number);
    return VORN_S_OK;
}
