/*
 * Gives each geometry query its fallback: the curve, parameter curve, surface and point getters
 * read no argument, write no output and return VORN_E_DEFAULT, while the release methods return
 * VORN_S_OK. A source that derives from this class therefore overrides just the queries that it
 * can serve, and a caller can walk through the whole interface without knowing which ones those
 * are. No state is kept between calls and no order of calls matters here. That changes as soon as
 * an override hands out arrays, because its matching release then has work to do.
 */
#include "platform/framework/documents/geometry_exporter.h"

VORNRepType const& VORNGeometryExporter::GetType() const { return VornGeometry; }

// The number is left as it was: a caller that presets type to -1 and gets VORN_E_DEFAULT still
// finds -1, so it has to preset a value that it can tell from a real kind.
QEBIResult VORNGeometryExporter::GetCurveType(VORNIdentifier const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNGeometryExporter::GetCurveParameterization(VORNIdentifier const&, double&, double&, bool&) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNGeometryExporter::GetCurveDomain(VORNIdentifier const&, double&, double&) { return VORN_E_DEFAULT; }
QEBIResult VORNGeometryExporter::GetLine(VORNIdentifier const&, double*, double*) { return VORN_E_DEFAULT; }
QEBIResult VORNGeometryExporter::GetCircle(VORNIdentifier const&, double&, double*, double*, double*) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNGeometryExporter::GetEllipse(VORNIdentifier const&, double&, double&, double*, double*, double*) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNGeometryExporter::GetBSplineCurve(VORNIdentifier const&, int&, int&, double*&, int&, double*&, int*&,
                                                 double*&, int&) {
    return VORN_E_DEFAULT;
}
// Succeeds without touching the pointers, which fits a getter that hands out nothing. An override
// of GetBSplineCurve that allocates must override this too, or its arrays are never freed.
QEBIResult VORNGeometryExporter::ReleaseBSplineCurve(double*&, double*&, int*&, double*&) { return VORN_S_OK; }
QEBIResult VORNGeometryExporter::GetIntersectionCurve(VORNIdentifier const&, VORNIdentifier&, VORNIdentifier&, int&,
                                                      double*&, double**&, double**&, bool&, bool&) {
    return VORN_E_DEFAULT;
}
// The count is there for overrides whose parameters and tangents are arrays of arrays, where each
// row may need freeing; it is ignored here.
QEBIResult VORNGeometryExporter::ReleaseIntersectionCurve(int, double*&, double**&, double**&) { return VORN_S_OK; }
QEBIResult VORNGeometryExporter::EvaluateCurve(VORNIdentifier const&, double, double*, double*) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNGeometryExporter::GetPCurveType(VORNIdentifier const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNGeometryExporter::GetPCurveParameterization(VORNIdentifier const&, double&, double&, bool&) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNGeometryExporter::GetBSplinePCurve(VORNIdentifier const&, int&, int&, double*&, int&, double*&, int*&,
                                                  double*&, int&) {
    return VORN_E_DEFAULT;
}
// Doesn't forward to ReleaseBSplineCurve, so a subclass that overrides just that one still gets
// this empty version for its parameter curves.
QEBIResult VORNGeometryExporter::ReleaseBSplinePCurve(double*&, double*&, int*&, double*&) { return VORN_S_OK; }
QEBIResult VORNGeometryExporter::GetSurfaceType(VORNIdentifier const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNGeometryExporter::GetSurfaceParameterization(VORNIdentifier const&, double&, double&, double&, double&,
                                                            double&, double&, bool&) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNGeometryExporter::EvaluateSurface(VORNIdentifier const&, double, double, double*, double*) {
    return VORN_E_DEFAULT;
}
// With both ranges preset to 0 to 0, this failure reads like a surface without limits, even to a
// caller that ignores the result.
QEBIResult VORNGeometryExporter::GetSurfaceRange(VORNIdentifier const&, double*, double*) { return VORN_E_DEFAULT; }
QEBIResult VORNGeometryExporter::GetPlane(VORNIdentifier const&, double*, double*, double*) { return VORN_E_DEFAULT; }
QEBIResult VORNGeometryExporter::GetSphere(VORNIdentifier const&, double&, double*, double*, double*) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNGeometryExporter::GetCylinder(VORNIdentifier const&, double&, double*, double*, double*) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNGeometryExporter::GetCone(VORNIdentifier const&, double&, double&, double&, double*, double*, double*) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNGeometryExporter::GetTorus(VORNIdentifier const&, double&, double&, int&, double*, double*, double*) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNGeometryExporter::GetBSplineSurface(VORNIdentifier const&, int&, int&, int&, int&, double*&, double*&,
                                                   int&, double*&, int*&, int&, double*&, int*&, int&, int&) {
    return VORN_E_DEFAULT;
}
// Pairs with GetBSplineSurface as the curve releases do with theirs: six pointers that were never
// filled stay as the caller set them.
QEBIResult VORNGeometryExporter::ReleaseBSplineSurface(double*&, double*&, double*&, int*&, double*&, int*&) {
    return VORN_S_OK;
}
QEBIResult VORNGeometryExporter::GetSpunSurface(VORNIdentifier const&, double*, double*, double*, VORNIdentifier&) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNGeometryExporter::GetSweptSurface(VORNIdentifier const&, double*, VORNIdentifier&) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNGeometryExporter::GetOffsetSurface(VORNIdentifier const&, double&, VORNIdentifier&) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNGeometryExporter::GetBlendSurface(VORNIdentifier const&, VORNIdentifier&, VORNIdentifier&,
                                                 VORNIdentifier&, double&, double&, bool&) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNGeometryExporter::GetPoint(VORNIdentifier const&, double*) { return VORN_E_DEFAULT; }
