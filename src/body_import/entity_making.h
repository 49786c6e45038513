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
class VORNTolmBRepCreator;
class VORNTolmBRepImporter;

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

// Puts a new edge between the vertices that the source names; an end stays empty where it names none.
void takeVertices(EDGE* edge, VORNIdentifier const& source, VORNBRepExporter& exporter, VORNTolmBRepCreator& creator);

// Gives the edge its source's curve to the letter, by the importer that all edges share. False: that made no curve.
bool convertCurve(EDGE* edge, VORNIdentifier const& source, VORNBRepExporter& exporter, VORNTolmBRepImporter* importer);

// For an edge whose source names no curve: takes it from the coedge's parameter curve, over the domain that the source gives
// the coedge, or over all of it. At a pole the edge stays without one, as the kernel wants it.
void curveFromCoedge(COEDGE* coedge, QEBinterval const& domain = {});

// For an edge that has just got its curve, with the domain that the curve importer tells: its range, and a vertex wherever
// the source names none. A closed curve gets one for both ends.
void completeEdge(EDGE* edge, Gk_Domain const& domain);

// Cuts a closed curve down to an edge between two vertices. The kernel could not tell its two arcs apart later.
void limitToEdge(EDGE* edge);

// As faces of sheets are: material lies on neither side.
void makeTwoSided(FACE* face);

// For a face with the loops of the source: seen in a mirror, they run the other way round.
void turnLoopsInMirror(FACE* face, VORNMorph3D const& morph);

// The face, if it has an end: its surface closes round, or its loops run round it. One that lost loops on the way may be
// left with nothing but holes. It is deleted with a warning: null.
FACE* keepBounded(FACE* face, int loopsOfSource);
