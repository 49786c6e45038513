/*
 * Makes the small pieces of which the import builds its bodies: places, point coedges, sheet and
 * wire bodies, edge curves and bordered spline faces. Most of it bridges gaps in the source:
 * readPoint falls back to the moved origin, giveCurve to the curve importer, and makeSplineFace to
 * a bounded stretch of an endless surface. The border that giveBorder gives a face is taken from a
 * temporary one made by makeSplineFace.
 */
#include "body_import/entity_making.h"

#include <algorithm>
#include <vector>

#include "body_import/source_walk.h"
#include "foundation/conversions.h"
#include "foundation/kernel_check.h"
#include "geometry_import/VORNTolmGeometryImporter.h"
#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "geometry_import/curves/settle_edge.h"
#include "geometry_import/source_numbers.h"
#include "model/ko_edgetag.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/framework/documents/import_machine.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

VORNMorph3D morphOf(Gk_ImportContext const* context) { return context ? context->unitMorph : VORNMorph3D(); }

bool readPoint(VORNGeometryExporter& geometry, VORNIdentifier const& point, VORNMorph3D const& morph,
               QEBposition& place) {
    auto const moved = [&](SourceTriple const& told) {
        return VORNPoint3D(told.at[0], told.at[1], told.at[2]).Transform(morph, false);
    };
    SourceTriple at;
    bool isTold = point.IsValid() && checked(geometry.GetPoint(point, at), at).IsSuccess();
    if (isTold) place = Ko_Pt3(moved(at));
    // Tested after the move, as a morph that scales can carry a readable point out of the range.
    // The place is then overwritten below, so it is set on every path.
    isTold = isTold && detail::is_measure(place - QEBposition());
    if (!isTold) place = Ko_Pt3(moved({}));
    return isTold;
}

QEBposition placeOfVertex(VORNBRepExporter& source, VORNGeometryExporter& geometry, VORNIdentifier const& vertex,
                          VORNMorph3D const& morph) {
    VORNIdentifier point;
    QEBposition place;
    if (vertex.IsValid()) source.GetVertexPoint(vertex, point);
    // The answer is dropped on purpose: a vertex needs a place in any case, at worst the moved
    // origin.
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

namespace {

// The curve runs through its definition's parameters then, whatever the source makes of them.
bool convertCurve(EDGE* edge, VORNIdentifier const& id, VORNBRepExporter& source, VORNTolmGeometryImporter& converter,
                  QEBinterval& domain) {
    VORNIdentifier curveId;
    CURVE* curve = nullptr;
    if (!source.GetEdgeCurve(id, curveId).IsSuccess() || !curveId.IsValid()) return false;
    if (!converter.ConvertCurve(curveId, curve).IsSuccess() || !curve) return false;
    edge->set_geometry(curve); // before the source can throw

    // These values stand wherever the source doesn't answer, as no status is looked at: the edge
    // runs with its curve, and the parameters are the curve's own.
    bool withCurve = true, sameSense = true;
    double ends[2] = {0.0, 0.0}, scale = 1.0, shift = 0.0;
    source.GetEdgeCurveOrientation(id, withCurve);
    source.GetEdgeDomain(id, ends);
    if (VORNGeometryExporter* const geometry = geometryOf(source))
        geometry->GetCurveParameterization(curveId, scale, shift, sameSense);
    // A scale of 0 would squeeze the whole domain into one point, so scale and shift fall back
    // together to the identity.
    if (scale == 0.0 || !isFinite(scale) || !isFinite(shift)) scale = 1.0, shift = 0.0;
    // Two reversals cancel out: an edge against its curve, with a scale of -2, runs with the
    // definition and gets sense 0.
    edge->set_sense(withCurve == (scale > 0.0) ? 0 : 1);
    QEBinterval const told = domainFrom(ends);
    // The curve still counts as converted; the caller sees from the empty domain that there is
    // none.
    if (told.is_empty()) return true;
    double const way = withCurve ? scale : -scale; // the edge counts in its own direction
    // With a scale of 2 and a shift of 1, the domain 1 to 3 becomes 3 to 7. For an edge against
    // its curve, the way is -2 and the ends are -1 and -5, which the next line puts in order.
    double const from = way * told.low() + shift, to = way * told.high() + shift;
    domain = QEBinterval(std::min(from, to), std::max(from, to));
    return true;
}

} // namespace

QEBinterval giveCurve(EDGE* edge, VORNIdentifier const& id, VORNBRepExporter& source,
                      VORNTolmGeometryImporter* converter, VORNMorph3D const& morph, bool skipG1Check) {
    QEBinterval domain;
    // A failed conversion returns before it touches the edge, so the curve importer starts with
    // the edge as it was.
    if (converter && convertCurve(edge, id, source, *converter, domain)) return domain;
    VORNTolmCurveImporter importer(&source, id, Ko_EdgeTag::of(edge), morph, skipG1Check);
    importer.MakeCurve();
    return importer.domainOnCurve();
}

namespace {

// A direction without an end gets one unit of the source, as a plane does: its parameters are the source's lengths.
QEBinterval bounded(QEBinterval const& range) {
    // Examples: a range from 2 without an upper end becomes 2 to 3, one up to 5 becomes 4 to 5,
    // and one without ends -0.5 to 0.5.
    if (range.is_finite()) return range;
    if (detail::has_low(range)) return {range.low(), range.low() + 1.0};
    if (detail::has_high(range)) return {range.high() - 1.0, range.high()};
    return {-0.5, 0.5};
}

// The parameter lines of a surface that is only fitted by a B-spline lie as far beside it as the fit does. So its face
// gets edges from its traces.
void layEdgesOn(FACE* face) {
    surface const& shape = *face->geometry()->equation();
    std::vector<COEDGE*> const coedges = detail::ring(face->loop());
    for (COEDGE const* const coedge : coedges) {
        pcurve const trace = coedge->geometry()->equation();
        QEBpar_pos const start = trace.eval_position(coedge->param_range().low());
        // Moves each corner onto the surface itself, so that the new edges can end where the
        // traces do.
        coedge->start()->geometry()->set_coords(shape.eval_position(start));
    }
    for (COEDGE const* const coedge : coedges) coedge->edge()->set_geometry(nullptr);
    settleFaces({face});
}

} // namespace

FACE* makeSplineFace(spline const& shape) {
    // Limiting changes a surface in place, so it is done to a copy and the caller's shape stays
    // whole.
    std::unique_ptr<surface> const ground(shape.copy_surf());
    ground->limit_u(bounded(shape.param_range_u()));
    ground->limit_v(bounded(shape.param_range_v()));
    FACE* const made = make_face_spline(*ground);
    // Within QEBresabs the parameter lines count as lying on the surface, and the edges stay as
    // they were made.
    if (made && shape.fitol() > QEBresabs) layEdgesOn(made);
    return made;
}

bool giveBorder(FACE* face) {
    surface const* const shape = detail::surface_of(face);
    if (face->loop() || !is_spline(shape) || detail::is_whole(*shape)) return false;
    return ko_attempt([&] {
        FACE* const made = makeSplineFace(static_cast<spline const&>(*shape));
        std::vector<LOOP*> const border = detail::chain(made->loop());
        // The temporary face must let go of its loops before it is lost below, as they belong to
        // the other face from here on.
        made->set_loop(nullptr);
        detail::set_parts(face, border);
        // The border was made for a face that runs with its surface; on a reversed one it has to
        // run the other way round.
        if (face->sense()) reverse_loops(face);
        face->set_geometry(made->geometry());
        made->lose();
    });
}

void makeTwoSided(FACE* face) {
    face->set_sides(1);
    face->set_cont(0);
}

void turnLoopsInMirror(FACE* face, VORNMorph3D const& morph) {
    // Rotation and scale don't matter, only whether the morph reflects: flipping x alone does,
    // flipping x and y is half a turn and doesn't.
    if (QEBtransf(Ko_Morph(morph)).mirrors()) reverse_loops(face);
}
