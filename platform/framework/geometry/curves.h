#pragma once

#include <optional>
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
#include "platform/framework/geometry/bspline_curves.h"
#include "platform/framework/geometry/curve_definitions.h"

#pragma GCC visibility push(default)
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-parameter"   // names tell what a default doesn't read

class VORNCurveCallback3D;
class VORNCurveCallback2D;

// A curve as its owner implements it, in its own parameter. Other classes see it through a VORNCurve3D.
//
// Evaluation fills as many derivatives as the set has; a null set asks for the position only. bspline answers over
// exactly the domain asked for, and an empty definition when it cannot; `achieved` may be null and may be left alone.
class VORNBaseCurve3D : public VORNReferenceCount {
public:
    virtual bool isDefined() const { return true; }
    virtual VORNBaseCurve3DHandle clone() const = 0;
    virtual int GetVORNCurveType() const = 0;                                                 // VORNCurveType::Enum
    virtual bool GetParamScale(double& scale) const { return false; }
    virtual bool GetParamShift(double& shift) const { return false; }
    virtual bool GetParamMap(Gk_LinMap& map) const { return false; }
    virtual VORNPoint3D eval(double t, VORNCurveDerivatives3D* derivatives) const = 0;
    virtual double invert(VORNPoint3D const& point, VORNCurveDerivatives3D* derivatives) const = 0;
    virtual double invertNewton(VORNPoint3D const& point, double guess, VORNCurveDerivatives3D* derivatives) const { return invert(point, derivatives); }
    virtual void snapToPoint(VORNPoint3D& point) const { point = eval(invert(point, nullptr), nullptr); }
    virtual double length(Gk_Domain const& domain) const = 0;
    virtual Gk_Domain principalRange() const = 0;                                             // [0, period] or [0, 0]
    virtual void apply(VORNMorph3D const& morph) = 0;
    virtual QEBIResult GetBoundingBox(Gk_Domain const& domain, VORNBox3D& box) const = 0;
    virtual VORNBSplineDef3D bspline(Gk_Domain const& domain, double tolerance, double* achieved) const = 0;
    virtual VORNBSplineDef3D bspline(double tolerance, double* achieved) const = 0;           // over getDomain()
    virtual Gk_Domain getDomain() const = 0;
    virtual void traverse(VORNCurveCallback3D* callback) const = 0;
    virtual void* getSnapper() const { return nullptr; }
    virtual void dump(VORNStreamFormatter& out) const {}
    virtual void* GetPersistentIdentifier() const { return nullptr; }
};

class VORNBaseCurve2D : public VORNReferenceCount {
public:
    virtual bool isDefined() const { return true; }
    virtual VORNBaseCurve2DHandle clone() const = 0;
    virtual VORNPoint2D eval(double t, VORNCurveDerivatives2D* derivatives) const = 0;
    virtual double invert(VORNPoint2D const& point, VORNCurveDerivatives2D* derivatives) const = 0;
    virtual double invertNewton(VORNPoint2D const& point, double guess, VORNCurveDerivatives2D* derivatives) const { return invert(point, derivatives); }
    virtual void snapToPoint(VORNPoint2D& point) const { point = eval(invert(point, nullptr), nullptr); }
    virtual double length(Gk_Domain const& domain) const = 0;
    virtual Gk_Domain principalRange() const = 0;
    virtual void apply(VORNMorph2D const& morph) = 0;
    virtual QEBIResult GetBoundingBox(Gk_Domain const& domain, VORNBox2D& box) const = 0;
    virtual VORNBSplineDef2D bspline(Gk_Domain const& domain, double tolerance, double* achieved) const = 0;
    virtual Gk_Domain getDomain() const { return {}; }
    virtual void traverse(VORNCurveCallback2D* callback) const = 0;
    virtual void* getSnapper() const { return nullptr; }
    virtual void dump(VORNStreamFormatter& out) const {}
    virtual void* GetPersistentIdentifier() const { return nullptr; }
};

// Receives the definition of a curve: traverse calls the one function that fits, which may use the definition until
// it returns. The kinds that a callback does not serve reach it as B-spline curves.
class VORNCurveCallback3D {
public:
    VORNCurveCallback3D(Gk_Domain const& domain, double tolerance, VORNMorph3D const& morph);
    virtual ~VORNCurveCallback3D() = default;
    virtual void doCallback(VORNLineDef3D const& line) {}
    virtual void doCallback(VORNEllipseDef3D const& ellipse) {}
    virtual void doCallback(VORNBSCurveDef3D const& curve) {}
    virtual void doCallback(VORNIntersectionCurveDef3D const& curve) { doCallback(VORNBSCurveDef3D(curve.spline)); }
    virtual void doDefaultCallback(VORNBaseCurve3D const* curve);                             // curve->bspline(...), likewise
    virtual void doCallback(VORNSPCurveDef3D const& curve) { doCallback(VORNBSCurveDef3D(curve.spline)); }
    virtual void preProcessMap() {}
    Gk_Domain const& getDomain() const { return m_domain; }
    Gk_LinMap const& getMap() const { return m_map; }
    void setMap(Gk_LinMap const& map) { m_map = map; }
protected:
    Gk_Domain m_domain;
    double m_tolerance;
    VORNMorph3D m_morph;
    Gk_LinMap m_map;                            // identity; from the definition's parameter to the curve's
};

class VORNCurveCallback2D {
public:
    virtual ~VORNCurveCallback2D() = default;
    virtual void doCallback(VORNBSCurveDef2D const& curve) {}
    virtual void doDefaultCallback(VORNBaseCurve2D const* curve);                             // curve->bspline(...), likewise
};

// A curve: its base seen through a map from the curve's parameter to the base's. No map is the identity; the
// identity after reverse() makes a curve that runs against its base.
class VORNCurve3D : public VORNReferenceCount {
public:
    static VORNCurve3DHandle Create(VORNBaseCurve3DHandle const& base, Gk_LinMap const* map = nullptr);   // empty over an empty base
    VORNCurve3DHandle Copy() const;                           // clones the base, too
    void* GetNativePointer() const;                           // this
    VORNBaseCurve3DHandle const& base() const { return base_; }
    Gk_LinMap const* map() const { return map_ ? &*map_ : nullptr; }           // null when made without one
    VORNPoint3D eval(double t, VORNCurveDerivatives3D* derivatives = nullptr) const;
    double invert(VORNPoint3D const& point, VORNCurveDerivatives3D* derivatives = nullptr) const;
    Gk_Domain getDomain() const;
    void traverse(VORNCurveCallback3D* callback) const;
private:
    VORNCurve3D(VORNBaseCurve3DHandle const& base, std::optional<Gk_LinMap> const& map) : base_(base), map_(map) {}
    Gk_LinMap mapOrIdentity() const { return map_.value_or(Gk_LinMap()); }
    VORNBaseCurve3DHandle base_;
    std::optional<Gk_LinMap> map_;
};
class VORNCurve2D : public VORNReferenceCount {               // the same in the parameter plane
public:
    static VORNCurve2DHandle Create(VORNBaseCurve2DHandle const& base, Gk_LinMap const& map);
    VORNCurve2DHandle Copy() const;
    void* GetNativePointer() const;
    VORNBaseCurve2DHandle const& base() const { return base_; }
    Gk_LinMap const& map() const { return map_; }
    void traverse(VORNCurveCallback2D* callback) const;
private:
    VORNCurve2D(VORNBaseCurve2DHandle const& base, Gk_LinMap const& map) : base_(base), map_(map) {}
    VORNBaseCurve2DHandle base_;
    Gk_LinMap map_;
};

class VORNLine3D : public VORNBaseCurve3D {   // the framework's own line
public:
    VORNLine3D(VORNPoint3D const& root, VORNPoint3D const& direction);     // unit speed: the direction is normalised
    VORNBaseCurve3DHandle clone() const override;
    int GetVORNCurveType() const override;
    VORNPoint3D eval(double t, VORNCurveDerivatives3D* derivatives) const override;
    double invert(VORNPoint3D const& point, VORNCurveDerivatives3D* derivatives) const override;
    double length(Gk_Domain const& domain) const override;
    Gk_Domain principalRange() const override;
    void apply(VORNMorph3D const& morph) override;
    QEBIResult GetBoundingBox(Gk_Domain const& domain, VORNBox3D& box) const override;
    VORNBSplineDef3D bspline(Gk_Domain const& domain, double tolerance, double* achieved) const override;
    VORNBSplineDef3D bspline(double tolerance, double* achieved) const override;
    Gk_Domain getDomain() const override;       // no limits
    void traverse(VORNCurveCallback3D* callback) const override;
private:
    VORNPoint3D root_, direction_;
};

struct VORNCurveRecorder3D : VORNCurveCallback3D {        // keeps the definition that it is called with
    VORNCurveRecorder3D();
    std::variant<std::monostate, VORNLineDef3D, VORNEllipseDef3D, VORNBSCurveDef3D, VORNBaseCurve3D const*> definition;
    int calls = 0;
    using VORNCurveCallback3D::doCallback;
    void doCallback(VORNLineDef3D const& line) override { record(line); }
    void doCallback(VORNEllipseDef3D const& ellipse) override { record(ellipse); }
    void doCallback(VORNBSCurveDef3D const& curve) override { record(curve); }
    void doDefaultCallback(VORNBaseCurve3D const* curve) override { record(curve); }
private:
    template <class Definition> void record(Definition const& found) {
        definition = found;
        ++calls;
    }
};
struct VORNCurveRecorder2D : VORNCurveCallback2D {
    VORNBSCurveDef2D definition;                // the default one gives its spline
    int calls = 0;
    void doCallback(VORNBSCurveDef2D const& curve) override;
};

#pragma GCC diagnostic pop
#pragma GCC visibility pop
