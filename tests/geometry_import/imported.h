#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "foundation/conversions.h"
#include "geometry_import/surfaces/VORNTolmSurfaceImporter.h"
#include "platform/framework/base/morphs.h"
#include "platform/framework/base/parameters.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/runtime/numbers.h"
#include "tests/support/geometry_reader.h"

// What must hold for every curve and surface that came in, of whatever kind: it lies where the source says, at the
// source's own parameters, moved by the import transform.

// A turn about a slanting axis, a shift and a scale; mirrored on request.
inline VORNMorph3D slantingMorph(double scale = 1.0, bool mirrored = false) {
    VORNPoint3D const axis = VORNPoint3D(1, 2, 2) * (1.0 / 3);
    VORNAffine3D linear;
    VORNPoint3D const images[] = {turned({mirrored ? -1.0 : 1.0, 0, 0}, axis, 0.7), turned({0, 1, 0}, axis, 0.7),
                                  turned({0, 0, 1}, axis, 0.7)};
    for (int row = 0; row < 3; ++row) {
        double const values[] = {images[0][row], images[1][row], images[2][row]};
        linear.SetRow(row, values);
    }
    return {linear, {10, -20, 5}, scale};
}

inline VORNPoint3D moved(VORNPoint3D point, VORNMorph3D const& morph, bool asVector = false) {
    return point.Transform(morph, asVector);
}

inline void expectCurve(curve const& made, VORNGeometryExporter& source, VORNIdentifier const& id,
                        VORNMorph3D const& morph, double low, double high, double tolerance = 1e-9) {
    auto const at = GeometryReader(source).curve(id);
    Gk_LinMap map; // the kernel counts conics by their angle, as their definition does
    bool sameSense = true;
    if (is_ellipse(&made)) source.GetCurveParameterization(id, map.scale, map.shift, sameSense);
    double worst = 0, where = low;
    for (int i = 0; i <= 30; ++i) {
        double const t = std::lerp(low, high, i / 30.0);
        double const off = (Ko_Pt3(made.eval_position(map.apply(t))) - moved(at(t), morph)).Length();
        if (!(off <= worst)) worst = off, where = t;
    }
    EXPECT_LE(worst, tolerance) << "at " << where;
}

using SurfaceRepair = VORNTolmSurfaceImporter::SurfaceRepairOpt;

// The importer takes the span over.
inline VORNTolmSurfaceImporter importerOf(VORNGeometryExporter& source, VORNIdentifier const& id,
                                          VORNMorph3D const& morph = {}, bool faceSense = true,
                                          Gk_Span* faceSpan = nullptr,
                                          SurfaceRepair repair = VORNTolmSurfaceImporter::RepairDefault) {
    return {&source, id, faceSense, faceSpan, morph, QEBresfit, repair};
}

// The surface stays with whoever owns it: GetSurface() hands it out, so the test keeps it in a unique_ptr. The span is
// in the source's own parameters. Where the surface has no normal, only the place counts.
inline void expectSurface(VORNTolmSurfaceImporter const& importer, bool faceSense, VORNGeometryExporter& source,
                          VORNIdentifier const& id, VORNMorph3D const& morph, Gk_Span const& span,
                          double tolerance = 1e-9) {
    surface const* const made = importer.GetSurface();
    ASSERT_NE(made, nullptr);
    auto const want = GeometryReader(source).surface(id);
    Gk_BiLinMap const map = importer.GetSourceSurfaceParameterization();
    double worst = 0, worstNormal = 1;
    VORNPoint2D where, whereNormal;
    for (int i = 0; i < 9; ++i)
        for (int j = 0; j < 9; ++j) {
            VORNPoint2D const own(span.u().locate((i + 0.5) / 9), span.v().locate((j + 0.5) / 9));
            VORNPoint2D const standard = want.map.apply(own);
            QEBpar_pos const uv = Ko_Pt2(map.apply(own));
            double const off =
                (Ko_Pt3(made->eval_position(uv)) - moved(want.point(standard[0], standard[1]), morph)).Length();
            if (!(off <= worst)) worst = off, where = own;

            VORNPoint3D outward = moved(want.normal(standard[0], standard[1]), morph, true).Normalize();
            if (want.sense != faceSense) outward.Negate();
            VORNPoint3D normal = Ko_Vec3(QEBvector(made->unit_normal(uv)));
            if (!importer.IsForward()) normal.Negate();
            double const agreement = dot(outward, normal);
            if (outward.Length() > 0.5 && !(agreement >= worstNormal)) worstNormal = agreement, whereNormal = own;
        }
    EXPECT_LE(worst, tolerance) << "at " << where[0] << ", " << where[1];
    EXPECT_GT(worstNormal, 0.999) << "at " << whereNormal[0] << ", " << whereNormal[1];
}
