#include "body_import/trims/ko_contourcntl.h"

#include <algorithm>
#include <vector>

#include "body_import/entity_making.h"
#include "body_import/ko_entitytransfer.h"
#include "body_import/source_walk.h"
#include "body_import/trims/ko_trimfacecntl.h"
#include "foundation/conversions.h"
#include "foundation/kernel_check.h"
#include "model/ko_curvetag.h"
#include "model/ko_pcurvetag.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/documents/import_machine.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/runtime/numbers.h"

Ko_ContourCntl::Ko_ContourCntl(Ko_TrimImportContext* context) : _context(context) {}

namespace {

using Trims = VORNDynamicArray<Ko_JordonCntlHandle>;

Trims seededTrims(VORNIdentifier const& loop, VORNBRepExporter& source, Ko_TrimImportContext* context) {
    Trims trims;
    bool const isAlone = countParts(source, SourceParts::coedgesOfLoop, loop) == 1;
    forEachPart(source, SourceParts::coedgesOfLoop, loop, [&](VORNIdentifier const& coedge) {
        Ko_JordonCntlHandle const trim(new Ko_JordonCntl(context));
        trim->setOwner(true); // until an edge has its curves: so none are left behind, whatever happens
        trim->setAlone(isAlone);
        bool const hasCurve = trim->seed(coedge, &source);
        Gk_ErrMgr::checkAbort();
        if (hasCurve)
            trims.add(trim);
        else
            ko_report_assertion("ko_trimfacecntl", __LINE__);
    });
    return trims;
}

bool meet(VORNPoint3D const& a, VORNPoint3D const& b) { return a.IsWithinTolerance(b, Gk_Def::FuzzPos); }
bool areNear(VORNPoint3D const& a, VORNPoint3D const& b) { return a.IsWithinTolerance(b, 1e-4); }

// Whether the source gave the trim the wrong way round: the next one is at its start, and not even near its end.
bool isBackwards(Ko_JordonCntl const& trim, Ko_JordonCntl const& next) {
    VORNPoint3D const start = trim.start(false), end = trim.end(false);
    VORNPoint3D const nextStart = next.start(false), nextEnd = next.end(false);
    return (meet(start, nextStart) || meet(start, nextEnd)) && !areNear(end, nextStart) && !areNear(end, nextEnd);
}

// Whether one of the only two trims is given the wrong way round, whichever it is.
bool runSideBySide(Ko_JordonCntl const& a, Ko_JordonCntl const& b) {
    VORNPoint3D const start = a.start(false), end = a.end(false);
    return !meet(start, end) && meet(start, b.start(false)) && meet(end, b.end(false));
}

} // namespace

bool Ko_ContourCntl::seed(VORNIdentifier const& loop, VORNBRepExporter* source) {
    Trims const whole = seededTrims(loop, *source, _context);
    source->IsLoopOuter(loop, _isOuter);

    _isGuess = whole.count() == 2 && runSideBySide(*whole[0], *whole[1]);
    if (_isGuess) whole[1]->reverse();
    std::vector<bool> backwards; // before repair cuts the trims
    for (int i = 0; i < whole.count(); ++i)
        backwards.push_back(isBackwards(*whole[i], *whole[(i + 1) % whole.count()]));
    for (std::size_t i = 0; i < backwards.size(); ++i) {
        Trims pieces = whole[int(i)]->repair();
        if (backwards[i]) std::reverse(pieces.begin(), pieces.end()); // the loop's order, not the trim's
        for (Ko_JordonCntlHandle const& piece : pieces) _trims.add(piece);
    }
    return _trims.count() > 0;
}

bool Ko_ContourCntl::isVertexLoop() const {
    for (Ko_JordonCntlHandle const& trim : _trims)
        if (!trim->isPole()) return false;
    return true;
}

bool Ko_ContourCntl::makeOriented() { return true; }

namespace {

// Too small for an edge. One that kept only its parameter curve is still a piece of the boundary, unless it is a pole.
bool isPoint(Ko_JordonCntl const& trim) { return trim.cur() ? trim.isDegenerate(false, QEBresabs) : trim.isPole(); }

VERTEX* makeVertex(VORNPoint3D const& place) { return new VERTEX(new APOINT(Ko_Pt3(place))); }

struct EdgeEnd {
    VORNPoint3D place;
    bool isAgainstCurve = false;
};

// Where the trim ends in the loop's direction. One given backwards ends at its start, unless the one before came there.
EdgeEnd endOf(Trims const& trims, int i, EdgeEnd const* before) {
    Ko_JordonCntl const &trim = *trims[i], &next = *trims[(i + 1) % trims.count()];
    VORNPoint3D const start = trim.start(false), end = trim.end(false);
    if (meet(start, end)) return {end};
    // Of two trims each end touches the other, so they don't tell.
    bool const isTold = trims.count() > 2 && !(before && areNear(before->place, start));
    if (isTold && isBackwards(trim, next)) return {start, true};
    return {trim.end(true)};
}

// The trims' curves become those of new edges and their coedges. Null when all trims are points.
LOOP* makeLoopOfEdges(Trims const& trims) {
    std::vector<Ko_JordonCntl*> pieces;
    std::vector<EdgeEnd> ends;
    for (int i = 0; i < trims.count(); ++i) {
        if (isPoint(*trims[i])) continue;
        ends.push_back(endOf(trims, i, ends.empty() ? nullptr : &ends.back()));
        pieces.push_back(trims[i]);
    }
    if (pieces.empty()) return nullptr;

    std::vector<VERTEX*> vertices;
    for (EdgeEnd const& end : ends) vertices.push_back(makeVertex(end.place));
    std::vector<detail::loop_side> sides;
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        CURVE* const curve = pieces[i]->cur() ? pieces[i]->cur()->getDef() : nullptr;
        VERTEX* const start = i > 0 ? vertices[i - 1] : vertices.back();
        sides.push_back({new EDGE(start, vertices[i], curve, ends[i].isAgainstCurve), 0});
    }
    LOOP* const loop = detail::make_loop(sides);
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        pieces[i]->setOwner(false);
        if (!pieces[i]->pcur()) continue;
        PCURVE* const trace = pieces[i]->pcur()->getDef();
        if (ends[i].isAgainstCurve) trace->negate(); // it runs with the coedge
        sides[i].edge->coedge()->set_geometry(trace);
    }
    return loop;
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

// A loop of two trims that ran against each other may have the direction of the wrong one. The side of the face tells.
void settleDirection(LOOP* loop, bool isOuter, VORNMorph3D const& morph) {
    bool const isTurnedLater = QEBtransf(Ko_Morph(morph)).mirrors(); // with all loops of its face
    loop_type const wrong = isOuter != isTurnedLater ? 2 : 1;        // a hole, or a periphery
    if (get_loop_type(loop) == wrong) reverse_loop(loop);
}

} // namespace

LOOP* Ko_ContourCntl::makeLoop(FACE* face, VORNBRepExporter* source) const {
    if (_trims.count() == 0 || (_trims.count() == 1 && _trims[0]->isUnbounded())) return nullptr;

    LOOP* const loop =
        isVertexLoop() ? new LOOP(makePointCoedge(makeVertex(_trims[0]->start(true)))) : makeLoopOfEdges(_trims);
    if (!loop) return nullptr;
    loop->set_face(face);
    transferFromSource(loop, *source);
    LOOP* const fitted = postProcess(loop);
    if (fitted && _isGuess) settleDirection(fitted, _isOuter, _context->_importContext->unitMorph);
    return fitted;
}
