/*
 * Builds random curve and surface data for the spline tests. Knots are drawn first, since their
 * number decides how many poles follow, and changed() comes last, once the other fields are set.
 * Every draw advances the same fixed-seed engine, so one draw more or fewer alters the shapes that
 * a test takes after it.
 */
#pragma once

#include <algorithm>
#include <random>
#include <vector>

#include "platform/kernel/bspline/definitions.h"

// B-splines of every degree and weight, the same in each run.
class RandomSplines {
public:
    double between(double low, double high) { return std::uniform_real_distribution<double>(low, high)(m_engine); }
    int whole(int low, int high) { return std::uniform_int_distribution<int>(low, high)(m_engine); }

    // Uneven knots from 0 on, some of them repeated, but nowhere a gap.
    detail::knot_line line(int degree) {
        detail::knot_line line;
        line.degree = degree;
        line.knots.assign(degree + 1, 0.0);
        double knot = 0;
        for (int i = whole(0, 6); i > 0; --i) {
            knot += between(0.01, 2);
            // An inner knot stands at most degree times, so neighbouring spans stay joined. The
            // degree must be at least 1, or the range given to whole is reversed.
            line.knots.insert(line.knots.end(), whole(1, degree), knot);
        }
        line.knots.insert(line.knots.end(), degree + 1, knot + between(0.1, 2));
        return line;
    }

    std::vector<double> poles(int count, bool rational) {
        std::vector<double> result;
        for (int i = 0; i < count; ++i) {
            // Coordinates are stored multiplied by their weight: the point (1, 2, 3) at weight 2
            // becomes 2, 4, 6, 2.
            double weight = rational ? between(0.2, 3) : 1;
            for (int c = 0; c < 3; ++c) result.push_back(weight * between(-5, 5));
            result.push_back(weight);
        }
        return result;
    }

    bs_curve_data curve(int degree, bool rational) {
        bs_curve_data curve;
        static_cast<detail::knot_line&>(curve) = line(degree);
        curve.poles = poles(curve.count(), rational);
        curve.rational = rational;
        curve.changed();
        return curve;
    }

    bs_surface_data surface(int degree_u, int degree_v, bool rational) {
        bs_surface_data surface;
        surface.u = line(degree_u);
        surface.v = line(degree_v);
        surface.poles = poles(surface.nu() * surface.nv(), rational);
        surface.rational_u = surface.rational_v = rational;
        surface.changed();
        return surface;
    }

private:
    std::mt19937 m_engine{20};
};
