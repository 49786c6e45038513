/*
 * Describes both ends of an approximation: a small open struct states the wanted tolerance and
 * form, and a reference-counted record without setters reports the spans, the tolerance, the form
 * and whether the old curves still serve.
 */
#pragma once

#include "platform/framework/base/reference.h"
#include "platform/framework/base/parameters.h"
#include "platform/framework/geometry/kinds.h"

#pragma GCC visibility push(default)

struct Gk_ApproxInfo {                                        // what a caller asks for
    enum Form : int { AnyForm = 0, NonRational = 1 };
    double tolerance = 0.0;
    Form form = AnyForm;
};

class Gk_SurfApproxInfo : public VORNReferenceCount {         // what was made
public:
    enum Enum : int { PCurvesFit = 0, PCurvesDropped = 1 };   // dropped: those of the old surface do not serve the new one
    // Both spans have the same type, so swapped arguments compile unnoticed: the made one comes
    // first.
    Gk_SurfApproxInfo(Gk_Span const& made, Gk_Span const& asked, Enum kind, double tolerance, Gk_ApproxInfo::Form form)
        : made_(made), asked_(asked), kind_(kind), tolerance_(tolerance), form_(form) {}
    // Refers into this object, so hold on to it while the span is in use.
    Gk_Span const& madeSpan() const { return made_; }
    Gk_Span const& askedSpan() const { return asked_; }
    Enum kind() const { return kind_; }
    double tolerance() const { return tolerance_; }
    Gk_ApproxInfo::Form form() const { return form_; }
private:
    Gk_Span made_, asked_;
    Enum kind_;
    double tolerance_;
    Gk_ApproxInfo::Form form_;
};

#pragma GCC visibility pop
