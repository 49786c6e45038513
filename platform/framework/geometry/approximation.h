#pragma once

#include "platform/framework/base/reference.h"
#include "platform/framework/base/parameters.h"
#include "platform/framework/geometry/kinds.h"

#pragma GCC visibility push(default)

struct Gk_ApproxInfo {                        // what a caller asks for
  enum Form : int { AnyForm = 0, NonRational = 1 };
  double tolerance = 0.0;
  Form form = AnyForm;
};

class Gk_SurfApproxInfo : public VORNReferenceCount {     // what was made
 public:
  enum Enum : int { PCurvesFit = 0, PCurvesDropped = 1 };
  Gk_SurfApproxInfo(Gk_Span const& made, Gk_Span const& asked, Enum kind, double tolerance, Gk_ApproxInfo::Form form);
  Gk_Span const& madeSpan() const;
  Gk_Span const& askedSpan() const;
  Enum kind() const;
  double tolerance() const;
  Gk_ApproxInfo::Form form() const;
};

#pragma GCC visibility pop
