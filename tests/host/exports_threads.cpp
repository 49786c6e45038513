// A host may export several documents at once, each on a thread of its own.
#include <gtest/gtest.h>

#include <numeric>
#include <thread>
#include <vector>

#include "platform/framework/documents/geometry_exporter.h"
#include "tests/host/exported_document.h"
#include "tests/support/brep_reader.h"
#include "tests/support/sample_bodies.h"

namespace {

using Ids = VORNBRepExporter;
using Id = VORNIdentifier;

// A point of each face and of each edge round it, as the importer of one document gets them.
std::vector<double> pointsOf(ENTITY_LIST const& bodies) {
    // Each call has a document and an exporter of its own, so threads share none of these.
    ExportedDocument const document(bodies);
    Ids& exporter = *document;
    VORNGeometryExporter* geometry = nullptr;
    exporter.GetGeometryExporter(geometry);
    std::vector<double> points;
    double point[3], direction[3], u[2], v[2];
    Id id, edge;
    auto const readShell = [&](Id const& shell) {
        for (Id const& face : parts(exporter, shell, &Ids::GetNumberOfFacesFromShell, &Ids::GetFaceFromShellAt)) {
            exporter.GetFaceSpan(face, u, v);
            exporter.GetFaceSurface(face, id);
            // The middle of the face's span serves as its point: a span of 0 to 4 is read at 2.
            // For a face with holes it may lie outside the boundary, which does not matter here.
            geometry->EvaluateSurface(id, std::midpoint(u[0], u[1]), std::midpoint(v[0], v[1]), point, direction);
            points.insert(points.end(), point, point + 3);
            for (Id const& loop : parts(exporter, face, &Ids::GetNumberOfLoopsFromFace, &Ids::GetLoopFromFaceAt))
                for (Id const& coedge :
                     parts(exporter, loop, &Ids::GetNumberOfCoedgesFromLoop, &Ids::GetCoedgeFromLoopAt)) {
                    // An edge is met once for each coedge, so an edge between two faces adds its
                    // point twice.
                    exporter.GetEdgeFromCoedge(coedge, edge);
                    exporter.GetEdgeCurve(edge, id);
                    // A fixed parameter of the curve, not the middle of the edge. It only has to
                    // be the same in every run.
                    geometry->EvaluateCurve(id, 0.5, point, direction);
                    points.insert(points.end(), point, point + 3);
                }
        }
    };
    // Solids are reached through their lumps and sheets straight from the body; leaving out either
    // walk would miss those shells.
    for (int i = 0; i < bodies.count(); ++i) {
        Id const body = document.body(i);
        for (Id const& lump : parts(exporter, body, &Ids::GetNumberOfLumpsFromBody, &Ids::GetLumpFromBodyAt))
            for (Id const& shell : parts(exporter, lump, &Ids::GetNumberOfShellsFromVolume, &Ids::GetShellFromVolumeAt))
                readShell(shell);
        for (Id const& shell : parts(exporter, body, &Ids::GetNumberOfShellsFromBody, &Ids::GetShellFromBodyAt))
            readShell(shell);
        // Closes what document.body() began, and comes only after the last question about this
        // body.
        exporter.PostProcessBody(body);
    }
    return points;
}

} // namespace

TEST(ExportsThreads, GiveWhatOneAfterTheOtherGives) {
    // Four separate sets of the same bodies, so that no two threads touch one entity.
    std::vector<ENTITY_LIST> models(4);
    for (ENTITY_LIST& bodies : models)
        for (sample_body const& sample : sample_bodies()) bodies.add(sample.make());
    std::vector<std::vector<double>> found(models.size());
    {
        std::vector<std::jthread> threads;
        for (std::size_t i = 0; i < models.size(); ++i)
            threads.emplace_back([&found, &models, i] { found[i] = pointsOf(models[i]); });
    }
    // The run on its own comes after the threads are joined, so anything set up on first use is
    // set up while they compete.
    std::vector<double> const expected = pointsOf(models[0]);
    // Keeps the comparison below from passing on empty lists.
    EXPECT_GT(expected.size(), 500u);
    // The numbers must be equal bit for bit in value, with no tolerance, and in the same order.
    for (std::vector<double> const& points : found) EXPECT_EQ(points, expected);
}
