/*
 * Gives one source face its kernel FACE in three steps: loops are chained on, surface and
 * attributes attached, and finally loops and face turned where the morph or the shell demands it.
 * Each step fetches creator, source and face anew and does nothing if one is missing. The order
 * matters: fixEntity2 reverses the loops that initSecond chained, and flips the sense that
 * convertSurface would otherwise overwrite.
 */
#include "body_import/VORNTolmFacePair.h"

#include "body_import/VORNTolmBRepCreator.h"
#include "body_import/VORNTolmBRepImporter.h"
#include "body_import/edge_making.h"
#include "body_import/source_walk.h"
#include "foundation/options.h"
#include "geometry_import/VORNTolmGeometryImporter.h"
#include "model/ko_facetag.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/modelling/editing.h"

void VORNTolmFacePair::initSecond() {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = GetBRep();
    FACE* const face = GetEntity();
    if (!creator || !source || !face) return;

    LOOP* last = nullptr;
    forEachPart(*source, SourceParts::loopsOfFace, GetSource(), [&](VORNIdentifier const& id) {
        LOOP* const loop = creator->GetLoop(id);
        // The back pointer set below marks a loop as taken. Without this test, a loop listed twice
        // in a row would become its own next, and the chain would never end.
        if (!loop || loop->face()) return; // a source may list it twice
        loop->set_face(face);
        if (last)
            last->set_next(loop);
        else
            face->set_loop(loop);
        last = loop;
    });
}

namespace {

// To the letter, by the importer that all faces share. False: no surface.
bool convertSurface(FACE* face, VORNIdentifier const& id, VORNBRepExporter& source, VORNTolmBRepImporter* importer) {
    VORNTolmGeometryImporter* const converter = importer ? importer->GetGeometryImporter() : nullptr;
    VORNIdentifier surfaceId;
    SURFACE* surface = nullptr;
    if (!converter || !source.GetFaceSurface(id, surfaceId).IsSuccess()) return false;
    if (!converter->ConvertSurface(surfaceId, surface).IsSuccess() || !surface) return false;
    bool sameSense = true;
    source.GetFaceSurfaceOrientation(id, sameSense); // the flag alone tells
    face->set_geometry(surface);
    // Sense 0 runs with the surface and 1 against it. If the source leaves the flag alone, it is
    // still true and the face gets 0.
    face->set_sense(sameSense ? 0 : 1);
    return true;
}

} // namespace

void VORNTolmFacePair::fixEntity() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = GetBRep();
    FACE* const face = GetEntity();
    if (!creator || !source || !face || !geometryOf(*source)) return;

    if (optionValue(Ko_OptionDoc::UseDefaultGeomImporter))
        convertSurface(face, GetSource(), *source, creator->GetBRepImporter());
    else
        Ko_FaceTag::of(face)->attachSurface(GetSource(), source, creator->GetMorph());
    creator->TransferAliasAttributes(GetSource(), face);
}

void VORNTolmFacePair::fixEntity2() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = GetBRep();
    FACE* const face = GetEntity();
    if (!creator || !source || !face) return;

    turnLoopsInMirror(face, creator->GetMorph());
    // Only a successful answer of false turns the face; a source that can't answer counts as
    // agreeing with its shell.
    bool withShell = true;
    if (source->GetFaceShellOrientation(GetSource(), withShell).IsSuccess() && !withShell) api_reverse_face(face);
}
