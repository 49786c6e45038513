#pragma once

#include "platform/kernel/entities/face.h"

#include "foundation/export.h"

class Ko_LoopTag;

// A loop of a face, with what the kernel and the containment tree say about it.
struct VORN_TOLM_EXPORT Ko_FaceBndryComponent {
    enum Type : loop_type { Unknown = 0, Periphery = 1, Hole = 2 };    // 3 to 6: it goes round a closed surface

    Ko_LoopTag* loop          = nullptr;                       // null: the component is empty
    bool        needsReversal = false;                         // its type contradicts its depth in the tree
    loop_type   type          = Unknown;
    bool        processed     = false;                         // the kernel has been asked for the type

    bool process();                                            // asks it, once. False: it failed, the type is unknown
    void reverse();                                            // toggles needsReversal, swaps periphery and hole
};

// What a node of the tree stands for: one loop, or the two that bound a band around a closed surface.
struct VORN_TOLM_EXPORT Ko_FaceBndry {
    Ko_FaceBndryComponent first;
    Ko_FaceBndryComponent second;                              // empty but for a band

    bool operator==(Ko_FaceBndry const& other) const;          // of the same first loop; nothing else counts
};

// How the loops of one face nest: a tree in which each boundary lies directly inside its parent's.
//
// Outer loops stand at depth 0, their holes at 1, islands in a hole at 2: even depths expect peripheries, odd ones
// holes. A new boundary that can't be related to one that it meets on its way goes to the unclassified list instead.
// The classifier owns its nodes. Heirs tell how two boundaries relate.
class VORN_TOLM_EXPORT Ko_ContainmentClassifier {
public:
    struct Ko_ContainmentSetElement {                          // a node
        Ko_ContainmentSetElement* parent = nullptr;
        Ko_ContainmentSetElement* next   = nullptr;            // its next sibling, or the next unclassified one
        Ko_ContainmentSetElement* child  = nullptr;            // its first
        Ko_FaceBndry              boundary;
    };

    class Ko_ContainmentSetElementVisitor {
    public:
        virtual ~Ko_ContainmentSetElementVisitor() = default;
        virtual bool visit(Ko_ContainmentSetElement* node, int depth) = 0;     // false ends the walk
    };

    Ko_ContainmentClassifier() = default;
    Ko_ContainmentClassifier& operator=(Ko_ContainmentClassifier&&) = delete;  // neither copied nor moved

    // Adds a copy of the boundary next to or inside `start` and its later siblings; null: anywhere in the tree. False:
    // it is unclassified.
    bool addNode(Ko_FaceBndry const& boundary, Ko_ContainmentSetElement* start);

    // Visits the node and its later siblings, then what lies inside them; null: the unclassified nodes, then the whole
    // tree. False: the visitor ended the walk.
    bool traverse(Ko_ContainmentSetElementVisitor* visitor, Ko_ContainmentSetElement* node, int depth);

    void destroy(Ko_ContainmentSetElement* node);              // what hangs on the node, not the node itself

    int                       getCount() const { return nodeCount_; }              // nodes made, unclassified ones too
    Ko_ContainmentSetElement* getRoot() const { return root_; }                    // the first at depth 0, or null
    Ko_ContainmentSetElement* getUnclassified() const { return unclassified_; }    // the first, or null

    enum Relation { Encloses = 0, Apart = 1, Inside = 2, Undecided = 3 };  // of the new boundary to the node's
    virtual int findRelation(Ko_FaceBndry const& newBoundary, Ko_FaceBndry const& nodeBoundary) = 0;

protected:
    ~Ko_ContainmentClassifier();

    int                       nodeCount_    = 0;
    Ko_ContainmentSetElement* root_         = nullptr;
    Ko_ContainmentSetElement* unclassified_ = nullptr;
};

// Flags the loops of a finished tree that contradict their depth. Never ends the walk.
class VORN_TOLM_EXPORT Ko_UpdatePeripheryOrHoleBndryType
    : public Ko_ContainmentClassifier::Ko_ContainmentSetElementVisitor {
public:
    bool visit(Ko_ContainmentClassifier::Ko_ContainmentSetElement* node, int depth) override;
    int  getCount() const { return count_; }                   // nodes visited

protected:
    int count_ = 0;
};

// The same, but a band is only counted.
class VORN_TOLM_EXPORT Ko_UpdateSeparationBndryType : public Ko_UpdatePeripheryOrHoleBndryType {
public:
    bool visit(Ko_ContainmentClassifier::Ko_ContainmentSetElement* node, int depth) override;
};
