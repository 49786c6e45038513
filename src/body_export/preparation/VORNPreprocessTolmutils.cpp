#include "body_export/preparation/VORNPreprocessTolmutils.h"

#include <functional>
#include <vector>

#include "PrivateInterfaces/ko_edgeutl.h"
#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "attributes/entity_name.h"
#include "cleanup/ko_removesmallelements.h"
#include "foundation/kernel_check.h"
#include "foundation/ko_formatvariant.h"
#include "foundation/progress.h"
#include "foundation/units.h"
#include "model/groups.h"
#include "model/ko_bodyprocessor.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "model/ko_facetag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/silence.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/change_watch.h"

namespace {

using Utils = VORNPreprocessTolmUtils;
using Bodies = VORNDynamicArray<Ko_BodyTag*>;

void warnOf(ENTITY* entity, char const* what) { VORNWarningEvent::Fire("%s %s", ko_name_of(entity).c_str(), what); }

// Target formats place no bodies: geometry goes out where it stands in the document, not in a frame of the body's own.
void placeGeometry(Ko_DocumentTag* document) {
    document->fixEntityTransform();
    for (Ko_BodyTag* const body : document->GetSolids())
        if (body && is_BODY(body->getEntity()) && body->getDef()->transform())
            warnOf(body->getEntity(), "has a placement that its geometry can't follow, and goes out without it");
}

// While lines still show as such.
void removeWhatHasNoExtent(Ko_BodyTag* body) {
    ko_attempt([&] { Ko_RemoveSmallElements(body).removeWhatHasNoExtent(); });
}

// What goes out for one solid: the bodies that `prepare` gives, or the solid as it was when that fails.
Bodies successorsOf(Ko_BodyTag* solid, std::function<Bodies(Ko_BodyTag*)> const& prepare) {
    if (!solid) return {}; // removed
    Bodies successors(1, solid);
    bool const isPrepared = ko_attempt([&] {
        Ko_BodyTag* const body = Ko_BodyProcessor::getBodyFromEntity(solid->getEntity());
        successors = body ? prepare(body) : Bodies();
    });
    if (!isPrepared)
        warnOf(solid->getEntity(), "could not be prepared for its target format and goes out as it is");
    else if (successors.count() == 0)
        warnOf(solid->getEntity(), "is left out: its target format can't take it");
    return successors;
}

// The document's solids give way to their successors. When an exception comes before its turn, a solid stays.
void replaceSolids(Ko_DocumentTag* document, std::function<Bodies(Ko_BodyTag*)> const& prepare) {
    std::vector<Bodies> now;
    for (Ko_BodyTag* const solid : document->GetSolids()) now.emplace_back(1, solid);
    try {
        ko_contain_each(static_cast<int>(now.size()), [&](int i) { now[i] = successorsOf(now[i][0], prepare); });
    } catch (...) {
        document->ReplaceSolids(now);
        throw;
    }
    document->ReplaceSolids(now);
}

// The same for a format.
void prepareSolids(Ko_DocumentTag* document, std::function<Bodies(Ko_BodyTag*)> const& prepare) {
    replaceSolids(document, [&](Ko_BodyTag* body) {
        removeWhatHasNoExtent(body);
        return prepare(body);
    });
}

Bodies manifoldPiecesOf(Ko_BodyTag* body) { return Ko_BodyProcessor::getManifoldBodies(Bodies(1, body)); }

// Its seams go. A split that fails leaves the body whole.
void PreProcessBodyForStep(Ko_BodyTag* body) {
    Ko_TaskScope const task("PreprocessSTEP");
    outcome const result = api_block([&] { all_or_nothing([&] { body->splitPeriodics(); }); });
    if (!result.ok()) warnOf(body->getEntity(), "could not be split at its seams and goes out whole");
}

Bodies splinesOf(Ko_BodyTag* body) {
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
    if (body->isNonManifold() == Ko_BodyTag::Manifold) return Bodies(1, body);
    Bodies bodies;
    for (Ko_BodyTag* const piece : body->unstitchNonManifold()) {
        bool const isManifold = piece->isNonManifold() == Ko_BodyTag::Manifold;
        if (!isManifold)
            VORNWarningEvent::Fire("Unstitch on non-manifold tolm body was unsuccessful. Exploded into sheets");
        if (isManifold)
            bodies.add(piece);
        else // of a copy, where the body itself is left
            for (Ko_BodyTag* const sheet :
                 sheetsOf(piece == body ? Ko_BodyTag::of(copyInItsGroups(body->getDef())) : piece))
                bodies.add(sheet);
    }
    return bodies;
}

// For the format and by the options that are asked for.
void prepareAll(Ko_DocumentTag* document) {
    static Ko_FormatVariant<Ko_DocumentTag> const variants[] = {
        {Ko_OptionDoc::PreprocessBodyPreProcessLorn, Utils::preProcessBodiesLorn},
        {Ko_OptionDoc::PreprocessBodyPreProcessPell, Utils::preProcessBodiesPell},
        {Ko_OptionDoc::PreprocessBodyPreProcessStep, Utils::PreProcessBodiesStep},
        {Ko_OptionDoc::PreprocessBodyPreProcessVda, Utils::preProcessBodiesVda},
        {Ko_OptionDoc::PreprocessBodyPreProcessIges, Utils::preProcessBodiesIges},
        {Ko_OptionDoc::PreprocessBodyPreProcessGeneric, Utils::preProcessBodiesGeneric},
        {Ko_OptionDoc::PreprocessBodyPreProcessIdeas, Utils::preProcessBodiesIdeas},
        {Ko_OptionDoc::PreprocessBodyPreProcessCompare, Utils::preProcessBodiesCompare},
    };
    if (optionValue(Ko_OptionDoc::TransferOldIgesHuskAsAttribs))
        for (Ko_BodyTag* const body : document->GetSolids())
            if (body && is_BODY(body->getEntity()))
                VORNTolmBRepAttribTransfer::transferOldIgesHuskAttributesRecursively(body->getDef());
    if (optionValue(Ko_OptionDoc::PreprocessBodyPreProcessProperties)) return;
    if (!ko_run_variant(variants, document)) Utils::preProcessBodiesDefault(document);
    document->MarkPreprocessDone();
}

struct WouldChange : VORNStopException {};

// Only its preparation knows, so that is tried, up to the first change.
bool wouldChange(Ko_BodyTag* body) {
    QEBCSilence const silence;
    try {
        detail::change_watch const watch([] { throw WouldChange(); });
        Ko_DocumentTag alone(nullptr);
        alone.AddBody(body);
        prepareAll(&alone);
        Utils::PreProcessBody(body);
        return false;
    } catch (WouldChange const&) {
        return true;
    }
}

// Hosts go on with the bodies that they list. In place of one that its format wants otherwise, a copy goes out.
void spareHostsBodies(Ko_DocumentTag* document) {
    replaceSolids(document, [document](Ko_BodyTag* body) {
        bool const isSpared = document->IsHosts(body) && wouldChange(body);
        return Bodies(1, isSpared ? Ko_BodyTag::of(copyInItsGroups(body->getDef(), &document->GetStandIns())) : body);
    });
}

} // namespace

void Utils::preProcessBodies(Ko_DocumentTag* document) {
    if (!document) return;
    if (optionValue(Ko_OptionDoc::CheckBody)) ko_contain([&] { document->Validate(); });
    spareHostsBodies(document);
    prepareAll(document);
}

void Utils::preProcessBodiesCompare(Ko_DocumentTag* document) {
    if (document) placeGeometry(document);
}

void Utils::preProcessBodiesDefault(Ko_DocumentTag* document) {
    if (!document) return;
    placeGeometry(document);
    prepareSolids(document, manifoldPiecesOf);
}

void Utils::preProcessBodiesLorn(Ko_DocumentTag* document) {
    if (!document) return;
    placeGeometry(document);
    document->RemoveCellularTopology();
    prepareSolids(document, splinesOf);
}

void Utils::preProcessBodiesPell(Ko_DocumentTag* document) {
    if (!document) return;
    placeGeometry(document);
    document->RemoveCellularTopology();
    removeScarEdges(document);
    prepareSolids(document, manifoldPiecesOf);
}

void Utils::PreProcessBodiesStep(Ko_DocumentTag* document) {
    if (!document) return;
    placeGeometry(document);
    bool const unstitches = optionValue(Ko_OptionDoc::UnstitchNMEdge) || optionValue(Ko_OptionDoc::UnstitchNMVertex);
    prepareSolids(document, [&](Ko_BodyTag* body) {
        Bodies const pieces = unstitches ? manifoldPiecesOf(body) : Bodies(1, body);
        for (Ko_BodyTag* const piece : pieces) PreProcessBodyForStep(piece);
        return pieces;
    });
}

void Utils::preProcessBodiesVda(Ko_DocumentTag* document) {
    if (!document) return;
    placeGeometry(document);
    prepareSolids(document, [](Ko_BodyTag* body) {
        Ko_BodyTag* const converted = vendel_splconvert_entity(body->getEntity());
        return converted ? Bodies(1, converted) : Bodies();
    });
}

void Utils::preProcessBodiesIges(Ko_DocumentTag* document) {
    if (!document) return;
    placeGeometry(document);
    prepareSolids(document, [](Ko_BodyTag* body) {
        if (optionValue(Ko_OptionDoc::TransferOldIgesHuskAsAttribs))
            VORNTolmBRepAttribTransfer::transferOldIgesHuskAttributesRecursively(body->getDef());
        return manifoldPiecesOf(body);
    });
}

void Utils::preProcessBodiesGeneric(Ko_DocumentTag* document) {
    if (!document) return;
    placeGeometry(document);
    document->RemoveCellularTopology();
    prepareSolids(document, manifoldPiecesOrSheetsOf);
}

void Utils::preProcessBodiesIdeas(Ko_DocumentTag* document) {
    if (!document) return;
    placeGeometry(document);
    document->RemoveCellularTopology();
    prepareSolids(document, manifoldPiecesOf);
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
