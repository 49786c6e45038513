/*
 * Answers questions about an edge straight from the kernel's EDGE, storing nothing, so an answer
 * holds only until the edge changes. Counting, indexing and listing coedges share one walk along
 * the partners, and so agree on order and number. Both framework curves come from curveOf, which
 * combines getCurve, getDomain and isForward; they differ only in the map they pass.
 */
#include "model/ko_edgetag.h"

#include "foundation/conversions.h"
#include "foundation/kernel_check.h"
#include "model/ko_coedgetag.h"
#include "model/ko_curve.h"
#include "model/ko_curvetag.h"
#include "model/ko_vertextag.h"
#include "model/walks.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

auto usesOf(Ko_EdgeTag const& edge) { return linked(edge.getDef()->coedge(), &COEDGE::partner); }

// The wrapper speaks the curve's own parameters, so a reversed edge's domain is turned round for it.
VORNCurve3DHandle curveOf(Ko_EdgeTag const& edge, Gk_LinMap const* map) {
    CURVE* const curve = edge.getDef()->geometry();
    if (!curve || is_DEGENERATE(curve)) return {};
    Gk_Domain const domain = edge.getDomain();
    // A reversed edge with the domain 2 to 5 covers -5 to -2 on its curve.
    VORNBaseCurve3DHandle const base(new Ko_BaseCurve(edge.getCurve(), edge.isForward() ? domain : -domain));
    return VORNCurve3D::Create(base, map);
}

} // namespace

Ko_VertexTag* Ko_EdgeTag::getStartVertex() const { return Ko_VertexTag::of(getDef()->start()); }
Ko_VertexTag* Ko_EdgeTag::getEndVertex() const { return Ko_VertexTag::of(getDef()->end()); }
Ko_CoedgeTag* Ko_EdgeTag::getCoedge() const { return Ko_CoedgeTag::of(getDef()->coedge()); }
int Ko_EdgeTag::getNumberOfCoedges() const { return countOf(usesOf(*this)); }
Ko_CoedgeTag* Ko_EdgeTag::getCoedgeAt(int i) const { return elementAt<Ko_CoedgeTag>(usesOf(*this), i); }
VORNDynamicArray<Ko_CoedgeTag*> Ko_EdgeTag::getCoedges() const { return listOf<Ko_CoedgeTag>(usesOf(*this)); }
bool Ko_EdgeTag::isWire() const { return !getDef()->coedge() || getDef()->coedge()->wire(); }
Ko_CurveTag* Ko_EdgeTag::getCurve() const { return Ko_CurveTag::of(getDef()->geometry()); }
bool Ko_EdgeTag::isForward() const { return getDef()->sense() == 0; }

Gk_Domain Ko_EdgeTag::getDomain() const {
    QEBinterval range; // empty, and stays so when the kernel can't work the range out
    // The kernel gives this range in the edge's own direction, which is why curveOf negates it for
    // a reversed edge.
    error_trap([&] { range = getDef()->param_range(); });
    return Ko_Domain(range);
}

double Ko_EdgeTag::getDistance(VORNPoint3D const& point) const {
    // So 0.0 does not prove that the point lies on the edge.
    if (!getDef()->geometry() || !getDef()->geometry()->equation()) return 0.0;
    QEBposition const position = Ko_Pt3(point);
    QEBposition foot;
    // The edge's ends play no part: for a straight edge from (0,0,0) to (10,0,0), the point
    // (15,3,0) has its foot at (15,0,0) and the distance 3.
    getDef()->geometry()->equation()->point_perp(position, foot);
    return position.distance_to_point(foot);
}

VORNCurve3DHandle Ko_EdgeTag::GetCurve() const { return curveOf(*this, nullptr); }

VORNCurve3DHandle Ko_EdgeTag::wrappedCurve() const {
    Gk_LinMap map;
    if (!isForward()) map.reverse();
    return curveOf(*this, &map);
}

void Ko_EdgeTag::dump(VORNStreamFormatter&) { ko_report_assertion("ko_edgetag", __LINE__); }
