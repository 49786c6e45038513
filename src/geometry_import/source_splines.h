#pragma once

#include "platform/framework/base/result.h"
#include "platform/framework/documents/identifier.h"

class VORNBSplineDef2D;
class VORNBSplineDef3D;
class VORNBSplineNetDef3D;
class VORNGeometryExporter;

// A source's B-spline as the framework's definition, which keeps nothing of the source's. Anything but VORN_S_OK: the
// source has none that can be used, and the definition stays as it was.
QEBIResult readSpline(VORNGeometryExporter& exporter, VORNIdentifier const& curveId, VORNBSplineDef3D& definition);
QEBIResult readSpline(VORNGeometryExporter& exporter, VORNIdentifier const& pcurveId, VORNBSplineDef2D& definition);
QEBIResult readSpline(VORNGeometryExporter& exporter, VORNIdentifier const& surfaceId, VORNBSplineNetDef3D& definition);

// The same to the letter: arrays that stay the exporter's. They go back to it once, with these objects, however the work
// with them ends. Exporters expect that of curves after every query, and of surfaces only when they handed something out.
// After a success all arrays but the weights are there, and as long as the counts say. A form of 2 or 3 means periodic, with
// clamped ends or without.
//
//     SourceSpline const spline(exporter, id, SourceSpline::InSpace);
//     if (!(spline.result == VORN_S_OK)) return spline.result;
struct SourceSpline {
    enum Kind { InSpace, OnSurface };                          // three doubles a pole, or two
    SourceSpline(VORNGeometryExporter& exporter, VORNIdentifier const& id, Kind kind);
    ~SourceSpline() noexcept(false);                           // the exporter may throw
    SourceSpline(SourceSpline const&) = delete;
    SourceSpline& operator=(SourceSpline const&) = delete;

    QEBIResult result;                                         // the exporter's; VORN_E_FAIL for unusable arrays
    int     degree = 0, poleCount = 0, knotCount = 0, form = 0;
    double* poles = nullptr;
    double* knots = nullptr;
    int*    multiplicities = nullptr;
    double* weights = nullptr;                                 // null: not rational
private:
    SourceSpline(VORNGeometryExporter& exporter, Kind kind) : exporter_(exporter), kind_(kind) {}
    VORNGeometryExporter& exporter_;
    Kind                  kind_;
};

struct SourceNet {
    SourceNet(VORNGeometryExporter& exporter, VORNIdentifier const& id);
    ~SourceNet() noexcept(false);
    SourceNet(SourceNet const&) = delete;
    SourceNet& operator=(SourceNet const&) = delete;

    struct Direction {
        int     degree = 0, poleCount = 0, knotCount = 0, form = 0;
        double* knots = nullptr;
        int*    multiplicities = nullptr;
    };
    QEBIResult result;
    Direction  u, v;
    double*    poles = nullptr;                                // u outer
    double*    weights = nullptr;
private:
    explicit SourceNet(VORNGeometryExporter& exporter) : exporter_(exporter) {}
    VORNGeometryExporter& exporter_;
};
