#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "tests/geometry_import/imported.h"
#include "tests/support/scripted_source.h"

// Every surface must arrive rightly however its source counts parameters, whichever way it and its face look, and
// wherever the import moves it.

inline Gk_Span span(double uLow, double uHigh, double vLow, double vHigh) {
    double const u[] = {uLow, uHigh}, v[] = {vLow, vHigh};
    return {u, v};
}

struct Map {
    char const* name;
    Gk_BiLinMap map;
};
inline std::vector<Map> const maps{
    {"the source's parameters are the standard ones", {}},
    {"stretched and shifted", {1, 2, 0.5, 1, 0.25, -1}},
    {"u runs backwards", {1, -1, 0, 1, 1, 0}},
    {"v runs backwards", {1, 1, 0, 1, -3, 1}},
    {"u and v exchanged", {0, 1, 0, 0, 2, 0}},
};

struct Move {
    char const* name;
    VORNMorph3D morph;
};
inline std::vector<Move> const moves{
    {"in place", {}},
    {"turned, shifted and scaled", slantingMorph(2.5)},
    {"mirrored and scaled", slantingMorph(0.5, true)},
    {"through the origin", VORNMorph3D(-1.0)},
};

// `add` gives the source the surface, with that map and sense; `standard` is where to look, in standard parameters.
// Every other import also knows the face's span. `look` sees the kernel's surfaces.
inline void expectEveryWay(ScriptedSource& source, std::function<VORNIdentifier(Gk_BiLinMap const&, bool)> const& add,
                           Gk_Span const& standard, double tolerance = 1e-9,
                           std::function<void(surface const&)> const& look = {}) {
    for (Map const& map : maps)
        for (bool const sense : {true, false}) {
            VORNIdentifier const id = add(map.map, sense);
            Gk_Span own = standard;
            own.apply(map.map.inverse());
            auto const place = GeometryReader(source).surface(id).point;
            for (Move const& move : moves)
                for (bool const faceSense : {true, false}) {
                    SCOPED_TRACE(std::string(map.name) + ", " + move.name + (sense ? "" : ", turned round") +
                                 (faceSense ? "" : ", face against it"));
                    auto importer =
                        importerOf(source, id, move.morph, faceSense, faceSense ? new Gk_Span(own) : nullptr);
                    std::vector<QEBposition> border;
                    for (double const u : {standard.u().low(), standard.u().high()})
                        for (double const v : {standard.v().low(), standard.v().high()})
                            border.push_back(Ko_Pt3(place(u, v).Transform(move.morph, false)));
                    int type = VORNSurfaceNone;
                    source.GetSurfaceType(id, type);
                    if (type == VORNSurfaceCone || type == VORNSurfaceTorus)
                        importer.ReachTo(border); // as their faces do
                    EXPECT_EQ(importer.CreateSurface(), VORN_S_OK);
                    std::unique_ptr<surface> const made(importer.GetSurface());
                    expectSurface(importer, faceSense, source, id, move.morph, own, tolerance);
                    if (made && look) look(*made);
                }
        }
}
