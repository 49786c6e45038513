/*
 * Readies a document's solids for a target format. An option picks one variant, or the default
 * runs when none is taken up. Each variant first places the geometry. All but the compare variant
 * then have replaceSolids ask a function, solid by solid, for the bodies that go out instead.
 * Steps on the whole document, such as removing cellular topology, stand between the two, so that
 * they are done before the solids are cut up.
 */
#include "healing/VORNPreprocessTolmutils.h"

#include <functional>
#include <vector>

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "attributes/entity_name.h"
#include "foundation/kernel_check.h"
#include "healing/ko_bodyprocessor.h"
#include "healing/ko_formatvariant.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "model/ko_facetag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

using Utils = VORNPreprocessTolmUtils;
using Bodies = VORNDynamicArray<Ko_BodyTag*>;

void warnOf(ENTITY* entity, char const* what) { VORNWarningEvent::Fire("%s %s", ko_name_of(entity).c_str(), what); }

// Target formats place no bodies: geometry goes out where it stands in the document, not in a frame of the body's own.
void placeGeometry(Ko_DocumentTag* document) {
    // Has to come before the loop: a transform that is still there afterwards is one that couldn't
    // be worked into the geometry.
    document->fixEntityTransform();
    for (Ko_BodyTag* const body : document->GetSolids())
        if (body && is_BODY(body->getEntity()) && body->getDef()->transform())
            warnOf(body->getEntity(), "has a placement that its geometry can't follow, and goes out without it");
}

// What goes out for one solid: the bodies that `prepare` gives, or the solid as it was when that fails.
Bodies successorsOf(Ko_BodyTag* solid, std::function<Bodies(Ko_BodyTag*)> const& prepare) {
    if (!solid) return {}; // removed
    // If `prepare` throws, the assignment below never happens, and the solid itself is what goes
    // out.
    Bodies successors(1, solid);
    bool isPrepared = false;
    ko_contain([&] {
        all_or_nothing([&] {
            Ko_BodyTag* const body = Ko_BodyProcessor::getBodyFromEntity(solid->getEntity());
            // An entity without a body gives an empty list, and so ends in the warning that it is
            // left out.
            successors = body ? prepare(body) : Bodies();
        });
        // Without this flag a failure would look like a solid that came back in one piece, since
        // both leave one body in the list.
        isPrepared = true;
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
    // Each entry starts as the solid itself, so that the list can be handed over at any moment. If
    // B of A, B and C falls in two and an exception comes at C, the entries are A, then B's two
    // pieces, then C.
    for (Ko_BodyTag* const solid : document->GetSolids()) now.emplace_back(1, solid);
    try {
        ko_contain_each(static_cast<int>(now.size()), [&](int i) { now[i] = successorsOf(now[i][0], prepare); });
    } catch (...) {
        // Solids that had their turn may be in pieces by now, so the document must learn of these
        // before the exception goes on.
        document->ReplaceSolids(now);
        throw;
    }
    document->ReplaceSolids(now);
}

Bodies manifoldPiecesOf(Ko_BodyTag* body) { return Ko_BodyProcessor::getManifoldBodies(Bodies(1, body)); }

// The body keeps its first face, or all its wires if it has any.
Bodies sheetsOf(Ko_BodyTag* body) {
    Bodies sheets(1, body);
    auto const faces = body->getFaces();
    // Four faces without wires make three new sheets, and the body stays as the fourth. With wires
    // all four are unhooked, and the body keeps the wires alone.
    for (int i = body->isWireBody() ? 0 : 1; i < faces.count(); ++i) {
        BODY* sheet = nullptr;
        check_outcome(api_unhook_face(faces[i]->getDef(), sheet));
        // Lets the body's attributes follow the face into its new body.
        split_attrib(body->getDef(), sheet);
        sheets.add(Ko_BodyTag::of(sheet));
    }
    return sheets;
}

Bodies manifoldPiecesOrSheetsOf(Ko_BodyTag* body) {
    if (body->isNonManifold() == Ko_BodyTag::Manifold) return Bodies(1, body);
    Bodies bodies;
    for (Ko_BodyTag* const piece : body->unstitchNonManifold()) {
        // Asked again for each piece, since unstitching may leave one that is still not manifold.
        // Only such a piece is taken apart into sheets; its manifold neighbours stay whole.
        bool const isManifold = piece->isNonManifold() == Ko_BodyTag::Manifold;
        if (!isManifold)
            VORNWarningEvent::Fire("Unstitch on non-manifold tolm body was unsuccessful. Exploded into sheets");
        for (Ko_BodyTag* const each : isManifold ? Bodies(1, piece) : sheetsOf(piece)) bodies.add(each);
    }
    return bodies;
}

} // namespace

void Utils::preProcessBodies(Ko_DocumentTag* document) {
    static Ko_FormatVariant<Ko_DocumentTag> const variants[] = {
        {Ko_OptionDoc::PreprocessBodyPreProcessPell, preProcessBodiesPell},
        {Ko_OptionDoc::PreprocessBodyPreProcessIges, preProcessBodiesIges},
        {Ko_OptionDoc::PreprocessBodyPreProcessGeneric, preProcessBodiesGeneric},
        {Ko_OptionDoc::PreprocessBodyPreProcessIdeas, preProcessBodiesIdeas},
        {Ko_OptionDoc::PreprocessBodyPreProcessCompare, preProcessBodiesCompare},
    };
    if (!document) return;
    if (optionValue(Ko_OptionDoc::CheckBody)) ko_contain([&] { document->Validate(); });
    // Leaves after the check but before any variant, so the document isn't marked as preprocessed
    // either.
    if (optionValue(Ko_OptionDoc::PreprocessBodyPreProcessProperties)) return;
    if (!ko_run_variant(variants, document)) preProcessBodiesDefault(document);
    document->MarkPreprocessDone();
}

void Utils::preProcessBodiesCompare(Ko_DocumentTag* document) {
    if (document) placeGeometry(document);
}

void Utils::preProcessBodiesDefault(Ko_DocumentTag* document) {
    if (!document) return;
    placeGeometry(document);
    replaceSolids(document, manifoldPiecesOf);
}

void Utils::preProcessBodiesPell(Ko_DocumentTag* document) {
    if (!document) return;
    placeGeometry(document);
    document->RemoveCellularTopology();
    // Goes through the document's present solids, so it comes before these are replaced.
    removeScarEdges(document);
    replaceSolids(document, manifoldPiecesOf);
}

void Utils::preProcessBodiesIges(Ko_DocumentTag* document) {
    if (!document) return;
    placeGeometry(document);
    replaceSolids(document, [](Ko_BodyTag* body) {
        // Runs within the block that successorsOf guards: if the transfer fails, the solid goes
        // out as it was.
        if (optionValue(Ko_OptionDoc::TransferOldIgesHuskAsAttribs))
            VORNTolmBRepAttribTransfer::transferOldIgesHuskAttributesRecursively(body->getDef());
        return manifoldPiecesOf(body);
    });
}

void Utils::preProcessBodiesGeneric(Ko_DocumentTag* document) {
    if (!document) return;
    placeGeometry(document);
    document->RemoveCellularTopology();
    replaceSolids(document, manifoldPiecesOrSheetsOf);
}

void Utils::preProcessBodiesIdeas(Ko_DocumentTag* document) {
    if (!document) return;
    placeGeometry(document);
    document->RemoveCellularTopology();
    replaceSolids(document, manifoldPiecesOf);
}
