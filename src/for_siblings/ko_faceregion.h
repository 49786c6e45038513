#pragma once

#include <vector>

#include "platform/framework/base/reference.h"
#include "platform/framework/geometry/kinds.h"

#include "for_siblings/ko_containmentclassifier.h"
#include "foundation/export.h"

class FACE;
class Ko_FaceRegion;
class Ko_LoopTag;
class ps_polygon;

using Ko_FaceRegionHandle = VORNHandleOf<Ko_FaceRegion>;

// The containment tree of one face's loops, built by the rules for the face's kind of surface.
//
// classifyLoops fills the tree, once. From then on repairs change it along with the face, and the face is judged by it:
// a sound one has a single outer loop, holes directly inside it, and no loop that needs reversal.
class VORN_TOLM_EXPORT Ko_FaceRegion : public Ko_ContainmentClassifier, public VORNReferenceCount {
public:
    virtual Ko_FaceRegionHandle create(FACE* face) const = 0;  // a new, empty region of the same class
    virtual bool                classifyLoops() = 0;           // false: the loops can't be sorted

    bool isBadFace() const;                                    // also when there is no tree
    bool isBadNode(Ko_ContainmentSetElement* node, int depth) const;   // or a later sibling or descendant of it

    // The boundary that holds the loop, at the node, at its later siblings or inside them; null: anywhere. False: none.
    bool fetchBoundary(Ko_LoopTag* loop, Ko_FaceBndry*& boundary, Ko_ContainmentSetElement* node) const;

    // The region of a face that is split off. It takes over the node and all that hangs on it: cut the node loose here.
    Ko_FaceRegionHandle subset(Ko_ContainmentSetElement* node, FACE* face) const;

    FACE*                 getFace() const { return face_; }
    Gk_SurfaceType3::Enum getSurfaceType() const { return surfaceType_; }

protected:
    Ko_FaceRegion(FACE* face, Gk_SurfaceType3::Enum surfaceType);

private:
    FACE*                 face_;
    Gk_SurfaceType3::Enum surfaceType_;
};

// On a surface that is open both ways, each loop is a periphery or a hole.
class VORN_TOLM_EXPORT Ko_PeripheryOrHoleBndryFaceRegion : public Ko_FaceRegion {
public:
    Ko_PeripheryOrHoleBndryFaceRegion(FACE* face, Gk_SurfaceType3::Enum surfaceType);

    int  findRelation(Ko_FaceBndry const& newBoundary, Ko_FaceBndry const& nodeBoundary) override;
    bool classifyLoops() override;

protected:
    void addNested(std::vector<ps_polygon> const& loops);      // into the root, if there is one; once
};

// On a closed one, a loop can also go round the surface and separate it in two. Two such loops share the root, and all
// others lie inside. Of these, too, those that have the material on the wrong side need reversal.
class VORN_TOLM_EXPORT Ko_SeparationBndryFaceRegion : public Ko_PeripheryOrHoleBndryFaceRegion {
public:
    using Ko_PeripheryOrHoleBndryFaceRegion::Ko_PeripheryOrHoleBndryFaceRegion;

    int  findRelation(Ko_FaceBndry const& newBoundary, Ko_FaceBndry const& nodeBoundary) override;
    bool classifyLoops() override;
};

// The regions that faces get. A B-spline face gets that of the surface that it is closed like.
template <class Rules, Gk_SurfaceType3::Enum surfaceType>
class VORN_TOLM_EXPORT Ko_SurfaceFaceRegion : public Rules {
public:
    explicit Ko_SurfaceFaceRegion(FACE* face) : Rules(face, surfaceType) {}
    Ko_FaceRegionHandle create(FACE* face) const override { return new Ko_SurfaceFaceRegion(face); }
};
using Ko_PlanarFaceRegion      = Ko_SurfaceFaceRegion<Ko_PeripheryOrHoleBndryFaceRegion, Gk_SurfaceType3::Plane>;
using Ko_CylindricalFaceRegion = Ko_SurfaceFaceRegion<Ko_SeparationBndryFaceRegion, Gk_SurfaceType3::Cylinder>;
using Ko_ConicalFaceRegion     = Ko_SurfaceFaceRegion<Ko_SeparationBndryFaceRegion, Gk_SurfaceType3::Cone>;
using Ko_SphericalFaceRegion   = Ko_SurfaceFaceRegion<Ko_SeparationBndryFaceRegion, Gk_SurfaceType3::Sphere>;
using Ko_ToroidalFaceRegion    = Ko_SurfaceFaceRegion<Ko_SeparationBndryFaceRegion, Gk_SurfaceType3::Torus>;
