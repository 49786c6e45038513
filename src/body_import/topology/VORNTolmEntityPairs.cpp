#include "body_import/topology/VORNTolmEntityPairs.h"

#include <vector>

#include "body_import/entity_making.h"
#include "body_import/source_walk.h"
#include "body_import/topology/VORNTolmBRepCreator.h"
#include "geometry_import/VORNTolmGeometryImporter.h"
#include "geometry_import/source_numbers.h"
#include "model/ko_facetag.h"
#include "model/walks.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/framework/geometry/kinds.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"

// First all are made and linked, each by the one that asks for it.

void VORNTolmFacePair::initSecond() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = creator->GetBRep();
    FACE* const face = GetEntity();
    if (!source) return;

    std::vector<LOOP*> loops;
    forEachPart(*source, SourceParts::loopsOfFace, GetSource(), [&](VORNIdentifier const& id) {
        LOOP* const loop = creator->GetLoop(id);
        if (!loop || loop->face()) return; // a source may list it twice
        loop->set_face(face);
        loops.push_back(loop);
    });
    detail::set_parts(face, loops);
}

void VORNTolmLoopPair::initSecond() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = creator->GetBRep();
    LOOP* const loop = GetEntity();
    if (!source) return;

    COEDGE* last = nullptr;
    forEachPart(*source, SourceParts::coedgesOfLoop, GetSource(), [&](VORNIdentifier const& id) {
        COEDGE* const coedge = creator->GetCoedge(id, true);
        if (!coedge || coedge->loop()) return; // a source may list it twice
        coedge->set_owner(loop);
        if (last) {
            coedge->set_previous(last);
            last->set_next(coedge);
        } else {
            loop->set_start(coedge);
        }
        last = coedge;
    });
    if (!last) return;
    loop->start()->set_previous(last);
    last->set_next(loop->start());
}

void VORNTolmCoedgePair::initSecond() const {
    VORNBRepExporter* const source = GetBRepCreator()->GetBRep();
    COEDGE* const coedge = GetEntity();
    if (!source) return;
    bool withEdge = false;
    source->GetCoedgeEdgeOrientation(GetSource(), withEdge);
    coedge->set_sense(withEdge ? 0 : 1);
}

void VORNTolmEdgePair::initSecond() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = creator->GetBRep();
    EDGE* const edge = GetEntity();
    if (!source) return;

    takeVertices(*this);

    // Whoever shares an edge is partnered, whether or not the source names the partners too: the kernel finds the users
    // of an edge by their ring alone, and would delete it under those that stand outside.
    COEDGE* last = nullptr;
    forEachPart(*source, SourceParts::coedgesOfEdge, GetSource(), Walk::again, [&](VORNIdentifier const& id) {
        COEDGE* const coedge = creator->GetCoedge(id, false);
        if (!coedge || coedge->edge()) return; // of a face that isn't in the body, or listed by another edge too
        coedge->set_edge(edge);
        if (last)
            last->set_partner(coedge);
        else
            edge->set_coedge(coedge);
        last = coedge;
    });
    if (last && last != edge->coedge()) last->set_partner(edge->coedge());
}

void takeVertices(VORNTolmPairOf<EDGE> const& pair) {
    VORNTolmBRepCreator* const creator = pair.GetBRepCreator();
    VORNIdentifier start, end;
    creator->GetBRep()->GetEdgeStartVertex(pair.GetSource(), start);
    pair.GetEntity()->set_start(creator->GetVertex(start));
    creator->GetBRep()->GetEdgeEndVertex(pair.GetSource(), end);
    pair.GetEntity()->set_end(creator->GetVertex(end));
}

void VORNTolmVertexPair::initSecond() const {
    if (!placeVertex(*this)) return;
    GetBRepCreator()->TransferAliasAttributes(GetSource(), GetEntity());
    GetBRepCreator()->GetBRep()->ReleaseGeometryOfTopology(GetSource(), SourceTopology::Vertex);
}

bool placeVertex(VORNTolmPairOf<VERTEX> const& pair) {
    VORNTolmBRepCreator* const creator = pair.GetBRepCreator();
    VORNBRepExporter* const source = creator->GetBRep();
    VERTEX* const vertex = pair.GetEntity();
    VORNGeometryExporter* const geometry = source ? geometryOf(*source) : nullptr;
    if (!geometry) return false;
    vertex->set_geometry(new APOINT(placeOfVertex(*source, *geometry, pair.GetSource(), creator->GetMorph())));
    return true;
}

// Then they get their geometry, one kind after the other.

namespace {

// Whether the source's normal is the one that the kernel's surface has. Of tori, a source speaks for its own
// parameters.
bool hasKernelNormal(VORNGeometryExporter& geometry, VORNIdentifier const& surface) {
    double uFrom = 1.0, uScale = 1.0, uShift = 0.0, vFrom = 1.0, vScale = 1.0, vShift = 0.0;
    bool sense = true;
    int type = VORNSurfaceNone;
    geometry.GetSurfaceParameterization(surface, uFrom, uScale, uShift, vFrom, vScale, vShift, sense);
    geometry.GetSurfaceType(surface, type);
    bool const isTurned =
        type == VORNSurfaceTorus && !Gk_BiLinMap{uFrom, uScale, uShift, vFrom, vScale, vShift}.isForward();
    return sense != isTurned;
}

// To the letter, by the importer that all faces share. False: no surface. It doesn't know where one ends that no loop
// bounds, and its spheres stand upright, but the seam of a face runs between the source's poles.
bool convertSurface(FACE* face, VORNIdentifier const& id, VORNBRepExporter& source, VORNGeometryExporter& geometry,
                    VORNTolmGeometryImporter* converter) {
    VORNIdentifier surfaceId;
    SURFACE* surface = nullptr;
    if (!converter || !face->loop() || !source.GetFaceSurface(id, surfaceId).IsSuccess() || !surfaceId.IsValid())
        return false;
    int type = VORNSurfaceNone;
    geometry.GetSurfaceType(surfaceId, type);
    if (type == VORNSurfaceSphere) return false;
    if (!converter->ConvertSurface(surfaceId, surface).IsSuccess() || !surface) return false;
    face->set_geometry(surface); // before the source can throw
    bool sameSense = true;
    source.GetFaceSurfaceOrientation(id, sameSense); // the flag alone tells
    face->set_sense(sameSense == hasKernelNormal(geometry, surfaceId) ? 0 : 1);
    return true;
}

} // namespace

void VORNTolmFacePair::fixEntity() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = creator->GetBRep();
    FACE* const face = GetEntity();
    VORNGeometryExporter* const geometry = source ? geometryOf(*source) : nullptr;
    if (!geometry) return;

    // The default importer can't serve faces on all kinds of surfaces. The others would be lost, so they take the usual
    // road.
    if (!convertSurface(face, GetSource(), *source, *geometry, creator->GetConverter())) {
        Gk_SurfApproxInfoHandle approximation;
        Gk_BiLinMap map;
        Ko_FaceTag::of(face)->addSurface(GetSource(), source, creator->GetMorph(), &approximation, &map);
        if (face->geometry()) creator->TakeTraces(GetSource(), face, map);
    }
    creator->TransferAliasAttributes(GetSource(), face);
}

// On a face that has its surface by the same importer. Its parameter curves run through their definition's parameters,
// whatever the source makes of them.
void VORNTolmCoedgePair::fixEntity() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = creator->GetBRep();
    COEDGE* const coedge = GetEntity();
    VORNGeometryExporter* const geometry = source ? geometryOf(*source) : nullptr;
    if (!geometry) return;
    FACE* const face = coedge->loop() ? coedge->loop()->face() : nullptr;
    VORNTolmGeometryImporter* const converter = creator->GetConverter();
    VORNIdentifier pcurveId;
    if (!converter || !face || !face->geometry() || creator->HasTakenTraces(face)) return;
    if (!source->GetCoedgePCurve(GetSource(), pcurveId).IsSuccess()) return;
    PCURVE* pcurve = nullptr;
    converter->ConvertPCurve(pcurveId, *face->geometry(), pcurve);
    if (!pcurve) return;
    coedge->set_geometry(pcurve); // before the source can throw

    bool withCoedge = true, sameSense = true;
    double scale = 1.0, shift = 0.0;
    source->GetCoedgePCurveOrientation(GetSource(), withCoedge);
    geometry->GetPCurveParameterization(pcurveId, scale, shift, sameSense);
    if (scale == 0.0 || !isFinite(scale) || !isFinite(shift)) scale = 1.0, shift = 0.0;
    bool const isTurned = withCoedge != (scale > 0.0);
    if (isTurned) pcurve->negate();
    // The coedge counts in its own direction, and so does the curve when it is turned.
    double const way = withCoedge ? scale : -scale, sign = isTurned ? -1.0 : 1.0;
    if (QEBinterval const told = coedgeDomain(*source, GetSource()); !told.is_empty())
        creator->KeepStretch(coedge, {sign * (way * told.low() + shift), sign * (way * told.high() + shift)});
}

void VORNTolmLoopPair::fixEntity() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = creator->GetBRep();
    LOOP* const loop = GetEntity();
    if (!source) return;
    bool isPoint = false;
    source->IsLoopDegenerate(GetSource(), isPoint);
    if (!isPoint) return;
    VORNIdentifier vertexId;
    source->GetVertexFromDegenerateLoop(GetSource(), vertexId);
    VERTEX* const vertex = creator->GetVertex(vertexId);
    if (!vertex) return;

    std::vector<COEDGE*> const listed = detail::ring(loop);
    bool const isListed = listed.size() == 1 && listed[0]->start() == vertex && listed[0]->end() == vertex;
    if (!isListed) { // else it may have a parameter curve
        for (COEDGE* const coedge : listed) coedge->set_owner(nullptr);
        COEDGE* const coedge = makePointCoedge(vertex);
        loop->set_start(coedge);
        coedge->set_loop(loop);
    }
    if (!loop->start()->geometry()) creator->KeepStretch(loop->start(), QEBinterval(0.0, 0.0));
}

namespace {

// All loops may go on at the edge's other end. Then the source has exchanged its vertices, and the curve would be
// turned or take its other arc. A single neighbour may have exchanged its own as well, unless both of them are one.
void exchangeVertices(EDGE* edge) {
    VERTEX *const start = edge->start(), *const end = edge->end();
    if (!start || !end || start == end) return;
    EDGE const* neighbour = nullptr;
    bool isSure = false;
    for (COEDGE const* const side : linked(edge->coedge(), &COEDGE::partner))
        for (bool const isBehind : {false, true}) {
            COEDGE const* const beside = isBehind ? side->next() : side->previous();
            EDGE const* const other = beside ? beside->edge() : nullptr;
            if (other == edge) continue; // a seam turns back at a pole
            if (!other || (isBehind ? beside->start() != side->start() : beside->end() != side->end())) return;
            isSure |= other->start() == other->end() || (neighbour && other != neighbour);
            neighbour = other;
        }
    if (!isSure) return;
    edge->set_start(nullptr); // one vertex at both ends would stand for a closed edge
    edge->set_end(start);
    edge->set_start(end);
}

} // namespace

void VORNTolmEdgePair::fixEntity() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = creator->GetBRep();
    EDGE* const edge = GetEntity();
    if (!source || !geometryOf(*source)) return;
    exchangeVertices(edge);
    QEBinterval const domain =
        giveCurve(edge, GetSource(), *source, creator->GetConverter(), creator->GetMorph(), false);
    creator->KeepCourse(edge, domain);
    creator->TransferAliasAttributes(GetSource(), edge);
}

void VORNTolmFacePair::fixEntity2() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = creator->GetBRep();
    FACE* const face = GetEntity();
    if (!source) return;

    turnLoopsInMirror(face, creator->GetMorph());
    bool withShell = true;
    if (source->GetFaceShellOrientation(GetSource(), withShell).IsSuccess() && !withShell) api_reverse_face(face);
}
