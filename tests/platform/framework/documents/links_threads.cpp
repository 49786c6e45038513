/*
 * Runs link creation and entity replacement against one document's table at the same time and then
 * checks that no link was lost or mixed up. The main thread links 2000 sources in two halves,
 * while a second thread replaces the targets of the first half and reports the end of
 * post-processing.
 */
#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "platform/framework/documents/converter.h"
#include "platform/framework/documents/links.h"

// Bodies are repaired on threads of the pool while the next document is translated into the same tables.
TEST(LinkThreads, ReplaceEntitiesWhileOthersAreLinked) {
    constexpr int count = 2000;
    std::vector<char> sources(count), targets(count), repaired(count);
    VORNExportRepresentation exporter(nullptr);
    VORNDocumentHandle const document(new VORNDocument), target(new VORNDocument);
    VORNConverter context;
    context.Begin(document, target);
    auto const created = [](char& entity) { return VORNIdentifier(&entity, "", nullptr, "ENTITY", {}); };
    auto const link = [&](int from, int to) {
        for (int i = from; i < to; ++i) {
            auto const at = static_cast<std::size_t>(i);
            VORNIdentifier const source(&sources[at], "", &exporter, "FACE", {});
            VORNEndTranslateEntityEvent::Fire(VORN_S_OK, source, created(targets[at]));
        }
    };
    // The first half has to be linked before the thread starts, or a replacement could come before
    // the link it should change.
    link(0, count / 2);
    std::thread repair([&] {
        for (std::size_t i = 0; i < count / 2; ++i) {
            VORNEndProcessEntityEvent::Fire(VORN_S_OK, created(targets[i]), created(repaired[i]), true, false);
        }
        VORNRepLinker* table = nullptr;
        if (document->GetRepLinker(table, false).IsSuccess()) table->NotifyPostProcessed();
    });
    link(count / 2, count);
    // The thread uses locals by reference and still writes to the table, so it must be done before
    // the links are read.
    repair.join();

    VORNRepLinker* table = nullptr;
    ASSERT_EQ(document->GetRepLinker(table, false), VORN_S_OK);
    ASSERT_EQ(table->GetNumberOfLinks(), count);
    EXPECT_EQ(table->GetPostProcessedCount(), 1);
    for (int i = 0; i < count; ++i) {
        auto const at = static_cast<std::size_t>(i);
        // One thread fired the translations in order, so link i belongs to source i: 0 to 999 must
        // lead to repaired entities, 1000 to 1999 to the original targets.
        EXPECT_EQ(table->GetLinkAt(i).targets[0].GetNativeEntity(), i < count / 2 ? &repaired[at] : &targets[at]);
    }
}
