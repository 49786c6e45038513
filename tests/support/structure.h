/*
 * Sums up a body for comparison in tests: its topology as text, its area, volume and box as
 * numbers. The text comes from one walk from lumps down to coedges, then over the wires of the
 * body itself. Both lists last for the whole walk, so an edge or vertex shared by several faces
 * keeps its number.
 */
#pragma once

#include <gtest/gtest.h>

#include <sstream>
#include <string>

#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/support/sample_bodies.h"

// What a body is made of and how that hangs together, a line a part: bodies of one structure give one text. Edges and
// vertices are numbered as a walk meets them. Wires show no senses: their edges run as they like.
inline std::string structureOf(BODY* body) {
    std::ostringstream text;
    ENTITY_LIST vertices, edges;
    auto const use = [&](COEDGE const* coedge) {
        // Has to be asked before the edge is added below, or no edge would ever be new.
        bool const isNew = edges.lookup(coedge->edge()) < 0;
        int const start = vertices.add(coedge->edge()->start()), end = vertices.add(coedge->edge()->end());
        // The first use of an edge also names its vertices: " +0(0,1)" in one loop, then " -0"
        // where the next runs against it. A closed edge shows one vertex twice, as in "(0,0)".
        text << (!coedge->loop() ? " " : coedge->sense() ? " -" : " +") << edges.add(coedge->edge());
        if (isNew) text << '(' << start << ',' << end << ')';
    };
    auto const wires = [&](WIRE* first) {
        for (WIRE* const wire : detail::chain(first)) {
            text << "wire";
            for (COEDGE const* const coedge : detail::ring(wire)) use(coedge);
            text << '\n';
        }
    };
    for (LUMP* const lump : detail::chain(body->lump())) {
        text << "lump\n";
        for (SHELL* const shell : detail::chain(lump->shell())) {
            text << " shell\n";
            for (FACE* const face : detail::chain(shell->face())) {
                text << "  face" << (face->sides() ? " of a sheet" : "") << '\n';
                for (LOOP* const loop : detail::chain(face->loop())) {
                    text << "   loop";
                    for (COEDGE const* const coedge : detail::ring(loop)) use(coedge);
                    text << '\n';
                }
            }
            wires(shell->wire());
        }
    }
    wires(body->wire());
    return text.str();
}

inline double areaOf(ENTITY* entity) {
    double area = 0, accuracy = 0;
    // The area is worked out to a requested 1e-5, so compare it with a tolerance; the accuracy
    // reported back is dropped.
    api_ent_area(entity, 1e-5, area, accuracy);
    return area;
}

inline double volumeOf(BODY* body) { return detail::enclosed_volume(body, 1e-6); }

inline std::pair<QEBposition, QEBposition> boxOf(ENTITY* entity) {
    std::pair<QEBposition, QEBposition> box;
    api_get_entity_box(list_of({entity}), nullptr, box.first, box.second);
    return box;
}
