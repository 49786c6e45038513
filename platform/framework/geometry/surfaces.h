#pragma once

#include <variant>

#include "platform/framework/base/result.h"
#include "platform/framework/base/reference.h"
#include "platform/framework/base/text.h"
#include "platform/framework/base/points.h"
#include "platform/framework/base/morphs.h"
#include "platform/framework/base/parameters.h"
#include "platform/framework/base/boxes.h"
#include "platform/framework/geometry/handles.h"
#include "platform/framework/geometry/derivatives.h"
#include "platform/framework/geometry/bspline_nets.h"
#include "platform/framework/geometry/approximation.h"
#include "platform/framework/geometry/surface_definitions.h"

#pragma GCC visibility push(default)
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-parameter"   // names tell what a default doesn't read

template <class T> class VORNDynamicArray;    // only named here
class Gk_SurfaceCallback3;

// A surface as its owner implements it, in its own parameters. Other classes see it through a Gk_Surface3.
//
// Callers of bspline pass a real handle for `made`: implementations write to it without a test.
class Gk_BaseSurface3 : public VORNReferenceCount {
public:
    virtual Gk_BaseSurface3Handle clone() const = 0;
    virtual int GetGkSurfaceType3() const = 0;                                                // Gk_SurfaceType3::Enum
    virtual bool IsRightHandedUV() const = 0;
    virtual bool isDefined() const { return true; }
    virtual bool isAnalytic() const = 0;
    virtual VORNPoint3D eval(VORNPoint2D const& uv, Gk_Flat3* flat) const = 0;
    virtual VORNPoint2D invert(VORNPoint3D const& point, Gk_Flat3* flat) const = 0;
    virtual VORNPoint2D invertNewton(VORNPoint3D const& point, VORNPoint2D const& guess, Gk_Flat3* flat) const { return invert(point, flat); }
    virtual Gk_Domain uPrincipalRange() const = 0;                                            // [0, period] or [0, 0]
    virtual Gk_Domain vPrincipalRange() const = 0;
    virtual VORNBSplineNetDef3D bspline(Gk_Span const& span, Gk_ApproxInfo const* wish, Gk_SurfApproxInfoHandle* made) const = 0;
    virtual VORNBSplineNetDef3D bspline(Gk_ApproxInfo const* wish, Gk_SurfApproxInfoHandle* made) const = 0;
    virtual VORNBSplineNetDef3D bspline(Gk_Span const& span) const;                           // the first form, record dropped
    virtual QEBIResult GetBoundingBox(Gk_Span const& span, VORNBox3D& box) const = 0;
    virtual void apply(VORNMorph3D const& morph) = 0;
    virtual void traverse(Gk_SurfaceCallback3* callback) const = 0;
    virtual void* getSnapper() const { return nullptr; }
    virtual void snapToPoint(VORNPoint3D& point) const { point = eval(invert(point, nullptr), nullptr); }
    virtual VORNDynamicArray<Gk_SurfacePole> getPoles() const = 0;
    virtual void dump(VORNStreamFormatter& out) const {}
    virtual void* GetPersistentIdentifier() const { return nullptr; }
    virtual Gk_Span GetSpan() const { return {}; }
    virtual Gk_Span getSpanForAllFaces() const { return GetSpan(); }
};

// Receives the definition of a surface: traverse calls the one function that fits, which may use the definition until
// it returns. `rightHanded` says whether the surface's own normal runs along du x dv.
class Gk_SurfaceCallback3 {
public:
    Gk_BiLinMap map;                            // from the surface's parameters to the definition's
    Gk_Span span;
    virtual ~Gk_SurfaceCallback3() = default;
    virtual void doCallback(Gk_Plane3Def const& plane, bool rightHanded) {}
    virtual void doCallback(VORNBSplineNetDef3D const& net, bool rightHanded) {}
    virtual void doCallback(Gk_Ellipsoid3Def const& sphere, bool rightHanded) {}
    virtual void doCallback(Gk_Cone3Def const& cone, bool rightHanded) {}
    virtual void doCallback(Gk_Torus3Def const& torus, bool rightHanded) {}
    virtual void doCallback(Gk_SpunSurface3Def const& spun, bool rightHanded) {}
    virtual void doCallback(Gk_SweptSurface3Def const& swept, bool rightHanded) {}
    virtual void doCallback(Gk_OffsetSurface3Def const& offset, bool rightHanded) {}
    virtual void doDefaultCallback(Gk_BaseSurface3 const* surface) {}
};

// A surface: its base seen through a map from the surface's parameters to the base's, and a sense.
//
// Evaluation records keep the surface's own normal, also under a map that turns the rotation round. Callers who need
// the normal in use turn it themselves when sense() is false.
class Gk_Surface3 : public VORNReferenceCount {
public:
    static Gk_Surface3Handle Create(Gk_BaseSurface3Handle const& base, bool sense, Gk_BiLinMap const& map);   // empty over an empty base
    Gk_Surface3Handle Copy() const;                           // clones the base, too
    void* GetNativePointer() const;                           // this
    Gk_BaseSurface3Handle const& base() const { return base_; }
    bool sense() const { return sense_; }                     // false: used with the opposite normal
    Gk_BiLinMap const& map() const { return map_; }
    VORNPoint3D eval(VORNPoint2D const& uv, Gk_Flat3* flat = nullptr) const;
    VORNPoint2D invert(VORNPoint3D const& point, Gk_Flat3* flat = nullptr) const;
    void traverse(Gk_SurfaceCallback3* callback) const;       // one thread at a time
private:
    Gk_Surface3(Gk_BaseSurface3Handle const& base, bool sense, Gk_BiLinMap const& map) : base_(base), sense_(sense), map_(map) {}
    Gk_BaseSurface3Handle base_;
    bool sense_;
    Gk_BiLinMap map_;
};

struct Gk_SurfaceRecorder3 : Gk_SurfaceCallback3 {        // keeps the definition that it is called with
    std::variant<std::monostate, Gk_Plane3Def, VORNBSplineNetDef3D, Gk_Ellipsoid3Def, Gk_Cone3Def, Gk_Torus3Def,
               Gk_SpunSurface3Def, Gk_SweptSurface3Def, Gk_OffsetSurface3Def, Gk_BaseSurface3 const*> definition;
    bool rightHanded = true;
    int calls = 0;
    void doCallback(Gk_Plane3Def const& plane, bool rightHanded) override { record(plane, rightHanded); }
    void doCallback(VORNBSplineNetDef3D const& net, bool rightHanded) override { record(net, rightHanded); }
    void doCallback(Gk_Ellipsoid3Def const& sphere, bool rightHanded) override { record(sphere, rightHanded); }
    void doCallback(Gk_Cone3Def const& cone, bool rightHanded) override { record(cone, rightHanded); }
    void doCallback(Gk_Torus3Def const& torus, bool rightHanded) override { record(torus, rightHanded); }
    void doCallback(Gk_SpunSurface3Def const& spun, bool rightHanded) override { record(spun, rightHanded); }
    void doCallback(Gk_SweptSurface3Def const& swept, bool rightHanded) override { record(swept, rightHanded); }
    void doCallback(Gk_OffsetSurface3Def const& offset, bool rightHanded) override { record(offset, rightHanded); }
    void doDefaultCallback(Gk_BaseSurface3 const* surface) override { record(surface, surface->IsRightHandedUV()); }
private:
    template <class Definition> void record(Definition const& found, bool rightHandedUV) {
        definition = found;
        rightHanded = rightHandedUV;
        ++calls;
    }
};

#pragma GCC diagnostic pop
#pragma GCC visibility pop
