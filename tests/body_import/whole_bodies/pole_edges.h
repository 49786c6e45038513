#pragma once

#include "tests/body_import/foreign_body.h"

// Where the edges of a source lie on their faces, and those that some formats tell where nothing is but a point.

inline VORNIdentifier ends(ForeignBody& source, VORNIdentifier const& coedge, bool atStart) {
    ScriptedEntity const& use = source[coedge];
    return use.sameSense == atStart ? source[use.edge].start : source[use.edge].end;
}
inline VORNPoint2D traceAt(ForeignBody& source, VORNIdentifier const& coedge, bool atStart) {
    ScriptedEntity const& use = source[coedge];
    double const own = use.domain[atStart ? 0 : 1];
    return GeometryReader(source.geometry).pcurve(use.pcurve)(use.pcurveSense ? own : -own);
}

// Where a loop jumps in the parameter plane without leaving its vertex, coedges without a curve go along the pole.
inline void tellPoleEdges(ForeignBody& source, int pieces) {
    for (VORNIdentifier const& loop : ForeignBody::Ids(source.loops)) {
        ForeignBody::Ids ring;
        ForeignBody::Ids const old = source[loop].coedges;
        for (std::size_t i = 0; i < old.size(); ++i) {
            ring.push_back(old[i]);
            VORNIdentifier const& next = old[(i + 1) % old.size()];
            VORNPoint2D const from = traceAt(source, old[i], false), to = traceAt(source, next, true);
            if (from.IsWithinTolerance(to, 1e-6)) continue;
            VORNIdentifier const vertex = ends(source, next, true);
            for (int piece = 0; piece < pieces; ++piece) {
                auto const at = [&](int i) { return from + (to - from) * (double(i) / pieces); };
                VORNIdentifier const pole =
                    source.coedge(source.add(VORNBRepExporter::VORNBRepTypeEdge, {.start = vertex, .end = vertex}));
                source[pole].pcurve = source.geometry.pcurve(VORNBSplineDef2D(
                    {1, {{0, 2}, {1, 2}}}, VORNPolygonWeight2D{{at(piece), 1.0}, {at(piece + 1), 1.0}}, false));
                ring.push_back(pole);
            }
        }
        source[loop].coedges = ring;
    }
}
