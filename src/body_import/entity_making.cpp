#include "body_import/entity_making.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "body_import/VORNTolmBRepImporter.h"
#include "body_import/topology/VORNTolmBRepCreator.h"
#include "body_import/trims/ko_trimgeometry.h"
#include "foundation/conversions.h"
#include "geometry_import/VORNTolmGeometryImporter.h"
#include "geometry_import/curves/ko_edgefit.h"
#include "geometry_import/curves/ko_edgeutl.h"
#include "geometry_import/source_numbers.h"
#include "model/walks.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/documents/brep_exporter.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/framework/documents/import_machine.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// The vertex at one end of the edge. The other end's serves for both when the curve closes there.
VERTEX* vertexAt(EDGE* edge, double t, VERTEX* other) {
    QEBposition const place = edge->position_at(t);
    if (other && other->geometry() && (other->geometry()->coords() - place).len() < Gk_Def::FuzzSnap) return other;
    VERTEX* const vertex = new VERTEX(new APOINT(place));
    vertex->set_edge(edge);
    return vertex;
}

} // namespace

VORNMorph3D morphOf(Gk_ImportContext const* context) { return context ? context->unitMorph : VORNMorph3D(); }

bool readPoint(VORNGeometryExporter& geometry, VORNIdentifier const& point, VORNMorph3D const& morph,
               QEBposition& place) {
    SourceTriple at;
    bool const isTold = checked(geometry.GetPoint(point, at), at).IsSuccess();
    if (!isTold) at = {};
    place = Ko_Pt3(VORNPoint3D(at.at[0], at.at[1], at.at[2]).Transform(morph, false));
    return isTold;
}

QEBposition placeOfVertex(VORNBRepExporter& source, VORNGeometryExporter& geometry, VORNIdentifier const& vertex,
                          VORNMorph3D const& morph) {
    VORNIdentifier point;
    QEBposition place;
    source.GetVertexPoint(vertex, point);
    readPoint(geometry, point, morph, place);
    return place;
}

COEDGE* makePointCoedge(VERTEX* at) {
    COEDGE* const coedge = new COEDGE(new EDGE(at, at, nullptr, 0), 0);
    coedge->set_next(coedge);
    coedge->set_previous(coedge);
    return coedge;
}

namespace {

// Without its body, the piece would be in nobody's hands.
void settle(ENTITY* piece, outcome const& result) {
    if (!result.ok()) api_del_entity(piece);
}

} // namespace

BODY* makeSheetBody(FACE* face) {
    BODY* body = nullptr;
    settle(face, api_mk_by_faces(nullptr, 1, &face, body));
    return body;
}

BODY* makeWireBody(EDGE* edge) {
    BODY* body = nullptr;
    settle(edge, api_make_ewire(1, &edge, body));
    return body;
}

BODY* makePointBody(VERTEX* at) { return makeWireBody(new EDGE(at, at, nullptr, 1)); }

void takeVertices(EDGE* edge, VORNIdentifier const& id, VORNBRepExporter& source, VORNTolmBRepCreator& creator) {
    VORNIdentifier start, end;
    source.GetEdgeStartVertex(id, start);
    edge->set_start(creator.GetVertex(start));
    source.GetEdgeEndVertex(id, end);
    edge->set_end(creator.GetVertex(end));
}

bool convertCurve(EDGE* edge, VORNIdentifier const& id, VORNBRepExporter& source, VORNTolmBRepImporter* importer) {
    VORNTolmGeometryImporter* const converter = importer ? importer->GetGeometryImporter() : nullptr;
    VORNIdentifier curveId;
    CURVE* curve = nullptr;
    if (!converter || !source.GetEdgeCurve(id, curveId).IsSuccess()) return false;
    if (!converter->ConvertCurve(curveId, curve).IsSuccess() || !curve) return false;
    edge->set_geometry(curve); // before the source can throw
    bool sameSense = true;
    source.GetEdgeCurveOrientation(id, sameSense);
    edge->set_sense(sameSense ? 0 : 1);
    completeEdge(edge, {});
    return true;
}

void curveFromCoedge(COEDGE* coedge, QEBinterval const& domain) {
    EDGE* const edge = coedge->edge();
    if (!edge || edge->geometry() || !coedge->geometry()) return;
    pcurve const trace = coedge->geometry()->equation();
    QEBinterval const whole = trace.param_range();
    QEBinterval const range = domain.length() > QEBresabs && whole >> domain ? domain : whole;

    std::unique_ptr<intcurve> made;
    api_block([&] { made = curveInSpace(trace, range); });
    if (!made) return;
    if (coedge->sense()) made->negate();
    edge->set_geometry(make_curve(*made));
    edge->set_sense(0);
    completeEdge(edge, Ko_Domain(coedge->sense() ? -range : range));
    Ko_FixPCurve::FixPCurveOnParametricSurface(edge);
    for (COEDGE* const side : linked(edge->coedge(), &COEDGE::partner)) keepPace(side);
}

void completeEdge(EDGE* edge, Gk_Domain const& domain) {
    if (!detail::curve_of(edge)) return;
    QEBinterval const range = domain.isFinite() ? QEBinterval(domain.low(), domain.high()) : edge->param_range();
    if (!range.is_finite()) return; // a line without ends has no vertices either
    if (!edge->start()) edge->set_start(vertexAt(edge, range.low(), edge->end()));
    if (!edge->end()) edge->set_end(vertexAt(edge, range.high(), edge->start()));
    if (!domain.isFinite()) return;
    double const byVertices = edge->start_param();
    edge->set_param_range(range);
    // Vertices don't tell the turn of a periodic curve. The parameter curves were laid by them, and follow now.
    if (std::fabs(byVertices - range.low()) > QEBresabs) Ko_FixPCurve::FixPCurveOnParametricSurface(edge);
}

void limitToEdge(EDGE* edge) {
    curve const* const shape = detail::curve_of(edge);
    if (!shape || !shape->closed() || edge->start() == edge->end()) return;
    QEBinterval const range = rangeOnCurve(edge);
    if (!range.is_empty() && !(range == shape->param_range())) edge->geometry()->change_equation()->limit(range);
}

void makeTwoSided(FACE* face) {
    face->set_sides(1);
    face->set_cont(0);
}

void turnLoopsInMirror(FACE* face, VORNMorph3D const& morph) {
    if (QEBtransf(Ko_Morph(morph)).mirrors())
        for (LOOP* const loop : detail::chain(face->loop())) reverse_loop(loop);
}

namespace {

bool isBounded(FACE const* face, int loopsOfSource) {
    if (is_SPHERE(face->geometry()) || is_TORUS(face->geometry())) return true;
    std::vector<LOOP*> const loops = detail::chain(face->loop());
    auto const isRim = [](LOOP* loop) {
        int external = 0;
        return !api_loop_external(loop, external).ok() || external;
    };
    bool const isWhole = static_cast<int>(loops.size()) >= loopsOfSource;
    return !loops.empty() && (isWhole || std::any_of(loops.begin(), loops.end(), isRim));
}

} // namespace

FACE* keepBounded(FACE* face, int loopsOfSource) {
    if (isBounded(face, loopsOfSource)) return face;
    VORNWarningEvent::Fire("Ignoring face with invalid loop");
    api_delent(face);
    return nullptr;
}
