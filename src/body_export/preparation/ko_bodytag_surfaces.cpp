// Spline surfaces of a kind that a target format can't take become plain B-splines.

#include <algorithm>

#include "body_export/preparation/ko_surfaceexchange.h"
#include "cleanup/ko_removesmallelements.h"
#include "cleanup/spline_repairs.h"
#include "foundation/options.h"
#include "geometry_import/surfaces/exact_spline.h"
#include "model/ko_bodytag.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/geometry_exchange.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/memory.h"

namespace {

bool isExact(spline const& shape) { return shape.def().type() == exact_spl_sur::id(); }

// One may be marked rational and have no weight that says so.
bool isRational(bs3_surf_def const* net) {
    // Both directions are asked for the mark first, and only a marked net has its weights fetched.
    // A net of 4 by 3 poles has 12 of them, and a single one that differs from 1 makes it
    // rational.
    if (!net || !(bs3_surface_rational_u(net) || bs3_surface_rational_v(net))) return false;
    int uCount = 0, vCount = 0;
    double* weights = nullptr;
    bs3_surface_weights(net, uCount, vCount, weights);
    // The array was allocated for the caller, so it is owned from here on and freed on return.
    tolm_array_ptr<double> const owned(weights);
    return std::any_of(weights, weights + uCount * vCount,
                       [](double weight) { return !Gk_Func::equal(weight, 1.0, Gk_Def::FuzzReal); });
}

void refit(FACE* face, spline const& old) {
    // Starts as a copy of the old spline. If the fit leaves it as it was, it is still inexact or
    // still rational, and the test below catches that.
    spline fitted = old;
    ko_conv_inexact_surf_to_exact_surf(old, fitted, face);
    if (!isExact(fitted) || isRational(fitted.sur())) return; // the fit failed
    detail::exchange_surface(face, fitted);
    ko_settle_edges(face);
}

void replaceRational(FACE* face) {
    spline const* const shape = ko_spline_of(face);
    if (!shape || !isExact(*shape) || !isRational(shape->sur())) return;
    // A loop without a coedge encloses nothing, so the face is removed. A face with no loop at all
    // is refitted like the rest.
    bool const boundsNothing = face->loop() && !face->loop()->start();
    boundsNothing ? ko_remove_face(face) : refit(face, *shape);
}

// What the spline keeps beside its formula, as close as a new fit would be.
bs3_surf_def const* approximationOf(spline const& shape, FACE* face) {
    bs3_surf_def const* net = nullptr;
    api_block([&] { net = shape.sur(ko_fit_for(shape, face)); });
    return net;
}

// Newer releases lay the pcurves of such faces where the approximation wants them, too.
bool hasFittingPcurves() {
    FileInfo origin;
    api_get_file_info(origin);
    return origin.version() >= 1600;
}

// Prefers the approximation that the spline already carries. Without one, or if it has weights and
// these aren't wanted, the surface is fitted anew.
void replaceInexact(FACE* face) {
    spline const* const shape = ko_spline_of(face);
    if (!shape || isExact(*shape)) return;
    bs3_surf_def const* const net = approximationOf(*shape, face);
    bool const rational = isRational(net);
    if (!net || (rational && !optionValue(Ko_OptionDoc::SplineAsRational))) return refit(face, *shape);

    // Must be read now: the shape belongs to the face's present surface, which is about to be
    // replaced.
    bool const isBlend = shape->def().type() == VBL_SURF::id();
    spline const now = ko_spline_like(*shape, bs3_surface_copy(net));
    // The pcurves stay only if the net has no weights and the file's version is 1600 or later. A
    // file of version 1500 takes the exchange even without weights.
    if (rational || !hasFittingPcurves())
        detail::exchange_surface(face, now);
    else
        face->set_geometry(make_surface(now));
    if (isBlend) api_spline_resurface(face, face, resurface_options());
    ko_settle_edges(face);
}

} // namespace

void Ko_BodyTag::replaceInexactSurf() {
    ko_change_faces(getDef(), replaceInexact);
    // Counts faces on other surfaces than splines too, although the pass above doesn't touch them.
    ko_warn_of_kept(getDef(), [](FACE* face) {
        spline const* const shape = ko_spline_of(face);
        return !shape || !isExact(*shape);
    });
}

void Ko_BodyTag::replaceRationalSurf() {
    ko_change_faces(getDef(), replaceRational);
    // Inexact splines aren't counted here, whatever their weights.
    ko_warn_of_kept(getDef(), [](FACE* face) {
        spline const* const shape = ko_spline_of(face);
        return shape && isExact(*shape) && isRational(shape->sur());
    });
}
