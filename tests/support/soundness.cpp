/*
 * Walks a body from its lumps, shells and faces down to coedges, edges and vertices, and collects
 * a line of text for each flaw it meets. Links are checked before the geometry that is reached
 * through them, so a broken link is told as such and not followed. Each edge is judged once and
 * the verdict is kept for the other faces and wires that use it. The kernel's own checker is asked
 * last, and only if nothing has been found until then. An error raised within a face ends the
 * inspection of that face alone, while one raised elsewhere ends the whole; an empty text means
 * that no flaw was found.
 */
#include "tests/support/soundness.h"

#include <algorithm>
#include <cmath>
#include <sstream>
#include <unordered_map>
#include <unordered_set>

#include "platform/kernel/bspline/records.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// The first test that holds gives the name. The missing surface comes first, as the others need
// one to look at, and whatever none of them knows goes as a spline.
char const* kindOf(FACE const* face) {
    surface const* const surf = detail::surface_of(face);
    return !surf               ? "face without a surface"
           : is_plane(surf)    ? "plane face"
           : is_cylinder(surf) ? "cylindrical face"
           : is_cone(surf)     ? "conical face"
           : is_sphere(surf)   ? "spherical face"
           : is_torus(surf)    ? "toroidal face"
                               : "spline face";
}

char const* kindOf(EDGE const* edge) {
    curve const* const shape = detail::shape_of(edge);
    return !shape               ? "edge without a curve"
           : is_straight(shape) ? "straight edge"
           : is_ellipse(shape)  ? "round edge"
                                : "free-form edge";
}

bool isPlaced(VERTEX const* vertex) { return vertex && !vertex->dead() && vertex->geometry(); }

// A vertex without a place gives the origin, so that a flaw can still be written down for it.
QEBposition pointOf(VERTEX const* vertex) { return isPlaced(vertex) ? vertex->geometry()->coords() : QEBposition(); }

// Positions far from the origin are rounded, and feet on surfaces a few times more.
double roundingAt(QEBposition const& point) { return 1e-13 * (point - QEBposition()).len(); }

// Where something is farthest off.
struct Worst {
    double distance = 0.0;
    QEBposition point;

    // A NaN compares false with everything and would slip through, so it is asked for by itself
    // and kept as infinity, which no later finite distance can replace. Distances at or below zero
    // leave no mark, so callers may take an allowance off first.
    void see(double away, QEBposition const& at) {
        if (away > distance || std::isnan(away)) *this = {std::isnan(away) ? INFINITY : away, at};
    }
};

// Does all its work in the constructor, and text() gives the result. The members carry what the
// steps share: verdicts on edges, vertices already asked, and the outline of the current face.
class Inspection {
public:
    explicit Inspection(BODY* body) : m_placement(get_owner_transf(body)) {
        if (!body->lump() && !body->wire()) m_text << "body without any part\n";
        for (LUMP* const lump : detail::chain(body->lump())) {
            if (lump->body() != body) m_text << "lump that does not name its body\n";
            if (!lump->shell()) m_text << "lump without a shell\n";
            for (SHELL* const shell : detail::chain(lump->shell())) {
                if (shell->lump() != lump) m_text << "shell that does not name its lump\n";
                if (!shell->face() && !shell->wire()) m_text << "shell without any part\n";
                for (FACE* const face : detail::chain(shell->face())) {
                    if (face->shell() != shell) flaw(face, "does not name its shell");
                    // Trapped face by face, so that an error in one becomes a line of its own and
                    // the faces after it are still looked at.
                    outcome const asked = error_trap([&] { inspect(face); });
                    if (!asked.ok()) flaw(face, message_text(asked.error_number()));
                }
                for (WIRE* const wire : detail::chain(shell->wire())) inspect(wire);
            }
        }
        for (WIRE* const wire : detail::chain(body->wire())) inspect(wire);
        // What hangs together wrongly in a way that none of the above speaks of.
        insanity_list* found = nullptr;
        if (m_text.str().empty()) check_outcome(api_check_entity(body, found));
        // The list is the caller's to delete, and this takes it over before it is read.
        std::unique_ptr<insanity_list> const faults(found);
        // A list can be a single node without data, which stands for no faults, so the data is
        // tested as well as the node.
        for (insanity_list const* each = found; each && each->data(); each = each->next())
            m_text << each->data()->get_entity()->type_name() << ": " << message_text(each->data()->get_insane_id())
                   << '\n';
    }

    std::string text() const { return m_text.str(); }

private:
    void inspect(FACE* face) {
        surface const* const surf = detail::surface_of(face);
        if (!surf) return flaw(face, "cannot be seen");
        // inspectTrace() adds to this edge by edge, and inspectArea() measures the area against
        // the sum. Left over from the face before, it would raise the limit for this one.
        m_outline = 0.0;
        // The write position serves as a mark: if it has moved after the loops, a flaw was
        // written.
        std::size_t const before = m_text.tellp();
        for (LOOP* const loop : detail::chain(face->loop())) {
            if (loop->face() != face) flaw(face, "has a loop that does not name it");
            inspectRing(face, loop);
        }
        if (static_cast<std::size_t>(m_text.tellp()) != before) return; // its area would only tell the same again
        // The counts are required by the call but not read. The outcome is what decides.
        int counts[5];
        if (!api_check_face_loops(face, counts).ok()) flaw(face, "has loops that don't bound one region");
        inspectArea(face);
    }

    // Takes the coedges in loop order. For each one the links come first, then the edge itself,
    // and only an edge that can be followed is compared with the face.
    void inspectRing(FACE* face, LOOP* loop) {
        std::vector<COEDGE*> const ring = detail::ring(loop);
        if (ring.empty()) return flaw(face, "has an empty loop");
        for (COEDGE* const coedge : ring) {
            EDGE* const edge = coedge->edge();
            if (!edge || edge->dead()) {
                flaw(face, "has a coedge without an edge");
                continue;
            }
            if (coedge->loop() != loop) flaw(edge, "has a coedge that does not name its loop");
            COEDGE const* const next = coedge->next();
            if (!next || next->previous() != coedge || next->dead())
                flaw(edge, "has no neighbour in its loop that leads back to it");
            else if (coedge->end() != next->start())
                flaw(edge, "ends at another vertex than where its loop goes on");
            // An unfit edge was already reported when it was first seen. Following it here could
            // raise an error or repeat the flaw in other words.
            if (!inspect(edge)) continue;
            if (detail::shape_of(edge))
                inspectTrace(coedge, *detail::surface_of(face));
            else
                inspectPoint(coedge, *detail::surface_of(face), ring.size() == 1);
        }
        inspectJoints(face, ring);
    }

    // Each trace goes on where the one before it ends, on the same side of a seam. Only as often as the loop goes round
    // its surface does one begin a whole turn further on.
    void inspectJoints(FACE* face, std::vector<COEDGE*> const& ring) {
        surface const& surf = *detail::surface_of(face);
        QEBpar_vec const periods = detail::periods_of(surf);
        // Without a period there is no seam to jump over.
        if (periods.du == 0.0 && periods.dv == 0.0) return;
        auto const poles = detail::singular_lines(surf);
        QEBpar_vec turns, jumps;
        for (std::size_t i = 0; i < ring.size(); ++i) {
            // The last coedge is followed by the first, and a ring of one by itself, as with a
            // full circle.
            COEDGE *const coedge = ring[i], *const next = ring[(i + 1) % ring.size()];
            // One missing trace breaks the chain, and the sums would mean nothing.
            if (!coedge->geometry() || !next->geometry()) return;
            QEBpar_pos const end = coedge->geometry()->equation().eval_position(detail::coedge_range(coedge).high());
            QEBpar_pos const start = next->geometry()->equation().eval_position(detail::coedge_range(next).low());
            if (detail::line_at_end(poles, {coedge, surf, poles}, true, end)) continue; // any way along it is as short
            // Only whole periods are kept, so a small gap between two traces counts for nothing
            // here.
            QEBpar_vec const jump = detail::whole_periods(start - end, periods);
            // Signed jumps add up to how often the loop goes round, and absolute ones to all jumps
            // made. With a period of 2 pi, a lone circle from 0 to 2 pi has turns of -2 pi and
            // jumps of 2 pi, which agree. If both passes along a seam are drawn at 0, there is a
            // jump of -2 pi and one of +2 pi: turns are 0, jumps 4 pi, and the face is at fault.
            turns = {turns.du + jump.du, turns.dv + jump.dv};
            jumps = {jumps.du + std::abs(jump.du), jumps.dv + std::abs(jump.dv)};
        }
        // Both sums are made of whole periods, so half a period of slack absorbs rounding and
        // still catches a single needless jump.
        if (jumps.du > std::abs(turns.du) + 0.5 * periods.du || jumps.dv > std::abs(turns.dv) + 0.5 * periods.dv)
            flaw(face, "has traces that jump from one side of its seam to the other");
    }

    // A wire bounds no face, so its edges are checked for themselves and no trace is compared.
    void inspect(WIRE* wire) {
        std::vector<COEDGE*> const ring = detail::ring(wire);
        if (ring.empty()) m_text << "wire without an edge\n";
        for (COEDGE* const coedge : ring) {
            if (!coedge->edge() || coedge->edge()->dead())
                m_text << "wire with a coedge without an edge\n";
            else if (coedge->wire() != wire)
                flaw(coedge->edge(), "has a coedge that does not name its wire");
            else
                inspect(coedge->edge());
        }
    }

    // Each edge is looked at once. Can it be followed, so that more can be asked?
    bool inspect(EDGE* edge) {
        // Entered as unfit before anything is asked: if a check below raises an error, the edge
        // stays unfit and later faces leave it alone. Nothing below inserts into this map, so the
        // iterator stays valid until the verdict is stored.
        auto const [known, isNew] = m_edges.emplace(edge, false);
        if (isNew) {
            inspectSides(edge);
            // The vertices go first because the shape check measures the ends of the curve against
            // them.
            known->second = inspectVertices(edge) && inspectShape(edge);
        }
        return known->second;
    }

    bool inspectVertices(EDGE* edge) {
        for (VERTEX* const vertex : {edge->start(), edge->end()}) {
            // flaw() returns nothing, so the comma gives the false that the caller needs. The same
            // form is used further down.
            if (!isPlaced(vertex)) return flaw(edge, "lacks a vertex"), false;
            // A vertex shared by many edges is asked for them just once, and what it reaches stays
            // in the set for the edges that come later.
            if (m_vertices.insert(vertex).second)
                for (EDGE* const reached : detail::edges_at(vertex)) m_reached.insert(reached);
            if (!m_reached.contains(edge))
                return flaw(edge, "is not reachable from its vertex", pointOf(vertex)), false;
        }
        return true;
    }

    bool inspectShape(EDGE* edge) {
        curve const* const shape = detail::shape_of(edge);
        bool const isClosed = edge->start() == edge->end();
        // An edge may lack a curve if it starts and ends at one vertex. It then counts as fit, and
        // inspectRing() sends it to inspectPoint().
        if (!shape) return isClosed || (flaw(edge, "leads from one vertex to another"), false);
        if (is_straight(shape) && isClosed) return flaw(edge, "is closed at one vertex"), false;
        QEBinterval const range = detail::curve_range(edge);
        double const period = shape->param_period();
        // Written as a negated comparison so that a NaN length fails too.
        if (!range.is_finite() || !(range.length() > 0.0)) return flaw(edge, "has no range"), false;
        // A periodic curve may be entered anywhere, so only the length is limited, to one period
        // and a little for rounding: about 6e-9 on a period of 2 pi. Any other curve must hold the
        // whole range.
        if (period > 0.0 ? range.length() > period * (1.0 + 1e-9) : !(shape->param_range() >> range))
            return flaw(edge, "has a range beyond its curve's"), false;

        int const places = placesOn(shape);
        // The extent is summed over chords, since the distance from end to end would be zero for a
        // closed edge.
        double length = 0.0;
        QEBposition last = shape->eval_position(range.low());
        for (int i = 1; i <= places; ++i) {
            QEBposition const next = shape->eval_position(range.interpolate(double(i) / places));
            length += last.distance_to_point(next);
            last = next;
        }
        if (!(length > QEBresabs)) return flaw(edge, "has no extent"), false;
        inspectEnd(edge, edge->start(), edge->start_param(), "does not start at its vertex");
        inspectEnd(edge, edge->end(), edge->end_param(), "does not end at its vertex");
        return true;
    }

    void inspectEnd(EDGE* edge, VERTEX* vertex, double param, char const* what) {
        QEBposition const point = pointOf(vertex);
        double const away = point.distance_to_point(edge->position_at(param));
        // The larger of the two tolerances counts, not their sum. Rounding is added on top: 1000
        // from the origin it is 1e-10.
        if (!(away <= std::max(reachOf(vertex), reachOf(edge)) + roundingAt(point))) flaw(edge, what, point, away);
    }

    // Where two faces meet, each sees the edge run the other way.
    void inspectSides(EDGE* edge) {
        std::vector<COEDGE*> const sides = detail::ring(edge);
        // An edge with one side is an open border, and one with more than two has no single right
        // answer, so neither is judged. Coedges of wires have no loop and are passed over.
        if (sides.size() == 2 && sides[0]->loop() && sides[1]->loop() && sides[0]->sense() == sides[1]->sense())
            flaw(edge, "runs the same way round both of its faces");
    }

    // Follows the edge at sample points and measures two things: how far the trace on the surface
    // is from the edge, and how far the edge is from the surface.
    void inspectTrace(COEDGE* coedge, surface const& surf) {
        EDGE* const edge = coedge->edge();
        QEBinterval const range = detail::coedge_range(coedge);
        pcurve const trace = coedge->geometry() ? coedge->geometry()->equation() : pcurve();
        bool const hasTrace = trace.cur();
        // On surfaces that are not parametric a trace may be absent, and then just the distance to
        // the face is measured.
        if (!hasTrace && surf.parametric()) return flaw(edge, "has no trace on a spline face");
        if (hasTrace && trace.param_period() == 0.0 && !(trace.param_range() >> range))
            return flaw(edge, "has a range beyond its trace's");

        Worst offTrace, offFace;
        double length = 0.0;
        int const places = placesOn(detail::shape_of(edge));
        QEBposition last;
        for (int i = 0; i <= places; ++i) {
            double const t = range.interpolate(double(i) / places);
            // The coedge's range runs in the direction of its loop. If its sense is reversed, the
            // edge's own parameter is the negative: at t = -2 the edge is evaluated at 2.
            QEBposition const point = edge->position_at(coedge->sense() ? -t : t);
            if (i) length += last.distance_to_point(point);
            last = point;
            double const least = roundingAt(point);
            if (hasTrace) {
                QEBpar_pos const uv = detail::home_of(trace.eval_position(t), surf); // it may go on behind a seam
                double const away = point.distance_to_point(surf.eval_position(uv));
                offTrace.see(away - least, point);
                // The trace's point lies on the surface by construction, so an edge this near to
                // it is near the face too, and the search for a foot can be spared.
                if (away <= QEBresabs) continue; // and so no farther from the face
            }
            QEBposition foot;
            surf.point_perp(point, foot);
            offFace.see(point.distance_to_point(foot) - least, point);
        }
        m_outline += length;
        // Traces are fitted, and grow with their body: what no point of a face could tell is no fault.
        double const fit = std::max(reachOf(edge), std::min(1e-5 * length, QEBresfit));
        // One flaw is told at most. An edge that leaves its face can't have a matching trace
        // either, so the cause goes before the effect. The limit for a trace grows with length: 10
        // long gives 1e-4, unless QEBresfit is less or the edge's own reach is more.
        if (offFace.distance > reachOf(edge))
            flaw(edge, "leaves its face", offFace.point, offFace.distance);
        else if (offTrace.distance > fit)
            flaw(edge, "has a trace that does not run along it", offTrace.point, offTrace.distance);
    }

    // An edge without a curve is a vertex alone inside a face, or the way along a parameter line that is one point.
    void inspectPoint(COEDGE* coedge, surface const& surf, bool isAlone) {
        QEBposition const point = pointOf(coedge->start());
        double const reach = std::max(reachOf(coedge->start()), reachOf(coedge->edge())) + roundingAt(point);
        auto const poles = detail::singular_lines(surf);
        // Beside other edges in a loop, an edge of no extent makes sense only at a pole, where a
        // whole parameter line shrinks to one point. Alone in its loop it may lie anywhere on the
        // face.
        if (!isAlone && std::none_of(poles.begin(), poles.end(), [&](detail::singular_line const& pole) {
                return pole.point.distance_to_point(point) <= reach;
            }))
            return flaw(coedge->edge(), "has no extent, and its face no pole there", point);
        QEBposition foot;
        surf.point_perp(point, foot);
        if (!(point.distance_to_point(foot) <= reach))
            flaw(coedge->edge(), "leaves its face", point, point.distance_to_point(foot));
    }

    void inspectArea(FACE* face) {
        double area = 0.0, accuracy = 0.0;
        // The 1e-5 is the accuracy asked for. How close the answer really came is returned in
        // accuracy and not used.
        if (!api_ent_area(face, 1e-5, area, accuracy).ok()) return flaw(face, "has an area that cannot be found");
        // Narrower than two points must be apart, or than rounding leaves of an outline so long.
        double const nothing = m_outline * std::max(QEBresabs, 1e-9 * m_outline);
        // Infinity has to be asked for first, or it would pass as a large area or as one below
        // zero. The negated comparison after it also catches NaN. With an outline of 2000 the
        // limit is at least 2000 * 2e-6 = 0.004, and without any outline it is 0, so that a closed
        // surface needs just some area.
        if (std::isinf(area))
            flaw(face, "has no end");
        else if (!(std::abs(area) > nothing))
            flaw(face, "has no area");
        else if (area < 0.0)
            flaw(face, "is inside out: its area is below zero");
    }

    // A tolerance says how far the geometry was found to be off, and two points so near are one.
    template <class Entity>
    static double reachOf(Entity const* entity) {
        // An entity with a tolerance of zero still reaches as far as two points may be apart and
        // count as one.
        return entity->tolerance() + QEBresabs;
    }

    // Enough to meet each span of a spline, and off the places where fits touch what they were made from.
    static int placesOn(curve const* shape) {
        if (is_straight(shape)) return 7;
        if (!is_intcurve(shape)) return 13;
        bs3_curve_def const* const spline = static_cast<intcurve const*>(shape)->cur();
        // An intcurve without a spline at hand counts as having no spans and gets the least number
        // of places.
        int const spans = spline && spline->get_cur() ? static_cast<int>(spline->get_cur()->runs.size()) - 1 : 0;
        // Three places a span within limits: 4 spans would give 12 and get 13, 10 give 30, and 200
        // would give 600 and get 301.
        return std::clamp(3 * spans, 13, 301);
    }

    // A face has no single position, so the first edge of its first loop stands for it, then the
    // middle of the surface's parameters, and the origin if there is neither.
    void flaw(FACE const* face, char const* what) {
        LOOP const* const loop = face->loop();
        EDGE const* const edge = loop && loop->start() ? loop->start()->edge() : nullptr;
        surface const* const surf = detail::surface_of(face);
        QEBposition const point = edge   ? placeOf(edge)
                                  : surf ? surf->eval_position(surf->param_range().mid())
                                         : QEBposition();
        flaw(kindOf(face), what, point);
    }
    void flaw(EDGE const* edge, char const* what) { flaw(kindOf(edge), what, placeOf(edge)); }
    void flaw(EDGE const* edge, char const* what, QEBposition const& point, double away = 0.0) {
        flaw(kindOf(edge), what, point, away);
    }
    void flaw(char const* kind, char const* what, QEBposition const& point, double away = 0.0) {
        // Geometry is stored in the body's own space. The body's transform takes the point to
        // where it stands in the model, so the text can be compared with what is seen there.
        QEBposition const at = point * m_placement;
        m_text << kind << " at (" << at.x << ", " << at.y << ", " << at.z << ") " << what;
        if (away > 0.0) m_text << ", " << away << " off";
        m_text << '\n';
    }

    // The middle tells an edge from its neighbours better than a shared vertex. The edge may be
    // the one at fault, so evaluating it is trapped, and the start vertex remains if that fails.
    static QEBposition placeOf(EDGE const* edge) {
        QEBposition place = pointOf(edge->start());
        error_trap([&] {
            if (detail::shape_of(edge) && edge->param_range().is_finite()) place = edge->middle_position();
        });
        return place;
    }

    QEBtransf const m_placement;
    std::ostringstream m_text;
    std::unordered_map<EDGE*, bool> m_edges; // looked at, and whether they can be followed
    std::unordered_set<VERTEX*> m_vertices;
    std::unordered_set<EDGE*> m_reached; // from their vertices
    double m_outline = 0.0;              // of the face at hand
};

} // namespace

std::string flawsOf(BODY* body) {
    if (!body) return "no body\n";
    std::string flaws;
    // The text is assigned after the inspection is complete. If an error gets out of it, the flaws
    // found up to then are dropped and the error's message is returned instead.
    outcome const asked = error_trap([&] { flaws = Inspection(body).text(); });
    return asked.ok() ? flaws
                      : std::string("body that cannot be inspected: ") + message_text(asked.error_number()) + '\n';
}
