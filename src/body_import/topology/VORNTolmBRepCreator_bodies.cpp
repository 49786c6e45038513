// Bodies, lumps and shells over the created faces.

#include "body_import/topology/VORNTolmBRepCreator.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "body_import/entity_making.h"
#include "body_import/source_walk.h"
#include "cleanup/ko_removesmallelements.h"
#include "model/entity_name.h"
#include "model/ko_bodytag.h"
#include "model/ko_facetag.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/scope.h"

using Id = VORNIdentifier;

struct VORNTolmBRepCreator::Way {
    using UseFace = std::function<void(Id const& face)>;

    std::function<void(UseFace const&)> forEachFace; // of the source, in its order
    std::function<void()> assemble;                  // the faces, which have their geometry, become a body
    char const* bareFace;                            // the warning for one that got none
};

namespace {

// A new lump, behind the last one.
LUMP* addLump(BODY& body, LUMP* last) {
    LUMP* const lump = new LUMP;
    if (last)
        last->set_next(lump);
    else
        body.set_lump(lump);
    lump->set_body(&body);
    return lump;
}

// A new shell, behind the last one.
SHELL* addShell(LUMP& lump, SHELL* last) {
    SHELL* const shell = new SHELL;
    if (last)
        last->set_next(shell);
    else
        lump.set_shell(shell);
    shell->set_lump(&lump);
    return shell;
}

// Without loops a face has all of its surface, also beside others in its shell.
void borderWholeFaces(ENTITY* body) {
    for (FACE* const face : found<FACE>(body))
        if (!face->loop()) giveBorder(face);
}

} // namespace

void VORNTolmBRepCreator::CreateBody(Id const& body) {
    auto const assemble = [&] {
        unfinished_ = new BODY;
        LUMP* last = nullptr;
        forEachPart(*source_, SourceParts::lumpsOfBody, body, Walk::again, [&](Id const& lump) {
            last = addLump(*unfinished_, last);
            lumps_.emplace_back(lump, last);
            PopulateLump(lump, last);
        });
        cocoon_->insertSolids(Ko_BodyTag::of(unfinished_));
        TransferAliasAttributes(body, std::exchange(unfinished_, nullptr));
    };
    build(body, {[&](auto const& use) { forEachSolidFace(*source_, body, Walk::first, use); }, assemble,
                 "FACE with NULL geometry found, removing it from body."});
}

void VORNTolmBRepCreator::CreateTopologyBodyFromSheet(Id const& body) {
    auto const assemble = [&] {
        unfinished_ = new BODY;
        LUMP* last = nullptr;
        forEachPart(*source_, SourceParts::shellsOfBody, body, Walk::again, [&](Id const& shell) {
            if (countParts(*source_, SourceParts::facesOfShell, shell) < 1) return;
            last = addLump(*unfinished_, last);
            PopulateShell(shell, addShell(*last, nullptr), false);
        });
        cocoon_->insertSolids(Ko_BodyTag::of(unfinished_));
        TransferAliasAttributes(body, std::exchange(unfinished_, nullptr));
    };
    build(body, {[&](auto const& use) { forEachSheetFace(*source_, body, Walk::first, use); }, assemble,
                 "FACE with NULL geometry found. removing it from body it."});
}

void VORNTolmBRepCreator::CreateBodyFromFaces(Id const& body) {
    auto const assemble = [&] {
        if (countParts(*source_, SourceParts::lumpsOfBody, body) != 0) return;
        VORNDynamicArray<Ko_FaceTag*> faces;
        forEachPart(*source_, SourceParts::facesOfBody, body, Walk::again,
                    [&](Id const& face) { faces.add(Ko_FaceTag::of(GetFace(face))); });
        createFromFaceData(faces, false);
        for (Ko_BodyTag* const made : cocoon_->getSolids())
            if (made) TransferAliasAttributes(body, made->getDef());
    };
    build(body, {[&](auto const& use) { forEachPart(*source_, SourceParts::facesOfBody, body, use); }, assemble,
                 "FACE with NULL geometry found. removing it from body it."});
}

void VORNTolmBRepCreator::build(Id const& body, Way const& way) {
    if (!source_ || !context_) return;
    Ko_OptionDoc::ImportPhase.setMax(-1);
    bool isSwept = false; // else a later step failed, and the body stays without it
    scope_exit const tidyUp([&] {
        if (unfinished_) std::exchange(unfinished_, nullptr)->lose(); // outside the block that takes no memory
        absorb_all([&] {
            if (!isSwept) removeBareFaces(way.bareFace);
        });
        absorb_all([&] { DeleteLooseEntities(); });
    });
    outcome const result = api_block([&](api_block_state& block) {
        if (!createFaces(way)) {
            block.early_exit = true;
        } else {
            createEdges();
            FixAllEntities(body);
            FixVertices();
            way.assemble();
            for (Ko_BodyTag* const made : cocoon_->extractSolids()) borderWholeFaces(made->getEntity());
            SetAssociationData(body);
            MinimizeVertexReferals();
            removeBareFaces(way.bareFace);
            isSwept = true;
        }
        Ko_OptionDoc::ImportPhase.setOver();
    });
    if (!result.ok() || hasLooseFaces())
        VORNWarningEvent::Fire("A body could not be built completely, and what is missing is left out");
}

// A source may name a face when its parts are made, and no more when they are put together.
bool VORNTolmBRepCreator::hasLooseFaces() const {
    return std::ranges::any_of(faces_.GetEntities(), [](FACE const* face) { return !face->dead() && !face->shell(); });
}

bool VORNTolmBRepCreator::createFaces(Way const& way) {
    bool any = false;
    way.forEachFace([&](Id const& face) {
        Gk_ErrMgr::checkAbort();
        GetFace(face);
        any = true;
    });
    return any;
}

// All coedges are there by now, so each edge finds its own. A source may name the edge of a coedge and not list that
// coedge with the edge: it joins the others then. One without an edge leads nowhere: better a gap in the loop.
void VORNTolmBRepCreator::createEdges() {
    coedges_.forEachPair([&](VORNTolmCoedgePair const& pair) {
        Gk_ErrMgr::checkAbort();
        Id edgeId;
        source_->GetEdgeFromCoedge(pair.GetSource(), edgeId);
        EDGE* const edge = GetEdge(edgeId, true);
        COEDGE* const coedge = pair.GetEntity();
        if (edge && !coedge->edge()) detail::join_edge(coedge, edge, coedge->sense());
    });
    for (COEDGE* const coedge : coedges_.GetEntities())
        if (!coedge->edge()) detail::unlink(coedge);
}

void VORNTolmBRepCreator::PopulateLump(Id const& lump, LUMP* made) {
    if (!lump.IsValid() || !made || !source_) return;
    SHELL* last = nullptr;
    forEachPart(*source_, SourceParts::volumesOfLump, lump, Walk::again, [&](Id const& volume) {
        forEachPart(*source_, SourceParts::shellsOfVolume, volume, Walk::again, [&](Id const& shell) {
            last = addShell(*made, last);
            PopulateShell(shell, last, true);
        });
    });
}

void VORNTolmBRepCreator::PopulateShell(Id const& shell, SHELL* made, bool solid) {
    if (!shell.IsValid() || !made || !source_) return;
    forEachPart(*source_, SourceParts::facesOfShell, shell, Walk::again, [&](Id const& id) {
        FACE* const face = GetFace(id);
        if (!face || face->shell()) return; // a source may list it twice
        if (!solid) makeTwoSided(face);
        detail::attach_face(made, face);
    });
}

// With all of its faces a body is lost.
void VORNTolmBRepCreator::removeBareFaces(char const* warning) {
    VORNDynamicArray<Ko_BodyTag*> left;
    for (Ko_BodyTag* const made : cocoon_->extractSolids()) {
        if (ko_remove_faces_without_surface(made, warning) == 0 || made->getFaces().count() > 0) {
            left.add(made);
            continue;
        }
        VORNWarningEvent::Fire("%s has no face left and is deleted", ko_name_of(made->getEntity()).c_str());
        made->getEntity()->lose();
    }
    cocoon_->setBodyVector(left);
}
