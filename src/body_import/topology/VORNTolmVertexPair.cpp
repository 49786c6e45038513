/*
 * Gives a kernel vertex its point from the source's geometry and, when the vertex is made by its
 * catalogue, its aliases. The source's geometry for the vertex is released last, after the point
 * has been taken from it.
 */
#include "body_import/topology/VORNTolmVertexPair.h"

#include "body_import/entity_making.h"
#include "body_import/source_walk.h"
#include "body_import/topology/VORNTolmBRepCreator.h"

bool placeVertex(VORNTolmPairOf<VERTEX> const& pair) {
    VORNTolmBRepCreator* const creator = pair.GetBRepCreator();
    VORNBRepExporter* const source = creator->GetBRep();
    VERTEX* const vertex = pair.GetEntity();
    VORNGeometryExporter* const geometry = source ? geometryOf(*source) : nullptr;
    if (!geometry) return false;
    vertex->set_geometry(new APOINT(placeOfVertex(*source, *geometry, pair.GetSource(), creator->GetMorph())));
    return true;
}

void VORNTolmVertexPair::initSecond() const {
    // Success also means that there is a source, so the release below needs no check.
    if (!placeVertex(*this)) return;
    GetBRepCreator()->TransferAliasAttributes(GetSource(), GetEntity());
    GetBRepCreator()->GetBRep()->ReleaseGeometryOfTopology(GetSource(), SourceTopology::Vertex);
}
