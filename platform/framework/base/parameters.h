#pragma once

#include "platform/framework/base/points.h"

#pragma GCC visibility push(default)

// The linear map t -> scale * t + shift of one parameter.
//
// The flags are data of their own: callers turn a map round by hand, always scale, shift and isReversed together.
struct Gk_LinMap {
    double scale = 1.0;
    double shift = 0.0;
    bool isUnit = true;                                       // scale is 1 or -1 and shift 0
    bool isReversed = false;                                  // the map turns the direction round
    Gk_LinMap() = default;
    Gk_LinMap(double scale, double shift);                    // flags from the numbers
    Gk_LinMap(double scale, double shift, bool isUnit, bool isReversed);
    double apply(double t) const;                             // scale * t + shift
    Gk_LinMap inverse() const;                                // scale 0: the identity
    void compose(Gk_LinMap const& other, bool before);        // in place; false: other acts after this one
    void reverse();                                           // negates scale and shift, toggles isReversed
};

struct Gk_LinMapExt {                                         // a map and the parameter it takes
    Gk_LinMap map;
    bool isU;                                                 // true: takes u, false: takes v
    explicit Gk_LinMapExt(bool isU);                          // identity
    Gk_LinMapExt(Gk_LinMap const& map, bool isU);
    Gk_LinMap const& getUMap() const { return map; }
    Gk_LinMap const& getVMap() const { return map; }
};

class Gk_BiLinMap {                                           // (u, v) to (first, second)
public:
    Gk_BiLinMap();                                            // Gk_LinMapExt(true), Gk_LinMapExt(false): the identity
    Gk_BiLinMap(Gk_LinMapExt const& first, Gk_LinMapExt const& second);
    Gk_BiLinMap(double uOwn, double uScale, double uShift, double vOwn, double vScale, double vShift);
    Gk_LinMapExt const& first() const;
    Gk_LinMapExt const& second() const;
    Gk_LinMap const& getUMap() const;                         // the map that takes u: the second's when crossed
    Gk_LinMap const& getVMap() const;
    bool isCross() const;                                     // the first takes v
    bool isForward() const;                                   // keeps the orientation of the (u, v) plane
    Gk_BiLinMap inverse() const;
    void compose(Gk_BiLinMap const& other, bool before);      // as Gk_LinMap
    VORNPoint2D apply(VORNPoint2D const& uv) const;
    void GetDoubles(double* six) const;                       // the six numbers of the third constructor
private:
    Gk_LinMapExt first_, second_;
};

// A range of parameters. Either end may be unbounded; "no domain at all" is [0, 0] without limits.
class Gk_Domain {
public:
    enum EndCondn { Unbounded = 0, LowBounded = 1, HighBounded = 2, Bounded = 3 };    // one bit an end
    Gk_Domain();                                              // no limits: condition 0, [0, 0], Gk_Def::FuzzKnot
    Gk_Domain(int endCondition, double low, double high, double tolerance);
    Gk_Domain(double low, double high, double tolerance);     // Bounded; [0, 0] alone means "no limits"
    double low() const;
    double high() const;
    double tolerance() const;
    EndCondn endCondition() const;
    bool isFinite() const;                                    // both ends bounded
    double length() const;                                    // high - low, whatever the condition
    double locate(double fraction) const;                     // exact at 0 and 1 (std::lerp)
    double principalParam(double t) const;                    // t moved into the domain by whole lengths
    bool isContained(double t) const;                         // ends included, within the tolerance
    bool isInside(double t) const;                            // and at neither end within the tolerance
    bool isOnEnd(double t) const;                             // at an end within the tolerance
    bool isContained(Gk_Domain const& other) const;           // other lies in this one
    bool isInside(Gk_Domain const& other) const;              // strictly
    bool isSame(Gk_Domain const& other, double tolerance) const;                      // below 0: this one's tolerance
    Gk_Domain intersection(Gk_Domain const& other) const;     // no common part: no length, at this one's nearer end
    void apply(Gk_LinMap const& map);                         // in place; low stays below high
    Gk_Domain operator-() const;                              // [-high, -low]
private:
    EndCondn ends_;
    double low_, high_, tolerance_;
};

class Gk_Span {                                               // u first, then v
public:
    Gk_Span() = default;
    Gk_Span(Gk_Domain const& u, Gk_Domain const& v);
    Gk_Span(double const* u, double const* v);                // low and high each, tolerance Gk_Def::FuzzKnot
    Gk_Domain const& u() const;
    Gk_Domain const& v() const;
    void GetDoubles(double* u, double* v) const;              // u low and high, v low and high
    void apply(Gk_BiLinMap const& map);                       // in place; a crossed map exchanges the domains
private:
    Gk_Domain u_, v_;
};

#pragma GCC visibility pop
