/*
 * Evaluates a framework surface, or one partial derivative of it, for the kernel. deriv makes a
 * law one order higher on the same cache; evaluate refills that cache if validateCache turns it
 * down and then picks the element of its own orders.
 */
#include "for_siblings/ko_gksurfacelaw.h"

#include <algorithm>

#include "platform/framework/base/tolerance.h"
#include "platform/framework/geometry/surfaces.h"

Ko_GkSurfaceLaw::Ko_GkSurfaceLaw(Gk_Surface3Handle source)
    : Ko_GkSurfaceLaw(source, CacheDataHandle(new CacheData), 0, 0) {}

Ko_GkSurfaceLaw::Ko_GkSurfaceLaw(Gk_Surface3Handle const& source, CacheDataHandle const& cache, int uOrder, int vOrder)
    : m_cache(cache), m_surface(source), m_uOrder(uOrder), m_vOrder(vOrder) {}

Ko_GkSurfaceLaw::~Ko_GkSurfaceLaw() = default;

law* Ko_GkSurfaceLaw::deriv(int which) const {
    if (which != 0 && which != 1) return nullptr;
    // Orders add up along a chain: deriv(0) and then deriv(1) gives (1, 1).
    return new Ko_GkSurfaceLaw(m_surface, m_cache, m_uOrder + (which == 0), m_vOrder + (which == 1)); // the caller's
}

bool Ko_GkSurfaceLaw::validateCache(VORNPoint2D const& uv) const {
    // A record of size n holds orders 0 to n - 1, so a law of orders (1, 2) needs size 3.
    return Gk_Func::equal((uv - m_cache->m_param).Length(), 0.0, Gk_Def::FuzzPos) &&
           std::max(m_uOrder, m_vOrder) < m_cache->m_flat.uSize();
}

void Ko_GkSurfaceLaw::evaluate(double const* x, double* y) const {
    VORNPoint2D const uv(x[0], x[1]);
    if (!validateCache(uv)) {
        int const order = std::max(m_uOrder, m_vOrder);
        m_cache->m_param = CacheData::nowhere; // the surface may throw and leave half a record
        // The record only grows, so once it holds second derivatives, the point at the same place
        // is read without a new evaluation.
        if (order >= m_cache->m_flat.uSize()) m_cache->m_flat = Gk_Flat3(order + 1);
        m_surface->eval(uv, &m_cache->m_flat);
        m_cache->m_param = uv;
    }
    VORNGetDoublesFromVORNPoint3D(m_cache->m_flat.elem(m_uOrder, m_vOrder), y);
}

int Ko_GkSurfaceLaw::id() {
    static int const own = new_law_id();
    return own;
}
int Ko_GkSurfaceLaw::type() const { return id(); }
bool Ko_GkSurfaceLaw::isa(int t) const { return t == id() || law::isa(t); }
char const* Ko_GkSurfaceLaw::class_name() { return "tolm_gk_surface_law"; }
int Ko_GkSurfaceLaw::take_dim() const { return 2; }
int Ko_GkSurfaceLaw::return_dim() const { return 3; }
int Ko_GkSurfaceLaw::date() const { return 501; }
