#pragma once

#include <array>
#include <functional>
#include <string>
#include <variant>
#include <vector>

#include "platform/framework/base/result.h"
#include "platform/framework/base/parameters.h"
#include "platform/framework/geometry/bspline_curves.h"
#include "platform/framework/geometry/bspline_nets.h"
#include "platform/framework/documents/identifier.h"
#include "platform/framework/documents/document.h"
#include "platform/framework/documents/geometry_exporter.h"

#pragma GCC visibility push(default)

struct VORNScriptedGeometry {
    int type = 0;                               // exporter's numbering
    double scale = 1.0, shift = 0.0;            // curves
    double uRange[2] = {0.0, 0.0};              // also the curve domain
    double vRange[2] = {0.0, 0.0};
    Gk_BiLinMap map;                            // surfaces
    bool sense = true;
    std::vector<double> numbers;                // the doubles of the type's query, in its order
    int kind = 1;                               // torus
    std::vector<VORNIdentifier> parts;          // profile, base, supports and spine
    std::variant<std::monostate, VORNBSplineDef3D, VORNBSplineDef2D, VORNBSplineNetDef3D> spline;
    int form[2] = {1, 1};
    std::vector<std::array<double, 7>> chart;   // intersection list: point, parameter, tangent
    bool firstIsEnd = false, lastIsEnd = false;
    std::function<void(double u, double v, double* point, double* direction)> evaluate;
};

class VORNScriptedGeometryExporter : public VORNGeometryExporter {
public:
    explicit VORNScriptedGeometryExporter(VORNDocument* document = nullptr);
    VORNIdentifier add(VORNScriptedGeometry geometry, char const* typeTag);
    VORNScriptedGeometry& geometry(VORNIdentifier const& id);
    void failNext(std::string const& query, QEBIResult code, int nth = 1);    // e.g. ("GetBSplineSurface", 0x1000002)
    int calls(std::string const& query) const;
    int arraysOut() const;                      // arrays given out and not released
    // overrides every query and release
};

#pragma GCC visibility pop
