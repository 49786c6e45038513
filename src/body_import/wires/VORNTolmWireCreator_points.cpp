// Free vertices, as point bodies or as polylines.

#include "body_import/wires/VORNTolmWireCreator.h"

#include "body_import/VORNTolmBRepImporter.h"
#include "body_import/entity_making.h"
#include "body_import/ko_entitytransfer.h"
#include "body_import/source_walk.h"
#include "foundation/conversions.h"
#include "foundation/options.h"
#include "model/ko_bodytag.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/runtime/blocks.h"

using Id = VORNIdentifier;

namespace {

// A point of the source, in its own units.
struct SourcePoint {
    Id vertex;
    // For the polylines this is read with an empty morph, so it stays untransformed until the
    // vertex is made.
    QEBposition place;
};

// False: the source doesn't tell where it lies, and the host hears of it.
bool readVertex(VORNBRepExporter& source, VORNGeometryExporter& geometry, Id const& vertex, VORNMorph3D const& morph,
                QEBposition& place) {
    Id point;
    source.GetVertexPoint(vertex, point);
    // The morph passed in decides the units of `place`: ImportFreeVertices gives the importer's
    // and can use the result at once, the polylines give an empty one and transform later.
    if (readPoint(geometry, point, morph, place)) return true;
    VORNWarningEvent::Fire("A point without a place is left out");
    return false;
}

} // namespace

Ko_CocoonTagHandle VORNTolmWireCreator::ImportFreeVertices(Id const& body) {
    VORNBRepExporter* const source = GetBRep();
    if (!source) return {};
    if (optionValue(Ko_OptionDoc::PsetToPolyline)) {
        bool const isSet = Ko_EntityTransfer(GetAttributeExporter()).isOfPointSet(body);
        // With the option on, a body that is no point set gives an empty container, which is not
        // the empty handle of a failure.
        return isSet ? ImportFreeVerticesAsPolylines(body) : Ko_CocoonTagHandle(new Ko_CocoonTag);
    }
    VORNGeometryExporter* const geometry = geometryOf(*source);
    if (!geometry) return {};

    Gk_ObsWraper vertexObserver = Ko_EntityTransfer::fetchObserver(GetImportContext(), "WireVertex");
    Gk_ObsWraper bodyObserver = Ko_EntityTransfer::fetchObserver(GetImportContext(), "WireBody");
    // Then the vertex gets the body's layers itself.
    bool const becomesVertex = optionValue(Ko_OptionDoc::OutputAcornBodyAsVERTEX);
    return gather([&] {
        forEachPart(*source, SourceParts::acornsOfBody, body, [&](Id const& acorn) {
            // The identifier is taken by value because TransferAttribute wants one that it may
            // change.
            forEachPart(*source, SourceParts::verticesOfAcorn, acorn, [&](Id id) {
                QEBposition place;
                VERTEX* vertex = nullptr;
                BODY* made = nullptr;
                if (readVertex(*source, *geometry, id, GetMorph(), place)) {
                    // `vertex` is set inside the block and may hold a value even though the making
                    // failed, so only `made` tells whether either can be used.
                    all_or_nothing([&] { made = makePointBody(vertex = new VERTEX(new APOINT(place))); });
                    if (!made) VORNWarningEvent::Fire("A point could not be made and is left out");
                }
                // Reached after a place that can't be read or a body that can't be made; both have
                // been reported by now. The source's geometry is still released, and the walk goes
                // on with the next point.
                if (!made) {
                    source->ReleaseGeometryOfTopology(id, SourceTopology::Vertex);
                    return;
                }
                cocoon_->insertSolids(Ko_BodyTag::of(made));
                vertexObserver.setEntityCallback(id.GetNativeEntity(), vertex);
                TransferAttribute(vertex, id, body);
                // Either the vertex or the body gets the body's layers here: TransferAttribute has
                // put them on the vertex under the same option.
                finishPoints(made, body, bodyObserver, !becomesVertex);
            });
        });
    });
}

namespace {

// One open line through the points. Those that lie together become one vertex, and so may all.
struct Polyline {
    VORNDynamicArray<EDGE*> edges;
    std::vector<std::pair<VERTEX*, Id>> vertices;

    // Points at 0, 5, 5 and 9 on an axis give the vertices 0, 5 and 9 and two edges. The first
    // point is compared with itself and so only sets `last`. The second 5 lies on the last vertex
    // and is skipped, without an entry in `vertices`. Gaps are measured before the morph is
    // applied.
    Polyline(std::vector<SourcePoint> const& points, VORNMorph3D const& morph) : morph_(morph) {
        if (points.empty()) return;
        SourcePoint last = points[0];
        for (SourcePoint const& point : points) {
            if ((point.place - last.place).len() >= QEBresabs) {
                // The first vertex waits until a second place is known. Until then `last` moves on
                // with each coinciding point, so of several at the start the last one lends its
                // identifier.
                if (vertices.empty()) addVertex(last);
                addLineTo(point);
            } else if (!vertices.empty())
                continue;
            last = point;
        }
        // No two neighbours lay apart, so the line shrinks to one vertex with a point edge.
        if (edges.count() == 0) edges.add(makePointCoedge(addVertex(last))->edge());
    }

private:
    // The only place where the morph is applied. The entry in `vertices` pairs the vertex with its
    // source identifier for the attributes later.
    VERTEX* addVertex(SourcePoint const& point) {
        VORNPoint3D const place = Ko_Pt3(point.place);
        vertices.emplace_back(new VERTEX(new APOINT(Ko_Pt3(VORNPoint3D(place).Transform(morph_, false)))),
                              point.vertex);
        return vertices.back().first;
    }
    // Needs a vertex to start from, which the constructor has added by then. Direction and length
    // come from the transformed vertices: from (0, 0, 0) to (3, 4, 0) the direction is (0.6, 0.8,
    // 0) and the interval runs from 0 to 5.
    void addLineTo(SourcePoint const& point) {
        VERTEX* const start = vertices.back().first;
        VERTEX* const end = addVertex(point);
        QEBposition const from = start->geometry()->coords();
        QEBvector const way = end->geometry()->coords() - from;
        EDGE* const edge =
            new EDGE(start, end, make_curve(straight(from, normalise(way))), 0, 9, QEBinterval(0.0, way.len()));
        new COEDGE(edge, 0); // the edge's
        edges.add(edge);
    }

    // Only a reference: the caller's morph must outlive the polyline.
    VORNMorph3D const& morph_;
};

} // namespace

Ko_CocoonTagHandle VORNTolmWireCreator::ImportFreeVerticesAsPolylines(Id const& body) {
    VORNBRepExporter* const source = GetBRep();
    VORNGeometryExporter* const geometry = source ? geometryOf(*source) : nullptr;
    if (!geometry) return {};
    Gk_ObsWraper observer = Ko_EntityTransfer::fetchObserver(GetImportContext(), "WireBody");
    VORNMorph3D const morph = GetMorph();
    return gather([&] {
        forEachPart(*source, SourceParts::acornsOfBody, body, [&](Id const& acorn) {
            std::vector<SourcePoint> points;
            forEachPart(*source, SourceParts::verticesOfAcorn, acorn, [&](Id const& vertex) {
                SourcePoint point{vertex, {}};
                if (readVertex(*source, *geometry, vertex, {}, point.place)) points.push_back(point);
            });
            // Declared outside the block because the polyline is gone when the attributes are
            // transferred.
            std::vector<std::pair<VERTEX*, Id>> vertices;
            BODY* made = nullptr;
            all_or_nothing([&] {
                Polyline line(points, morph);
                vertices = std::move(line.vertices);
                made = bodyOf(ConstructWire(line.edges, true));
            });
            cocoon_->insertSolids(Ko_BodyTag::of(made));
            for (auto& [vertex, id] : vertices) TransferAttribute(vertex, id, body);
            finishPoints(made, body, observer, true);
        });
    });
}

WIRE* VORNTolmWireCreator::ConstructWire(VORNDynamicArray<EDGE*> const& edges, bool) {
    if (edges.count() == 0) return nullptr;
    std::vector<COEDGE*> coedges;
    // The order of the edges is kept, as each one ends at the vertex where the next one starts.
    for (EDGE* const edge : edges) coedges.push_back(edge->coedge());
    WIRE* const wire = new WIRE;
    detail::link_wire(coedges, wire);
    return wire;
}

void VORNTolmWireCreator::TransferAttribute(VERTEX* created, Id& vertex, Id const& body) {
    Ko_EntityTransfer const transfer(GetAttributeExporter());
    transfer.transferAttributes(created, vertex);
    if (optionValue(Ko_OptionDoc::TransferAttribute)) TransferAliasAttributes(vertex, created);
    Ko_EntityTransfer::report(vertex, created, VORNBRepExporter::VORNBRepTypeVertex);
    transfer.transferNames(created, vertex, Ko_EntityTransfer::Vertices);
    if (VORNTolmBRepImporter* const importer = GetBRepImporter()) {
        importer->TransferLayers(created, vertex, GetAttributeExporter());
        // Added to the vertex's own layers. Polylines come through here as well, and their body
        // gets its layers besides.
        if (optionValue(Ko_OptionDoc::OutputAcornBodyAsVERTEX))
            importer->TransferLayers(created, body, GetAttributeExporter());
    }
    // Comes last, when everything that is read through the identifier has been transferred.
    if (GetBRep()) GetBRep()->ReleaseGeometryOfTopology(vertex, SourceTopology::Vertex);
}

void VORNTolmWireCreator::finishPoints(BODY* made, Id const& source, Gk_ObsWraper& observer, bool withLayers) {
    if (optionValue(Ko_OptionDoc::TransferAttribute)) TransferAliasAttributes(source, made);
    finishBody(made, source, observer, withLayers);
    // The point set goes on after the general attributes, for single points and polylines alike.
    Ko_EntityTransfer(GetAttributeExporter()).transferPointSet(made, source);
}
