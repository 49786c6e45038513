#pragma once

#include <algorithm>
#include <cmath>

#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/position.h"
#include "platform/framework/base/result.h"

// Three numbers that a source writes when it is asked for a point or a direction.
//
//     SourceTriple centre;
//     QEBIResult const answer = checked(exporter.GetSphere(id, radius, centre, uOrigin, pole), radius, centre);
//     if (answer == VORN_S_OK) made = sphere(centre.point(), radius);
struct SourceTriple {
    double at[3] = {};
    operator double*() { return at; }
    QEBposition    point() const { return {at[0], at[1], at[2]}; }
    QEBvector      vector() const { return {at[0], at[1], at[2]}; }
    QEBunit_vector direction() const { return {at[0], at[1], at[2]}; }
};

inline bool isFinite(double number) { return std::isfinite(number); }
inline bool isFinite(SourceTriple const& triple)
{
    auto const& at = triple.at;
    return std::isfinite(at[0]) && std::isfinite(at[1]) && std::isfinite(at[2]);
}

// What a query answered, or a failure when a number that it wrote is infinite or none: the kernel would choose something in
// its place.
template <class... Numbers>
QEBIResult checked(QEBIResult answer, Numbers const&... numbers)
{
    return answer == VORN_S_OK && !(isFinite(numbers) && ...) ? VORN_E_FAIL : answer;
}

// The domain of an edge or a coedge, whose ends a source may exchange. Empty: it wrote two zeros, or nothing, and tells none.
inline QEBinterval domainFrom(double const (&ends)[2])
{
    bool const isTold = isFinite(ends[0]) && isFinite(ends[1]) && (ends[0] != 0.0 || ends[1] != 0.0);
    return isTold ? QEBinterval(std::min(ends[0], ends[1]), std::max(ends[0], ends[1])) : QEBinterval();
}
