/*
 * Puts a B-spline in place of a face's surface, working on the face itself where it can. The
 * generic way cuts the surface to the face, approximates it if it is a spline already, and
 * otherwise leaves the work to the kernel's conversion. The nonrational way tries the cheapest
 * answer first: the net at hand, then a generic run that counts only if its result is nonrational,
 * then a surface rebuilt from a law and sent through the generic way. Trial changes run inside
 * api_block, so a failed attempt is undone before the next one.
 */
#include "for_siblings/surface_approximator.h"

#include <optional>

#include "foundation/conversions.h"
#include "platform/framework/geometry/approximation.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/geometry/law.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// Raises an error on purpose, so that the api_block around it fails and takes its changes back.
void fail() { sys_error(qebtolm_api_errmod.message_code(0)); }

surface const& surfaceOf(FACE const* face) { return *detail::surface_of(face); }
QEBpar_box parameterBox(FACE* face) { return surfaceOf(face).param_range(get_face_box(face)); }

// Other faces on the same surface keep the whole of it. None: the face has no surface, or no end.
std::optional<QEBpar_box> cutToFace(FACE* face) {
    if (!detail::surface_of(face)) return {};
    QEBpar_box box;
    // The box is found before anything is changed: a face without an end leaves with its surface
    // untouched.
    if (!error_trap([&] { box = parameterBox(face); }).ok()) return {};
    if (face->geometry()->use_count() > 1) face->set_geometry(make_surface(surfaceOf(face)));
    face->geometry()->change_equation()->limit(box);
    return box;
}

// Raises kernel errors, and is undone with the caller's block.
void putOnFace(FACE* face, spline shape) {
    if (surfaceOf(face).left_handed()) shape.negate(); // the normal stays where it was
    face->set_geometry(make_surface(shape));
    // The old parameter curves belong to the replaced surface, so they go first and new ones are
    // made on the new surface.
    sg_rm_pcurves_from_entity(face);
    sg_add_pcurves_to_entity(face);
}

bool isRational(bs3_surf_def const* net) { return bs3_surface_rational_u(net) || bs3_surface_rational_v(net); }

// The face's surface by a formula of points alone, which no approximation can take for a rational one.
spline lawSurface(surface const& shape, QEBpar_box const& over, double tolerance) {
    detail::use_of const data(new surface_law_data(shape, over.u_range(), over.v_range()));
    detail::use_of const points(new surface_law(data.get()));
    return spline(new law_spl_sur(points.get(), over.u_range(), over.v_range(), tolerance));
}

} // namespace

Ko_SurfaceApproximator::Ko_SurfaceApproximator(FACE* face, Gk_ApproxInfo const* wish) : m_face(face), m_wish(wish) {}

ENTITY* Ko_SurfaceApproximator::bspline(Gk_Span const& span, Gk_SurfApproxInfoHandle* made) {
    bool const nonrational = m_wish && m_wish->form == Gk_ApproxInfo::NonRational;
    return nonrational ? bsplineNonrational(span, made) : bsplineGeneric(span, made);
}

ENTITY* Ko_SurfaceApproximator::bsplineGeneric(Gk_Span const& span, Gk_SurfApproxInfoHandle* made) {
    if (!cutToFace(m_face)) return nullptr;

    bs3_surf_def* net = nullptr;
    // The tolerance comes from the wish, so without one the kernel's conversion does the work. A
    // net that is still null leads there too.
    if (m_wish && is_spline(&surfaceOf(m_face))) api_accurate_bs3_approximation(m_face, m_wish->tolerance, net);
    if (!net) {
        ENTITY* converted = nullptr;
        api_convert_to_spline(m_face, converted);
        // On this path no record is written; bsplineNonrational therefore checks its record before
        // reading the form.
        return converted;
    }

    spline const shape(net);
    // Read before putOnFace replaces the surface that holds it. The cast holds because a net is
    // only asked for when the surface is a spline.
    double const fit = static_cast<spline const&>(surfaceOf(m_face)).fitol();
    if (!api_block([&] { putOnFace(m_face, shape); }).ok()) return nullptr;
    *made = new Gk_SurfApproxInfo(Ko_Span(parameterBox(m_face)), span, Gk_SurfApproxInfo::PCurvesFit, fit,
                                  isRational(net) ? Gk_ApproxInfo::AnyForm : Gk_ApproxInfo::NonRational);
    return m_face;
}

ENTITY* Ko_SurfaceApproximator::bsplineNonrational(Gk_Span const& span, Gk_SurfApproxInfoHandle* made) {
    std::optional<QEBpar_box> const box = m_wish ? cutToFace(m_face) : std::nullopt;
    if (!box) return nullptr;
    auto const done = [&](double tolerance) {
        *made = new Gk_SurfApproxInfo(span, span, Gk_SurfApproxInfo::PCurvesFit, tolerance, Gk_ApproxInfo::AnyForm);
        return m_face;
    };

    if (is_spline(&surfaceOf(m_face))) {
        auto const& shape = static_cast<spline const&>(surfaceOf(m_face));
        // An exact spline with a nonrational net needs nothing beyond the cut. A rational one
        // skips the trial below and goes straight to the law.
        if (!shape.undefined() && shape.def().type() == exact_spl_sur::id()) {
            if (!isRational(shape.sur())) return done(QEBresabs);
        } else {
            outcome const tried = api_block([&] {
                Gk_SurfApproxInfoHandle record;
                bsplineGeneric(span, &record);
                // A rational result, or one without a record, counts as failure, which gives the
                // face its cut surface back for the law below.
                if (!record.IsValid() || record->form() != Gk_ApproxInfo::NonRational) fail();
            });
            if (tried.ok()) return done(m_wish->tolerance);
        }
    }

    ENTITY* result = nullptr;
    outcome const rebuilt = api_block([&] {
        // The law is built from the present surface before that is replaced. Afterwards the face
        // lies on a spline, so the generic way can approximate it.
        putOnFace(m_face, lawSurface(surfaceOf(m_face), *box, m_wish->tolerance));
        result = bsplineGeneric(span, made);
        // Turns a null result into an error, so that the law surface doesn't stay on the face.
        if (!result) fail();
    });
    return rebuilt.ok() ? result : nullptr;
}
