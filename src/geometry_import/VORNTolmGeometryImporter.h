#pragma once

#include "platform/framework/base/result.h"
#include "platform/framework/documents/identifier.h"

#include "foundation/export.h"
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
class torus;

// Translates framework geometry to the letter: each type into the kernel's own, without transform, parameter map
// or repair, and the whole scaled by one factor.
//
// Faces with the same source surface share one SURFACE. Curves and parameter curves are made anew each time. All
// entities belong to the kernel model.
class VORN_TOLM_EXPORT VORNTolmGeometryImporter {
public:
    VORNTolmGeometryImporter(VORNGeometryExporter* exporter, double scale);   // null exporter: every conversion fails
    virtual ~VORNTolmGeometryImporter();

    // The result is written on success only.
    QEBIResult ConvertCurve(VORNIdentifier const& id, CURVE*& result);
    QEBIResult ConvertSurface(VORNIdentifier const& id, SURFACE*& result);
    QEBIResult ConvertPCurve(VORNIdentifier const& id, SURFACE& on, PCURVE*& result);
    QEBIResult ConvertPoint(VORNIdentifier const& id, APOINT*& result);       // not scaled; null on failure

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
    // Each kind as a kernel value, and as the entity made of it.
    QEBIResult ConvertLine(VORNIdentifier const& id, straight& value);
    QEBIResult ConvertLine(VORNIdentifier const& id, CURVE*& result);
    QEBIResult ConvertCircle(VORNIdentifier const& id, ellipse& value);
    QEBIResult ConvertCircle(VORNIdentifier const& id, CURVE*& result);
    QEBIResult ConvertEllipse(VORNIdentifier const& id, ellipse& value);
    QEBIResult ConvertEllipse(VORNIdentifier const& id, CURVE*& result);
    QEBIResult ConvertNurbsCurve(VORNIdentifier const& id, intcurve& value);
    QEBIResult ConvertNurbsCurve(VORNIdentifier const& id, CURVE*& result);
    QEBIResult ConvertPlane(VORNIdentifier const& id, plane& value);
    QEBIResult ConvertPlane(VORNIdentifier const& id, SURFACE*& result);
    QEBIResult ConvertCylinder(VORNIdentifier const& id, cone& value);
    QEBIResult ConvertCylinder(VORNIdentifier const& id, SURFACE*& result);
    QEBIResult ConvertCone(VORNIdentifier const& id, cone& value);
    QEBIResult ConvertCone(VORNIdentifier const& id, SURFACE*& result);
    QEBIResult ConvertSphere(VORNIdentifier const& id, sphere& value);
    QEBIResult ConvertSphere(VORNIdentifier const& id, SURFACE*& result);
    QEBIResult ConvertTorus(VORNIdentifier const& id, torus& value);
    QEBIResult ConvertTorus(VORNIdentifier const& id, SURFACE*& result);
    QEBIResult ConvertNurbsSurface(VORNIdentifier const& id, spline& value);
    QEBIResult ConvertNurbsSurface(VORNIdentifier const& id, SURFACE*& result);

    VORNGeometryExporter*                 m_exporter;
    VORNHashMap<VORNIdentifier, SURFACE*> m_surfaceCache;
    double                                m_scale;
};
