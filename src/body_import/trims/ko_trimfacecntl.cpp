#include "body_import/trims/ko_trimfacecntl.h"

#include <utility>
#include <vector>

#include "body_import/entity_making.h"
#include "body_import/ko_entitytransfer.h"
#include "body_import/source_walk.h"
#include "body_import/trims/ko_contourcntl.h"
#include "geometry_import/curves/ko_trimgeometry.h"
#include "model/ko_facetag.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/framework/documents/import_machine.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/runtime/blocks.h"

thread_local VORNHashMap<CURVE*, VORNIdentifier> Ko_TrimFaceCntl::_tolmCurveSourceEdgeMap;

Ko_TrimFaceCntl::Ko_TrimFaceCntl(Gk_ImportContext* context) : _context(context) {
    Gk_ErrMgr::checkAbort();
    if (!_context) Gk_ErrMgr::doAssert("ko_trimfacecntl", 2470);
}

Ko_TrimFaceCntl::~Ko_TrimFaceCntl() { _tolmCurveSourceEdgeMap.Clear(); }

Ko_TrimImportContext Ko_TrimFaceCntl::addSurface(FACE* face, VORNIdentifier const& id, VORNBRepExporter* source) {
    Ko_TrimImportContext shared;
    shared._importContext = _context;
    if (face && _context)
        Ko_FaceTag::of(face)->addSurface(id, source, _context->unitMorph, &shared._approxInfo, &shared._parameterMap);

    auto preference = VORNBRepExporter::CurvesFirst;
    source->GetEdgeGeometryPreferenceFromFace(id, preference);
    shared._preferPCurves = preference == VORNBRepExporter::PCurvesOnly || preference == VORNBRepExporter::PCurvesFirst;

    if (!face || !face->geometry()) return shared;
    if (surface* const shape = face->geometry()->change_equation()) Ko_RepairGeom::repair(*shape);
    shared._surface = Ko_FaceTag::of(face)->getSurface();
    return shared;
}

namespace {

using Contour = std::pair<VORNIdentifier, Ko_ContourCntl>; // with its source loop

std::vector<Contour> contoursOf(VORNIdentifier const& face, VORNBRepExporter& source, Ko_TrimImportContext& shared) {
    std::vector<Contour> contours;
    forEachPart(source, SourceParts::loopsOfFace, face, [&](VORNIdentifier const& loop) {
        Ko_ContourCntl contour(&shared);
        if (contour.seed(loop, &source)) contours.emplace_back(loop, contour);
    });
    return contours;
}

void giveLoops(FACE* face, std::vector<Contour> const& contours, VORNBRepExporter& source) {
    Ko_EntityTransfer const transfer(attributesOf(source));

    std::vector<LOOP*> loops;
    for (auto const& [id, contour] : contours) {
        LOOP* const loop = contour.makeLoop(face, &source);
        if (!loop) continue;
        transfer.transferAttributes(loop, id, false);
        Ko_EntityTransfer::report(id, loop, VORNBRepExporter::VORNBRepTypeLoop);
        loops.push_back(loop);
    }
    detail::set_parts(face, loops);
}

} // namespace

bool Ko_TrimFaceCntl::seed(VORNIdentifier const& id, VORNBRepExporter* source) {
    FACE* made = nullptr;
    // When the user cancels or the kernel fails, the half-made face is in nobody's hands.
    all_or_nothing([&] {
        FACE* const face = new FACE;
        makeTwoSided(face);
        Ko_TrimImportContext shared = addSurface(face, id, source);
        if (!shared._surface) {
            face->lose();
            return;
        }
        giveLoops(face, contoursOf(id, *source, shared), *source);
        turnLoopsInMirror(face, _context->unitMorph);
        made = keepBounded(face, countParts(*source, SourceParts::loopsOfFace, id));
    });
    if (made && _faces.count() == 0) _faces.add(made);
    return made != nullptr;
}
