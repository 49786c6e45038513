#pragma once

#include "platform/framework/documents/document.h"
#include "platform/framework/documents/geometry_exporter.h"

#pragma GCC visibility push(default)

class VORNGkGeometryExporter : public VORNGeometryExporter {
public:
    explicit VORNGkGeometryExporter(VORNDocument* document);
    // overrides every query and release above but GetBlendSurface and ReleaseIntersectionCurve
};

#pragma GCC visibility pop
