/*
 * Prepares, walks and releases bodies on four threads at once, fifty rounds each, to show that
 * exporters do not disturb one another's faces.
 */
#include <gtest/gtest.h>

#include <string>
#include <thread>
#include <vector>

#include "tests/body_export/exported.h"

// Each new exporter empties the topology caches that all of them share.
TEST(ExporterThreadsTest, BodiesAreExportedSideBySide) {
    std::vector<std::jthread> hosts;
    // Each thread owns its grid; the jthreads join when the vector is destroyed.
    for (int i = 0; i < 4; ++i)
        hosts.emplace_back([body = make_grid(20)] {
            for (int round = 0; round < 50; ++round) {
                Exported const source({body});
                source.exporter->PreProcessBody(source.body());
                int faces = 0;
                walk(*source.exporter, source.body(),
                     [&](VORNIdentifier const& id) { faces += std::string(id.GetClassName()) == "Ko_FaceTag"; });
                EXPECT_EQ(faces, 20);
                source.exporter->PostProcessBody(source.body());
            }
        });
}
