#pragma once

#include "cleanup/ko_containmentclassifier.h"
#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class FACE;
class LOOP;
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
    Ko_LoopRepairAgent* next_;
};

// Cuts a face with several outer loops, or with islands in its holes, into a face for each outer loop.
class VORN_TOLM_EXPORT Ko_SplitPeripheryLoops : public Ko_LoopRepairAgent {
public:
    using Ko_LoopRepairAgent::Ko_LoopRepairAgent;
    using Node = Ko_ContainmentClassifier::Ko_ContainmentSetElement;

    bool                          isBadFace(Ko_FaceTag* face, Ko_FaceRepairInput& input) const override;
    VORNDynamicArray<Ko_FaceTag*> repairFace(Ko_FaceTag* face, Ko_FaceRepairInput& input) const override;

    // Its steps. A new face joins the old one's shell. Either gets the loops of its region's root and of the root's
    // children, one after the other.
    void splitPeripheryLoops(Ko_FaceTag* face, VORNDynamicArray<Ko_FaceTag*>& faces, Ko_FaceRepairInput& input) const;
    Ko_FaceTag* createSubFace(Ko_FaceTag* face, Node* root, Ko_FaceRepairInput& input) const;
    void updateTplgy(Ko_FaceTag* face, Node* root) const;
    void updateBndryComponentTplgy(Ko_FaceTag* face, Ko_FaceBndryComponent& component, LOOP*& last) const;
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

// Joins the two loops of a band around a closed surface by an edge across it.
//
// The region's tree stays as it was, so the face goes on counting as bad.
class VORN_TOLM_EXPORT Ko_AddPropEdgeOnPeriodicFaces : public Ko_LoopRepairAgent {
public:
    using Ko_LoopRepairAgent::Ko_LoopRepairAgent;

    bool                          isBadFace(Ko_FaceTag* face, Ko_FaceRepairInput& input) const override;
    VORNDynamicArray<Ko_FaceTag*> repairFace(Ko_FaceTag* face, Ko_FaceRepairInput& input) const override;
    bool                          splitAtParam(FACE* face, double param, bool isU) const;  // false: the kernel failed
};

// The end of the loop repair: nothing is left to do.
class VORN_TOLM_EXPORT Ko_LoopRepairPostProcess {
public:
    void process();
};
