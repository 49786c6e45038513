#pragma once

#include "platform/framework/documents/identifier.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"
#include "model/ko_cocoontag.h"

class FACE;
class Gk_ImportContext;
class SURFACE;
class VORNBRepExporter;
class VORNGeometryExporter;
class VORNTolmBRepImporter;
class surface;

// Builds faces one by one and makes sheet bodies of them.
//
// No two faces share an edge or a vertex, even where the source's do, and nothing is sewn. A face that can't be made
// is answered by null or an empty array.
//
//     Ko_BaseStitchCreator creator(cocoon, context, importer);
//     for (VORNIdentifier const& face : faces) creator.CreateFace(face, source);
//     creator.MakeSheets();                                   // now the cocoon holds the bodies
class VORN_TOLM_EXPORT Ko_BaseStitchCreator {
public:
    Ko_BaseStitchCreator(Ko_CocoonTagHandle cocoon, Gk_ImportContext* context, VORNTolmBRepImporter* importer);
    ~Ko_BaseStitchCreator();                                   // deletes the faces that came into no body
    Ko_BaseStitchCreator(Ko_BaseStitchCreator const&) = delete;
    Ko_BaseStitchCreator& operator=(Ko_BaseStitchCreator const&) = delete;

    // Faces for the sheets: as the source has them, with their trims repaired, or without loops: all of the surface, of a plane
    // a square.
    FACE* CreateFace(VORNIdentifier const& face, VORNBRepExporter* source);
    VORNDynamicArray<FACE*> CreateSheets(VORNIdentifier const& face, VORNBRepExporter* source);
    FACE* CreateFaceFromFreeFaceSurface(VORNIdentifier const& face, VORNBRepExporter* source);
    FACE* CreateFaceFromPlane(SURFACE* plane, double size);

    // Faces for the caller alone, of the whole surface; on a plane a square of that size.
    FACE* CreateFaceFromFreeSurface(VORNGeometryExporter* geometry, VORNIdentifier const& surface);
    FACE* CreateFaceFromSurface(surface const* shape, double size);

    void MakeSheets();                                         // replaces the container's bodies; null where one failed
    Ko_CocoonTagHandle getCocoon() const { return _cocoon; }

private:
    FACE* keep(FACE* made);                                    // for the sheets; null: nothing

    Ko_CocoonTagHandle      _cocoon;
    Gk_ImportContext*       _context;                          // not owned, may be null
    VORNDynamicArray<FACE*> _faces;                            // in the order of making
    VORNTolmBRepImporter*   _importer;                         // not owned, may be null
};
