#pragma once

#include "platform/kernel/runtime/errors.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class BODY;
class COEDGE;
class EDGE;
class ENTITY;
class ENTITY_LIST;
class FACE;
class Ko_BodyTag;
class VERTEX;
class curve;
class surface;
struct QEBposition;

// Heals bodies from STEP sources.
//
// ostrel_heal_body is the way in, and most of the others are its steps. Kernel errors can pass out of the steps.
class VORN_TOLM_EXPORT VORNStepTolmHealer {
public:
    VORNStepTolmHealer() = delete;

    // Adds the bodies that stand for this one afterwards. 0: null, nothing done; else 1. The flag is not read.
    static int ostrel_heal_body(Ko_BodyTag* body, VORNDynamicArray<Ko_BodyTag*>& results, bool);

    // Vertices off the curves of their edges, and coedges that miss their vertices.
    static void makeVertTolIfReqd(ENTITY* entity, bool repairCurveBreaks);
    static void fixCoedgeStartEndTolErrors(COEDGE* coedge);

    // Breaks in an edge's curve, by its parameters: gaps (G0) and corners (G1). True: the list has entries.
    static bool getG0Discont(EDGE* edge, VORNDynamicArray<double>& params);
    static void getG1Discont(EDGE* edge, VORNDynamicArray<double>& params, bool& extraKnots);  // its spline has surplus knots
    static bool getG0G1DiscCont(EDGE* edge, VORNDynamicArray<double>& params);     // rids it of them; corners, else gaps
    static void fixCurveG0Errors(EDGE* edge);                  // splits the edge at its breaks
    static bool isEdgeNonMani(EDGE* edge);                     // more than two coedges
    static bool hasPCurveErrors(COEDGE* coedge, FACE* face);   // the pcurve leaves the edge or runs against it

    // Loops. `counts` are the five numbers that the kernel's loop check gives.
    static void ko_repair_face_loops(BODY* body);
    static bool removeFaceIfNeeded(FACE* face, int* counts);   // true: leave this face as it is. Removes nothing
    static bool needsSplineFaceSplit(FACE* face, int* counts); // true: it did, and is split
    static bool checkAndRemoveWireLoops(FACE* face);           // two edges, out and back. False: none, or all loops are such
    static void checkAndFixNullEdgeAtApexProb(FACE* face);     // of a cone
    static void changeEdgeCrvToExactIntCurves(ENTITY_LIST const& edges);           // plain ones, with new pcurves and tolerances

    // Spline surfaces.
    static void splitG1DiscFaces(Ko_BodyTag* body, bool skipExact);                // at their creases
    static void updateFaceDisContInfo(FACE* face);             // surfaces under its edges look for their creases again

    // For sibling libraries: healing takes none of these.
    static void setEdgeParams(EDGE* edge);                     // the kernel finds its range again
    static bool changeGeomIfReqdForDeg1(EDGE* edge);           // two straight spans become one. True: it had such a curve
    static void regenPCurve(COEDGE* coedge);
    static void negateFaceGeom(FACE* face);                    // turns the surface, not the face's sense
    static void subsetFaces(VORNDynamicArray<FACE*> const& faces);                 // surfaces are cut down to their faces
    static bool isSurfValid(surface const& shape);             // kernel errors pass to the caller

    // Points.
    static bool   arePositionsEqual(QEBposition const& p, QEBposition const& q);   // coordinate by coordinate
    static bool   isCloseInTolerance(QEBposition const& p, VERTEX* first, VERTEX* second);     // to one of them
    static double getDistance(QEBposition const& p, QEBposition const& q);

    // For the developer at the debugger: numbered model files in the current directory.
    static void    dump_body(ENTITY* entity, char const* prefix);                  // null: "Body"
    static void    debug_wire_body_dump(curve const* shape);
    static outcome CreateNewWireBody(EDGE* edge, BODY*& body); // with a copy of the edge
};
