#pragma once

#include "platform/framework/base/morphs.h"
#include "platform/framework/base/parameters.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/position.h"

class BODY;
class COEDGE;
class EDGE;
class FACE;
class Gk_ImportContext;
class VERTEX;
class VORNBRepExporter;
class VORNGeometryExporter;
class VORNIdentifier;
class VORNTolmGeometryImporter;
class spline;

// Points, edges, outlines and small bodies as every road of the import makes them, whatever the source left out.

// From the source into the target; the identity without a context.
VORNMorph3D morphOf(Gk_ImportContext const* context);

// Where a point of the source lies, moved by the morph. False: the source doesn't tell, and the place is the moved origin.
bool readPoint(VORNGeometryExporter& geometry, VORNIdentifier const& point, VORNMorph3D const& morph, QEBposition& place);
QEBposition placeOfVertex(VORNBRepExporter& source, VORNGeometryExporter& geometry, VORNIdentifier const& vertex,
                          VORNMorph3D const& morph);

// A single point in a loop: a coedge alone in its ring, on an edge without a curve.
COEDGE* makePointCoedge(VERTEX* at);

// One piece as a body of its own; for a point, a wire of one such edge. Null: the kernel made none, and the piece is gone.
BODY* makeSheetBody(FACE* face);
BODY* makeWireBody(EDGE* edge);
BODY* makePointBody(VERTEX* at);

// Gives the edge its source's curve, and the sense in which it runs along that: to the letter, by the converter, where there
// is one that knows the curve, else by the curve importer. What follows is settleEdge's. The answer is the source's domain,
// on the curve and in its direction; empty where there is none.
QEBinterval giveCurve(EDGE* edge, VORNIdentifier const& source, VORNBRepExporter& exporter,
                      VORNTolmGeometryImporter* converter, VORNMorph3D const& morph, bool skipG1Check);

// All of a spline surface as a face with a border: where it has no end, one unit of the source. Its seams are edges, too.
FACE* makeSplineFace(spline const& shape);

// A face without loops on a spline gets the border with which that ends. False: the surface closes all round or is another
// one, or the kernel failed, and nothing has changed.
bool giveBorder(FACE* face);

// As faces of sheets are: material lies on neither side.
void makeTwoSided(FACE* face);

// For a face with the loops of the source: seen in a mirror, they run the other way round.
void turnLoopsInMirror(FACE* face, VORNMorph3D const& morph);
