// B-spline surfaces of the source.

#include "geometry_import/surfaces/VORNTolmSurfaceImporter.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "foundation/conversions.h"
#include "foundation/options.h"
#include "foundation/surface_check.h"
#include "geometry_import/Gk_SplineUtil.h"
#include "geometry_import/source_splines.h"
#include "geometry_import/surface_comparison.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/framework/geometry/bspline_nets.h"
#include "platform/framework/geometry/bspline_utilities.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

std::vector<QEBposition> positionsOf(VORNBSplineNetDef3D const& net) {
    std::vector<QEBposition> points;
    points.reserve(static_cast<std::size_t>(net.uSize()) * net.vSize());
    for (VORNPolygonWeight3D const& row : net.controlNet())
        for (VORNWeightPoint3D const& pole : row) points.push_back(Ko_Pt3(pole));
    return points;
}

std::vector<double> weightsOf(VORNBSplineNetDef3D const& net) {
    std::vector<double> weights;
    weights.reserve(static_cast<std::size_t>(net.uSize()) * net.vSize());
    for (VORNPolygonWeight3D const& row : net.controlNet())
        for (VORNWeightPoint3D const& pole : row) weights.push_back(pole.GetWeight());
    return weights;
}

// How far the surface reaches along its lines of constant u, or of constant v, where it is widest.
double widthAlong(bool constantU, VORNBSplineNetDef3D const& net, std::vector<QEBposition> const& points) {
    std::vector<QEBbox> lines(constantU ? net.uSize() : net.vSize());
    for (std::size_t i = 0; i < points.size(); ++i) lines[constantU ? i / net.vSize() : i % net.vSize()] |= points[i];
    double widest = 0.0;
    for (QEBbox const& line : lines) widest = std::max(widest, line.diagonal());
    return widest;
}

// Borders that are nearly one point become one, so that the kernel knows them for poles. A source may tear them apart
// by the gap over which it takes points for one; but a surface that is small or narrow may have a border of that
// length, unless the kernel itself takes it for a point: then what is left of it would turn the normal there. True:
// something moved.
bool collapseBorders(VORNBSplineNetDef3D& net, std::vector<QEBposition> const& points, double gap) {
    constexpr double tornShare = 1e-5; // of the width elsewhere
    auto const reach = [&](bool constantU) {
        return std::max(QEBresabs, std::min(gap, tornShare * widthAlong(constantU, net, points)));
    };
    int poleInU = 0, poleInV = 0, unread = 0;
    set_poles(points.data(), net.uSize(), net.vSize(), reach(true), poleInU, unread);
    set_poles(points.data(), net.uSize(), net.vSize(), reach(false), unread, poleInV);
    VORNPolygonNetWeight3D& poles = net.controlNet();
    // The others join the first, which goes halfway.
    auto const centre = [](int count, auto const& pole) {
        QEBbox border;
        for (int i = 0; i < count; ++i) border |= QEBposition(Ko_Pt3(pole(i)));
        pole(0) = {Ko_Pt3(border.mid()), pole(0).GetWeight()};
    };
    for (bool const atEnd : {false, true}) {
        int const side = atEnd ? 2 : 1, row = atEnd ? net.uSize() - 1 : 0, column = atEnd ? net.vSize() - 1 : 0;
        if (poleInU & side) {
            centre(
                net.vSize(), [&](int i) -> auto& { return poles[row][i]; });
            VORNPolynetUtil::collapseUPlgn(poles, row);
        }
        if (poleInV & side) {
            centre(
                net.uSize(), [&](int i) -> auto& { return poles[i][column]; });
            VORNPolynetUtil::collapseVPlgn(poles, column);
        }
    }
    return poleInU || poleInV;
}

// Sources call closed what isn't, and open what is: the kernel looks how the ends lie, and is told only over which gap
// the source may mean them to meet. But where a source calls a smooth seam periodic, faces may go on across it, also
// when its two sides run at different speeds.
void closeSeams(bs3_surf_def* shape, VORNBSplineNetDef3D& net, double gap) {
    constexpr int asItRuns = -1;
    constexpr double seamTolerance = 0.0032845; // of the angle
    Gk_BSplNetDiscUtil const seams(&net, seamTolerance);
    if (net.isUPeriodic()) {
        bool const goesOn = !net.isUClampedEnds() || seams.isG1AtUSeam();
        bs3_surface_close_u(shape, gap, goesOn ? bs_periodic : asItRuns);
    }
    if (net.isVPeriodic()) {
        bool const goesOn = !net.isVClampedEnds() || seams.isG1AtVSeam();
        bs3_surface_close_v(shape, gap, goesOn ? bs_periodic : asItRuns);
    }
}

std::unique_ptr<bs3_surf_def> makeKernelNet(VORNBSplineNetDef3D& net, double gap) {
    std::vector<QEBposition> points = positionsOf(net);
    if (collapseBorders(net, points, gap)) points = positionsOf(net);

    // Weights that are all alike change nothing.
    bool const rational = Gk_PolygonUtil::checkCrossRationality(net.controlNet());
    std::vector<double> const weights = rational ? weightsOf(net) : std::vector<double>();
    std::vector<double> const u = net.uKnots().knotList(), v = net.vKnots().knotList();
    constexpr int asTheyLie = -1;
    int poleInU = 0, poleInV = 0;
    std::unique_ptr<bs3_surf_def> shape(bs3_surface_from_ctrlpts(
        net.uDegree(), rational, asTheyLie, poleInU, net.uSize(), net.vDegree(), rational, asTheyLie, poleInV,
        net.vSize(), points.data(), rational ? weights.data() : nullptr, QEBresabs, static_cast<int>(u.size()),
        u.data(), static_cast<int>(v.size()), v.data(), QEBresnor));
    bool const closesWidely = optionValue(Ko_OptionDoc::FixBadSurfaceClosure);
    if (shape) closeSeams(shape.get(), net, closesWidely ? std::max(gap, QEBresfit) : gap);
    return shape;
}

// A face may reach beyond what the source gives of its surface. Domains without limits ask for nothing: then the source
// tells none, or the surface has no face. Neither do those that lead farther than the kernel reaches.
void extendTo(surface*& shape, Gk_Span const& span) {
    QEBpar_box const wanted(Ko_Domain(span.u()), Ko_Domain(span.v()));
    if (shape->param_range() >> wanted) return;
    if (std::unique_ptr<surface> wider = ko_extended(*shape, wanted)) delete std::exchange(shape, wider.release());
}

} // namespace

// What the source takes for one point, in its own lengths where those are finer.
double VORNTolmSurfaceImporter::seamGap() const { return m_tolerance * std::min(1.0, movedLength(1.0)); }

QEBIResult VORNTolmSurfaceImporter::CreateBSpline() {
    if (!m_exporter) return VORN_E_FAIL;
    m_mirrored = Mirrored::Normal;

    VORNBSplineNetDef3D net;
    QEBIResult const answer = readSpline(*m_exporter, m_surfaceId, net);
    if (!(answer == VORN_S_OK)) return answer;
    if (optionValue(Ko_OptionDoc::FixCntrlPtCoincidence)) // in the source's lengths
        net = Gk_SplineUtil::correctSrfCoincidentVertices(net, QEBresabs / movedLength(1.0));
    CreateFromBSplineNetDef(net, true, true);
    if (!m_surface) return VORN_E_FAIL;

    constexpr int toFaceSpan = 2;
    if (m_faceSpan && optionValue(Ko_OptionDoc::DoSplineResurface, 0) == toFaceSpan &&
        optionValue(Ko_OptionDoc::HealBody)) {
        Gk_Span span = *m_faceSpan;
        span.apply(m_map);
        extendTo(m_surface, span);
    }
    return VORN_S_OK;
}

QEBIResult VORNTolmSurfaceImporter::CreateFromBSplineNetDef(VORNBSplineNetDef3D& net, bool, bool applyMorph) {
    // It moves points by so much at most, in the finer one of both units: a thousandth of a metre would be seen.
    auto const smooth = [&] {
        constexpr double kinkTolerance = 0.001;
        if (m_repairOpt == RepairSupport && !net.isURational()) Gk_BSplNetDiscUtil(&net, kinkTolerance).makeG1();
    };
    bool const isFinerThere = movedLength(1.0) > 1.0;
    if (!isFinerThere) smooth();
    if (applyMorph) net.Transform(m_morph, false);
    if (isFinerThere) smooth();
    if (!net.isDefined()) return VORN_E_FAIL;

    std::unique_ptr<bs3_surf_def> shape;
    error_trap([&] { shape = makeKernelNet(net, seamGap()); }, trap_end::raise_again);
    if (!shape) return VORN_E_FAIL;
    m_surface = new spline(shape.release()); // whoever asks for it takes it
    return VORN_S_OK;
}

int VORNTolmSurfaceImporter::isSurfIrregularOrNonG0(surface const* shape) {
    std::unique_ptr<check_status_list> found;
    bool const checked = error_trap([&] {
                             found = ko_check_surface(*shape, {check_irregular, check_non_G0}, QEBresfit);
                         }).ok();
    for (check_status const fault : {check_irregular, check_non_G0, check_illegal})
        if (found && found->contains(fault)) return 1;
    return checked ? 0 : 2;
}
