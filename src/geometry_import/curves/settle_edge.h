#pragma once

#include <functional>
#include <unordered_map>
#include <vector>

#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/position.h"

class COEDGE;
class EDGE;
class FACE;
class curve;
class surface;

// An edge is finished here, on whatever road it comes in: it gets its ends, its range and its traces. The trims of a face, which
// have no edges yet, ask `stretchMeant` (stretches.h) themselves, as this does.
//
// A source tells an edge's course many times over: by a curve, by a domain on it, by two vertices, and for each face by a trace,
// which is a parameter curve. Any of them may be missing, and they may disagree: count from elsewhere, run on beyond the edge,
// lie a little off. So whoever makes edges hands on what the source says, as it says it, and two steps settle it:
//
//     edge->set_geometry(made); edge->set_sense(against);     // the curve, and whether the edge runs against it
//     settleEdges({{edge, domain}, ...}, told);               // when all have their curves; then:
//     settleFaces({face}, told);                              // what an edge can't know without its whole loop

// The part of its trace that the source names for a coedge, in the trace's parameters. Coedges may be missing. One without a trace
// is here if the source says that it is a point, which lacks no curve.
using ToldStretches = std::unordered_map<COEDGE const*, QEBinterval>;

// Given: the edge's curve and sense; its coedges linked in their loops and as partners; surfaces on their faces; traces as the
// source tells them; the vertices that the source names. The domain is the curve's, in its own parameters and direction, and
// empty where it is unknown. An edge without a curve is left for settleFaces.
//
// Guaranteed, unless the edge has no end (a line without a domain and without vertices):
// - It has both vertices. One that the source didn't name lies at the curve's end, and neighbours in a loop share it.
// - Its range is stored: the domain, where that ends at the vertices; else the vertices' places on the curve, in the turn next
//   to the domain. On an open curve they also say which way the edge runs.
// - A curve that closes is cut to the edge, and opened where the edge runs across the corner at which it closes.
// - Each trace runs under the edge at equal parameters, from end to end. It was cut or counted anew for that; one that can't be
//   brought there is gone.
void settleEdge(EDGE* edge, QEBinterval const& domain, ToldStretches const& told = {});

// The same for edges that meet, when each of them has its curve. Those without vertices show one another where they end, and
// whichever ends elsewhere than its neighbours comes last: it is told wrongly, and they know better.
struct ToldEdge {
    EDGE*       edge;
    QEBinterval domain;
};
void settleEdges(std::vector<ToldEdge> const& edges, ToldStretches const& told = {});

// Given: faces all of whose edges with a curve are settled. Afterwards edges without one have the curve of a trace, or are
// points with the range of theirs; every coedge that needs a trace has it, on the right side of a seam; and B-splines are laid
// on their faces, if the options ask for that. A surface that closes without a period is opened where its face has its seam.
void settleFaces(std::vector<FACE*> const& faces, ToldStretches const& told = {});

// Both steps for an edge that comes in by itself.
void settleAlone(EDGE* edge, QEBinterval const& domain);

// To an edge without a curve, from this side's trace. False: that is a point in space.
bool takeCurveFromTrace(COEDGE* coedge, ToldStretches const& told = {});

// Whether something on a surface is the way along a pole, and so a point in space. `placeAt` leads from its start (0) to its end
// (1). Few digits may keep it off by the reach.
bool runsAlongPole(surface const& ground, std::function<QEBposition(double share)> const& placeAt, double reach);

// The edge's stretch of this curve, which it has or is about to get. Turns the edge if its sense is wrong. Empty: nothing tells.
QEBinterval takeStretch(EDGE* edge, curve const& shape, QEBinterval const& domain, ToldStretches const& told = {});

// The last step of each, for an edge whose faces or curve have changed since.
void settleTrace(COEDGE* coedge, QEBinterval const& told = {});
void layOnFaces(EDGE* edge);
