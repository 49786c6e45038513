#pragma once

#include "platform/framework/base/parameters.h"
#include "platform/framework/base/result.h"
#include "platform/framework/geometry/bspline_nets.h"
#include "platform/framework/geometry/derivatives.h"
#include "platform/framework/geometry/handles.h"
#include "platform/framework/geometry/kinds.h"
#include "platform/framework/geometry/surface_definitions.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class SURFACE;
class VORNBox3D;
class VORNMorph3D;
class VORNStreamFormatter;
struct Gk_ApproxInfo;
struct bs3_surf_def;

// A surface, in the framework's terms. A Ko_SurfaceTag* is the SURFACE* itself (see Ko_EntityTag).
//
// Ko_BaseSurface hands surfaces to the framework through this view. `typeId` says as what a surface goes out: of the
// definitions below, only the one of that type is not empty. A definition has parameters of its own, to which `getMap`
// leads; all queries speak the kernel's.
class VORN_TOLM_EXPORT Ko_SurfaceTag {
public:
    Ko_SurfaceTag(Ko_SurfaceTag const&) = delete;
    static Ko_SurfaceTag* of(SURFACE* surface) { return reinterpret_cast<Ko_SurfaceTag*>(surface); }
    SURFACE* getDef() const { return reinterpret_cast<SURFACE*>(const_cast<Ko_SurfaceTag*>(this)); }

    // As what it goes out
    int typeId() const;                                        // Gk_SurfaceType3; Other: the framework approximates it
    bool isAnalytic() const;                                   // plane, cylinder, cone, sphere or torus
    bool isApproximated() const;                               // goes out with other parameters, so pcurves don't fit
    Gk_BiLinMap getMap() const;                                // from the kernel's parameters to the definition's
    bool IsRightHandedUV() const;                              // its normal is du x dv; an offset's: as its base's

    // Definitions
    Gk_Plane3Def getPlane() const;
    Gk_Cone3Def getCone() const;                               // cylinders too
    Gk_Cone3Def getCylinder() const;                           // cylinders only
    Gk_Ellipsoid3Def getSphere() const;
    Gk_Torus3Def getTorus() const;
    VORNBSplineNetDef3D getSplineSurface() const;

    // Definitions that stand on another shape. Give an empty handle the first time, keep the shape that the definition
    // holds, and give it back from then on: so it is made only once.
    Gk_SpunSurface3Def getSpunSurface(VORNCurve3DHandle const& profile) const;
    Gk_SweptSurface3Def getSweptSurface(VORNCurve3DHandle const& profile) const;
    Gk_OffsetSurface3Def getOffsetSurface(Gk_Surface3Handle const& base, Gk_Span const& span) const;

    // Any surface as a B-spline in the kernel's parameters, over the region of space that it fills for the span. `wish`
    // is not read, `made` receives a new record. The kernel's form is the caller's to delete (bs3_surface_delete).
    // Null: none could be made.
    VORNBSplineNetDef3D bspline(Gk_Span const& span, Gk_ApproxInfo const* wish, Gk_SurfApproxInfoHandle* made) const;
    bs3_surf_def* bspline_bs3(Gk_Span const& span) const;

    // Queries. A surface without a shape, as model files may hold one, answers with zeros.
    VORNPoint3D eval(VORNPoint2D const& uv, Gk_Flat3* flat = nullptr) const;
    VORNPoint2D invert(VORNPoint3D const& point, Gk_Flat3* flat = nullptr) const;
    Gk_Domain uPrincipalRange() const;                         // [0, period] or [0, 0]; both lift the surface's limits
    Gk_Domain vPrincipalRange() const;
    QEBIResult GetBoundingBox(Gk_Span const& span, VORNBox3D& box) const;   // no limits: all of the surface
    VORNDynamicArray<Gk_SurfacePole> getPoles() const;         // of cones and B-splines
    void dump(VORNStreamFormatter& out) const;                 // writes nothing

    void apply(VORNMorph3D const& morph);                      // in place

    // Uses. The kernel discards a surface with its last use; a copy starts without one.
    Ko_SurfaceTag* copy() const;
    void raiseRef();
    void lowerRef();
};

VORN_TOLM_EXPORT Gk_Span spanFromBS3S(bs3_surf_def* surface);  // from its first to its last knot, in u and v
VORN_TOLM_EXPORT VORNPoint3D posFromBS3S(bs3_surf_def* surface, int i, int j);     // control point i in u, j in v
