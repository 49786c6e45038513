#pragma once

#include "for_siblings/ko_containmentclassifier.h"
#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class FACE;
class Ko_FaceTag;
struct Ko_FaceRepairInput;

// One step of the loop repair: mends those of the bad faces that it knows how to mend, and hands on to the next step.
//
// A mended face is judged by its region's tree, which the agent has changed along with it; no loop is classified
// again. A face without a region raises "Unknown_Error".
class VORN_TOLM_EXPORT Ko_LoopRepairAgent {
public:
    explicit Ko_LoopRepairAgent(Ko_LoopRepairAgent* next) : next_(next) {}     // not owned; null: this is the last
    virtual ~Ko_LoopRepairAgent() = default;

    virtual bool repair(Ko_FaceRepairInput& input);            // and, while bad faces remain, the next steps. True

    // What a step is made of: which faces it is for (here: none), and the repair of one. This gives the faces to judge.
    virtual bool                          isBadFace(Ko_FaceTag* face, Ko_FaceRepairInput& input) const;
    virtual VORNDynamicArray<Ko_FaceTag*> repairFace(Ko_FaceTag* face, Ko_FaceRepairInput& input) const;

    VORNDynamicArray<Ko_FaceTag*> findBadFaces(Ko_FaceRepairInput& input) const;   // the bad ones that it is for

protected:
    bool handOn(Ko_FaceRepairInput& input) const;              // to the next step, if there is one and anything left to do

private:
    Ko_LoopRepairAgent* next_;
};

// Cuts a face with several outer loops, or with islands in its holes, into a face for each outer loop.
//
// A new face joins the old one's shell. On a surface closed all round outer loops may as well be holes in the rest of it:
// there nothing is cut.
class VORN_TOLM_EXPORT Ko_SplitPeripheryLoops : public Ko_LoopRepairAgent {
public:
    using Ko_LoopRepairAgent::Ko_LoopRepairAgent;

    bool                          isBadFace(Ko_FaceTag* face, Ko_FaceRepairInput& input) const override;
    VORNDynamicArray<Ko_FaceTag*> repairFace(Ko_FaceTag* face, Ko_FaceRepairInput& input) const override;
};

// Turns a face whose every loop needs reversal.
class VORN_TOLM_EXPORT Ko_RepairFaceSenseReversals : public Ko_LoopRepairAgent {
public:
    using Ko_LoopRepairAgent::Ko_LoopRepairAgent;

    bool                          isBadFace(Ko_FaceTag* face, Ko_FaceRepairInput& input) const override;
    VORNDynamicArray<Ko_FaceTag*> repairFace(Ko_FaceTag* face, Ko_FaceRepairInput& input) const override;
};

// Its walk over a region's tree: looks whether every loop needs reversal, or notes that each has been reversed.
class VORN_TOLM_EXPORT Ko_RepairFaceSenseReversalWorker
    : public Ko_ContainmentClassifier::Ko_ContainmentSetElementVisitor {
public:
    explicit Ko_RepairFaceSenseReversalWorker(bool checkOnly) : checkOnly_(checkOnly) {}
    bool visit(Ko_ContainmentClassifier::Ko_ContainmentSetElement* node, int depth) override;

private:
    bool checkOnly_;
};

// Joins the two loops of a band around a closed surface by an edge across it, once they run the right way.
//
// The region's tree stays as it was, so the face goes on counting as bad.
class VORN_TOLM_EXPORT Ko_AddPropEdgeOnPeriodicFaces : public Ko_LoopRepairAgent {
public:
    using Ko_LoopRepairAgent::Ko_LoopRepairAgent;

    bool                          isBadFace(Ko_FaceTag* face, Ko_FaceRepairInput& input) const override;
    VORNDynamicArray<Ko_FaceTag*> repairFace(Ko_FaceTag* face, Ko_FaceRepairInput& input) const override;
    bool                          splitAtParam(FACE* face, double param, bool isU) const;  // false: no loops were joined
};

// The end of the loop repair: nothing is left to do.
class VORN_TOLM_EXPORT Ko_LoopRepairPostProcess {
public:
    void process() {}
};
