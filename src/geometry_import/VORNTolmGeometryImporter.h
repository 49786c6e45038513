#pragma once

#include "platform/framework/base/result.h"
#include "platform/framework/documents/identifier.h"

#include "foundation/export.h"
#include "foundation/hash_list.h"
#include "foundation/hash_map.h"

class APOINT;
class CURVE;
class PCURVE;
class SURFACE;
class VORNGeometryExporter;
class cone;
class ellipse;
class intcurve;
class plane;
class sphere;
class spline;
class straight;
class surface;
class torus;

// Serves only while the option UseDefaultGeomImporter is on; else VORNTolmSurfaceImporter and VORNTolmCurveImporter do.
//
// Translates framework geometry to the letter: each type into the kernel's own, without transform, parameter map
// or repair, and the whole scaled by one factor.
//
// Faces of one body with the same source surface share one SURFACE; no two bodies do, for each is placed, healed and
// deleted alone. Curves and parameter curves are made anew each time. All entities belong to the kernel model.
class VORN_TOLM_EXPORT VORNTolmGeometryImporter {
public:
    VORNTolmGeometryImporter(VORNGeometryExporter* exporter, double scale);   // null exporter: every conversion fails
    virtual ~VORNTolmGeometryImporter();

    // The result is written on success only. A parameter curve fails on a surface that was made here but doesn't run
    // through the source's parameters: none is better than one that misses its edge, and the kernel can make its own.
    QEBIResult ConvertCurve(VORNIdentifier const& id, CURVE*& result);
    QEBIResult ConvertSurface(VORNIdentifier const& id, SURFACE*& result);
    QEBIResult ConvertPCurve(VORNIdentifier const& id, SURFACE& on, PCURVE*& result);
    QEBIResult ConvertPoint(VORNIdentifier const& id, APOINT*& result);       // not scaled; null on failure

    void BeginBody();                                          // what comes now shares nothing with what came before
    QEBIResult FindSurface(VORNIdentifier const& id, SURFACE*& result) const; // made or added before
    QEBIResult AddSurface(VORNIdentifier const& id, SURFACE* surface);        // fails when the identifier has one

    // Always fail: curves are not kept, and these surfaces and curves are not translated.
    QEBIResult FindCurve(VORNIdentifier const& id, CURVE*& result) const;
    QEBIResult FindPCurve(VORNIdentifier const& id, PCURVE*& result) const;
    QEBIResult AddCurve(VORNIdentifier const& id, CURVE* curve);
    QEBIResult AddPCurve(VORNIdentifier const& id, PCURVE* pcurve);
    QEBIResult ConvertCurveOnSurface(VORNIdentifier const& id, CURVE*& result);
    QEBIResult ConvertRevolvedSurface(VORNIdentifier const& id, SURFACE*& result);
    QEBIResult ConvertExtrudedSurface(VORNIdentifier const& id, SURFACE*& result);

    // Each knot as often as its multiplicity says. fullKnots: null before, the caller's to delete[] after.
    static QEBIResult BuildFullKnotVector(int count, double const* knots, int const* multiplicities,
                                          int& total, double*& fullKnots);
    // Just below the smallest gap between knots, within bounds. Fails when a knot repeats.
    static QEBIResult ComputeKnotTolerance(int count, double const* knots, double& tolerance);

private:
    // Each kind as a kernel value.
    QEBIResult ConvertLine(VORNIdentifier const& id, straight& value) const;
    QEBIResult ConvertCircle(VORNIdentifier const& id, ellipse& value) const;
    QEBIResult ConvertEllipse(VORNIdentifier const& id, ellipse& value) const;
    QEBIResult ConvertNurbsCurve(VORNIdentifier const& id, intcurve& value) const;
    QEBIResult ConvertPlane(VORNIdentifier const& id, plane& value) const;
    QEBIResult ConvertCylinder(VORNIdentifier const& id, cone& value) const;
    QEBIResult ConvertCone(VORNIdentifier const& id, cone& value) const;
    QEBIResult ConvertSphere(VORNIdentifier const& id, sphere& value) const;
    QEBIResult ConvertTorus(VORNIdentifier const& id, torus& value) const;
    QEBIResult ConvertNurbsSurface(VORNIdentifier const& id, spline& value) const;

    // The value of one of them, scaled, as an entity.
    template <class Value, class Entity>
    QEBIResult Convert(QEBIResult (VORNTolmGeometryImporter::*convert)(VORNIdentifier const&, Value&) const,
                       VORNIdentifier const& id, Entity*& result) const;

    QEBIResult convertNewSurface(int type, VORNIdentifier const& id, SURFACE*& result);    // the exporter's type
    bool runsLikeSource(surface const& made, VORNIdentifier const& id) const;  // equal parameters, equal places

    VORNGeometryExporter*                 m_exporter;
    VORNHashMap<VORNIdentifier, SURFACE*> m_surfaceCache;
    VORNHashList<SURFACE const*>          m_ownParameters;     // those that don't run like their source
    double                                m_scale;
};
