// Splines with coincident control points.

#include <memory>

#include "cleanup/body_cleanup.h"
#include "cleanup/spline_repairs.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "foundation/surface_check.h"
#include "model/ko_bodytag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// Looks at the first entry only, which is enough because the callers ask for a single fault. No
// list means that nothing was found.
bool startsWith(std::unique_ptr<check_status_list> const& found, check_status fault) {
    return found && found->status() == fault;
}

// True only when the edge's curve was replaced; fixCurveCntrlPntCoincidence relies on that to
// decide whether the tolerance must be set anew.
bool spreadControlPoints(EDGE* edge) {
    intcurve const* const shape = ko_spline_of(edge);
    if (!shape) return false;
    std::unique_ptr<check_status_list> const asked(check_status_list::add_error(check_coincident_ctrlpts));
    std::unique_ptr<check_status_list> const found(bs3_curve_check(shape->cur(), *shape, asked.get()));
    if (!startsWith(found, check_coincident_ctrlpts)) return false;
    // The repair works on a copy, so a curve that it can't change stays exactly as it was. Only a
    // changed copy is released to the curve of the edge.
    std::unique_ptr<bs3_curve_def> spread(bs3_curve_copy(shape->cur()));
    check_fix applied;
    bs3_curve_fix_coi_verts(spread.get(), {}, applied);
    if (!applied.changed) return false;
    static_cast<intcurve*>(edge->geometry()->change_equation())->set_cur(spread.release(), -1.0);
    return true;
}

void spreadControlPoints(FACE* face) {
    spline const* const ground = ko_spline_of(face);
    if (!ground) return;
    if (!startsWith(ko_check_surface(*ground, {check_coincident_ctrlpts}), check_coincident_ctrlpts)) return;
    std::unique_ptr<bs3_surf_def> spread(bs3_surface_copy(ground->sur()));
    check_fix applied;
    bs3_surface_fix_degeneracy(spread.get(), {}, applied);
    // Without a change the copy is freed here, and the face's surface is never opened for editing.
    if (applied.changed) static_cast<spline*>(face->geometry()->change_equation())->set_sur(spread.release());
}

} // namespace

bool Ko_PostProcessUtil::fixCurveCntrlPntCoincidence() {
    if (!body_) return true;
    bool const newer = optionValue(Ko_OptionDoc::CheckTolmTolerizeUsability);
    for (Ko_EdgeTag* const edge : body_->getEdges())
        ko_contain([&] {
            bool changed = false;
            outcome const result = api_block([&] { changed = spreadControlPoints(edge->getDef()); });
            // Both tests are needed: the flag is set inside the block, and could be true although
            // the block then failed. The tolerance is set after the block, when the new curve is
            // in place.
            if (result.ok() && changed) edge->setTolerance(nullptr, newer);
        });
    return true;
}

bool Ko_PostProcessUtil::fixSurfCntrlPntCoincidence() {
    if (!body_) return true;
    // Each face has a block of its own, so its change stands or falls apart from those of the
    // others. The outcomes are not collected.
    for (Ko_FaceTag* const face : body_->getFaces())
        ko_contain([&] { api_block([&] { spreadControlPoints(face->getDef()); }); });
    return true;
}
