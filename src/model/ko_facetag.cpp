/*
 * Answers questions about a face from the kernel's topology and geometry and hands its surface to
 * the framework. Loops are walked along their links, while edges come from a kernel query.
 * Framework surfaces take one path: surfaceOf picks the span, wrap builds the handle, and the two
 * public forms differ only in the sense they ask for.
 */
#include "model/ko_facetag.h"

#include "foundation/conversions.h"
#include "model/ko_coedgetag.h"
#include "model/ko_edgetag.h"
#include "model/ko_entitytag.h"
#include "model/ko_looptag.h"
#include "model/ko_shelltag.h"
#include "model/ko_surface.h"
#include "model/ko_surfacetag.h"
#include "model/walks.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// Definitions hold for the whole surface. The span says which part of it to approximate, or to offset.
bool needsSpan(Ko_SurfaceTag const* surface) {
    int const type = surface->typeId();
    // An offset needs the span when its base is not a spline. Of the other types only Other does;
    // the rest get a default span.
    if (type != Gk_SurfaceType3::Offset) return type == Gk_SurfaceType3::Other;
    auto const& definition = static_cast<spline const*>(surface->getDef()->equation())->def();
    return !is_spline(static_cast<off_spl_sur const&>(definition).base());
}

Gk_Surface3Handle wrap(Ko_SurfaceTag* surface, Gk_Span const& span, bool sense) {
    return Gk_Surface3::Create(Gk_BaseSurface3Handle(new Ko_BaseSurface(surface, span)), sense, Gk_BiLinMap());
}

Gk_Surface3Handle surfaceOf(Ko_FaceTag const* face, bool sense) {
    Ko_SurfaceTag* const surface = face->getSurface();
    if (!surface) return {};
    // getSpan has the kernel compute the face's box, so it is asked only when the surface needs
    // it.
    return wrap(surface, needsSpan(surface) ? face->getSpan() : Gk_Span(), sense);
}

} // namespace

Ko_ShellTag* Ko_FaceTag::getShell() const { return Ko_ShellTag::of(getDef()->shell()); }
int Ko_FaceTag::getNumberOfLoops() const { return countOf(linked(getDef()->loop())); }
Ko_LoopTag* Ko_FaceTag::getLoopAt(int i) const { return elementAt<Ko_LoopTag>(linked(getDef()->loop()), i); }
VORNDynamicArray<Ko_LoopTag*> Ko_FaceTag::getLoops() const { return listOf<Ko_LoopTag>(linked(getDef()->loop())); }

VORNDynamicArray<Ko_CoedgeTag*> Ko_FaceTag::getCoedges() const {
    VORNDynamicArray<Ko_CoedgeTag*> coedges;
    for (Ko_LoopTag const* const loop : getLoops())
        for (Ko_CoedgeTag* const coedge : loop->getCoedges()) coedges.add(coedge);
    return coedges;
}

int Ko_FaceTag::getNumberOfEdges() const { return found(api_get_edges, getDef()).iteration_count(); }
// Every call runs the query again; to visit all edges, take getEdges once.
Ko_EdgeTag* Ko_FaceTag::getEdgeAt(int i) const { return elementAt<Ko_EdgeTag>(found(api_get_edges, getDef()), i); }

VORNDynamicArray<Ko_EdgeTag*> Ko_FaceTag::getEdges() const {
    return listOf<Ko_EdgeTag>(found(api_get_edges, getDef()));
}

bool Ko_FaceTag::isTrimFace() const { return false; }

bool Ko_FaceTag::addLoop(Ko_LoopTag* loop) {
    LOOP* const first = getDef()->loop();
    // Null and the loop already in front are left alone: linking the latter to the old first loop
    // would make it its own successor.
    if (!loop || loop->getDef() == first) return true;
    getDef()->set_loop(loop->getDef());
    loop->getDef()->set_next(first);
    return true;
}

bool Ko_FaceTag::makeSingleSided() {
    api_block([&] { getDef()->set_sides(0); });
    return true;
}

Ko_SurfaceTag* Ko_FaceTag::getSurface() const { return Ko_SurfaceTag::of(getDef()->geometry()); }
bool Ko_FaceTag::isForward() const { return getDef()->sense() == 0; }

Gk_Span Ko_FaceTag::getSpan() const {
    surface const* const shape = detail::surface_of(getDef());
    if (!shape) return {};
    QEBpar_box box;
    bool isBounded = false;
    outcome const result = api_block([&] { isBounded = sg_get_face_par_box(getDef(), box); }, block_kind::logged);
    // When the kernel fails or finds the face unbounded, the surface's whole parameter range
    // stands in.
    return Ko_Span(result.ok() && isBounded ? box : shape->param_range());
}

QEBIResult Ko_FaceTag::GetBoundingBox(VORNBox3D& box) const { return Ko_EntityTag::of(getDef())->GetBoundingBox(box); }

double Ko_FaceTag::getDistance(VORNPoint3D const& point, VORNPoint2D* guess, VORNPoint2D* foot) const {
    surface const* const shape = detail::surface_of(getDef());
    if (!shape) return 0.0;
    QEBposition const from = Ko_Pt3(point);
    QEBpar_pos const start = guess ? QEBpar_pos(Ko_Pt2(*guess)) : QEBpar_pos();
    QEBposition nearest;
    QEBpar_pos uv;
    outcome const result = api_block([&] {
        // Without a guess the kernel gets NULL_REF, so the default value of start never serves as
        // a seed.
        shape->point_perp(from, nearest, NULL_REF, NULL_REF, guess ? optional_ref<QEBpar_pos const>(start) : NULL_REF,
                          uv);
    });
    // On failure foot stays untouched. The distance has no sign: points 2 above and 2 below a
    // plane both give 2.0.
    if (!result.ok()) return 0.0;
    if (foot) *foot = Ko_Pt2(uv);
    return from.distance_to_point(nearest);
}

Gk_Surface3Handle Ko_FaceTag::GetSurface() const { return surfaceOf(this, true); }
Gk_Surface3Handle Ko_FaceTag::wrappedSurface() const { return surfaceOf(this, isForward()); }
