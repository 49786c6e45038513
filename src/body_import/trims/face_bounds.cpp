#include "body_import/trims/face_bounds.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstddef>
#include <functional>
#include <iterator>

#include "cleanup/loops/ko_nesting.h"
#include "geometry_import/curves/settle_edge.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

bool isCertain(FaceLoop const& each) { return each.direction == LoopDirection::Certain; }

constexpr loop_type periphery = 1, hole = 2; // all others turn round their surface

bool isFlat(loop_type type) { return type == periphery || type == hole; }

// Between two seams lies a side that closes. Only a trace could have told which way it runs.
std::vector<COEDGE*> sidesWithoutDirection(FaceLoop const& each) {
    std::vector<COEDGE*> sides;
    if (detail::ring(each.loop).size() > 2)
        std::copy_if(each.withoutTrace.begin(), each.withoutTrace.end(), std::back_inserter(sides),
                     [](COEDGE const* side) { return side->edge()->closed(); });
    return sides;
}

struct Extent {
    loop_type type = 0; // the kernel can't follow the loop
    double size = 0.0;
};

Extent extentOf(LOOP* loop) {
    Extent extent;
    error_trap([&] {
        ps_polygon const polygon(loop);
        extent = {polygon.get_type(), std::fabs(polygon.signed_area())};
    });
    return extent;
}

// Whether the loops run as those of one face do. Where they lie doesn't change with their direction, so it is not
// asked. But the border is larger than its holes: of two rings that both run backwards, the inner one passes for it.
bool boundOneRegion(FACE* face, std::vector<FaceLoop> const& loops) {
    int borders = 0, holes = 0;
    double border = 0.0, largestHole = 0.0;
    for (FaceLoop const& each : loops) {
        auto const [type, size] = extentOf(each.loop);
        borders += type == periphery;
        holes += type == hole;
        double& largest = type == periphery ? border : largestHole;
        largest = std::max(largest, size);
        // A loop that runs along a seam holds the face together, on whatever surface.
        if (type == hole && !sidesWithoutDirection(each).empty()) return false;
    }
    if (borders + holes == int(loops.size()))
        return borders == 1 ? border > largestHole : borders == 0 && detail::is_whole(*detail::surface_of(face));
    int counts[5];
    return api_check_face_loops(face, counts).ok() && detail::regions(detail::chain(face->loop())).size() == 1;
}

// How many loops lie round each flat one; all that turns round the surface counts as one more. A loop in a hole bounds
// a region of its own, where the face is still to be split.
std::vector<int> depthsOf(std::vector<FaceLoop> const& loops) {
    std::vector<int> depths(loops.size());
    if (loops.size() < 3) return depths;
    error_trap([&] {
        std::vector<ps_polygon> polygons;
        for (FaceLoop const& each : loops) polygons.emplace_back(each.loop);
        auto const isRing = [](ps_polygon const& each) { return !isFlat(each.get_type()); };
        int const rings = std::ranges::any_of(polygons, isRing);
        std::vector<int> const found = ko_nesting_of(polygons).depth;
        for (std::size_t i = 0; i < loops.size(); ++i) depths[i] = isRing(polygons[i]) ? 0 : found[i] + rings;
    });
    return depths;
}

// Every other one is a border. On a surface that closes all round the outermost may be holes in the rest of it: there
// most loops tell.
void turnNestedLoops(std::vector<FaceLoop> const& loops, std::vector<int> const& depths) {
    std::vector<bool> isWrong;
    std::vector<bool> areFlat;
    for (std::size_t i = 0; i < loops.size(); ++i) {
        loop_type const type = get_loop_type(loops[i].loop);
        areFlat.push_back(isFlat(type));
        isWrong.push_back(isFlat(type) && type != (depths[i] % 2 == 0 ? periphery : hole));
    }
    bool const isRest = detail::is_whole(*detail::surface_of(loops[0].loop->face())) &&
                        2 * std::ranges::count(isWrong, true) > std::ranges::count(areFlat, true);
    for (std::size_t i = 0; i < loops.size(); ++i)
        if (areFlat[i] && isWrong[i] != isRest && !isCertain(loops[i])) reverse_loop(loops[i].loop);
}

// The border is the one that the source names, or the largest; what turns round the surface leaves no room for one.
void turnFlatLoops(std::vector<FaceLoop> const& loops) {
    if (std::vector<int> const depths = depthsOf(loops); std::ranges::max(depths) > 1)
        return turnNestedLoops(loops, depths);
    FaceLoop const* border = nullptr;
    double largest = 0.0;
    bool isSettled = false; // by a loop whose direction is certain
    for (FaceLoop const& each : loops) {
        auto const [type, own] = extentOf(each.loop);
        isSettled |= !isFlat(type) || (type == periphery && isCertain(each));
        if (!isFlat(type)) continue;
        double const size = each.isOuter ? INFINITY : own;
        if (size > largest) border = &each;
        largest = std::max(largest, size);
    }
    for (FaceLoop const& each : loops) {
        loop_type const type = get_loop_type(each.loop);
        bool const isBorder = &each == border && !isSettled;
        if (!isCertain(each) && isFlat(type) && type != (isBorder ? periphery : hole)) reverse_loop(each.loop);
    }
}

// The edge then runs the other way along its curve, and the coedge with it. The traces that were found for its loop led
// the way that it ran.
void turnSide(FACE* face, FaceLoop const& each, COEDGE* side) {
    side->edge()->set_sense(!side->edge()->sense());
    for (COEDGE* const other : each.withoutTrace) other->set_geometry(nullptr);
    detail::touch(each.loop);
    settleFaces({face});
}

// What turns round the surface has few ways to run: two rings, or two sides between seams. They are tried.
void turnRings(FACE* face, std::vector<FaceLoop> const& loops) {
    std::vector<std::function<void()>> turns;
    for (FaceLoop const& each : loops) {
        if (!isCertain(each) && !isFlat(get_loop_type(each.loop)))
            turns.push_back([&each] { reverse_loop(each.loop); });
        for (COEDGE* const side : sidesWithoutDirection(each))
            turns.push_back([face, &each, side] { turnSide(face, each, side); });
    }
    if (turns.size() > 4) return;
    // Each way differs from the one before by one turn, and the last turn leads back to the first.
    unsigned const ways = 1u << turns.size();
    for (unsigned way = 1; way <= ways && !turns.empty() && !boundOneRegion(face, loops); ++way)
        turns[std::min<std::size_t>(std::countr_zero(way), turns.size() - 1)]();
}

// More than two rings bound several regions. Each faces one of its neighbours then, and as few as possible are turned.
void turnManyRings(std::vector<FaceLoop> const& loops) {
    struct Ring {
        double height; // across its turn
        bool isUpwards;
        FaceLoop const* loop;
    };
    std::vector<Ring> rings;
    for (FaceLoop const& each : loops) {
        ps_polygon const polygon(each.loop);
        if (isFlat(polygon.get_type())) continue;
        QEBpar_pos const middle = polygon.box().mid();
        rings.push_back({polygon.turns_v() ? middle.u : middle.v, detail::material_end(polygon) > 0, &each});
    }
    std::ranges::sort(rings, {}, &Ring::height);
    auto const wrong = [&](bool isFirstUpwards) {
        std::vector<LOOP*> found;
        for (std::size_t i = 0; i < rings.size(); ++i)
            if (rings[i].isUpwards != (isFirstUpwards == (i % 2 == 0))) found.push_back(rings[i].loop->loop);
        return found;
    };
    std::vector<LOOP*> const byFirst = wrong(rings[0].isUpwards), byOthers = wrong(!rings[0].isUpwards);
    for (LOOP* const loop : byOthers.size() < byFirst.size() ? byOthers : byFirst) reverse_loop(loop);
}

} // namespace

void turnToFace(FACE* face, std::vector<FaceLoop> const& loops) {
    auto const isClear = [](FaceLoop const& each) { return isCertain(each) && sidesWithoutDirection(each).empty(); };
    if (std::all_of(loops.begin(), loops.end(), isClear)) return;
    error_trap([&] { // loops that the kernel can't follow stay as they are
        for (FaceLoop const& each : loops)
            if (each.direction == LoopDirection::Guessed &&
                get_loop_type(each.loop) == (each.isOuter ? hole : periphery))
                reverse_loop(each.loop);
        if (boundOneRegion(face, loops)) return;
        turnFlatLoops(loops);
        auto const goesRound = [](FaceLoop const& each) { return !isFlat(get_loop_type(each.loop)); };
        std::ranges::count_if(loops, goesRound) > 2 ? turnManyRings(loops) : turnRings(face, loops);
    });
}

bool isBounded(FACE const* face, std::vector<FaceLoop> const& loops, int loopsOfSource) {
    if (detail::is_whole(*detail::surface_of(face))) return true;
    auto const isRim = [](FaceLoop const& each) {
        int external = 0;
        return each.isOuter || !api_loop_external(each.loop, external).ok() || external;
    };
    bool const isWhole = static_cast<int>(loops.size()) >= loopsOfSource;
    return !loops.empty() && (isWhole || std::any_of(loops.begin(), loops.end(), isRim));
}
