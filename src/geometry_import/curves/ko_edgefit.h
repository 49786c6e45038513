#pragma once

#include <functional>
#include <memory>

#include "platform/kernel/bspline/definitions.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/framework/base/parameters.h"
#include "platform/framework/geometry/bspline_curves.h"

class COEDGE;
class EDGE;
class FACE;
class Ko_EdgeTag;
class intcurve;

// How a kernel curve, made from a source's (see curve_making.h), becomes the curve of an edge: the steps that the curve
// importer and the curve creator take alike, before the edge is settled (see settle_edge.h), and what both it and sewing need
// to lay a curve on the faces of an edge.

// A curve in the making, on its edge. The door that makes it keeps the curve; this only works on what is there.
class Ko_EdgeFit {
public:
    struct Door { char const* source; int noCurve, noIntcurve; };        // how it signs its assertions

    // The domain is the edge's, in the edge's direction; the edge has its final sense. It may be null: then there is nothing
    // to fit.
    Ko_EdgeFit(Door const& door, EDGE* edge, Gk_Domain const& domain, std::unique_ptr<curve>& made, bs3_curve_def*& spline);

    void putOnEdge() const;                                    // gives the edge a copy of the curve
    bool isFarEllipse() const;                                 // one far from the origin
    void replaceFarEllipse();                                  // becomes a B-spline
    void replaceEllipse();                                     // any ellipse does
    bool makePeriodic(bool& changed);                          // true: the edge runs across the seam, so it was tried
    bool givePCurve(COEDGE* coedge, FACE* face) const;         // its side of the edge's curve; null face: the coedge's own

private:
    void replaceBy(std::unique_ptr<bs3_curve_def> shape);

    Door const&             m_door;
    EDGE*                   m_edge;
    Gk_Domain               m_domain;                          // in the curve's direction
    std::unique_ptr<curve>& m_made;
    bs3_curve_def*&         m_spline;
};

// An edge and its coedges.
EDGE*       kernelEdge(Ko_EdgeTag* edge);                      // null for null
COEDGE*     otherSide(COEDGE const* coedge);                   // its partner; null: it is the only one
bool        isAgainstCurve(COEDGE const* coedge);              // it runs against the curve of its edge

// Runs work that is to give the edge (or null) a new curve, with the sense that goes with it. Where it does not come to the
// curve, whatever the reason, the edge keeps its own sense: it may still have its old curve.
void        giveNewCurve(EDGE* edge, std::function<void()> const& work);

// For an edge that has its curve. Parameters are those of the curve.
QEBinterval rangeOnCurve(EDGE const* edge);                    // empty when the kernel can't tell
std::unique_ptr<bs3_curve_def> splineAlong(EDGE const* edge);  // its stretch of the curve; null: there is none, or a point
// The source calls its curve closed though a little is missing, and the edge runs on over that gap. Both count alike.
bool        needsClosing(QEBinterval const& domain, VORNBSplineDef3D const& definition);

// The stretch of a B-spline that an edge uses, as the exact intersection of the faces on both sides, with the coedges' own
// parameter curves. Null: the kernel can't make it, or the options don't ask for it. Either side may be missing.
std::unique_ptr<intcurve> curveOnFaces(bs3_curve_def const* shape, QEBinterval const& range, COEDGE const* first,
                                       COEDGE const* second);
// A copy of the coedge's 2-D B-spline, running with the edge's curve; null when there is none.
std::unique_ptr<bs2_curve_def> pcurveAlongCurve(COEDGE const* coedge);
// Takes the coedge's parameter curve from its edge's intcurve, which knows its surfaces. False: the face's isn't one of
// them, or there is no such curve, which is reported under the source and line.
bool pcurveFromEdgeCurve(COEDGE* coedge, FACE* face, char const* source, int line);
