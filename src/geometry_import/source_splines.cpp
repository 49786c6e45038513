#include "geometry_import/source_splines.h"

#include <algorithm>
#include <exception>

#include "platform/framework/documents/geometry_exporter.h"
#include "platform/framework/geometry/bspline_curves.h"
#include "platform/framework/geometry/bspline_nets.h"

namespace {

// A release may be cancelled like any query. When an error is under way already, that one goes on alone: two at a time
// would end the process.
template <class Release>
void giveBack(Release const& release) {
    try {
        release();
    } catch (...) {
        if (std::uncaught_exceptions() == 0) throw;
    }
}

// Whether there are as many knots as so many poles need. Else one of the counts is wrong, and nobody knows how long the
// arrays are: then they must not be read. That holds for a count of knots already before they are added up.
bool countsAgree(int degree, int poleCount, int knotCount, int const* multiplicities) {
    long long const needed = 1LL + degree + poleCount;
    if (degree < 1 || poleCount <= degree || knotCount > needed) return false;
    long long total = 0;
    for (int i = 0; i < knotCount && total <= needed; ++i) total += std::max(multiplicities[i], 0);
    return total == needed;
}
bool countsAgree(SourceNet::Direction const& way) {
    return countsAgree(way.degree, way.poleCount, way.knotCount, way.multiplicities);
}

bool isPeriodic(int form) { return form == 2 || form == 3; } // with clamped ends, and without

template <class Definition>
QEBIResult readCurve(VORNGeometryExporter& exporter, VORNIdentifier const& id, SourceSpline::Kind kind,
                     Definition& definition) {
    SourceSpline const source(exporter, id, kind);
    if (source.result == VORN_S_OK)
        definition = Definition(source.degree, source.poleCount, source.poles, source.knotCount, source.knots,
                                source.multiplicities, source.weights, isPeriodic(source.form));
    return source.result;
}

} // namespace

QEBIResult readSpline(VORNGeometryExporter& exporter, VORNIdentifier const& curveId, VORNBSplineDef3D& definition) {
    return readCurve(exporter, curveId, SourceSpline::InSpace, definition);
}

QEBIResult readSpline(VORNGeometryExporter& exporter, VORNIdentifier const& pcurveId, VORNBSplineDef2D& definition) {
    return readCurve(exporter, pcurveId, SourceSpline::OnSurface, definition);
}

QEBIResult readSpline(VORNGeometryExporter& exporter, VORNIdentifier const& surfaceId,
                      VORNBSplineNetDef3D& definition) {
    SourceNet const source(exporter, surfaceId);
    SourceNet::Direction const &u = source.u, &v = source.v;
    if (source.result == VORN_S_OK)
        definition = VORNBSplineNetDef3D(u.degree, v.degree, u.poleCount, v.poleCount, source.poles, source.weights,
                                         u.knotCount, u.knots, u.multiplicities, v.knotCount, v.knots, v.multiplicities,
                                         isPeriodic(u.form), isPeriodic(v.form), false);
    return source.result;
}

// The constructors delegate, so that a query that throws half-way still gives back what it handed out.

SourceSpline::SourceSpline(VORNGeometryExporter& exporter, VORNIdentifier const& id, Kind kind)
    : SourceSpline(exporter, kind) {
    auto const query =
        kind == InSpace ? &VORNGeometryExporter::GetBSplineCurve : &VORNGeometryExporter::GetBSplinePCurve;
    result = (exporter.*query)(id, degree, poleCount, poles, knotCount, knots, multiplicities, weights, form);
    bool const complete = poles && knots && multiplicities;
    if (result == VORN_S_OK && !(complete && countsAgree(degree, poleCount, knotCount, multiplicities)))
        result = VORN_E_FAIL;
}

SourceSpline::~SourceSpline() noexcept(false) {
    auto const release =
        kind_ == InSpace ? &VORNGeometryExporter::ReleaseBSplineCurve : &VORNGeometryExporter::ReleaseBSplinePCurve;
    giveBack([&] { (exporter_.*release)(poles, knots, multiplicities, weights); });
}

SourceNet::SourceNet(VORNGeometryExporter& exporter, VORNIdentifier const& id) : SourceNet(exporter) {
    result =
        exporter.GetBSplineSurface(id, u.degree, v.degree, u.poleCount, v.poleCount, poles, weights, u.knotCount,
                                   u.knots, u.multiplicities, v.knotCount, v.knots, v.multiplicities, u.form, v.form);
    bool const complete = poles && u.knots && u.multiplicities && v.knots && v.multiplicities;
    if (result == VORN_S_OK && !(complete && countsAgree(u) && countsAgree(v))) result = VORN_E_FAIL;
}

SourceNet::~SourceNet() noexcept(false) {
    if (!(poles || weights || u.knots || u.multiplicities || v.knots || v.multiplicities)) return;
    giveBack(
        [&] { exporter_.ReleaseBSplineSurface(poles, weights, u.knots, u.multiplicities, v.knots, v.multiplicities); });
}
