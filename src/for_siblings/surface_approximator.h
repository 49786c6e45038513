#pragma once

#include "platform/framework/base/parameters.h"
#include "platform/framework/geometry/handles.h"

#include "foundation/export.h"

class ENTITY;
class FACE;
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
