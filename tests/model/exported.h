/*
 * Gives tests a document with a prepared exporter and a way to visit all that the exporter tells
 * about a body. Exported makes the document, then the exporter, then runs the preprocessing;
 * body() yields the identifier from which walk() starts. The walk uses nothing but the exporter's
 * own queries, descending through lumps, free shells, wires and acorns in that order.
 */
#pragma once

#include <functional>
#include <initializer_list>

#include "platform/connector/tolm_document.h"
#include "platform/framework/documents/brep_exporter.h"

#include "model/VORNTolmBRepExporter.h"
#include "tests/support/sample_bodies.h"

// A document and its body exporter, made and prepared as a host does it.
struct Exported {
    explicit Exported(std::initializer_list<ENTITY*> entities) : document(new VORNTolmDocument(list_of(entities)))
    {
        VORNBRepExporter* made = nullptr;
        VORNCreateTolmBRepExporter(document, &made);
        // The cast is not checked at run time. It holds as long as VORNCreateTolmBRepExporter
        // makes a VORNTolmBRepExporter.
        exporter = VORNHandleOf<VORNTolmBRepExporter>(static_cast<VORNTolmBRepExporter*>(made));
        // The result is kept rather than checked, so that a test can also expect a failure.
        prepared = exporter->DoPreProcess();
    }

    VORNIdentifier body(int i = 0) const
    {
        // The status of the query is not passed on, so the index has to be one that exists.
        VORNIdentifier found;
        exporter->GetBodyAt(i, found);
        return found;
    }

    // Members are destroyed in reverse order, so the exporter's handle goes before the document's.
    VORNHandleOf<VORNTolmDocument>     document;
    VORNHandleOf<VORNTolmBRepExporter> exporter;
    QEBIResult                         prepared;
};

// Calls `visit` with the identifier of everything below a body, each as often as the walk meets it.
inline void walk(VORNBRepExporter& exporter, VORNIdentifier const& body, std::function<void(VORNIdentifier const&)> const& visit)
{
    using Id = VORNIdentifier;
    // Shared edges are not filtered. A cube has 12 edges but 24 coedges, so this runs 24 times and
    // visits vertices 48 times. An end without a vertex is left out.
    auto const edge = [&](Id const& id) {
        visit(id);
        Id start, end;
        if (exporter.GetEdgeStartVertex(id, start).IsSuccess()) visit(start);
        if (exporter.GetEdgeEndVertex(id, end).IsSuccess()) visit(end);
    };
    auto const shell = [&](Id const& id) {
        visit(id);
        // Counts start at 0, so a query that fails without writing its result makes the loop below
        // run zero times.
        int faces = 0;
        exporter.GetNumberOfFacesFromShell(id, faces);
        for (int f = 0; f < faces; ++f) {
            Id face;
            exporter.GetFaceFromShellAt(id, f, face);
            visit(face);
            int loops = 0;
            exporter.GetNumberOfLoopsFromFace(face, loops);
            for (int l = 0; l < loops; ++l) {
                Id loop;
                exporter.GetLoopFromFaceAt(face, l, loop);
                visit(loop);
                int coedges = 0;
                exporter.GetNumberOfCoedgesFromLoop(loop, coedges);
                for (int c = 0; c < coedges; ++c) {
                    Id coedge, used;
                    exporter.GetCoedgeFromLoopAt(loop, c, coedge);
                    visit(coedge);
                    exporter.GetEdgeFromCoedge(coedge, used);
                    edge(used);
                }
            }
        }
    };

    int lumps = 0, sheets = 0, wires = 0, points = 0;
    exporter.GetNumberOfLumpsFromBody(body, lumps);
    for (int i = 0; i < lumps; ++i) {
        Id lump, volume;
        exporter.GetLumpFromBodyAt(body, i, lump);
        visit(lump);
        // No count is asked for: the walk takes the volume at index 0 of each lump.
        exporter.GetVolumeFromLumpAt(lump, 0, volume);
        visit(volume);
        int shells = 0;
        exporter.GetNumberOfShellsFromVolume(volume, shells);
        for (int s = 0; s < shells; ++s) {
            Id found;
            exporter.GetShellFromVolumeAt(volume, s, found);
            shell(found);
        }
    }
    // These shells hang on the body directly and belong to no volume, but go down the same path
    // from here.
    exporter.GetNumberOfShellsFromBody(body, sheets);
    for (int i = 0; i < sheets; ++i) {
        Id found;
        exporter.GetShellFromBodyAt(body, i, found);
        shell(found);
    }
    exporter.GetNumberOfWiresFromBody(body, wires);
    for (int i = 0; i < wires; ++i) {
        Id wire;
        exporter.GetWireFromBodyAt(body, i, wire);
        visit(wire);
        int edges = 0;
        exporter.GetNumberOfEdgesFromWire(wire, edges);
        for (int e = 0; e < edges; ++e) {
            Id found;
            exporter.GetEdgeFromWireAt(wire, e, found);
            // Edges of a wire are reached without loops or coedges.
            edge(found);
        }
    }
    exporter.GetNumberOfAcornsFromBody(body, points);
    for (int i = 0; i < points; ++i) {
        Id acorn, vertex;
        exporter.GetAcornFromBodyAt(body, i, acorn);
        visit(acorn);
        int first = 0;
        exporter.GetVertexFromAcornAt(acorn, first, vertex);
        visit(vertex);
    }
}
