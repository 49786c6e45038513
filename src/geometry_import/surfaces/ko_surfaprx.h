#pragma once

#include "platform/framework/base/parameters.h"
#include "platform/framework/geometry/handles.h"

#include "foundation/export.h"

class ENTITY;
class FACE;
class spline;
class surface;
struct Gk_ApproxInfo;

// For sibling libraries; exports take Ko_BodyTag::bspline.
//
// Replaces the surface of a face by a B-spline within the tolerance asked for, and records what was made.
// The surface is first cut to the face. The span is the one that the caller asked for; it only goes into the record.
class VORN_TOLM_EXPORT Ko_SurfaceApproximator {
public:
    Ko_SurfaceApproximator(FACE* face, Gk_ApproxInfo const* wish);     // neither is owned; null wish: any B-spline

    // The face, or what the kernel's conversion made of it; null: nothing was made.
    ENTITY* bspline(Gk_Span const& span, Gk_SurfApproxInfoHandle* made);       // one of the next two, as wished
    ENTITY* bsplineGeneric(Gk_Span const& span, Gk_SurfApproxInfoHandle* made);
    ENTITY* bsplineNonrational(Gk_Span const& span, Gk_SurfApproxInfoHandle* made);

private:
    FACE*                m_face;
    Gk_ApproxInfo const* m_wish;
};

// How close a new B-spline has to come to the surface: to QEBresfit, or closer for a small face, of which a model in metres is
// full. Without a face (null) the surface's own size counts; it may reach far beyond.
double ko_fit_for(surface const& shape, FACE* face);

// The spline surface `in`, of whatever kind, as an exact B-spline surface. `out` stays as it was when the fit fails.
// A very short edge of the face (null allowed) asks for a closer fit.
VORN_TOLM_EXPORT void ko_conv_inexact_surf_to_exact_surf(spline const& in, spline& out, FACE* face);
