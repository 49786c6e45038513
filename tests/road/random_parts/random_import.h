/*
 * Builds a part of known area and volume, tells it as a file in some unit with inexact numbers
 * would, imports it, and reports what differs. fault() does this in a fixed order: scale the body,
 * take it apart into scripted entities, spoil their numbers, drop curves or split faces, set the
 * options, import, measure. The errors are drawn from the seed, so a failing case can be run
 * again. The tables of accuracies and units are there for tests to walk through in turns.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <random>
#include <sstream>
#include <string>
#include <type_traits>
#include <vector>

#include "platform/connector/option_doc.h"
#include "tests/body_import/foreign_body.h"
#include "tests/body_import/importing.h"
#include "tests/support/body_variants.h"
#include "tests/support/pipelines.h"
#include "tests/support/random_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

// Parts of chance as real files tell them, with numbers that are rounded or lie a hair beside one another.
//
//     RandomImport const import{.seed = 42, .kind = random_kinds()[3], .accuracy = accuracies[1], ...};
//     EXPECT_EQ(import.fault(), "");

// How well a file tells its shapes.
struct Accuracy {
    char const* name;
    int digits = 0;                             // of each number; 0: all
    int decimals = 0;                           // of a vertex's millimetres and an edge's range; 0: all
    double slack = 0;                           // between vertices, curves and surfaces, in millimetres
};
// Tests pick entries by place as well as by name, so new ones belong at the end. An entry rounds
// by digits, rounds by decimals, or adds slack; "exact" does none of these.
inline Accuracy const accuracies[] = {{"exact"},          {"8", 8},    {"7", 7},    {"6", 6},
                                      {"5", 0, 5},        {"4", 0, 4}, {"3", 0, 3}, {"slack", 0, 0, 0.002}};

// The unit and its millimetres must agree: one is told to the importer, the other scales the
// numbers.
struct SourceUnit {
    char const* name;
    VORNUnit unit;
    double millimetres;
};
inline SourceUnit const sourceUnits[] = {
    {"mm", VORNUnitMillimetre, 1}, {"m", VORNUnitMetre, 1000}, {"inch", VORNUnitInch, 25.4}};

// Tests fill this by position too, so the order of the fields matters. Kind, accuracy and unit are
// references and have to outlive the call of fault().
struct RandomImport {
    unsigned seed;
    random_kind const& kind;
    Accuracy const& accuracy;
    SourceUnit const& unit;
    Pipeline const* format = nullptr;           // null: the standard repair
    bool isHealed = true;
    std::vector<std::size_t> lostCurves = {};   // edges that come without a curve and without traces
    bool isTrimmed = false;                     // each face comes alone, with edges of its own

    // What is wrong with the part that arrives; empty when all is well.
    std::string fault() const
    {
        random_part const part = kind.make(seed);
        // The part is built in millimetres and its numbers are shrunk to the source's unit: 25.4
        // become 1 in inches.
        double const size = 1 / unit.millimetres;
        BODY* const body = moved(part.body, scale_transf(size, size, size));
        // Seeds that 3 divides come without added traces, the others with them.
        ForeignBody source(seed % 3 ? withPCurves(body) : body);
        source.document()->SetUnit(unit.unit);
        tellRoughly(source);
        for (std::size_t const each : lostCurves) forgetCurve(source, source.edges[each]);
        // Comes after the curves are forgotten, because lostCurves counts the edges that faces
        // still share.
        if (isTrimmed) source.tellAsTrims();

        Ko_OptionDoc::Reset();
        if (format) format->option->SetValue(true);
        Imported const target(source, {{"Healing", isHealed}}, unit.unit);
        double area = 0, volume = 0;
        std::ostringstream text;
        for (BODY* const each : target.bodies()) {
            // Brings the measure back to square millimetres: one square inch is 1 / (1 / 25.4)^2 =
            // 645.16. The bodies are summed, so a part may arrive in several.
            area += areaOf(each) / (size * size);
            volume += volumeOf(each) / (size * size * size);
            if (isHealed) text << withoutHairs(flawsOf(each));
        }
        // Each face may lie as far off as its numbers and tolerances leave it.
        double const extent = std::sqrt(part.area);
        // In millimetres: six digits allow 3000 * 0.000001 = 0.003, three decimals 4 * 0.001 =
        // 0.004.
        double const lost = (accuracy.digits ? 3000 * std::pow(0.1, accuracy.digits) : 0) +
                            (accuracy.decimals ? 4 * std::pow(0.1, accuracy.decimals) : 0);
        double const off = 1e-5 * extent + lost + 4 * accuracy.slack;
        auto const compare = [&](char const* what, double is, double wanted, double tolerance) {
            // Written as a negation so that a measure that is not a number is reported as well.
            if (!(std::abs(is - wanted) <= tolerance)) text << what << ' ' << is << " instead of " << wanted << '\n';
        };
        // A face that moves by off changes the volume by about off times the area, and the area by
        // off times a length. For an area of 10000 and six digits, off is 0.001 + 0.003 = 0.004,
        // which allows 3.2 in area and 40 in volume.
        compare("area", area, part.area, 8 * off * extent);
        if (!isTrimmed) compare("volume", volume, part.volume, off * part.area);
        return text.str();
    }

private:
    static void forgetCurve(ForeignBody& source, VORNIdentifier const& edge)
    {
        source[edge].curve = {};
        for (VORNIdentifier const& coedge : source[edge].coedges) source[coedge].pcurve = {};
    }
    // Traces may lie as far off as the digits of their numbers leave them. In metres that is less than what a trace and
    // its edge may each miss their face by.
    std::string withoutHairs(std::string const& flaws) const
    {
        static std::string const trace = "has a trace that does not run along it, ";
        std::istringstream lines(flaws);
        std::string kept;
        for (std::string line; std::getline(lines, line);) {
            std::size_t const at = line.find(trace);
            // Lines about other flaws carry no such distance; the 1 stands in as a large one, so
            // that they are kept.
            double const off = at == std::string::npos ? 1 : std::atof(line.c_str() + at + trace.size());
            // A trace is reported only when it is off by more than both limits. The first is taken
            // in the source's unit, the second in millimetres.
            if (off > 2 * QEBresabs && off * unit.millimetres > QEBresfit) kept += line + '\n';
        }
        return kept;
    }
    double rounded(double number) const
    {
        // Zero means all digits here, but printf would take it for one. With six, 12.3456789
        // becomes 12.3457.
        if (accuracy.digits == 0) return number;
        char text[40];
        std::snprintf(text, sizeof text, "%.*g", accuracy.digits, number);
        return std::strtod(text, nullptr);
    }
    Gk_Partition rounded(Gk_Partition const& knots) const
    {
        std::vector<Gk_BreakPt> all;
        // Multiplicities stay, so the number of knots still fits the poles.
        for (int i = 0; i < knots.count(); ++i) all.emplace_back(rounded(knots[i].value), knots[i].multiplicity);
        return {knots.degree(), all};
    }
    template <class Point>
    framework_detail::weight_point<Point> rounded(framework_detail::weight_point<Point> const& pole, Point const& by) const
    {
        Point at = pole.GetCoords() + by;
        constexpr int dimensions = std::is_same_v<Point, VORNPoint2D> ? 2 : 3;
        for (int i = 0; i < dimensions; ++i) at[i] = rounded(at[i]);
        return {at, rounded(pole.GetWeight())};
    }

    void tellRoughly(ForeignBody& source) const
    {
        std::mt19937 numbers(seed);
        auto const slack = [&] {
            // Gives up to half the slack either way, in the source's unit: 0.002 becomes -0.001 to
            // 0.001 millimetres.
            auto const one = [&] { return accuracy.slack / unit.millimetres * (numbers() / 4294967296.0 - 0.5); };
            // Drawn one after the other, because the order in which a call's arguments are
            // evaluated is left to the compiler, and a seed should give the same errors
            // everywhere.
            double const x = one(), y = one();
            return VORNPoint3D(x, y, one());
        };
        auto const range = [&](ScriptedEntity& use) {
            // A range is rounded as it stands, without regard to the unit, since a parameter need
            // not be a length.
            double const fine = std::pow(10, accuracy.decimals);
            for (double& end : use.domain) end = accuracy.decimals ? std::round(end * fine) / fine : rounded(end);
        };
        for (VORNIdentifier const& vertex : source.vertices) {
            std::vector<double>& at = source.geometry.geometry(source[vertex].point).numbers;
            VORNPoint3D const by = slack();
            // Decimals count in millimetres whatever the unit. In metres three decimals give a
            // factor of 1000000, so 0.0123456 becomes 0.012346, which is 12.346 millimetres.
            double const fine = std::pow(10, accuracy.decimals) * unit.millimetres;
            for (int i : {0, 1, 2}) at[i] = accuracy.decimals ? std::round(at[i] * fine) / fine : rounded(at[i] + by[i]);
        }
        for (VORNIdentifier const& edge : source.edges) {
            // Vertices, curves and surfaces draw a shift of their own, which is what leaves gaps
            // between them. Traces get none, as they live in the surface's parameters.
            tellRoughly(source, source[edge].curve, slack(), true);
            range(source[edge]);
        }
        for (VORNIdentifier const& coedge : source.coedges) {
            tellRoughly(source, source[coedge].pcurve, {}, false);
            range(source[coedge]);
        }
        for (VORNIdentifier const& face : source.faces) tellRoughly(source, source[face].surface, slack(), false);
    }
    void tellRoughly(ForeignBody& source, VORNIdentifier const& id, VORNPoint3D const& by, bool isCurve) const
    {
        // An edge may lack a curve and a coedge a trace; there is nothing to spoil then.
        if (!id.IsValid()) return;
        VORNScriptedGeometry& shape = source.geometry.geometry(id);
        // The shift goes in before the rounding, so that the sum has no more digits than a file
        // would tell. Shapes whose place lies beyond their numbers are skipped here.
        if (std::size_t const place = placeIn(shape, isCurve); place < shape.numbers.size())
            for (int i : {0, 1, 2}) shape.numbers[place + i] += by[i];
        for (double& number : shape.numbers) number = rounded(number);
        if (auto* const curve = std::get_if<VORNBSplineDef3D>(&shape.spline)) {
            VORNPolygonWeight3D poles;
            for (auto const& pole : curve->controlPoints()) poles.push_back(rounded(pole, by));
            *curve = VORNBSplineDef3D(rounded(curve->knots()), poles, curve->isPeriodic());
        } else if (auto* const trace = std::get_if<VORNBSplineDef2D>(&shape.spline)) {
            VORNPolygonWeight2D poles;
            for (auto const& pole : trace->controlPoints()) poles.push_back(rounded(pole, {}));
            *trace = VORNBSplineDef2D(rounded(trace->knots()), poles, trace->isPeriodic());
        } else if (auto* const net = std::get_if<VORNBSplineNetDef3D>(&shape.spline)) {
            VORNPolygonNetWeight3D poles = net->controlNet();
            for (auto& row : poles)
                for (auto& pole : row) pole = rounded(pole, by);
            *net = VORNBSplineNetDef3D(rounded(net->uKnots()), rounded(net->vKnots()), poles, net->isUPeriodic(),
                                       net->isVPeriodic(), net->uPole(), net->vPole(), false);
        }
        // The parts take the same shift, so the shape moves as one piece. An offset has a surface
        // for its base, the others a curve, and placeIn must know which.
        for (VORNIdentifier const& part : shape.parts) // a profile or a base
            tellRoughly(source, part, by, shape.type != VORNSurfaceOffset);
    }
    // Where the numbers of a shape say where it stands; beyond them when they don't.
    static std::size_t placeIn(VORNScriptedGeometry const& shape, bool isCurve)
    {
        // What stands ahead of the place, one number for a circle and two for an ellipse, is
        // rounded but not shifted.
        if (isCurve) return shape.type == VORN3DCurveCircle ? 1 : shape.type == VORN3DCurveEllipse ? 2 : 0;
        switch (shape.type) {
        case VORNSurfaceCylinder: case VORNSurfaceSphere: return 1;
        case VORNSurfaceCone: return 3;
        case VORNSurfaceTorus: return 2;
        case VORNSurfaceSwept: case VORNSurfaceOffset: return 100; // their parts do
        default: return 0;
        }
    }
};
