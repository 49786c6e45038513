/*
 * Sets a vertex's point from the source, moved by the creator's morph, and carries over its alias
 * attributes. The source may release the vertex's geometry only at the end, since the point is
 * read from it.
 */
#include "body_import/VORNTolmVertexPair.h"

#include "body_import/VORNTolmBRepCreator.h"
#include "body_import/edge_making.h"
#include "body_import/source_walk.h"

void VORNTolmVertexPair::initSecond() {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = GetBRep();
    VERTEX* const vertex = GetEntity();
    VORNGeometryExporter* const geometry = source ? geometryOf(*source) : nullptr;
    if (!creator || !geometry || !vertex) return;
    vertex->set_geometry(new APOINT(placeOfVertex(*source, *geometry, GetSource(), creator->GetMorph())));
    creator->TransferAliasAttributes(GetSource(), vertex);
    source->ReleaseGeometryOfTopology(GetSource(), 0);
}
