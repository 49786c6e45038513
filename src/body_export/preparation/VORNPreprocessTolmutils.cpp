#include "body_export/preparation/VORNPreprocessTolmutils.h"

#include <functional>
#include <utility>
#include <vector>

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "cleanup/body_cleanup.h"
#include "cleanup/ko_removesmallelements.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "foundation/progress.h"
#include "foundation/units.h"
#include "model/entity_name.h"
#include "model/groups.h"
#include "model/ko_bodyprocessor.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "model/ko_facetag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/held_events.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/modelling/cleaning.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/change_watch.h"

namespace {

using Utils = VORNPreprocessTolmUtils;
using Bodies = VORNDynamicArray<Ko_BodyTag*>;
using Preparation = Bodies (*)(Ko_BodyTag*); // what goes out for a body

void warnOf(ENTITY* entity, char const* what) { VORNWarningEvent::Fire("%s %s", ko_name_of(entity).c_str(), what); }

// Target formats place no bodies: geometry goes out where it stands in the document, not in a frame of the body's own.
void placeGeometry(Ko_BodyTag* solid) {
    if (!is_BODY(solid->getEntity())) return;
    solid->applyTrans();
    if (solid->getDef()->transform())
        warnOf(solid->getEntity(), "has a placement that its geometry can't follow, and goes out without it");
}

// What goes out for a solid: the bodies that `make` gives, or the solid as it was when that fails. Whoever stops this
// finds here what there is by then.
void replaceSolid(Bodies& successors, std::function<Bodies(Ko_BodyTag*)> const& make) {
    Ko_BodyTag* const solid = successors[0];
    bool isMade = false;
    ko_contain([&] {
        Bodies made;
        all_or_nothing([&] {
            Ko_BodyTag* const body = Ko_BodyProcessor::getBodyFromEntity(solid->getEntity());
            if (body) ko_need_memory([&] { made = make(body); }); // a lack of it is no refusal
        });
        successors = std::move(made);
        isMade = true;
    });
    if (!isMade)
        warnOf(solid->getEntity(), "could not be prepared for its target format and goes out as it is");
    else if (successors.count() == 0)
        warnOf(solid->getEntity(), "is left out: its target format can't take it");
}

// The document's solids give way to their successors, each of which is the solid itself at first. When an exception
// comes before its turn, it stays.
void replaceSolids(Ko_DocumentTag* document, std::function<void(Bodies&)> const& replace) {
    std::vector<Bodies> now;
    for (Ko_BodyTag* const solid : document->GetSolids()) now.emplace_back(solid ? 1 : 0, solid); // null: removed
    try {
        ko_contain_each(static_cast<int>(now.size()), [&](int i) {
            if (now[i].count() > 0) replace(now[i]);
        });
    } catch (...) {
        document->ReplaceSolids(now);
        throw;
    }
    document->ReplaceSolids(now);
}

void removeCells(Ko_BodyTag* body) {
    ENTITY_LIST alone;
    alone.add(body->getEntity());
    api_ct_remove(alone);
}

void takeOldAttributes(Ko_BodyTag* body) {
    if (optionValue(Ko_OptionDoc::TransferOldIgesHuskAsAttribs) && is_BODY(body->getEntity()))
        VORNTolmBRepAttribTransfer::transferOldIgesHuskAttributesRecursively(body->getDef());
}

Bodies manifoldPiecesOf(Ko_BodyTag* body) { return Ko_BodyProcessor::getManifoldBodies(Bodies(1, body)); }

Bodies piecesWithoutCells(Ko_BodyTag* body) {
    removeCells(body);
    return manifoldPiecesOf(body);
}

Bodies withoutScars(Ko_BodyTag* body) {
    removeCells(body);
    Utils::removeScarEdges(body);
    return manifoldPiecesOf(body);
}

// Closed surfaces are split at their seams. Where that fails, the body stays whole.
void splitForStep(Ko_BodyTag* body) {
    Ko_TaskScope const task("PreprocessSTEP");
    outcome const result = api_block([&] { all_or_nothing([&] { body->splitPeriodics(); }); });
    if (!result.ok()) warnOf(body->getEntity(), "could not be split at its seams and goes out whole");
}

Bodies splitPiecesOf(Ko_BodyTag* body) {
    bool const unstitches = optionValue(Ko_OptionDoc::UnstitchNMEdge) || optionValue(Ko_OptionDoc::UnstitchNMVertex);
    Bodies const pieces = unstitches ? manifoldPiecesOf(body) : Bodies(1, body);
    for (Ko_BodyTag* const piece : pieces) splitForStep(piece);
    return pieces;
}

Bodies convertedForVda(Ko_BodyTag* body) {
    Ko_BodyTag* const converted = Utils::vendel_splconvert_entity(body->getEntity());
    return converted ? Bodies(1, converted) : Bodies();
}

Bodies splinesOf(Ko_BodyTag* body) {
    removeCells(body);
    double const sliver = 0.001 * ko_millimetre();
    Ko_PostProcessUtil(body).removeSliverFaces(sliver, false);
    if (optionValue(Ko_OptionDoc::NeedAnalyticWhileSplining) ||
        VORNTolmBRepAttribTransfer::GetPlaneUnboundedness(body->getDef()))
        body->attachAnalyticSurfaceAsAttribOnFaces();
    body->bspline(true, true);
    Ko_PostProcessUtil(body).removeSliverFaces(1.5 * sliver, false); // approximations are wider by their tolerance
    return manifoldPiecesOf(body);
}

// The body keeps its first face, or all its wires if it has any.
Bodies sheetsOf(Ko_BodyTag* body) {
    Bodies sheets(1, body);
    auto const faces = body->getFaces();
    for (int i = body->isWireBody() ? 0 : 1; i < faces.count(); ++i) {
        BODY* sheet = nullptr;
        check_outcome(api_unhook_face(faces[i]->getDef(), sheet));
        split_attrib(body->getDef(), sheet);
        sheets.add(Ko_BodyTag::of(sheet));
    }
    return sheets;
}

Bodies manifoldPiecesOrSheetsOf(Ko_BodyTag* body) {
    removeCells(body);
    if (body->isNonManifold() == Ko_BodyTag::Manifold) return Bodies(1, body);
    Bodies bodies;
    for (Ko_BodyTag* const piece : body->unstitchNonManifold()) {
        bool const isManifold = piece->isNonManifold() == Ko_BodyTag::Manifold;
        if (!isManifold)
            VORNWarningEvent::Fire("Unstitch on non-manifold tolm body was unsuccessful. Exploded into sheets");
        if (isManifold)
            bodies.add(piece);
        else
            for (Ko_BodyTag* const sheet : sheetsOf(piece)) bodies.add(sheet);
    }
    return bodies;
}

// What a target format wants, once for the document's solids and each time that a body is asked for.
struct Target {
    VORNOption* const* option;
    Preparation prepare; // null: solids change nothing but their place
    void (*finish)(Ko_BodyTag*);
} const targets[] = {
    {&Ko_OptionDoc::PreprocessBodyPreProcessLorn, splinesOf, Utils::PreProcessBodyLorn},
    {&Ko_OptionDoc::PreprocessBodyPreProcessPell, withoutScars, Utils::PreProcessBodyPell},
    {&Ko_OptionDoc::PreprocessBodyPreProcessStep, splitPiecesOf, Utils::PreProcessBodyStep},
    {&Ko_OptionDoc::PreprocessBodyPreProcessVda, convertedForVda, Utils::PreProcessBodyVda},
    {&Ko_OptionDoc::PreprocessBodyPreProcessIges, manifoldPiecesOf, Utils::PreProcessBodyIges},
    {&Ko_OptionDoc::PreprocessBodyPreProcessGeneric, manifoldPiecesOrSheetsOf, Utils::PreProcessBodyGeneric},
    {&Ko_OptionDoc::PreprocessBodyPreProcessIdeas, piecesWithoutCells, Utils::PreProcessBodyIdeas},
    {&Ko_OptionDoc::PreprocessBodyPreProcessCompare, nullptr, Utils::PreProcessBodyDefault},
    {nullptr, manifoldPiecesOf, Utils::PreProcessBodyDefault}};

void prepareSolid(Bodies& solid, Preparation prepare) {
    placeGeometry(solid[0]);
    if (!prepare) return;
    replaceSolid(solid, [prepare](Ko_BodyTag* body) {
        detail::need_measures(body->getEntity());
        ko_attempt([&] { Ko_RemoveSmallElements(body).removeWhatHasNoExtent(); }); // while lines still show as such
        return prepare(body);
    });
}

void prepareAsWanted(Bodies& solid) {
    takeOldAttributes(solid[0]);
    if (!optionValue(Ko_OptionDoc::PreprocessBodyPreProcessProperties)) prepareSolid(solid, wantedRow(targets).prepare);
}

struct WouldChange : VORNStopException {};

// Whether a body can go out as it is. Only its preparation knows, so that is tried, up to the first change. Without one
// it is done, and what it told is told now.
bool isFit(Ko_BodyTag* body) {
    QEBCHeldEvents events;
    try {
        detail::change_watch const watch([] { throw WouldChange(); });
        Bodies solid(1, body);
        prepareAsWanted(solid);
        if (solid.count() != 1 || solid[0] != body) return false; // others would go out in its place
        Utils::PreProcessBody(body);
    } catch (WouldChange const&) {
        return false;
    }
    events.Tell();
    return true;
}

void prepareSolids(Ko_DocumentTag* document, Preparation prepare) {
    if (document) replaceSolids(document, [prepare](Bodies& solid) { prepareSolid(solid, prepare); });
}

} // namespace

// Hosts go on with the bodies that they list: each goes out as it is, or a copy in its place is prepared.
void Utils::preProcessBodies(Ko_DocumentTag* document) {
    if (!document) return;
    if (optionValue(Ko_OptionDoc::CheckBody)) ko_contain([&] { document->Validate(); });
    replaceSolids(document, [document](Bodies& solid) {
        if (document->IsHosts(solid[0]) && !isFit(solid[0]))
            replaceSolid(solid, [document](Ko_BodyTag* body) {
                return Bodies(1, Ko_BodyTag::of(copyInItsGroups(body->getDef(), &document->GetStandIns())));
            });
    });
    replaceSolids(document, [document](Bodies& solid) {
        if (!document->IsHosts(solid[0])) prepareAsWanted(solid);
    });
    if (!optionValue(Ko_OptionDoc::PreprocessBodyPreProcessProperties)) document->MarkPreprocessDone();
}

void Utils::PreProcessBody(Ko_BodyTag* body) {
    if (!body) return;
    ko_attempt([&] { RemoveFacesWithNoGeometry(body); });
    if (!error_trap([&] { detail::need_measures(body->getEntity()); }).ok()) return; // told when its solid was prepared
    wantedRow(targets).finish(body);
    ko_attempt([&] { SplineConvertVantriUnsupportedSurfaces(body); });
}

void Utils::preProcessBodiesCompare(Ko_DocumentTag* document) { prepareSolids(document, nullptr); }
void Utils::preProcessBodiesDefault(Ko_DocumentTag* document) { prepareSolids(document, manifoldPiecesOf); }
void Utils::preProcessBodiesLorn(Ko_DocumentTag* document) { prepareSolids(document, splinesOf); }
void Utils::preProcessBodiesPell(Ko_DocumentTag* document) { prepareSolids(document, withoutScars); }
void Utils::PreProcessBodiesStep(Ko_DocumentTag* document) { prepareSolids(document, splitPiecesOf); }
void Utils::preProcessBodiesVda(Ko_DocumentTag* document) { prepareSolids(document, convertedForVda); }
void Utils::preProcessBodiesGeneric(Ko_DocumentTag* document) { prepareSolids(document, manifoldPiecesOrSheetsOf); }
void Utils::preProcessBodiesIdeas(Ko_DocumentTag* document) { prepareSolids(document, piecesWithoutCells); }
void Utils::preProcessBodiesIges(Ko_DocumentTag* document) {
    prepareSolids(document, [](Ko_BodyTag* body) {
        takeOldAttributes(body);
        return manifoldPiecesOf(body);
    });
}

// VDA-FS

bool Utils::vendel_supported_entity(ENTITY* entity) {
    if (!entity) return false;
    int const type = entity->identity(1);
    return type == BODY_TYPE || type == FACE_TYPE || type == EDGE_TYPE || type == VERTEX_TYPE || type == WIRE_TYPE;
}

// A body that was only made for a conversion that fails goes again, and gives back what it was made of.
Ko_BodyTag* Utils::vendel_splconvert_entity(ENTITY* entity) {
    if (!vendel_supported_entity(entity)) return nullptr;
    Ko_BodyTag* converted = nullptr;
    outcome const result = api_block([&] {
        all_or_nothing([&] {
            Ko_BodyTag* const body = Ko_BodyProcessor::getBodyFromEntity(entity);
            detail::need(body);
            converted = is_VERTEX(entity) ? body : vendel_splconvert_body(body);
            detail::need(converted);
        });
    });
    return result.ok() ? converted : nullptr;
}

Ko_BodyTag* Utils::vendel_splconvert_body(Ko_BodyTag* body) {
    outcome const result = api_block([&] {
        body->removeScribes(true);
        body->bspline(true, true);
    });
    return result.ok() ? body : nullptr;
}
