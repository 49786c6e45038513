#pragma once

#include <memory>

#include "platform/kernel/bspline/definitions.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/framework/geometry/curves.h"

#include "foundation/export.h"

class COEDGE;
class FACE;
class Ko_EdgeFit;
class Ko_EdgeTag;

// For sibling libraries, as the next one; conversions take VORNTolmCurveImporter.
//
// Turns the curve that it is handed to into a kernel curve.
//
//     Ko_CurveTranslator translator(domain, tolerance, morph, false);
//     frameworkCurve->traverse(&translator);                  // calls back with the curve's definition
//     if (translator.m_curve) keep(translator.m_curve->copy_curve());
class VORN_TOLM_EXPORT Ko_CurveTranslator : public VORNCurveCallback3D {
public:
    Ko_CurveTranslator(Gk_Domain const& domain, double tolerance, VORNMorph3D const& morph, bool skipG1Fix);
    ~Ko_CurveTranslator() override;

    using VORNCurveCallback3D::doCallback;
    void doCallback(VORNLineDef3D const& definition) override;
    void doCallback(VORNEllipseDef3D const& definition) override;      // its parameter is the angle, whatever the map
    void doCallback(VORNBSCurveDef3D const& definition) override;
    void preProcessMap() override;                             // comes first: inverts the map

    void createSplineCurve(VORNBSplineDef3D& definition);      // leaves the definition in the new curve's parameters
    VORNBaseCurve3DHandle getData() const;                     // a copy of the curve, for the framework

    std::unique_ptr<curve> m_curve;                            // made by the last callback; null: none was made
    bs3_curve_def*         m_bs3 = nullptr;                    // under m_curve, which owns it

protected:
    bool m_skipG1Fix;                                          // kinks of a B-spline stay
};

// A translator that also gives the curve to a kernel edge, as VORNTolmCurveImporter does.
class VORN_TOLM_EXPORT Ko_CurveCreator : public Ko_CurveTranslator {
public:
    Ko_CurveCreator(Ko_EdgeTag* edge, Gk_Domain const& domain, VORNMorph3D const& morph, bool skipG1Fix);

    using Ko_CurveTranslator::doCallback;
    void doCallback(VORNLineDef3D const& definition) override;
    void doCallback(VORNEllipseDef3D const& definition) override;
    void doCallback(VORNBSCurveDef3D const& definition) override;      // may close the definition's control polygon
    void preProcessMap() override;                             // a reversed map also becomes the edge's reversed sense

    void InternalCallBack(VORNBSCurveDef3D const& definition); // one pass of the B-spline callback
    void fixCurve();                                           // gives the edge a copy of the curve
    bool fixPCurve(COEDGE* coedge, FACE* face);                // gives the coedge its side of the edge's curve
    void FixBigEllipses();                                     // one far from the origin becomes a B-spline
    bool NeedToCloseBSCurve(VORNBSCurveDef3D const& definition) const; // in the parameters of the edge's curve
    bool FixIntcurvePeriodicity(bool& made);                   // true: the edge runs across the seam, so it was tried

private:
    Ko_EdgeFit  edgeFit();
    QEBinterval domainOnCurve() const;                         // in its direction
    void        settle();                                      // the edge, on its new curve

    Ko_EdgeTag* m_edge;                                        // may be null
};
