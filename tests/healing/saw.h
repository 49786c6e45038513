/*
 * Builds a plane face closed above by one spline edge that zigzags, for tests that need a single
 * edge with many kinks. The constructor lays out points and knots together, closes the loop with
 * two straight lines through a point below, and makes the body.
 */
#pragma once

#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "tests/support/body_variants.h"
#include "tests/support/shaping.h"

// A plane face below a saw blade of so many teeth, which is one spline with a kink every `pitch`.
struct Saw {
    explicit Saw(int teeth, double pitch = 1.0) {
        std::vector<QEBposition> points;
        std::vector<double> knots{0};
        // One tooth gives the points (0, 0), (1, 1), (2, 0) and, with the doubled end values, the
        // knots 0, 0, 1, 2, 2. A curve of degree 1 needs two more knots than points, and each kink
        // falls on a whole parameter.
        for (int i = 0; i <= 2 * teeth; ++i) {
            points.emplace_back(i * pitch, i % 2 * pitch, 0);
            knots.push_back(i);
        }
        knots.push_back(2 * teeth);
        VERTEX *const left = vertex_at(points.front()), *const right = vertex_at(points.back()),
                      *const bottom = vertex_at({teeth * pitch, -3, 0});
        blade =
            new EDGE(left, right,
                     make_curve(intcurve(bs3_curve_from_ctrlpts(1, 0, 0, 0, int(points.size()), points.data(), nullptr,
                                                                QEBresabs, int(knots.size()), knots.data(), QEBresnor),
                                         0.0)),
                     0, 9, QEBinterval(0.0, 2.0 * teeth));
        // The loop runs from left down to the bottom point, up to the right and back along the
        // blade, hence the 1 for the edge used against its direction.
        FACE* const face = make_face(plane({0, 0, 0}, {0, 0, 1}),
                                     {{{line_between(left, bottom), 0}, {line_between(bottom, right), 0}, {blade, 1}}});
        face->set_sides(1);
        body = make_body({face});
        settle_ends(entries());
    }
    std::vector<EDGE*> entries() const {
        std::vector<EDGE*> edges;
        for (ENTITY* const edge : edgesOf(body)) edges.push_back(static_cast<EDGE*>(edge));
        return edges;
    }
    EDGE* blade;
    BODY* body;
};
