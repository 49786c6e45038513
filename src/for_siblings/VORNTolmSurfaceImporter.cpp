// Exact blends. Conversions take the B-spline that the source has for them.

#include "geometry_import/surfaces/VORNTolmSurfaceImporter.h"

#include <cmath>

#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/kernel/bspline/blends.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/runtime/blocks.h"

// Builds a blend surface from the two supports, the spine and the two signed radii that the
// exporter reports for one surface id. Each support goes through an importer of its own and is
// turned by the sign of its radius, the spine is imported as a curve, and the kernel makes the
// spline from them. m_surface is set at the very end, so an early return leaves it as it was.
QEBIResult VORNTolmSurfaceImporter::CreateBlend() {
    if (!m_exporter) return VORN_E_FAIL;
    VORNIdentifier supportIds[2], spineId;
    double radii[2] = {};
    bool flag = false;
    QEBIResult const answer =
        m_exporter->GetBlendSurface(m_surfaceId, supportIds[0], supportIds[1], spineId, radii[0], radii[1], flag);
    if (!(answer == VORN_S_OK)) return answer;

    // The ball rolls where the normals point to. A radius below 0 means the other side of the source's surface.
    std::unique_ptr<surface> supports[2];
    for (int i = 0; i < 2; ++i) {
        VORNTolmSurfaceImporter importer(m_exporter, supportIds[i], true, nullptr, m_morph, m_tolerance, RepairSupport);
        importer.CreateSurface();
        supports[i].reset(importer.GetSurface());
        if (!supports[i] || !std::isfinite(radii[i])) return VORN_E_FAIL;
        // Flips a forward support with a radius below 0, and a reversed one with a radius of 0 or
        // more. Forward with -3 compares true with true and is negated; reversed with -3 compares
        // false with true and stays.
        if (importer.IsForward() == (radii[i] < 0.0)) supports[i]->negate();
    }
    VORNTolmCurveImporter spine(m_exporter, spineId, nullptr, true, Gk_Domain(), m_morph, false);
    spine.CreateCurve();
    if (!spine.GetCurve()) return VORN_E_FAIL;

    constexpr double far = 2000.0;
    blend_surface_create_options const where{spine.GetCurve()->eval_position(spine.GetCurve()->param_range().mid_pt()),
                                             QEBbox({-far, -far, -far}, {far, far, far})};
    // The sign of the radius was used up by the negate above, so only its size is passed on.
    support_surface const first(supports[0].get(), std::fabs(movedLength(radii[0])));
    support_surface const second(supports[1].get(), std::fabs(movedLength(radii[1])));
    pushed_option const evaluator("bl_3curve_evaluator", 0);
    spline* made = nullptr;
    outcome const result = api_make_blend_surface(first, second, made, where);
    if (!result.ok() || !made) return VORN_E_FAIL;
    made->negate();
    m_surface = made;
    return VORN_S_OK;
}
