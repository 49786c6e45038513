#include "body_import/trims/ko_contourcntl.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <utility>

#include "body_import/entity_making.h"
#include "body_import/ko_entitytransfer.h"
#include "body_import/source_walk.h"
#include "body_import/trims/ko_trimfacecntl.h"
#include "foundation/conversions.h"
#include "foundation/hash_list.h"
#include "foundation/hash_map.h"
#include "foundation/kernel_check.h"
#include "geometry_import/curves/settle_edge.h"
#include "model/ko_curvetag.h"
#include "model/ko_pcurvetag.h"
#include "model/ko_surfacetag.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/numbers.h"

Ko_ContourCntl::Ko_ContourCntl(Ko_TrimImportContext* context) : _context(context) {}

namespace {

using Trims = VORNDynamicArray<Ko_JordonCntlHandle>;

// Each once, even if the source repeats itself.
std::vector<VORNIdentifier> coedgesOf(VORNIdentifier const& loop, VORNBRepExporter& source) {
    std::vector<VORNIdentifier> coedges;
    VORNHashList<VORNIdentifier> known;
    forEachPart(source, SourceParts::coedgesOfLoop, loop, [&](VORNIdentifier const& coedge) {
        if (coedge.IsValid() && known.Add(coedge)) coedges.push_back(coedge);
    });
    return coedges;
}

Trims seededTrims(VORNIdentifier const& loop, VORNBRepExporter& source, Ko_TrimImportContext* context,
                  std::vector<Ko_ContourCntl::Gap>& gaps) {
    std::vector<VORNIdentifier> const coedges = coedgesOf(loop, source);
    std::size_t const count = coedges.size();
    Trims trims;
    for (std::size_t i = 0; i < count; ++i) {
        VORNIdentifier const& coedge = coedges[i];
        Ko_JordonCntlHandle const trim(new Ko_JordonCntl(context));
        trim->setOwner(true); // until an edge has its curves: so none are left behind, whatever happens
        trim->setAlone(count == 1);
        if (count > 1) trim->setNeighbours(coedges[(i + count - 1) % count], coedges[(i + 1) % count]);
        bool const hasCurve = trim->seed(coedge, &source);
        Gk_ErrMgr::checkAbort();
        if (hasCurve) {
            trims.add(trim);
            continue;
        }
        ko_report_assertion("ko_trimfacecntl", __LINE__);
        std::size_t const behind = trims.count();
        if (gaps.empty() || gaps.back().behind != behind) gaps.push_back({behind, {}});
        VORNGeometryExporter* const geometry = geometryOf(source);
        if (geometry && trim->startVertex().IsValid())
            gaps.back().starts.push_back(
                placeOfVertex(source, *geometry, trim->startVertex(), morphOf(context->_importContext)));
    }
    if (gaps.empty() || gaps.back().behind != static_cast<std::size_t>(trims.count())) return trims;
    gaps.back().behind = 0; // the loop goes on with its first trim
    if (gaps.size() > 1 && gaps.front().behind == 0) {
        std::ranges::copy(gaps.front().starts, std::back_inserter(gaps.back().starts));
        gaps.erase(gaps.begin());
    }
    return trims;
}

LoopSide sideOf(Ko_JordonCntl const& trim) {
    LoopSide side{Ko_Pt3(trim.start(false)), Ko_Pt3(trim.end(false)), trim.size(), {}};
    if (trim.pcur()) {
        Gk_Domain const& domain = trim.getDomain();
        side.trace = {Ko_Pt2(trim.pcur()->eval(domain.low())), Ko_Pt2(trim.pcur()->eval(domain.high()))};
    }
    return side;
}

} // namespace

bool Ko_ContourCntl::seed(VORNIdentifier const& loop, VORNBRepExporter* source) {
    std::vector<Gap> gaps;
    Trims const trims = seededTrims(loop, *source, _context, gaps);
    source->IsLoopOuter(loop, _isOuter);
    int const count = trims.count();
    for (int i = 0; i < count; ++i) trims[i]->keepBetter(*trims[(i + count - 1) % count], *trims[(i + 1) % count]);
    turnTrims(trims, gaps);
    if (_sides.empty()) readPoint(loop, *source);
    return !_sides.empty() || _point;
}

void Ko_ContourCntl::turnTrims(Trims const& trims, std::vector<Gap> const& gaps) {
    std::vector<LoopSide> told;
    for (Ko_JordonCntlHandle const& trim : trims) told.push_back(sideOf(*trim));
    std::vector<bool> const backward = backwardSides(told);

    double longest = 0.0;
    for (LoopSide const& side : told) longest = std::max(longest, side.length);
    for (Ko_JordonCntlHandle const& trim : trims) trim->findPole(longest);
    // A side along a pole may have lost its trace to the point that it is in space.
    auto const isTraced = [](Ko_JordonCntlHandle const& trim) { return trim->pcur() || trim->isPole(); };
    _isTraced = std::ranges::all_of(trims, isTraced);
    bool const isCertain = trims.count() > 2;

    std::vector<Gap> gapsOfSides;
    for (int i = 0; i < trims.count(); ++i) {
        for (Gap const& gap : gaps)
            if (gap.behind == static_cast<std::size_t>(i)) gapsOfSides.push_back({_sides.size(), gap.starts});
        bool const isBackward = isCertain && backward[i];
        if (backward[i] && !isCertain)
            trims[i]->reverse(); // not the edge but the curve: its sense would claim that the source was wrong
        Trims pieces = trims[i]->smoothPieces();
        if (isBackward) std::reverse(pieces.begin(), pieces.end()); // the loop's order, not the trim's
        for (Ko_JordonCntlHandle const& piece : pieces) _sides.push_back({piece, isBackward});
    }
    closeGaps(std::move(gapsOfSides));
}

// A loop may be a single vertex, as at the apex of a cone.
void Ko_ContourCntl::readPoint(VORNIdentifier const& loop, VORNBRepExporter& source) {
    bool isPoint = false;
    VORNIdentifier vertex;
    source.IsLoopDegenerate(loop, isPoint);
    if (isPoint) source.GetVertexFromDegenerateLoop(loop, vertex);
    VORNGeometryExporter* const geometry = geometryOf(source);
    if (geometry && vertex.IsValid())
        _point = placeOfVertex(source, *geometry, vertex, morphOf(_context->_importContext));
}

bool Ko_ContourCntl::isVertexLoop() const {
    return std::all_of(_sides.begin(), _sides.end(), [](Side const& side) { return side.trim->isPole(); });
}

bool Ko_ContourCntl::makeOriented() { return true; }

namespace {

// Too small for an edge. One that kept only its parameter curve is still a piece of the boundary, unless it is a pole.
bool isPoint(Ko_JordonCntl const& trim) { return trim.isPole() || (trim.cur() && trim.isDegenerate(false, QEBresabs)); }

VERTEX* makeVertex(QEBposition const& place) { return new VERTEX(new APOINT(place)); }

// Its ends are one corner, or no farther apart than a share of its length.
bool closes(Ko_JordonCntl const& trim, double share = 0.0) {
    return (trim.start(false) - trim.end(false)).Length() <= std::max(QEBresabs, share * trim.size());
}

// Where one side follows the other. Over a gap, the end counts that lies nearer to the other's curve: that one may have
// been cut a little short. Where they overlap, the longer one gives way, or nothing might be left of the shorter.
QEBposition cornerBetween(Ko_ContourCntl::Side const& before, Ko_ContourCntl::Side const& after) {
    QEBposition const end = before.end(), start = after.start();
    if (end.distance_to_point(start) <= QEBresabs) return end;
    double const endOff = after.missedBy(end), startOff = before.missedBy(start);
    if (std::max(endOff, startOff) <= QEBresabs) return before.trim->size() <= after.trim->size() ? end : start;
    return endOff <= startOff ? end : start;
}

// The vertices behind each side. Both ends of one that closes are the same, and so is what the source calls the same.
std::vector<VERTEX*> verticesBehind(std::vector<Ko_ContourCntl::Side> const& sides) {
    std::size_t const count = sides.size();
    std::vector<VERTEX*> vertices(count);
    VORNHashMap<VORNIdentifier, VERTEX*> known;
    auto const isLoop = [&](std::size_t i) { return closes(*sides[i].trim); };
    std::size_t first = 0;
    while (first + 1 < count && isLoop(first)) ++first;
    for (std::size_t k = 0; k < count; ++k) {
        std::size_t const i = (first + k) % count;
        if (k > 0 && isLoop(i)) {
            vertices[i] = vertices[(i + count - 1) % count];
            continue;
        }
        QEBposition const place = cornerBetween(sides[i], sides[(i + 1) % count]);
        VORNIdentifier const& named = sides[i].endVertex();
        VERTEX** const there = named.IsValid() ? known.Find(named) : nullptr;
        bool const isSame = there && (*there)->geometry()->coords().distance_to_point(place) <= QEBresabs;
        vertices[i] = isSame ? *there : makeVertex(place);
        if (named.IsValid() && !there) known.Add(named, vertices[i]);
    }
    return vertices;
}

void transferFromSource(LOOP const* loop, VORNBRepExporter& source) {
    Ko_EntityTransfer const transfer(attributesOf(source));
    for (COEDGE const* const coedge : detail::ring(loop)) {
        EDGE* const edge = coedge->edge();
        VORNIdentifier const* const id = Ko_TrimFaceCntl::_tolmCurveSourceEdgeMap.Find(edge->geometry());
        if (!id) continue; // made here, not by the source
        transfer.transferAttributes(edge, *id, false);
        transfer.transferNames(edge, *id, Ko_EntityTransfer::Edges);
        Ko_EntityTransfer::report(*id, edge, VORNBRepExporter::VORNBRepTypeEdge);
    }
}

} // namespace

QEBposition Ko_ContourCntl::Side::start() const { return Ko_Pt3(isBackward ? trim->end(false) : trim->start(false)); }
QEBposition Ko_ContourCntl::Side::end() const { return Ko_Pt3(isBackward ? trim->start(false) : trim->end(false)); }
double Ko_ContourCntl::Side::missedBy(QEBposition const& place) const {
    QEBposition foot = place;
    if (trim->cur()) trim->cur()->getDef()->equation()->point_perp(place, foot);
    return foot.distance_to_point(place);
}
VORNIdentifier const& Ko_ContourCntl::Side::endVertex() const {
    return isBackward ? trim->startVertex() : trim->endVertex();
}

// The trims' curves become those of new edges and their coedges.
LOOP* Ko_ContourCntl::makeLoopOfEdges(FACE* face) const {
    std::vector<Side> sides = _sides;
    std::erase_if(sides, [](Side const& side) { return isPoint(*side.trim); });
    if (sides.empty()) return nullptr;

    std::vector<VERTEX*> const vertices = verticesBehind(sides);
    std::vector<detail::loop_side> edges;
    for (std::size_t i = 0; i < sides.size(); ++i) {
        CURVE* const shape = sides[i].trim->cur() ? sides[i].trim->cur()->getDef() : nullptr;
        VERTEX* const start = i > 0 ? vertices[i - 1] : vertices.back();
        edges.push_back({new EDGE(start, vertices[i], shape, sides[i].isBackward), 0});
    }
    LOOP* const loop = detail::make_loop(edges);
    loop->set_face(face);
    for (std::size_t i = 0; i < sides.size(); ++i) {
        sides[i].trim->setOwner(false);
        if (!sides[i].trim->pcur()) continue;
        PCURVE* const trace = sides[i].trim->pcur()->getDef();
        if (sides[i].isBackward) trace->negate(); // it runs with the coedge
        edges[i].edge->coedge()->set_geometry(trace);
    }
    for (std::size_t i = 0; i < sides.size(); ++i) settleEdge(edges[i].edge, Ko_Domain(sides[i].trim->getDomain()));
    return loop;
}

LOOP* Ko_ContourCntl::makeLoop(FACE* face, VORNBRepExporter* source) const {
    if (_sides.empty() && !_point) return nullptr;
    double constexpr shareOfGap = 1e-3; // what few digits may leave open of a ring
    if (_sides.size() == 1 && _sides[0].trim->isUnbounded() && !closes(*_sides[0].trim, shareOfGap)) return nullptr;
    if (isVertexLoop()) {
        QEBposition const place = _point ? *_point : QEBposition(Ko_Pt3(_sides[0].trim->start(true)));
        LOOP* const point = new LOOP(makePointCoedge(makeVertex(place)));
        point->set_face(face);
        return point;
    }
    LOOP* const loop = makeLoopOfEdges(face);
    if (loop && _context->_repairs) transferFromSource(loop, *source);
    return loop;
}
