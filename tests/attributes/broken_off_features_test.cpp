// Sources that fail, throw or are cancelled while they tell their features, and kernels that run out of memory.
#include <gtest/gtest.h>

#include <stdexcept>

#include "attributes/VORNTolmDocFeatureImporter.h"
#include "platform/connector/option_doc.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/attributes/foreign_features.h"
#include "tests/support/default_options.h"
#include "tests/support/giving_up.h"
#include "tests/support/sample_bodies.h"

namespace {

// Repeats one import and breaks it off at a different point each time. The measure is
// undoable::living(), which must be the same before and after, however the import ended.
class BrokenOffFeaturesTest : public DefaultOptionsTest {
protected:
    using Feature = ForeignFeatures::Feature;

    BrokenOffFeaturesTest() {
        for (VORNOption* const option :
             {Ko_OptionDoc::TransferAttribute, Ko_OptionDoc::TransferLayer, Ko_OptionDoc::TransferSelectionSets})
            option->SetValue(true);
    }
    // An abort that a test has requested must not stay pending for the tests that follow.
    ~BrokenOffFeaturesTest() override { VORNCallbackShared::ClearAbort(); }

    // Two of everything, for two bodies that go with their document. Answers how many features that got.
    int importOnce(std::function<QEBIResult()> const& beforeEach = [] { return VORN_S_OK; }) {
        // Handles release both documents even when an exception leaves DoImport, and the bodies
        // handed to the target go with it.
        VORNDocumentHandle const from(new VORNDocument);
        VORNHandleOf<VORNTolmDocument> const target(new VORNTolmDocument);
        // The groups are nested: outer holds the second part and inner, which in turn holds the
        // first part.
        Feature parts[2], home, away, inner{"", {&parts[0]}}, outer{"", {&parts[1], &inner}}, length, width;
        Feature bolts{"bolts", {&parts[0], &parts[1]}}, nuts{"nuts", {&parts[1]}}, all{"all"}, some{"some", {}, 2};
        Feature size{"size", {&length, &width}}, finish{"finish", {&length}};

        ForeignFeatures source(from);
        source.systems = {&home, &away};
        source.sets = {&bolts, &nuts};
        source.filters = {&all, &some};
        source.groups = {&outer, &inner};
        source.notes = {&size, &finish};
        ENTITY_LIST bodies = list_of({make_point({0, 0, 0}), make_point({1, 0, 0})});
        target->AppendNativeEntityList(&bodies);
        VORNRepLinker* links = nullptr;
        from->GetRepLinker(links, true);
        for (int i = 0; i < 2; ++i) {
            VORNIdentifiers created;
            created.add({bodies[i], nullptr, nullptr, nullptr, {}});
            // Links each foreign part to the body that stands for it in the target.
            links->DeclareLink({{&parts[i], nullptr, &source, nullptr, {}}, created});
        }
        // Set after the setup, so that only questions asked by the import itself are counted or
        // broken off.
        source.beforeEach = beforeEach;

        VORNTolmDocFeatureImporter importer(target);
        importer.DoImport(&source);
        importer.DoPostProcess();
        ENTITY_LIST* entities = nullptr;
        target->GetNativeEntityList(entities);
        // The two bodies were in the list beforehand, so what remains is what the features added.
        return entities->count() - bodies.count();
    }
};

TEST_F(BrokenOffFeaturesTest, NothingIsLeftBehindWhereverTheSourceGivesUp) {
    int questions = 0;
    // An undisturbed run counts the questions, which gives the loop below its range.
    EXPECT_EQ(importOnce([&] { return ++questions, VORN_S_OK; }), 12);
    for (int nth = 1; nth <= questions; ++nth)
        for (GivingUp const& way : waysToGiveUp) {
            SCOPED_TRACE(testing::Message() << "question no. " << nth << ' ' << way.name);
            long const before = undoable::living();
            int asked = 0;
            // For nth = 3 the first two questions pass and the third gives up; if the import goes
            // on after that, later questions pass again.
            auto const act = [&] { return ++asked == nth ? way.act() : VORN_S_OK; };
            // Ways that end everything must come out as VORNStopException. The others have to be
            // absorbed by the import, which then carries on to its end.
            if (way.endsAll)
                EXPECT_THROW(importOnce(act), VORNStopException);
            else
                EXPECT_NO_THROW(importOnce(act));
            EXPECT_EQ(undoable::living(), before);
        }
}

TEST_F(BrokenOffFeaturesTest, NothingIsLeftBehindWheneverTheUserCancels) {
    // Resets the abort state first, so that the polls read below are those of this one import.
    VORNCallbackShared::ClearAbort();
    importOnce();
    long polls = VORNCallbackShared::GetPollCount();
    EXPECT_GE(polls, 12) << "one a feature";
    // The decrement comes before the body: 12 polls give requests from 11 down to 0, and each of
    // them has to end in an abort.
    while (polls-- > 0) {
        long const before = undoable::living();
        VORNCallbackShared::RequestAbort(polls);
        EXPECT_THROW(importOnce(), VORNAbortException);
        EXPECT_EQ(undoable::living(), before);
    }
}

TEST_F(BrokenOffFeaturesTest, NothingIsLeftBehindWhereverMemoryEnds) {
    bool hasEnded = true;
    // How many allocations an import makes is not known beforehand, so the failure moves on by one
    // each time until a run finishes without reaching it.
    for (int nth = 1; hasEnded; ++nth) {
        SCOPED_TRACE(testing::Message() << "allocation no. " << nth);
        long const before = undoable::living();
        kernel_test_plan plan;
        hasEnded = false;
        auto const planOnce = [&, isPlanned = false]() mutable { // the bodies are made by then
            // Only the first question sets up the failure; later ones leave the running plan as it
            // is.
            if (!std::exchange(isPlanned, true))
                plan.act(
                    "tolm_allocate", [&] { hasEnded = true, throw std::bad_alloc(); }, nth);
            return VORN_S_OK;
        };
        try {
            importOnce(planOnce);
            // Getting here means the import returned normally, which is allowed only if the
            // planned failure never struck. Otherwise the std::bad_alloc has to arrive as a
            // VORNAllocException.
            EXPECT_FALSE(hasEnded);
        } catch (VORNAllocException const&) {
        }
        EXPECT_EQ(undoable::living(), before);
    }
}

} // namespace
