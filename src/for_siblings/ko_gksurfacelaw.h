#pragma once

#include <limits>

#include "platform/kernel/geometry/law.h"
#include "platform/framework/base/points.h"
#include "platform/framework/base/reference.h"
#include "platform/framework/geometry/derivatives.h"
#include "platform/framework/geometry/handles.h"

#include "foundation/export.h"

// For sibling libraries: a framework surface as a kernel law. (u, v) in, the point or one of its partial derivatives out.
//
// A law and those derived from it share their last evaluation, so a point and its derivatives cost one. They are
// therefore used by one thread at a time.
class VORN_TOLM_EXPORT Ko_GkSurfaceLaw : public unary_data_law {
public:
    class CacheData : public VORNReferenceCount {              // the last evaluation
    public:
        static inline VORNPoint2D const nowhere{std::numeric_limits<double>::quiet_NaN(), 0.0};    // near no point
        VORNPoint2D m_param = nowhere;                         // until m_flat is filled
        Gk_Flat3    m_flat;
    };
    using CacheDataHandle = VORNHandleOf<CacheData>;

    explicit Ko_GkSurfaceLaw(Gk_Surface3Handle source);
    ~Ko_GkSurfaceLaw() override;

    law* deriv(int which) const override;                      // 0 by u, 1 by v, any other null
    void evaluate(double const* x, double* y) const override;
    bool validateCache(VORNPoint2D const& uv) const;           // the last evaluation answers for uv

    static int  id();
    int         type() const override;
    bool        isa(int t) const override;
    char const* class_name() override;                         // "tolm_gk_surface_law"
    int         take_dim() const override;
    int         return_dim() const override;
    int         date() const override;

private:
    Ko_GkSurfaceLaw(Gk_Surface3Handle const& source, CacheDataHandle const& cache, int uOrder, int vOrder);

    CacheDataHandle   m_cache;
    Gk_Surface3Handle m_surface;
    int               m_uOrder;                                // of the derivative that this law gives
    int               m_vOrder;
};
