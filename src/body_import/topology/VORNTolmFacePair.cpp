#include "body_import/topology/VORNTolmFacePair.h"

#include <vector>

#include "body_import/entity_making.h"
#include "body_import/source_walk.h"
#include "body_import/topology/VORNTolmBRepCreator.h"
#include "geometry_import/VORNTolmGeometryImporter.h"
#include "model/ko_facetag.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/framework/geometry/kinds.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"

void VORNTolmFacePair::initSecond() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = creator->GetBRep();
    FACE* const face = GetEntity();
    if (!source) return;

    std::vector<LOOP*> loops;
    forEachPart(*source, SourceParts::loopsOfFace, GetSource(), [&](VORNIdentifier const& id) {
        LOOP* const loop = creator->GetLoop(id);
        if (!loop || loop->face()) return; // a source may list it twice
        loop->set_face(face);
        loops.push_back(loop);
    });
    detail::set_parts(face, loops);
}

namespace {

// Whether the source's normal is the one that the kernel's surface has. Of tori, a source speaks for its own
// parameters.
bool hasKernelNormal(VORNGeometryExporter& geometry, VORNIdentifier const& surface) {
    double uFrom = 1.0, uScale = 1.0, uShift = 0.0, vFrom = 1.0, vScale = 1.0, vShift = 0.0;
    bool sense = true;
    int type = VORNSurfaceNone;
    geometry.GetSurfaceParameterization(surface, uFrom, uScale, uShift, vFrom, vScale, vShift, sense);
    geometry.GetSurfaceType(surface, type);
    bool const isTurned =
        type == VORNSurfaceTorus && !Gk_BiLinMap{uFrom, uScale, uShift, vFrom, vScale, vShift}.isForward();
    return sense != isTurned;
}

// To the letter, by the importer that all faces share. False: no surface. Its spheres stand upright, but the seam of a
// face runs between the source's poles.
bool convertSurface(FACE* face, VORNIdentifier const& id, VORNBRepExporter& source, VORNGeometryExporter& geometry,
                    VORNTolmGeometryImporter* converter) {
    VORNIdentifier surfaceId;
    SURFACE* surface = nullptr;
    if (!converter || !source.GetFaceSurface(id, surfaceId).IsSuccess() || !surfaceId.IsValid()) return false;
    int type = VORNSurfaceNone;
    geometry.GetSurfaceType(surfaceId, type);
    if (type == VORNSurfaceSphere) return false;
    if (!converter->ConvertSurface(surfaceId, surface).IsSuccess() || !surface) return false;
    face->set_geometry(surface); // before the source can throw
    bool sameSense = true;
    source.GetFaceSurfaceOrientation(id, sameSense); // the flag alone tells
    face->set_sense(sameSense == hasKernelNormal(geometry, surfaceId) ? 0 : 1);
    return true;
}

} // namespace

void VORNTolmFacePair::fixEntity() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = creator->GetBRep();
    FACE* const face = GetEntity();
    VORNGeometryExporter* const geometry = source ? geometryOf(*source) : nullptr;
    if (!geometry) return;

    // The default importer can't serve faces on all kinds of surfaces. The others would be lost, so they take the usual
    // road.
    if (!convertSurface(face, GetSource(), *source, *geometry, creator->GetConverter())) {
        Gk_SurfApproxInfoHandle approximation;
        Gk_BiLinMap map;
        Ko_FaceTag::of(face)->addSurface(GetSource(), source, creator->GetMorph(), &approximation, &map);
        if (face->geometry()) creator->TakeTraces(GetSource(), face, map);
    }
    creator->TransferAliasAttributes(GetSource(), face);
}

void VORNTolmFacePair::fixEntity2() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = creator->GetBRep();
    FACE* const face = GetEntity();
    if (!source) return;

    turnLoopsInMirror(face, creator->GetMorph());
    bool withShell = true;
    if (source->GetFaceShellOrientation(GetSource(), withShell).IsSuccess() && !withShell) api_reverse_face(face);
}
