/*
 * Decides in which form a kernel surface goes out, and answers geometric queries about it. typeId
 * sorts by shape class, and splines by the kind of their definition, the ExportSplineOnly option
 * and their fit tolerance; isApproximated repeats part of these tests, so the two must change
 * together. eval, invert and GetBoundingBox go through answers, which traps kernel errors, while
 * principalRange and apply, which can change the entity, work inside an api_block.
 */
#include "model/ko_surfacetag.h"

#include <algorithm>

#include "foundation/conversions.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// The cast is unchecked, so callers must have tested is_cone first.
bool isCircular(surface const* shape) {
    return Gk_Func::equal(static_cast<cone const*>(shape)->base.ratio, 1.0, Gk_Def::FuzzReal);
}

// What a spline is made from: the id of its definition's kind, or 0 for one that came without a definition.
int kindOf(spline const& shape) { return shape.undefined() ? 0 : shape.def().type(); }

// Whether what an offset stands on goes out in its own parameters: then so does the offset.
bool hasPlainBase(spline const& shape) {
    surface const* const base = static_cast<off_spl_sur const&>(shape.def()).base();
    if (!is_spline(base)) return true;
    int const kind = kindOf(static_cast<spline const&>(*base));
    // An offset of a sweep or of another offset fails here and goes out as Other.
    return kind == exact_spl_sur::id() || kind == rot_spl_sur::id();
}

bool runsStraight(spline const& shape) { return static_cast<sum_spl_sur const&>(shape.def()).path_kind() == 1; }

// Whether a sweep along a straight path neither turns nor grows on its way. A test that fails finds no turn.
bool keepsItsProfile(spline const& shape) {
    auto const& sweep = static_cast<sweep_spl_sur const&>(shape.def());
    for (int i = 0; i < 3; ++i) {
        law const* const change = sweep.sweep_law(i);
        // A law that is absent or constant changes nothing along the path; a single varying one
        // rules the sweep out.
        if (change && !change->constant()) return false;
    }
    int turns = 0;
    ko_contain([&] { turns = sweep_spl_sur::helix(shape, NULL_REF, NULL_REF, NULL_REF, NULL_REF, NULL_REF); });
    return !turns;
}

int typeOfSpline(spline const& shape) {
    int const kind = kindOf(shape);
    // Tested ahead of the option, so an exact spline stays BSpline under ExportSplineOnly while
    // the procedural kinds become Other.
    if (kind == exact_spl_sur::id()) return Gk_SurfaceType3::BSpline;
    if (optionValue(Ko_OptionDoc::ExportSplineOnly)) return Gk_SurfaceType3::Other;
    if (kind == rot_spl_sur::id()) return Gk_SurfaceType3::Spun;
    if (kind == off_spl_sur::id()) return hasPlainBase(shape) ? Gk_SurfaceType3::Offset : Gk_SurfaceType3::Other;
    if (kind == sum_spl_sur::id() && runsStraight(shape)) return Gk_SurfaceType3::Swept;
    if (kind == sweep_spl_sur::id() && runsStraight(shape) && keepsItsProfile(shape)) return Gk_SurfaceType3::Swept;
    // Takes what no case above accepted, such as a sum surface whose path isn't straight: its own
    // spline serves if it fits within QEBresabs.
    return shape.fitol() <= QEBresabs ? Gk_SurfaceType3::BSpline : Gk_SurfaceType3::Other;
}

// A direction without limits means all of the surface. That is less than any parameter: a cone ends at its apex.
QEBinterval rangeOf(Gk_Domain const& domain, QEBinterval const& whole) {
    return domain.isFinite() ? QEBinterval(Ko_Domain(domain)) : whole;
}

Gk_Domain principalRange(SURFACE& of, double (surface::*periodOf)() const) {
    surface const* const shape = of.equation();
    double period = 0.0;
    api_block(
        [&] {
            if (!shape) return;
            // The limits go first, so that the period is that of the whole surface. This writes to
            // the entity although the public calls are const.
            if (shape->subsetted()) of.change_equation()->unlimit();
            period = (shape->*periodOf)();
        },
        block_kind::logged);
    // A period of 2π gives [0, 2π]; without a shape it stays [0, 0].
    return {0.0, period, Gk_Def::FuzzKnot};
}

// Asks a surface about its shape. False when it has no answer: model files also bring surfaces without an equation,
// splines without a definition, and offsets of nothing.
template <class Question>
bool answers(Ko_SurfaceTag const& view, Question const& question) {
    surface const* const shape = view.getDef()->equation();
    // Without an equation the question never runs, and an error ends it early, so callers declare
    // their results beforehand.
    return shape && error_trap([&] { question(*shape); }).ok();
}

} // namespace

int Ko_SurfaceTag::typeId() const {
    surface const* const shape = getDef()->equation();
    if (is_plane(shape)) return Gk_SurfaceType3::Plane;
    if (is_sphere(shape)) return Gk_SurfaceType3::Sphere;
    if (is_torus(shape)) return Gk_SurfaceType3::Torus;
    if (is_spline(shape)) return typeOfSpline(static_cast<spline const&>(*shape));
    if (!is_cone(shape) || !isCircular(shape)) return Gk_SurfaceType3::Other;
    return is_cylinder(shape) ? Gk_SurfaceType3::Cylinder : Gk_SurfaceType3::Cone;
}

bool Ko_SurfaceTag::isAnalytic() const {
    int const type = typeId();
    // Relies on the numbering of Gk_SurfaceType3: no analytic kind may lie above Torus.
    return type != Gk_SurfaceType3::Other && type <= Gk_SurfaceType3::Torus;
}

bool Ko_SurfaceTag::isApproximated() const {
    surface const* const shape = getDef()->equation();
    if (is_cone(shape)) return !isCircular(shape);
    if (!is_spline(shape)) return false;
    auto const& freeForm = static_cast<spline const&>(*shape);
    int const kind = kindOf(freeForm);
    if (kind == exact_spl_sur::id()) return false;
    if (optionValue(Ko_OptionDoc::ExportSplineOnly)) return true;
    if (kind == off_spl_sur::id()) return !hasPlainBase(freeForm);
    // Swept surfaces count as approximated too, although typeId gives them a definition of their
    // own.
    return kind != rot_spl_sur::id();
}

VORNPoint3D Ko_SurfaceTag::eval(VORNPoint2D const& uv, Gk_Flat3* flat) const {
    QEBposition point;
    answers(*this, [&](surface const& shape) {
        QEBvector first[2], second[3];
        shape.eval(Ko_Pt2(uv), point, flat ? first : nullptr, flat ? second : nullptr);
        if (!flat) return;
        // What the kernel knows, as far as the record has room for it.
        struct {
            int u, v;
            VORNPoint3D value;
        } const known[] = {{0, 0, Ko_Pt3(point)},     {1, 0, Ko_Pt3(first[0])},  {0, 1, Ko_Pt3(first[1])},
                           {2, 0, Ko_Pt3(second[0])}, {1, 1, Ko_Pt3(second[1])}, {0, 2, Ko_Pt3(second[2])}};
        // The larger index decides: with a uSize() of 2, (1,1) is stored, but (2,0) and (0,2) are
        // not.
        for (auto const& [u, v, value] : known)
            if (std::max(u, v) < flat->uSize()) flat->elem(u, v) = value;
        // On a left-handed surface du x dv points against the surface's normal.
        if (shape.left_handed()) flat->flipNormal();
    });
    return Ko_Pt3(point);
}

VORNPoint2D Ko_SurfaceTag::invert(VORNPoint3D const& point, Gk_Flat3* flat) const {
    QEBpar_pos foot;
    answers(*this, [&](surface const& shape) { foot = shape.param(Ko_Pt3(point)); });
    VORNPoint2D const uv = Ko_Pt2(foot);
    // Evaluated at the parameters found, so flat describes the surface there and not the given
    // point, which may lie off it.
    if (flat) eval(uv, flat);
    return uv;
}

Gk_Domain Ko_SurfaceTag::uPrincipalRange() const { return principalRange(*getDef(), &surface::param_period_u); }
Gk_Domain Ko_SurfaceTag::vPrincipalRange() const { return principalRange(*getDef(), &surface::param_period_v); }

QEBIResult Ko_SurfaceTag::GetBoundingBox(Gk_Span const& span, VORNBox3D& box) const {
    bool const isKnown = answers(*this, [&](surface const& shape) {
        // Each direction is decided by itself: an unlimited u with v in [0, 1] bounds the full u
        // range over that strip.
        QEBpar_box const over(rangeOf(span.u(), shape.param_range_u()), rangeOf(span.v(), shape.param_range_v()));
        box = Ko_Box3(shape.bound(over));
    });
    return isKnown ? VORN_S_OK : VORN_E_FAIL;
}

void Ko_SurfaceTag::dump(VORNStreamFormatter&) const {}

void Ko_SurfaceTag::apply(VORNMorph3D const& morph) {
    ENTITY_LIST moved;
    // Whoever shares this SURFACE sees the move; for a moved one of its own, a caller needs copy()
    // first.
    api_block([&] { getDef()->apply_transform(Ko_Morph(morph), moved, 0, 0); });
}

Ko_SurfaceTag* Ko_SurfaceTag::copy() const {
    surface const* const shape = getDef()->equation();
    // Without an equation the result is an empty SURFACE, not null.
    return of(shape ? make_surface(*shape) : new SURFACE);
}

void Ko_SurfaceTag::raiseRef() { getDef()->pin(); }
// This may be the last use, so the view must not be touched afterwards unless another use is held.
void Ko_SurfaceTag::lowerRef() { getDef()->unpin(); }
