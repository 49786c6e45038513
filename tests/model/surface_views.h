#pragma once

#include <numbers>

#include "model/ko_surfacetag.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/geometry/procedural.h"
#include "tests/support/sample_bodies.h"

inline Ko_SurfaceTag* viewOf(surface const& shape) { return Ko_SurfaceTag::of(make_surface(shape)); }
inline Ko_SurfaceTag* viewOf(BODY* body) { return Ko_SurfaceTag::of(first_face(body)->geometry()); }

// An arc moved along an arc: of no kind that the framework knows, and so only as good as its fit.
inline Ko_SurfaceTag* bentView() {
    ellipse const arc({0, 0, 0}, {0, 0, 1}, {2, 0, 0}, 1.0), path({0, 0, 0}, {1, 0, 0}, {0, 9, 0}, 1.0);
    QEBinterval const half(0.0, std::numbers::pi);
    return viewOf(spline(new sum_spl_sur(arc, path, half, half)));
}
