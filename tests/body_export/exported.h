/*
 * Prepares a document for export and walks the topology that the exporter answers with. Exported
 * makes the document, gets its exporter from the factory and prepares it in the constructor, so a
 * test can ask at once and finds the result of the preparation in `prepared`. walk() goes down
 * from one body by its lumps, shells, wires and acorns and calls the visitor on the way, an entity
 * before its parts.
 */
#pragma once

#include <functional>
#include <initializer_list>

#include "platform/connector/tolm_document.h"
#include "platform/framework/documents/brep_exporter.h"

#include "body_export/VORNTolmBRepExporter.h"
#include "tests/support/brep_reader.h"
#include "tests/support/sample_bodies.h"

// A document and its body exporter, made and prepared as a host does it.
struct Exported {
    explicit Exported(std::initializer_list<ENTITY*> entities) : document(new VORNTolmDocument(list_of(entities)))
    {
        VORNBRepExporter* made = nullptr;
        VORNCreateTolmBRepExporter(document, &made);
        exporter = VORNHandleOf<VORNTolmBRepExporter>(static_cast<VORNTolmBRepExporter*>(made));
        prepared = exporter->DoPreProcess();
    }

    // `i` counts from 0 and must be below the number of bodies, as the result of GetBodyAt() is
    // not looked at.
    VORNIdentifier body(int i = 0) const
    {
        VORNIdentifier found;
        exporter->GetBodyAt(i, found);
        return found;
    }

    // Stands before the exporter because members are destroyed in reverse order, so the exporter
    // goes first.
    VORNHandleOf<VORNTolmDocument>     document;
    VORNHandleOf<VORNTolmBRepExporter> exporter;
    QEBIResult                         prepared;
};

// Calls `visit` with the identifier of everything below a body, each as often as the walk meets it.
inline void walk(VORNBRepExporter& exporter, VORNIdentifier const& body, std::function<void(VORNIdentifier const&)> const& visit)
{
    using Id  = VORNIdentifier;
    using Ids = VORNBRepExporter;
    auto const each = [&](Id const& owner, auto count, auto at, auto const& next) {
        for (Id const& part : parts(exporter, owner, count, at)) {
            visit(part);
            next(part);
        }
    };
    auto const nothing = [](Id const&) {};
    // A vertex is visited when the exporter has one for that end, and one that serves as both ends
    // is visited twice.
    auto const ends = [&](Id const& edge) {
        Id start, end;
        if (exporter.GetEdgeStartVertex(edge, start).IsSuccess()) visit(start);
        if (exporter.GetEdgeEndVertex(edge, end).IsSuccess()) visit(end);
    };
    // Two faces that share an edge reach it through a coedge each, so it and its ends are visited
    // from either side.
    auto const edge = [&](Id const& coedge) {
        Id used;
        exporter.GetEdgeFromCoedge(coedge, used);
        visit(used);
        ends(used);
    };
    // From here up each step names the one below it, so the order of these lambdas cannot change.
    auto const coedges = [&](Id const& loop) { each(loop, &Ids::GetNumberOfCoedgesFromLoop, &Ids::GetCoedgeFromLoopAt, edge); };
    auto const loops = [&](Id const& face) { each(face, &Ids::GetNumberOfLoopsFromFace, &Ids::GetLoopFromFaceAt, coedges); };
    auto const faces = [&](Id const& shell) { each(shell, &Ids::GetNumberOfFacesFromShell, &Ids::GetFaceFromShellAt, loops); };
    auto const shells = [&](Id const& volume) { each(volume, &Ids::GetNumberOfShellsFromVolume, &Ids::GetShellFromVolumeAt, faces); };
    auto const volumes = [&](Id const& lump) { each(lump, &Ids::GetNumberOfVolumesFromLump, &Ids::GetVolumeFromLumpAt, shells); };
    auto const edges = [&](Id const& wire) { each(wire, &Ids::GetNumberOfEdgesFromWire, &Ids::GetEdgeFromWireAt, ends); };
    auto const vertices = [&](Id const& point) { each(point, &Ids::GetNumberOfVerticesFromAcorn, &Ids::GetVertexFromAcornAt, nothing); };

    each(body, &Ids::GetNumberOfLumpsFromBody, &Ids::GetLumpFromBodyAt, volumes);
    each(body, &Ids::GetNumberOfShellsFromBody, &Ids::GetShellFromBodyAt, faces);
    each(body, &Ids::GetNumberOfWiresFromBody, &Ids::GetWireFromBodyAt, edges);
    each(body, &Ids::GetNumberOfAcornsFromBody, &Ids::GetAcornFromBodyAt, vertices);
}
