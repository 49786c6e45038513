/*
 * Lists the faces of a body, tells which lie on splines, builds spline sheets and checks that a
 * conversion of surfaces keeps a body's shape. expectShapesKept first measures the sample bodies
 * and takes over the given figures of the real parts. Then it makes each shape anew, puts it in a
 * place, runs prepare and convert on it and compares flaws, area and volume with the figures
 * scaled to that place. The unit in save_info is shared state and is set before the body is made.
 */
#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/body_variants.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

// Goes down from lumps to shells to faces, in the order of their chains. Two bodies made alike
// therefore list their faces alike, which lets a caller pick the same face by its index again.
inline std::vector<FACE*> facesOf(BODY* body) {
    std::vector<FACE*> faces;
    for (LUMP* const lump : detail::chain(body->lump()))
        for (SHELL* const shell : detail::chain(lump->shell()))
            for (FACE* const face : detail::chain(shell->face())) faces.push_back(face);
    return faces;
}

// Null: on a surface of another kind.
inline spline const* splineOf(FACE const* face) {
    surface const* const shape = face->geometry()->equation();
    return is_spline(shape) ? static_cast<spline const*>(shape) : nullptr;
}

inline bool isExact(FACE const* face) { return splineOf(face) && splineOf(face)->def().type() == exact_spl_sur::id(); }

inline bool hasWeights(FACE const* face) {
    // Only for a face on a spline: splineOf gives null for another kind, and that is used here
    // without a check.
    bs_surface_data const& net = *splineOf(face)->sur()->get_sur();
    for (int i = 0; i < net.nu(); ++i)
        for (int j = 0; j < net.nv(); ++j)
            if (std::abs(net.weight(i, j) - 1.0) > 1e-6) return true;
    return false;
}

// Quarters of a tube, as only weights can tell them: sheets of 2 x 5, all at one place.
inline BODY* quarterTubes(int count) {
    // The middle row of poles weighs cos 45 degrees, about 0.707, which makes the arc a true
    // circle: at u = 0.5 the point is (1.414, 1.414), at a distance of 2 from the axis. Without
    // weights it would be (1.5, 1.5).
    double const w = std::sqrt(0.5), weights[] = {1, 1, w, w, 1, 1}, u[] = {0, 0, 0, 1, 1, 1}, v[] = {0, 0, 1, 1};
    // Poles run along v first, two for each of the three in u.
    QEBposition const points[] = {{2, 0, 0}, {2, 0, 5}, {2, 2, 0}, {2, 2, 5}, {0, 2, 0}, {0, 2, 5}};
    int pole = 0;
    spline const tube(bs3_surface_from_ctrlpts(2, 1, 0, pole, 3, 1, 0, 0, pole, 2, points, weights, QEBresabs, 6, u, 4, v,
                                               QEBresnor));
    BODY* const body = make_sheet(tube, tube.param_range());
    for (int i = 1; i < count; ++i) {
        LUMP* const other = make_sheet(tube, tube.param_range())->lump();
        detail::detach(other);
        detail::append(body, other);
    }
    return body;
}

// A sheet whose surface has so many different knots in u and in v.
inline BODY* sheetOfKnots(int uKnots, int vKnots, double uLength, double vLength) {
    // Both ends stand double, as degree 1 asks for: three knots over a length of 2 give 0, 0, 1,
    // 2, 2. That is two more than there are poles. At least two knots are needed, for the step
    // divides by count - 1.
    auto const knots = [](int count, double length) {
        std::vector<double> all{0};
        for (int i = 0; i < count; ++i) all.push_back(length * i / (count - 1));
        all.push_back(length);
        return all;
    };
    std::vector<double> const u = knots(uKnots, uLength), v = knots(vKnots, vLength);
    std::vector<QEBposition> points;
    for (int i = 0; i < uKnots; ++i)
        for (int j = 0; j < vKnots; ++j) points.emplace_back(i, j, 0.1 * std::sin(0.7 * i));
    int pole = 0;
    spline const sheet(bs3_surface_from_ctrlpts(1, 0, 0, pole, uKnots, 1, 0, 0, pole, vKnots, points.data(), nullptr,
                                                QEBresabs, int(u.size()), u.data(), int(v.size()), v.data(), 1e-12));
    return make_sheet(sheet, sheet.param_range());
}

// A sound body that gets other surfaces is sound afterwards and has the same area and volume, as its formulas say. Shown
// on all sample bodies of faces and on the real parts, each in two of the places, units and sizes.
//
// `accuracy`: how far the area may be off, as a share.
inline void expectShapesKept(double accuracy, std::function<void(BODY*)> const& convert,
                             std::function<void(BODY*)> const& prepare = [](BODY*) {}) {
    struct Shape {
        char const* name;
        BODY* (*make)();
        double area, volume;
    };
    std::vector<Shape> shapes;
    // Bodies without faces are passed over. A volume of 0 marks an open shape, whose volume is not
    // compared below.
    for (sample_body const& sample : sample_bodies())
        if (BODY* const body = sample.make(); body->lump() && body->lump()->shell()->face())
            shapes.push_back({sample.name, sample.make, areaOf(body), is_closed_solid_body(body) ? volumeOf(body) : 0.0});
    for (real_part const& part : real_parts()) shapes.push_back({part.name, part.make, part.area, part.volume});

    auto const metres = [](double unit) { return scale_transf(1 / unit, 1 / unit, 1 / unit); };
    QEBtransf turned = rotation_transf(0.7, {1, 0, 0}, QEBunit_vector(1, 2, 2));
    struct Place {
        char const* name;
        QEBtransf by;
        double size = 1.0, millimetres = 1.0;
        bool isReversed = false;
    };
    Place const places[] = {{"as made", QEBtransf()},
                            {"moved and turned", turned *= translate_transf({300, -200, 100})},
                            {"mirrored", scale_transf(1, -1, 1)},
                            {"inside out", QEBtransf(), 1.0, 1.0, true},
                            {"in metres", metres(1000), 1e-3, 1000.0},
                            {"in inches", metres(25.4), 1 / 25.4, 25.4},
                            {"a hundredth as large", metres(100), 0.01}};
    kernel_test_plan const unitIsPutBack;
    // Shape i comes to places i and i + 3, counted round the seven: shape 5 goes to places 5 and
    // 1, "in inches" and "moved and turned".
    for (std::size_t i = 0; i < shapes.size(); ++i)
        for (std::size_t const turn : {i, i + 3}) {
            Shape const& shape = shapes[i];
            Place const& place = places[turn % std::size(places)];
            SCOPED_TRACE(testing::Message() << shape.name << ", " << place.name);
            save_info->set_units(place.millimetres);
            BODY* const body = moved(shape.make(), place.by);
            if (place.isReversed) api_reverse_body(body);
            prepare(body);
            convert(body);
            EXPECT_EQ(flawsOf(body), "");
            double const area = shape.area * std::pow(place.size, 2);
            // A square has a border of 4 * sqrt(area), so the second term is what a shift of that
            // border by QEBresabs adds.
            EXPECT_NEAR(areaOf(body), area, accuracy * area + 4 * QEBresabs * std::sqrt(area)); // nothing is closer in metres
            if (shape.volume == 0.0) continue;
            double const volume = shape.volume * std::pow(place.size, 3) * (place.isReversed ? -1 : 1);
            EXPECT_NEAR(volumeOf(body), volume, accuracy * std::abs(volume) + QEBresabs * area);
        }
}
