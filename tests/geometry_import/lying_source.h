/*
 * Passes each B-spline call on to the scripted base and then lets a hook tamper with what came
 * back before the caller sees it. The three overrides wrap their out-parameters in one common
 * view, so a single hook can serve space curves, parameter curves and nets.
 */
#pragma once

#include <functional>
#include <vector>

#include "tests/support/scripted_source.h"

// A source that tells lies: `lie` gets hold of each B-spline on its way to the importer. The arrays stay as long as they
// are, whatever the counts say afterwards.
class LyingSource : public ScriptedSource {
public:
    // The counts are references to the caller's own variables, so writing to them changes what the
    // importer reads. The two pointers are copies: a lie can alter the elements behind them but
    // cannot swap the arrays.
    struct Way { // a curve has one, a net has u and v
        int &degree, &poleCount, &knotCount;
        double* knots;
        int* multiplicities;
    };
    // The dimension is the number of coordinates per pole, 3 for space curves and nets and 2 for
    // parameter curves, and so the stride through the poles.
    struct Spline {
        std::vector<Way> ways;
        int dimension;
        double *poles, *weights; // weights: null for none
    };
    // While this is empty, the source answers truthfully.
    std::function<void(Spline const&)> lie;

    QEBIResult GetBSplineCurve(VORNIdentifier const& id, int& degree, int& poleCount, double*& poles, int& knotCount,
                               double*& knots, int*& multiplicities, double*& weights, int& form) override {
        QEBIResult const result = ScriptedSource::GetBSplineCurve(id, degree, poleCount, poles, knotCount, knots,
                                                                  multiplicities, weights, form);
        // The view is put together after the base call, because it copies the array pointers that
        // the call fills in.
        return told(result, {{{degree, poleCount, knotCount, knots, multiplicities}}, 3, poles, weights});
    }
    QEBIResult GetBSplinePCurve(VORNIdentifier const& id, int& degree, int& poleCount, double*& poles, int& knotCount,
                                double*& knots, int*& multiplicities, double*& weights, int& form) override {
        QEBIResult const result = ScriptedSource::GetBSplinePCurve(id, degree, poleCount, poles, knotCount, knots,
                                                                   multiplicities, weights, form);
        return told(result, {{{degree, poleCount, knotCount, knots, multiplicities}}, 2, poles, weights});
    }
    QEBIResult GetBSplineSurface(VORNIdentifier const& id, int& uDegree, int& vDegree, int& uCount, int& vCount,
                                 double*& poles, double*& weights, int& uKnotCount, double*& uKnots,
                                 int*& uMultiplicities, int& vKnotCount, double*& vKnots, int*& vMultiplicities,
                                 int& uForm, int& vForm) override {
        QEBIResult const result =
            ScriptedSource::GetBSplineSurface(id, uDegree, vDegree, uCount, vCount, poles, weights, uKnotCount, uKnots,
                                              uMultiplicities, vKnotCount, vKnots, vMultiplicities, uForm, vForm);
        return told(result, {{{uDegree, uCount, uKnotCount, uKnots, uMultiplicities},
                              {vDegree, vCount, vKnotCount, vKnots, vMultiplicities}},
                             3,
                             poles,
                             weights});
    }

private:
    QEBIResult told(QEBIResult result, Spline const& spline) {
        // A failed call is not shown to the hook, as its out-parameters may hold nothing usable.
        // The result itself is passed on unaltered.
        if (lie && result == VORN_S_OK) lie(spline);
        return result;
    }
};
