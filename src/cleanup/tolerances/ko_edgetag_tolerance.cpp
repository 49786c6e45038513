// When an edge becomes tolerant, and how far its tolerance reaches.

#include "cleanup/tolerances/VORNTolmEntityTolerizer.h"
#include "cleanup/tolerances/edge_repairs.h"
#include "foundation/options.h"
#include "foundation/replacement_events.h"
#include "model/ko_edgetag.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/printing.h"

namespace {

// A tolerance of its own answers for a vertex that lies beside the edge.
bool straysFrom(VERTEX const* vertex, QEBbox const& box) {
    return vertex && vertex->geometry() && !is_TVERTEX(vertex) && !(box >> vertex->geometry()->coords());
}

bool needsTolerance(EDGE* edge) {
    if (detail::exceeds(detail::edge_gap(edge), edge->tolerance())) return true;
    QEBbox const box = get_edge_box(edge);
    return straysFrom(edge->start(), box) || straysFrom(edge->end(), box);
}

bool hasCurve(EDGE* edge) { return edge->geometry() || AddCurveToEdge(edge); }

bool isIntersection(EDGE const* edge, int kind) {
    curve const* const shape = detail::curve_of(edge);
    return is_intcurve(shape) && static_cast<intcurve const*>(shape)->def().type() == kind;
}

// Null: the kernel refused, and nothing has changed.
TEDGE* makeTolerant(EDGE* edge) {
    VERTEX *const start = edge->start(), *const end = edge->end();
    TEDGE* made = nullptr;
    outcome const result = api_block([&] {
        // A curve that is defined on one surface would go on claiming to lie there.
        if (isIntersection(edge, par_int_cur::id())) ko_make_curve_plain(edge, 0.0);
        check_outcome(api_replace_edge_with_tedge(edge, made));
    });
    if (!result.ok()) return nullptr;
    // The tolerance answers for the edge, not for pcurves that still follow the place where it was made to lie.
    api_block([&] { VORNTolmEntityTolerizer::RenewStrayPcurves(made); });
    VORNTolmEdgeEndProcessEntityEventFire(edge, made);
    VORNTolmVertexEndProcessEntityEventFire(start, made->start());
    VORNTolmVertexEndProcessEntityEventFire(end, made->end());
    return made;
}

void checkEnds(EDGE* edge) {
    ENTITY_LIST ends, bad, replacements;
    for (VERTEX* const end : {edge->start(), edge->end()})
        if (end) ends.add(end);
    ENTITY* worst = nullptr;
    double error = 0.0;
    api_block([&] { check_outcome(api_check_vertex_errors(ends, bad, worst, error, QEBresabs, 0, replacements)); });
    for (int i = 0; i < bad.count(); ++i)
        VORNTolmVertexEndProcessEntityEventFire(static_cast<VERTEX*>(bad[i]), static_cast<VERTEX*>(replacements[i]));
}

} // namespace

bool Ko_EdgeTag::setTolerance(EDGE** made, bool newer) {
    return newer ? setTolerance_New(made) : setTolerance_Old(made);
}

bool Ko_EdgeTag::setTolerance_New(EDGE** made) {
    EDGE* const edge = getDef();
    if (!hasCurve(edge) || isWire()) return false;
    bool const isNeedy = needsTolerance(edge);
    TEDGE* const now = isNeedy ? makeTolerant(edge) : nullptr;
    if (now && made) *made = now;
    checkEnds(now ? now : edge);
    return now || !isNeedy;
}

bool Ko_EdgeTag::setTolerance_Old(EDGE** made) {
    EDGE* const edge = getDef();
    if (!hasCurve(edge)) return false;
    bool const isNeedy = !isWire() && needsTolerance(edge); // before its ends have tolerances that answer for them
    checkEnds(edge);
    TEDGE* const now = isNeedy ? makeTolerant(edge) : nullptr;
    if (!now) return false;
    if (isIntersection(now, int_int_cur::id()) && optionValue(Ko_OptionDoc::EnableDebugPrintfs))
        tolm_printf("Tolerizing an intersection curve : healing\n");
    if (made) *made = now;
    return true;
}
