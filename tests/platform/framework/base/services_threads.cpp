/*
 * Lets four threads work on one option, one shared handle, the event stream and the error reports
 * at once, and checks that no count gets lost. Each thread finishes its rounds before it starts to
 * poll for the abort that ends it.
 */
#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/options.h"
#include "platform/framework/base/reference.h"
#include "tests/support/testing.h"

TEST(BaseThreads, ShareEventsOptionsHandlesAndTheCancellation) {
    vornResetBase();
    constexpr int workers = 4, rounds = 500;
    VORNOption* const option = VORNInternalOptionManager::SetOption("/XTolm/TrimFace", "text 0");
    VORNHandleOf<VORNReferenceCount> const shared(new VORNReferenceCount);
    VORNEventRecorder recorder;
    {
        std::vector<std::jthread> threads;
        for (int worker = 0; worker < workers; ++worker)
            threads.emplace_back([&, worker] {
                for (int i = 0; i < rounds; ++i) {
                    VORNHandleOf<VORNReferenceCount> const mine = shared;
                    // Each worker writes its own letter, thirty times over, while the others read
                    // and replace the same text.
                    option->SetValue(std::string(30, 'a' + worker).c_str());
                    VORNValue value;
                    VORNInternalOptionManager::GetOption("/XTolm/TrimFace")->GetValue(value);
                    VORNStartTranslateEntityEvent::Fire("Face", "BRep", i);
                    Gk_ErrMgr::doAssert("ko_edgeutl", i);
                }
                // An exception that leaves a thread's function ends the whole process, so the
                // abort has to be caught in here.
                try {
                    for (;;) Gk_ErrMgr::checkAbort();
                } catch (VORNAbortException const&) {
                }
            });
        VORNCallbackShared::RequestAbort(1000); // without it, the threads would poll for ever
    }
    // The threads were joined at the end of the block, so the totals are final: 4 * 500 = 2000.
    EXPECT_EQ(recorder.GetLines().size(), workers * rounds);
    EXPECT_EQ(Gk_ErrMgr::GetReportCount(), workers * rounds);
    EXPECT_EQ(shared->GetReferenceCount(), 1);
    VORNInternalOptionManager::RemoveOption("/XTolm/TrimFace");
    vornResetBase();
}
