#include "geometry_import/surfaces/VORNTolmSurfaceImporter.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "foundation/conversions.h"
#include "foundation/options.h"
#include "foundation/surface_check.h"
#include "geometry_import/Gk_SplineUtil.h"
#include "geometry_import/ko_surfutl.h"
#include "geometry_import/source_splines.h"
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

// Borders that are nearly one point become one, so that the kernel knows them for poles. True: something moved.
bool collapseBorders(VORNBSplineNetDef3D& net, std::vector<QEBposition> const& points) {
    int poleInU = 0, poleInV = 0;
    set_poles(points.data(), net.uSize(), net.vSize(), std::max(net.uDegree(), net.vDegree()) * QEBresabs, poleInU,
              poleInV);
    VORNPolygonNetWeight3D& poles = net.controlNet();
    if (poleInU & 1) VORNPolynetUtil::collapseUPlgn(poles, 0);
    if (poleInU & 2) VORNPolynetUtil::collapseUPlgn(poles, net.uSize() - 1);
    if (poleInV & 1) VORNPolynetUtil::collapseVPlgn(poles, 0);
    if (poleInV & 2) VORNPolynetUtil::collapseVPlgn(poles, net.vSize() - 1);
    return poleInU || poleInV;
}

std::unique_ptr<bs3_surf_def> makeKernelNet(VORNBSplineNetDef3D& net) {
    std::vector<QEBposition> points = positionsOf(net);
    if (collapseBorders(net, points)) points = positionsOf(net);

    // Weights that are all alike change nothing.
    bool const rational = Gk_PolygonUtil::checkCrossRationality(net.controlNet());
    std::vector<double> const weights = rational ? weightsOf(net) : std::vector<double>();
    std::vector<double> const u = net.uKnots().knotList(), v = net.vKnots().knotList();
    // Sources call closed what isn't, and open what is: the kernel looks how the ends lie. But where a source calls a
    // smooth seam periodic, faces may go on across it, also when its two sides run at different speeds.
    constexpr int asTheyLie = -1;
    constexpr double seamTolerance = 0.0032845; // of the angle
    Gk_BSplNetDiscUtil const seams(&net, seamTolerance);
    bool const goesOnInU = net.isUPeriodic() && (!net.isUClampedEnds() || seams.isG1AtUSeam());
    bool const goesOnInV = net.isVPeriodic() && (!net.isVClampedEnds() || seams.isG1AtVSeam());
    int const uForm = goesOnInU ? bs_periodic : asTheyLie, vForm = goesOnInV ? bs_periodic : asTheyLie;
    int poleInU = 0, poleInV = 0;
    return std::unique_ptr<bs3_surf_def>(bs3_surface_from_ctrlpts(
        net.uDegree(), rational, uForm, poleInU, net.uSize(), net.vDegree(), rational, vForm, poleInV, net.vSize(),
        points.data(), rational ? weights.data() : nullptr, QEBresabs, static_cast<int>(u.size()), u.data(),
        static_cast<int>(v.size()), v.data(), QEBresnor));
}

bool hasFault(surface const& shape, check_status fault) {
    std::unique_ptr<check_status_list> const found = ko_check_surface(shape, {fault});
    return found && found->status() == fault;
}

// How many rows at the end of a closed net repeat those at its start: one when the seam's knot stands `degree` times.
int rowsAcrossSeam(Gk_Partition const& knots) {
    double const seam = knots.domain().low();
    int at = 0;
    while (knots[at].value < seam) ++at;
    return std::max(1, knots.degree() + 1 - knots[at].multiplicity);
}

bool isWithin(double reach, VORNPolygonNetWeight3D const& a, VORNPolygonNetWeight3D const& b) {
    auto const near = [reach](VORNWeightPoint3D const& one, VORNWeightPoint3D const& other) {
        return one.GetCoords().IsWithinTolerance(other.GetCoords(), reach);
    };
    return std::ranges::equal(a, b, [&](VORNPolygonWeight3D const& row, VORNPolygonWeight3D const& other) {
        return std::ranges::equal(row, other, near);
    });
}

// In the directions that the source calls periodic, the net ends as it starts. Ends farther apart than the reach were
// never meant to meet: a source that says so is wrong, and the surface would fold back onto itself.
VORNBSplineNetDef3D closed(VORNBSplineNetDef3D net, double reach) {
    VORNPolygonNetWeight3D& poles = net.controlNet();
    auto const close = [&](void (*snap)(VORNPolygonNetWeight3D&, int), Gk_Partition const& knots) {
        VORNPolygonNetWeight3D snapped = poles;
        snap(snapped, rowsAcrossSeam(knots));
        if (isWithin(reach, poles, snapped)) poles = std::move(snapped);
    };
    if (net.isUPeriodic()) close(VORNPolynetUtil::snapUplgn, net.uKnots());
    if (net.isVPeriodic()) close(VORNPolynetUtil::snapVplgn, net.vKnots());
    return net;
}

// A face may reach beyond what the source gives of its surface. Domains without limits ask for nothing: then the source
// tells none, or the surface has no face. Neither do those that lead farther than the kernel reaches.
void extendTo(surface*& shape, Gk_Span const& span) {
    QEBpar_box const wanted(Ko_Domain(span.u()), Ko_Domain(span.v()));
    if (shape->param_range() >> wanted) return;
    if (std::unique_ptr<surface> wider = ko_extended(*shape, wanted)) delete std::exchange(shape, wider.release());
}

} // namespace

QEBIResult VORNTolmSurfaceImporter::CreateBSpline() {
    if (!m_exporter) return VORN_E_FAIL;
    m_mirrored = Mirrored::Normal;

    // Stays as the source gives it: what is made of it works on a copy.
    VORNBSplineNetDef3D net;
    QEBIResult const answer = readSpline(*m_exporter, m_surfaceId, net);
    if (!(answer == VORN_S_OK)) return answer;
    auto const create = [this](VORNBSplineNetDef3D definition) { CreateFromBSplineNetDef(definition, true, true); };
    create(net);
    if (!m_surface) return VORN_E_FAIL;

    if (!m_splToAnalytic && optionValue(Ko_OptionDoc::FixCntrlPtCoincidence) &&
        hasFault(*m_surface, check_coincident_ctrlpts)) {
        delete std::exchange(m_surface, nullptr); // the kernel gets into trouble with it: rather none
        net = Gk_SplineUtil::correctSrfCoincidentVertices(net, QEBresabs / movedLength(1.0)); // in the source's lengths
        create(net);
        if (!m_surface) return VORN_E_FAIL;
    }
    if (!m_splToAnalytic && optionValue(Ko_OptionDoc::FixBadSurfaceClosure) &&
        hasFault(*m_surface, check_bad_closure)) {
        surface* const before = m_surface;
        create(closed(net, QEBresfit / movedLength(1.0)));
        if (m_surface != before) delete before;
    }
    constexpr int toFaceSpan = 2;
    if (m_faceSpan && optionValue(Ko_OptionDoc::DoSplineResurface, 0) == toFaceSpan &&
        optionValue(Ko_OptionDoc::HealBody)) {
        Gk_Span span = *m_faceSpan;
        span.apply(m_map);
        extendTo(m_surface, span); // last, because the repairs start again from the source's net
    }
    return VORN_S_OK;
}

QEBIResult VORNTolmSurfaceImporter::CreateFromBSplineNetDef(VORNBSplineNetDef3D& net, bool, bool applyMorph) {
    if (applyMorph) net.Transform(m_morph, false);
    constexpr double kinkTolerance = 0.001;
    if (m_repairOpt == RepairSupport && !net.isURational()) Gk_BSplNetDiscUtil(&net, kinkTolerance).makeG1();
    if (!net.isDefined()) return VORN_E_FAIL;

    std::unique_ptr<bs3_surf_def> shape;
    error_trap([&] { shape = makeKernelNet(net); }, trap_end::raise_again);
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
