// Parameter curves that the source tells, taken over for whole faces.

#include "body_import/topology/VORNTolmBRepCreator.h"

#include <utility>
#include <vector>

#include "body_import/VORNTolmBRepImporter.h"
#include "body_import/source_walk.h"
#include "foundation/options.h"
#include "model/ko_coedgetag.h"
#include "model/ko_facetag.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"

VORNTolmGeometryImporter* VORNTolmBRepCreator::GetConverter() const {
    return importer_ ? importer_->GetGeometryImporter() : nullptr;
}

void VORNTolmBRepCreator::KeepStretch(COEDGE const* coedge, QEBinterval const& told) { told_[coedge] = told; }
bool VORNTolmBRepCreator::HasTakenTraces(FACE const* face) const { return maps_.contains(face); }

// Flat faces and their kin need no traces. Those are only asked for once it shows that an edge has no other curve.
void VORNTolmBRepCreator::TakeTraces(VORNIdentifier const& face, FACE* made, Gk_BiLinMap const& map) {
    maps_[made] = map;
    if (!detail::surface_of(made)->parametric() && !optionValue(Ko_OptionDoc::AcceptPCurvesForAnalytics)) return;
    forEachCoedge(*source_, face, [&](VORNIdentifier const& id) {
        COEDGE* const coedge = GetCoedge(id, false);
        if (coedge && coedge->loop() && coedge->loop()->face() == made) takeTrace(id, coedge, map);
    });
}

void VORNTolmBRepCreator::takeTrace(VORNIdentifier const& coedge, COEDGE* made, Gk_BiLinMap const& map) {
    Ko_CoedgeTag::of(made)->attachPCurve(coedge, source_, map);
    if (!made->geometry()) return;
    KeepStretch(made, coedgeDomain(*source_, coedge));
}

// A surface that was translated to the letter need not run through the source's parameters: such a face gets its
// surface anew.
Gk_BiLinMap const& VORNTolmBRepCreator::mapOf(VORNIdentifier const& face, FACE* made) {
    if (!maps_.contains(made)) {
        Gk_SurfApproxInfoHandle approximation;
        Ko_FaceTag::of(made)->addSurface(face, source_, GetMorph(), &approximation, &maps_[made]);
    }
    return maps_[made];
}

void VORNTolmBRepCreator::settleCreatedFaces() {
    std::vector<FACE*> faces;
    std::vector<COEDGE*> lenders; // of a curve to an edge that has none, on a face that needs no traces
    faces_.forEachPair([&](VORNTolmFacePair const& pair) {
        FACE* const face = pair.GetEntity();
        if (!face || !face->geometry()) return;
        faces.push_back(face);
        auto const lacksAll = [](COEDGE const* coedge) {
            return coedge && coedge->edge() && !coedge->edge()->geometry() && !coedge->geometry();
        };
        bool isComplete = true;
        for (LOOP const* const loop : detail::on_chain(face->loop()))
            for (COEDGE const* const coedge : detail::on_ring(loop)) isComplete = isComplete && !lacksAll(coedge);
        if (isComplete) return;
        forEachCoedge(*source_, pair.GetSource(), [&](VORNIdentifier const& id) {
            COEDGE* const coedge = GetCoedge(id, false);
            if (!lacksAll(coedge)) return;
            takeTrace(id, coedge, mapOf(pair.GetSource(), face));
            if (!face->geometry()->equation()->parametric()) lenders.push_back(coedge);
        });
    });
    settleEdges(std::exchange(courses_, {}), told_);
    settleFaces(faces, told_);
    for (COEDGE* const coedge : lenders) coedge->set_geometry(nullptr);
}
