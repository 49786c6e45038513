/*
 * Bundles a surface pointer with its type and three flags about its use, to be read through
 * getters; there are no setters, so a change means assigning a whole new record.
 */
#pragma once

#include "platform/framework/geometry/kinds.h"

#include "foundation/export.h"

class SURFACE;

// For sibling libraries: how a surface that several faces share is used. A plain record; the surface is not owned.
class VORN_TOLM_EXPORT VORNTolmSharedSurface {
public:
    VORNTolmSharedSurface() = default;
    VORNTolmSharedSurface(SURFACE* surface, bool rightHandedUV, VORNSurfaceType const& type, bool trimmed, bool paramForward)
        : surface_(surface), rightHandedUV_(rightHandedUV), type_(type), trimmed_(trimmed), paramForward_(paramForward) {}
    // The surface counts by address, not by shape: two alike surfaces at different addresses make
    // unequal records, as does one differing flag.
    bool operator==(VORNTolmSharedSurface const& other) const = default;

    SURFACE*        GetSurface() const { return surface_; }
    bool            IsSurfaceRightHandedUV() const { return rightHandedUV_; }
    VORNSurfaceType GetSurfaceType() const { return type_; }
    bool            IsSurfaceTrimmed() const { return trimmed_; }
    bool            IsSurfParamForward() const { return paramForward_; }

private:
    // Null in a default record, so a reader must expect that.
    SURFACE*        surface_       = nullptr;
    bool            rightHandedUV_ = true;
    VORNSurfaceType type_          = VORNSurfaceNone;
    bool            trimmed_       = false;
    bool            paramForward_  = true;
};
