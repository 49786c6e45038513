#pragma once

#include "foundation/export.h"

class COEDGE;
class ENTITY_LIST;
class FACE;
class Ko_BodyTag;
class QEBpar_box;

// The clean-up operations on one body.
//
// Build one on the stack and call what the pipeline needs, in any order: each operation works in place on the body
// as it then stands, and nothing is kept between them. Construction polls for the user's cancellation. A null body is
// reported, not thrown; operations on it do nothing.
//
//     Ko_PostProcessUtil cleanup(body);
//     cleanup.fixCurveForms();
//     cleanup.removeSmallEdges(10 * Gk_Def::FuzzPos, false);
class VORN_TOLM_EXPORT Ko_PostProcessUtil {
public:
    explicit Ko_PostProcessUtil(Ko_BodyTag* body);

    // What is too small. The first two never go beyond the kernel's own sliver tolerance for the body. Tiny edges in a long
    // row are no small edges but a finely divided curve: they stay.
    void removeSmallEdges(double length, bool testEveryEdge);  // false: the kernel says which edges are short
    void removeSliverFaces(double tolerance, bool useKernelTolerance);
    void removeSmallTolerantEdges(bool criterion);             // no larger than their vertices' tolerances; flag unused
    void removeSingleVertexSmallLinearEdge(double length);     // straight, shorter than this, both ends at one vertex
    void removeBadUVFaces();                                   // spline faces without extent in u or v

    // Curves of face edges.
    void fixCurveForms();                                      // marks splines open, closed or periodic by their ends
    void MakeCurvesClosed();                                   // where the spline of a closed edge almost meets itself
    bool fixCurveCntrlPntCoincidence();                        // mends splines whose control points coincide. True
    bool fixLeftOverCurveSelfIntTrim();                        // fits self-crossing ones anew; false: met a shared edge

    // Curves of wire edges.
    bool fixLeftOverCurveIrreg();                              // fits irregular splines anew, past failures. True
    bool fixLeftOverCurveSelfInt();                            // fits self-crossing splines anew. True
    bool ExplodeFaultyWireBody(ENTITY_LIST& bodies);           // adds what now stands for the body. False: no body

    // Surfaces.
    void fixSurfaceForms();                                    // marks splines open, closed or periodic by their seams
    bool fixSurfCntrlPntCoincidence();                         // mends splines whose control points coincide. True
    void extendSplineSurf(bool stepByStep);                    // all faces; true: until the first loop lies on them
    void extendSplineSurf(FACE* face);                         // when its loops are wider than its surface
    void extendSplineSurf(FACE* face, COEDGE* coedge, double t);   // to where the coedge's pcurve is at t
    void extendSplineSurf(void const*) = delete;               // a face's view must not pass for the flag

    // Senses and apexes. A face of negative area is inside out; false: there is no area to judge by.
    bool correctFaceSense(FACE* face);                         // turns it, if it is planar
    bool correctLoopSense(FACE* face);                         // turns its first loop, if the kernel finds fault there
    void CheckAndFixNullEdgeAtApexProb();                      // exact curves around a faulty cone apex

    // For sibling libraries: no conversion takes these.
    void ReplaceEdgeCrvWithExactIntCurves(ENTITY_LIST const& edges);   // of any body; with new pcurves and tolerances
    bool SplitWireEdgeAtDisc();                                // false: not a wire body, or the last split failed
    bool fixfreeCurveIrregularity();                           // of wires: fits irregular splines anew; false: stopped at one
    bool fixfreeCurveSelfInterxn();                            // of wires: cuts self-crossing splines down to their edges. True
    void resurfaceWithOldPCurves();                            // fits singular splines anew
    bool CorrectFaceAreaProblem();                             // makes new pcurves for spline faces of negative area. True
    void fixFaceLoops();                                       // turns faces of loops side by side, or of a single hole
    void splitEdgesAtPole();                                   // where a pole of a face's surface lies on them
    void removeCoedgeTolErrors();                              // what misses its coedge becomes tolerant

private:
    Ko_BodyTag* body_;
};

// The box of a coedge's pcurve, widened by the margin on every side. 0: it has no pcurve, and the box stays as it was.
VORN_TOLM_EXPORT int get_coedge_uv_box(COEDGE* coedge, QEBpar_box& box, double margin);
