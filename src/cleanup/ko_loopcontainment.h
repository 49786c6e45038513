#pragma once

#include "platform/framework/base/parameters.h"
#include "platform/framework/base/result.h"

#include "cleanup/ko_replacebysurfint.h"
#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class EDGE;
class FACE;
class LOOP;

// Tells whether one of two loops of a face lies inside the other.
//
// A line of constant parameter is drawn across the face. Its crossings with a loop, taken two by two, bound the regions
// of the line that lie inside that loop. Each region of an inner loop lies in one of the outer loop's.
class VORN_TOLM_EXPORT Ko_LoopContainment {
public:
    using EdgeMap = Ko_ReplaceBySurfInt::EdgeMap;              // the caller's, for all tests on one face

    Ko_LoopContainment(LOOP* first, LOOP* second);             // a null one is reported; the answer is undecided
    virtual ~Ko_LoopContainment() = default;

    enum Containment { SecondInFirst = 0, FirstInSecond = 1, Apart = 2, Undecided = 3 };
    virtual int classify(EdgeMap& edgeMap) = 0;

    // False: the crossings don't pair up.
    bool getInteriorRegions(EDGE* isoEdge, LOOP* loop, VORNDynamicArray<Gk_Domain>& regions, EdgeMap& edgeMap) const;
    VORNDynamicArray<Gk_Domain> getRegions(VORNDynamicArray<double> const& params) const;  // of an even number

protected:
    LOOP* first_;
    LOOP* second_;
};

// For loops that are peripheries or holes.
class VORN_TOLM_EXPORT Ko_PeripheryOrHoleLoopContainment : public Ko_LoopContainment {
public:
    using Ko_LoopContainment::Ko_LoopContainment;
    using Ko_LoopContainment::getInteriorRegions;

    int classify(EdgeMap& edgeMap) override;

    QEBIResult isOuterLoop(LOOP* outer, LOOP* inner, bool& isOuter, EdgeMap& edgeMap) const;   // fails when undecided
    void getInteriorRegions(LOOP* first, LOOP* second, VORNDynamicArray<Gk_Domain>& firstRegions,
                            VORNDynamicArray<Gk_Domain>& secondRegions, bool flip, EdgeMap& edgeMap) const;
};

// For loops that go round a closed surface: always undecided.
class VORN_TOLM_EXPORT Ko_SeparationLoopContainment : public Ko_LoopContainment {
public:
    using Ko_LoopContainment::Ko_LoopContainment;

    int  classify(EdgeMap& edgeMap) override;
    bool isToroidalFace(FACE* face) const;                     // its surface is closed both ways
};
