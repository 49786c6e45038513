#pragma once

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class COEDGE;
class Ko_CoedgeTag;
class Ko_FaceTag;

// Sewing is for sibling libraries: no conversion comes here. There faces share the edges that they share in their source.

// A ring of free coedges round a face, or round a patch of sewn faces, in walking order. Sewing one leaves a null.
class VORN_TOLM_EXPORT Ko_StCycle {
public:
    explicit Ko_StCycle(VORNDynamicArray<Ko_CoedgeTag*> coedges);
    bool mergeCycle(Ko_StCycle& other);                        // sews what fits; true: something did
    void fetchCoedges(VORNDynamicArray<Ko_CoedgeTag*>& coedges) const;         // appends those still free

private:
    VORNDynamicArray<Ko_CoedgeTag*> coedges_;
};

// The boundary of a face, or of the patch that it has grown into. Empty once another patch took it in.
class VORN_TOLM_EXPORT Ko_StCover {
public:
    explicit Ko_StCover(VORNDynamicArray<Ko_CoedgeTag*> coedges);              // sews those that fit each other
    bool isEmpty() const { return cycles_.count() == 0; }
    bool mergeCover(Ko_StCover& other);                        // takes the other in; false: nothing fits
    void fetchCoedges(VORNDynamicArray<Ko_CoedgeTag*>& coedges) const;

private:
    VORNDynamicArray<Ko_StCycle> cycles_;
};

// Sews loose faces into shared edges, in place.
//
// A patch grows from the first face that has free coedges, in up to five sweeps with a tolerance that rises from
// 0.0001 to 0.0625. Each sweep tries every face once, in the order given: list neighbours one after the other. A row of
// faces that comes far end first gains one face a sweep, and what five sweeps don't reach stays loose, as do faces that
// never meet the patch. Shells and bodies stay as they were. The cost grows with the number of faces.
//
//     Ko_StEnvelope(faces).doMerge();
class VORN_TOLM_EXPORT Ko_StEnvelope {
public:
    explicit Ko_StEnvelope(VORNDynamicArray<Ko_FaceTag*> faces);       // none of their coedges has a partner
    bool doMerge();                                            // always true
    bool runStitch();                                          // one sweep; true: the patch grew

private:
    VORNDynamicArray<Ko_StCover> covers_;                      // one a face, in the order given
};

// Sews coedges of one list that fit each other, and arranges the rest into rings.
VORN_TOLM_EXPORT VORNDynamicArray<Ko_StCycle> processCoedgeList(VORNDynamicArray<Ko_CoedgeTag*> coedges);

// The free coedge that follows along the boundary; null when there is none.
VORN_TOLM_EXPORT COEDGE* clockwise_bdy(COEDGE* coedge);
