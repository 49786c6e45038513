// Faces of whole or free surfaces.

#include "body_import/sheet_making.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "body_import/VORNTolmBRepImporter.h"
#include "body_import/entity_making.h"
#include "body_import/source_walk.h"
#include "foundation/options.h"
#include "geometry_import/VORNTolmGeometryImporter.h"
#include "geometry_import/surfaces/VORNTolmSurfaceImporter.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/framework/documents/links.h"
#include "platform/framework/geometry/kinds.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/runtime/blocks.h"

using Id = VORNIdentifier;

namespace {

// next chains loops into the list that a FACE is built with, so two apexes give two loops.
LOOP* apexLoop(QEBposition const& apex, LOOP* next = nullptr) {
    return new LOOP(makePointCoedge(new VERTEX(new APOINT(apex))), next);
}

// A torus that meets itself does so at its apexes.
LOOP* apexLoops(torus const& shape) {
    // With major radius 5 and minor 3 the tube clears the axis and the face needs no loops. With
    // major 3 and minor 5 it crosses the axis at 4 from the centre, as 25 - 9 is 16, and gets two
    // point loops; equal radii give one, at the centre.
    if (shape.major_radius >= std::fabs(shape.minor_radius) + QEBresabs) return nullptr;
    double const distance = shape.apex_dist();
    if (distance < QEBresabs) return apexLoop(shape.centre);
    QEBvector const way = distance * shape.normal;
    return apexLoop(shape.centre + way, apexLoop(shape.centre - way));
}

FACE* squareOn(plane const& shape, double size) {
    FACE* made = nullptr;
    api_face_plane(shape.root, size, size, &shape.normal, made);
    return made;
}

// Cylinders and cones have no end. The box keeps the kernel from looking for one.
FACE* endlessFace(cone const& shape) {
    // A cylinder has no apex and so no loop; a cone gets a point loop at its apex.
    FACE* const made = new FACE(shape.cylinder() ? nullptr : apexLoop(shape.apex()), nullptr, make_surface(shape), 0);
    QEBinterval const side(-1.0, 1.0);
    made->set_bound(new QEBbox(side, side, side)); // the face's
    return made;
}

FACE* wholeFace(surface const& shape, double size) {
    if (is_spline(&shape)) return makeSplineFace(static_cast<spline const&>(shape));
    if (is_torus(&shape)) return new FACE(apexLoops(static_cast<torus const&>(shape)), nullptr, make_surface(shape), 0);
    if (is_sphere(&shape)) return new FACE(nullptr, nullptr, make_surface(shape), 0);
    if (is_plane(&shape)) return squareOn(static_cast<plane const&>(shape), size);
    // A cylinder is a cone to the kernel, so the same cast serves both and endlessFace tells them
    // apart.
    if (is_cone(&shape) || is_cylinder(&shape)) return endlessFace(static_cast<cone const&>(shape));
    return nullptr;
}

std::unique_ptr<surface> importSurface(VORNGeometryExporter* geometry, Id const& id, bool sameSense,
                                       Gk_ImportContext const* context) {
    VORNTolmSurfaceImporter importer(geometry, id, sameSense, new Gk_Span, morphOf(context), 1e-4,
                                     VORNTolmSurfaceImporter::RepairDefault);
    importer.StandAlone();
    importer.CreateSurface();
    return std::unique_ptr<surface>(importer.GetSurface());
}

// A plane by the default importer, where the user wants that one; the caller's to lose. All else takes the usual road,
// which knows every kind, and where one ends that no face trims.
SURFACE* convertPlane(Id id, VORNTolmBRepImporter const* importer) {
    VORNTolmGeometryImporter* const converter = importer ? importer->GetGeometryImporter() : nullptr;
    SURFACE* made = nullptr;
    // Null sends the callers on to importSurface, whether the option is off, there is no
    // converter, or the surface turns out not to be a plane.
    if (!converter || !optionValue(Ko_OptionDoc::UseDefaultGeomImporter)) return nullptr;
    converter->BeginBody(); // it must not share what goes
    converter->ConvertSurface(id, made);
    if (!made || is_PLANE(made)) return made;
    made->lose();
    return nullptr;
}

} // namespace

FACE* Ko_BaseStitchCreator::CreateFaceFromSurface(surface const* shape, double size) {
    // Nothing is listed in _faces here: the callers that make faces for the sheets pass the result
    // to keep, and anyone else owns the face.
    FACE* const made = shape ? wholeFace(*shape, size) : nullptr;
    if (made) makeTwoSided(made);
    return made;
}

FACE* Ko_BaseStitchCreator::CreateFaceFromPlane(SURFACE* ground, double size) {
    return is_PLANE(ground) ? keep(CreateFaceFromSurface(ground->equation(), size)) : nullptr;
}

FACE* Ko_BaseStitchCreator::CreateFaceFromFreeSurface(VORNGeometryExporter* geometry, Id const& id) {
    if (!geometry || !id.IsValid()) return nullptr;
    FACE* made = nullptr;
    // When a listener breaks the import off, the face is in nobody's hands.
    all_or_nothing([&] {
        if (SURFACE* const ground = convertPlane(id, _importer)) {
            made = CreateFaceFromSurface(ground->equation(), 1.0);
            // The face was built from the equation, not from this entity, so the entity can go at
            // once.
            ground->lose();
        } else {
            // The imported surface is a temporary that is deleted at the end of this statement, so
            // the face must not hold on to it.
            made = CreateFaceFromSurface(importSurface(geometry, id, true, _context).get(),
                                         morphOf(_context).scaleFactor());
        }
        // Fired inside the block, so that a listener that throws also undoes the face.
        VORNEndTranslateEntityEvent::Fire(VORN_S_OK, id,
                                          {made, VORNBRepExporter::VORNBRepTypeFace, nullptr, "FACE", {}});
    });
    return made;
}

FACE* Ko_BaseStitchCreator::CreateFaceFromFreeFaceSurface(Id const& face, VORNBRepExporter* source) {
    VORNGeometryExporter* const geometry = source ? geometryOf(*source) : nullptr;
    Id surfaceId;
    if (geometry) source->GetFaceSurface(face, surfaceId);
    // This catches both a source without geometry and a face whose surface isn't named, so
    // geometry is not null below.
    if (!surfaceId.IsValid()) return nullptr;
    int type = VORNSurfaceNone;
    // A source that doesn't answer leaves the type at none, and the face takes the way of all that
    // is not a plane.
    geometry->GetSurfaceType(surfaceId, type);
    if (type != VORNSurfacePlane) return CreateFace(face, source); // which makes it where the surface closes round

    if (SURFACE* const ground = convertPlane(surfaceId, _importer)) {
        // CreateFaceFromPlane lists the face itself, while the last return has to call keep.
        FACE* const made = CreateFaceFromPlane(ground, 1.0);
        ground->lose();
        return made;
    }
    bool sameSense = true;
    source->GetFaceSurfaceOrientation(face, sameSense);
    std::unique_ptr<surface> const shape = importSurface(geometry, surfaceId, sameSense, _context);
    // The size is at least 1: a scale of 0.001 gives 1, one of 25.4 gives 25.4. A surface
    // announced as a plane that comes out as something else gives null.
    return is_plane(shape.get())
               ? keep(CreateFaceFromSurface(shape.get(), std::max(morphOf(_context).scaleFactor(), 1.0)))
               : nullptr;
}
