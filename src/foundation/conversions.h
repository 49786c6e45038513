#pragma once

#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/framework/base/points.h"
#include "platform/framework/base/parameters.h"
#include "platform/framework/base/boxes.h"
#include "platform/framework/base/morphs.h"
#include "platform/framework/geometry/bspline_curves.h"

#include "foundation/export.h"

// The only bridges between the framework's value types and the kernel's.
//
// Each IS the framework's type, built from either side and read back as the kernel's. They copy numbers:
// no units, no tolerances, no failures.
//
//     QEBposition position = Ko_Pt3(frameworkPoint);
//     VORNPoint3D point    = Ko_Pt3(kernelPosition);

class VORN_TOLM_EXPORT Ko_Pt3 : public VORNPoint3D {
public:
    Ko_Pt3() = default;
    Ko_Pt3(VORNPoint3D const& point) : VORNPoint3D(point) {}
    Ko_Pt3(QEBposition const& position);
    Ko_Pt3(QEBvector const& vector);
    Ko_Pt3(VORNWeightPoint3D const& pole);                     // without its weight
    operator QEBposition() const;
    operator QEBvector() const;
    operator QEBunit_vector() const;                           // normalised; the point stays as it is
};

class VORN_TOLM_EXPORT Ko_Vec3 : public VORNPoint3D {          // a direction
public:
    Ko_Vec3() = default;
    Ko_Vec3(VORNPoint3D const& vector) : VORNPoint3D(vector) {}
    Ko_Vec3(QEBvector const& vector);
    operator QEBunit_vector() const;
};

class VORN_TOLM_EXPORT Ko_Pt2 : public VORNPoint2D {           // (u, v)
public:
    Ko_Pt2() = default;
    Ko_Pt2(VORNPoint2D const& uv) : VORNPoint2D(uv) {}
    Ko_Pt2(QEBpar_pos const& uv);
    operator QEBpar_pos() const;
    operator QEBposition() const;                              // (u, v, 0)
};

class VORN_TOLM_EXPORT Ko_Vec2 : public VORNPoint2D {
public:
    Ko_Vec2() = default;
    Ko_Vec2(QEBpar_vec const& vector);
};

class VORN_TOLM_EXPORT Ko_Domain : public Gk_Domain {
public:
    Ko_Domain(Gk_Domain const& domain) : Gk_Domain(domain) {}
    Ko_Domain(QEBinterval const& interval);                    // tolerance Gk_Def::FuzzKnot
    operator QEBinterval() const;                              // finite, or without any limit: one-sided ones don't come back
};

class VORN_TOLM_EXPORT Ko_Span : public Gk_Span {
public:
    Ko_Span(Gk_Span const& span) : Gk_Span(span) {}
    Ko_Span(QEBpar_box const& box);
};

class VORN_TOLM_EXPORT Ko_BiLinMap : public Gk_BiLinMap {
public:
    Ko_BiLinMap(Gk_BiLinMap const& map) : Gk_BiLinMap(map) {}
    Ko_BiLinMap(QEBpar_transf const& transf);
    operator QEBpar_transf() const;
};

class VORN_TOLM_EXPORT Ko_Box3 : public VORNBox3D {
public:
    Ko_Box3(QEBbox const& box);                                // tolerance Gk_Def::FuzzKnot
    operator QEBbox() const;
};

class VORN_TOLM_EXPORT Ko_Morph : public VORNMorph3D {         // its matrix is the transpose of the kernel's
public:
    Ko_Morph(VORNMorph3D const& morph) : VORNMorph3D(morph) {}
    Ko_Morph(QEBtransf const& transf);
    operator QEBtransf() const;
};
