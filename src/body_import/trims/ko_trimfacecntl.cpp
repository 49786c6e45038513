#include "body_import/trims/ko_trimfacecntl.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "body_import/entity_making.h"
#include "body_import/ko_entitytransfer.h"
#include "body_import/source_walk.h"
#include "body_import/trims/ko_contourcntl.h"
#include "cleanup/loops/ko_settlesenses.h"
#include "geometry_import/curves/ko_trimgeometry.h"
#include "geometry_import/curves/settle_edge.h"
#include "model/ko_facetag.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/framework/documents/import_machine.h"
#include "platform/kernel/bspline/parameter_lines.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

thread_local VORNHashMap<CURVE*, VORNIdentifier> Ko_TrimFaceCntl::_tolmCurveSourceEdgeMap;

Ko_TrimFaceCntl::Ko_TrimFaceCntl(Gk_ImportContext* context, bool repairs) : _context(context), _repairs(repairs) {
    Gk_ErrMgr::checkAbort();
    if (!_context) Gk_ErrMgr::doAssert("ko_trimfacecntl", 2470);
}

Ko_TrimFaceCntl::~Ko_TrimFaceCntl() { _tolmCurveSourceEdgeMap.Clear(); }

Ko_TrimImportContext Ko_TrimFaceCntl::addSurface(FACE* face, VORNIdentifier const& id, VORNBRepExporter* source) {
    Ko_TrimImportContext shared;
    shared._importContext = _context;
    shared._repairs = _repairs;
    if (face && _context)
        Ko_FaceTag::of(face)->addSurface(id, source, _context->unitMorph, &shared._approxInfo, &shared._parameterMap);

    auto preference = VORNBRepExporter::CurvesFirst;
    source->GetEdgeGeometryPreferenceFromFace(id, preference);
    shared._preferPCurves = preference == VORNBRepExporter::PCurvesOnly || preference == VORNBRepExporter::PCurvesFirst;

    if (!face || !face->geometry()) return shared;
    if (surface* const shape = _repairs ? face->geometry()->change_equation() : nullptr) Ko_RepairGeom::repair(*shape);
    shared._surface = Ko_FaceTag::of(face)->getSurface();
    return shared;
}

namespace {

using Contour = std::pair<VORNIdentifier, Ko_ContourCntl>; // with its source loop

struct Contours {
    std::vector<Contour> all;
    int borders = 0; // loops that the source calls outer ones
    int filled = 0;  // loops that have coedges, or a point: those without are missed by nobody
};

Contours contoursOf(VORNIdentifier const& face, VORNBRepExporter& source, Ko_TrimImportContext& shared) {
    Contours contours;
    forEachPart(source, SourceParts::loopsOfFace, face, [&](VORNIdentifier const& loop) {
        Ko_ContourCntl contour(&shared);
        bool const hasTrims = contour.seed(loop, &source);
        contours.borders += contour.isOuter();
        contours.filled += hasTrims || countParts(source, SourceParts::coedgesOfLoop, loop) > 0;
        if (hasTrims) contours.all.emplace_back(loop, contour);
    });
    return contours;
}

// Hangs the contours' loops on the face and finishes them there, step by step: no loop can without the others.
std::vector<LOOP*> giveLoops(FACE* face, Contours const& contours, VORNBRepExporter& source,
                             Ko_TrimImportContext& shared) {
    Ko_EntityTransfer const transfer(attributesOf(source));
    std::vector<LOOP*> loops;
    ToldStretches points;
    for (auto const& [id, contour] : contours.all) {
        LOOP* const loop = contour.makeLoop(face, &source);
        if (!loop) continue;
        if (contour.isVertexLoop()) points[loop->start()] = QEBinterval(0.0, 0.0);
        loops.push_back(loop);
        if (!shared._repairs) continue;
        transfer.transferAttributes(loop, id, false);
        Ko_EntityTransfer::report(id, loop, VORNBRepExporter::VORNBRepTypeLoop);
    }
    detail::set_parts(face, loops);
    turnLoopsInMirror(face, shared._importContext->unitMorph);
    settleFaces({face}, points);
    if (shared._repairs) {
        Ko_ContourCntl const contour(&shared);
        std::erase_if(loops, [&](LOOP* loop) { return !contour.postProcess(loop); });
        detail::set_parts(face, loops);
    }
    return loops;
}

// Whether the face has an end: its surface closes round, or its loops run round it. One that lost loops on the way may
// be left with nothing but holes.
bool isBounded(FACE const* face, std::vector<LOOP*> const& loops, int loopsOfSource) {
    if (detail::is_whole(*detail::surface_of(face))) return true;
    auto const isRim = [](LOOP* loop) {
        int external = 0;
        return !api_loop_external(loop, external).ok() || external;
    };
    bool const isWhole = static_cast<int>(loops.size()) >= loopsOfSource;
    return !loops.empty() && (isWhole || std::any_of(loops.begin(), loops.end(), isRim));
}

// A source whose faces share edges knows on which side of them each one lies. Others name a face's contours and no
// more.
bool isToldAnyWay(VORNIdentifier const& face, VORNBRepExporter& source) {
    bool isShared = false;
    forEachCoedge(source, face, [&](VORNIdentifier const& coedge) {
        VORNIdentifier partner;
        source.GetCoedgePartner(coedge, partner);
        isShared |= partner.IsValid() && !(partner == coedge);
    });
    return !isShared;
}

void settleSenses(FACE* face, bool isToldAnyWay) {
    ENTITY_LIST alone;
    alone.add(face);
    error_trap([&] { all_or_nothing([&] { ko_settle_senses(alone, isToldAnyWay); }); });
}

// On which side of the loop the face lies, in the parameters of its surface. Other loops run round that.
enum LoopType : loop_type { Border = 1, Hole = 2 };
bool isOfType(LoopType wanted, LOOP* loop) {
    loop_type type = 0;
    return api_loop_type(loop, type).ok() && type == wanted;
}

// Whether the only contour bounds what lies inside it, even if that is the larger part of a ball or a ring. On a ball
// the source has to tell it in the surface's parameters, too. The rest of a ring would be one with a hole, and none is
// told.
bool isSureBorder(Contours const& contours, std::vector<LOOP*> const& loops, bool isToldAnyWay) {
    if (loops.size() != 1 || contours.all.size() != 1) return false;
    bool const hasPoles = !detail::singular_lines(*detail::surface_of(loops[0]->face())).empty();
    if (isOfType(Border, loops[0])) return !hasPoles || contours.all[0].second.isTraced();
    return !hasPoles && isToldAnyWay && isOfType(Hole, loops[0]);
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
            VORNWarningEvent::Fire("Ignoring face without a surface");
            face->lose();
            return;
        }
        Contours const contours = contoursOf(id, *source, shared);
        std::vector<LOOP*> const loops = giveLoops(face, contours, *source, shared);
        // One that had loops, and lost them on the way, is not meant to be all of its surface.
        bool const isUntrimmed = countParts(*source, SourceParts::loopsOfFace, id) == 0;
        if ((isUntrimmed && giveBorder(face)) || isBounded(face, loops, contours.filled)) {
            if (int(loops.size()) < contours.filled && !detail::is_whole(*detail::surface_of(face)))
                VORNWarningEvent::Fire("A face lost a loop of which no curve could be made");
            // A ball that has nothing but holes shows its larger part, so the smaller one is no better guess there.
            bool const isAnyWay = contours.borders > 0 && isToldAnyWay(id, *source);
            bool const isSure = isSureBorder(contours, loops, isAnyWay);
            settleSenses(face, isAnyWay);
            if (isSure && isOfType(Hole, loops[0])) reverse_loop(loops[0]);
            made = face;
            return;
        }
        VORNWarningEvent::Fire("Ignoring face with invalid loop");
        api_delent(face);
    });
    if (made && _faces.count() == 0) _faces.add(made);
    return made != nullptr;
}
