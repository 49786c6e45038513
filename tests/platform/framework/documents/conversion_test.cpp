/*
 * Runs the converter between two made-up formats whose exporters and importers only write their
 * steps into a log and answer as a test tells them to. A test scripts a step by its name, converts
 * one empty document into another and compares the log, the result and what is left in the
 * process-wide options and units. The first tests take single conversions through success, failure
 * and cancellation. The batch tests use several converters that hold back their features until the
 * batch ends. The fixture resets the shared registries before and after each test.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/framework/documents/conversion.h"
#include "platform/framework/documents/converter.h"
#include "platform/framework/documents/document_features.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/runtime/scope.h"
#include "tests/support/testing.h"

namespace {

using Step = std::function<QEBIResult()>;

// What happened, in order, and what is to happen at a step: "BRep DoImport", "Assembly DoPreProcess".
struct Script {
    std::vector<std::string> log;
    std::map<std::string, Step> steps;

    QEBIResult at(std::string const& step, QEBIResult usual = VORN_S_OK) {
        // The step is logged before it acts, so one that throws still shows up in the log.
        log.push_back(step);
        auto const found = steps.find(step);
        // A step that nobody scripted answers with the usual result, so a test names only the
        // steps it cares about.
        return found == steps.end() ? usual : found->second();
    }
    // Leaves the log empty, so the next check sees only what happened since this one.
    std::vector<std::string> take() { return std::exchange(log, {}); }
};

// A representation whose steps go through the script, its end too.
template <class Side>
class Scripted : public Side {
public:
    Scripted(Script& script, VORNRepType const& type, VORNDocument* document)
        : Side(document), script_(script), type_(type) {}
    // The destructor logs as well, which lets the tests check when and in what order
    // representations are released.
    ~Scripted() override { script_.log.push_back("~" + name(Side::IsExporter() ? "exporter" : "importer")); }

    VORNRepType const& GetType() const override { return type_; }

protected:
    QEBIResult at(char const* step) { return script_.at(name(step)); }

private:
    std::string name(char const* step) const { return std::string(type_.GetName()) + ' ' + step; }
    // Held by reference and still written to by the destructor, so the script must outlive each
    // representation. As a member of the fixture it outlives the converters and documents that are
    // local to a test.
    Script& script_;
    VORNRepType const& type_;
};

class ScriptedExporter : public Scripted<VORNExportRepresentation> {
public:
    using Scripted::Scripted;
    // An exporter can ask for options on the importer's side. This one turns up as
    // "/Record/Required" while the import runs.
    QEBIResult GetRequiredOptions(VORNOptions& options) override { return options.AddOption("Required", 5); }
    QEBIResult DoPreProcess() override { return at("DoPreProcess"); }
};

class RecordingImporter : public Scripted<VORNImportRepresentation> {
public:
    using Scripted::Scripted;
    QEBIResult DoImport(VORNExportRepresentation*) override { return at("DoImport"); }
    QEBIResult DoPostProcess() override { return at("DoPostProcess"); }
};

// A scripted source format, "Script", and a target format that records, "Record".
struct Conversion : testing::Test {
    // Translators and options are shared by the whole process, so whatever an earlier test left
    // there is cleared first.
    Conversion() {
        vornResetBase();
        VORNTranslators::Clear();
        VORNTranslator script{}, record{};
        script.name = "Script";
        record.name = "Record";
        for (VORNRepType const* type : {&VornAssembly, &VornBRep, &VornDocumentFeature}) {
            // The type is captured by value, because the loop variable is gone by the time the
            // factory is called. The log is reached through the fixture.
            script.exporters[type->GetName()] = [this, type](VORNDocument* d) {
                return new ScriptedExporter(run, *type, d);
            };
            record.importers[type->GetName()] = [this, type](VORNDocument* d) {
                return new RecordingImporter(run, *type, d);
            };
        }
        // "Script" now exports bodies and features but no assemblies, while "Record" could still
        // import them. Only a document that brings its own exporter gets the assembly steps to
        // run.
        script.exporters.erase("Assembly");
        // A setting that the source format makes for whichever importer follows, seen as
        // "/Record/FromSource" during the conversion.
        script.importerSettings.AddOption("FromSource", true);
        VORNTranslators::Register(script);
        VORNTranslators::Register(record);
    }
    ~Conversion() override {
        // The registered factories hold a pointer to this fixture, so they must be gone before it
        // is.
        VORNTranslators::Clear();
        vornResetBase();
    }

    static QEBIDocument document(char const* translator) {
        VORNDocumentHandle const made(new VORNDocument);
        made->SetTranslatorName(translator);
        return QEBIDocument(made);
    }
    // Every call makes two new documents, but the context belongs to the caller and can outlive
    // the call. The batch tests need that, since their contexts keep work for later.
    QEBIResult convert(VORNConverter& context, QEBIOptions const& options = {}) {
        QEBIConverter converter(&context);
        converter.AppendOptions(options);
        return converter.Convert(document("Script"), document("Record"));
    }
    static int option(char const* path) {
        return VORNOptionUtils::GetIntValue(VORNInternalOptionManager::GetOption(path));
    }

    Script run;
    using Log = std::vector<std::string>;
};

TEST_F(Conversion, RunsTypeByTypeAndReleasesTheLastFirst) {
    VORNConverter context;
    EXPECT_EQ(convert(context), VORN_S_OK);
    // Each type goes through all three steps before the next type starts. Nothing is released
    // until the last type is done, and then in reverse order, each importer before its exporter.
    EXPECT_EQ(run.take(),
              (Log{"BRep DoPreProcess", "BRep DoImport", "BRep DoPostProcess",                                  //
                   "DocumentFeature DoPreProcess", "DocumentFeature DoImport", "DocumentFeature DoPostProcess", //
                   "~DocumentFeature importer", "~DocumentFeature exporter", "~BRep importer", "~BRep exporter"}));

    VORNRepTypes types;
    context.GetRepresentations(types);
    EXPECT_EQ(types.count(), 2); // nobody exports assemblies
    // With only features asked for, the body steps must drop out, so the log has to begin with the
    // features.
    types = {};
    types.add(VornDocumentFeature);
    context.SetRepresentations(types);
    EXPECT_EQ(convert(context), VORN_S_OK);
    EXPECT_EQ(run.log.front(), "DocumentFeature DoPreProcess");
    EXPECT_EQ(QEBIConverter(&context).Convert(QEBIDocument(), document("Record")), VORN_E_FAIL);
}

TEST_F(Conversion, PrefersTheDocumentsOwnExporter) {
    QEBIDocument const source = document("Script"), target = document("Record");
    // The registered format has no exporter for assemblies, so an assembly step in the log can
    // only come from this one. The document takes it over.
    VORNExportRepresentation* const assembly = new ScriptedExporter(run, VornAssembly, source.GetDocument());
    source.GetDocument()->SetExportRep(assembly);
    VORNConverter context;
    EXPECT_EQ(QEBIConverter(&context).Convert(source, target), VORN_S_OK);
    EXPECT_EQ(run.log.front(), "Assembly DoPreProcess");
    EXPECT_EQ(std::ranges::count(run.log, "~Assembly exporter"), 0); // it stays the document's
}

TEST_F(Conversion, ReportsTheFirstFailureAndGoesOn) {
    // The flag tells whether the import of the bodies is still reached: a failed DoPreProcess
    // skips it, a failure later on does not undo it.
    struct Row {
        char const* step;
        Step act;
        long expected;
        bool imports;
    };
    auto const answers = [](long result) { return [result] { return QEBIResult(result); }; };
    Step const throws = []() -> QEBIResult { throw std::runtime_error("lost"); };
    // Exceptions become VORN_E_UNEXPECTED, other results are passed on as they are. In the last
    // row the bodies find nothing, but the features succeed, and so the whole conversion does.
    for (Row const& row : {Row{"BRep DoPreProcess", answers(VORN_E_NO_FILE_OPENED), VORN_E_NO_FILE_OPENED, false},
                           Row{"BRep DoPreProcess", throws, VORN_E_UNEXPECTED, false},
                           Row{"BRep DoImport", answers(VORN_E_ERROR), VORN_E_ERROR, true},
                           Row{"BRep DoImport", throws, VORN_E_UNEXPECTED, true},
                           Row{"BRep DoPostProcess", answers(VORN_E_ERROR), VORN_E_ERROR, true},
                           Row{"BRep DoPostProcess", throws, VORN_E_UNEXPECTED, true},
                           Row{"BRep DoImport", answers(VORN_S_PARTIAL), VORN_S_PARTIAL, true},
                           Row{"BRep DoPreProcess", answers(VORN_S_NO_ENTITIES), VORN_S_OK, true}}) { // features gave 0
        SCOPED_TRACE(row.step);
        VORNConverter context;
        VORNEventRecorder const heard;
        // Replaces the whole table, so the step of the row before does not act again.
        run.steps = {{row.step, row.act}};
        EXPECT_EQ(convert(context), row.expected);
        // Only an exception is announced, with its own text. An error that a step returns goes to
        // the caller without an event.
        EXPECT_EQ(heard.GetLines(), row.expected == VORN_E_UNEXPECTED ? Log{"VORNWarningEvent \"lost\""} : Log());
        Log const log = run.take();
        EXPECT_EQ(std::ranges::count(log, "BRep DoImport"), row.imports ? 1 : 0);
        EXPECT_EQ(std::ranges::count(log, "BRep DoPostProcess"), 1); // the last of a batch waits there
        // Trouble with the bodies does not keep the features from being imported.
        EXPECT_EQ(std::ranges::count(log, "DocumentFeature DoImport"), 1);
    }
    // Here neither type has anything to give, bodies at the import and features already before it.
    // Only then does the whole conversion report that there was nothing.
    run.steps = {{"BRep DoImport", [] { return QEBIResult(VORN_S_NO_ENTITIES); }},
                 {"DocumentFeature DoPreProcess", [] { return QEBIResult(VORN_S_NO_ENTITIES); }}};
    VORNConverter context;
    EXPECT_EQ(convert(context), VORN_S_NO_ENTITIES);
}

TEST_F(Conversion, NamesATranslatorThatNobodyHasRegistered) {
    VORNConverter context;
    VORNEventRecorder const heard;
    // The name is misspelt on purpose, and the event must quote it as it was given. A null name is
    // quoted as an empty one.
    EXPECT_EQ(QEBIConverter(&context).Convert(document("Scirpt"), document("Record")), VORN_E_ERROR);
    EXPECT_EQ(QEBIConverter(&context).Convert(document("Script"), document(nullptr)), VORN_E_ERROR);
    EXPECT_EQ(heard.GetLines(), (Log{"VORNWarningEvent \"the source's translator \"Scirpt\" is not registered\"",
                                     "VORNWarningEvent \"the target's translator \"\" is not registered\""}));
}

TEST_F(Conversion, PassesCancellationOnOnceEverythingIsReleased) {
    // The sending unit is global. A yard set beforehand differs from the document's inch, so both
    // the change for the import and the way back can be seen.
    set_sending_system_unit(VORNUnitYard);
    QEBIDocument const source = document("Script");
    source.GetDocument()->SetUnit(VORNUnitInch);
    VORNUnit during{}, after{};
    run.steps["BRep DoImport"] = [&] {
        get_sending_system_unit(during);
        VORNCallbackShared::RequestAbort();
        Gk_ErrMgr::checkAbort();
        return QEBIResult();
    };
    VORNConverter context;
    EXPECT_THROW(QEBIConverter(&context).Convert(source, document("Record")), VORNAbortException);
    // The context is still alive here, so the pair was released by the cancelled conversion
    // itself. Neither DoPostProcess nor any step of the features was run after the abort.
    EXPECT_EQ(run.take(), (Log{"BRep DoPreProcess", "BRep DoImport", "~BRep importer", "~BRep exporter"}));
    get_sending_system_unit(after);
    EXPECT_EQ(during, VORNUnitInch);
    EXPECT_EQ(after, VORNUnitYard);
    EXPECT_FALSE(VORNInternalOptionManager::GetOption("/Record/FromSource"));
}

TEST_F(Conversion, SetsOptionsForItselfAlone) {
    // An option that exists already has to get its old value back: 3 before, 8 during the import,
    // 3 again afterwards.
    VORNInternalOptionManager::SetOption("/Record/Limit", 3);
    int limit = 0, fromSource = 0, required = 0;
    // The values are read inside the import, the only time at which all three can be seen under
    // the target's name.
    run.steps["BRep DoImport"] = [&] {
        limit = option("/Record/Limit");
        fromSource = option("/Record/FromSource");
        required = option("/Record/Required");
        return QEBIResult();
    };
    VORNConverter context;
    QEBIOptions options;
    options.Add("Limit", 8);
    EXPECT_EQ(convert(context, options), VORN_S_OK);
    EXPECT_EQ(limit, 8);
    EXPECT_EQ(fromSource, 1);
    EXPECT_EQ(required, 5);
    EXPECT_EQ(option("/Record/Limit"), 3);
    // Options that did not exist before must vanish again, not stay behind with some neutral
    // value.
    EXPECT_EQ(VORNInternalOptionManager::GetOption("/Record/FromSource"), nullptr);
    EXPECT_EQ(VORNInternalOptionManager::GetOption("/Record/Required"),
              nullptr); // nor does the next exporter's importer
    VORNInternalOptionManager::RemoveOption("/Record/Limit");
}

TEST_F(Conversion, OfABatchLeavesFeaturesToTheLast) {
    QEBIOptions options;
    VORNInternalOptionManager::SetOption("/Record/Limit", 3);
    auto first = std::make_unique<VORNConverter>(), second = std::make_unique<VORNConverter>(),
         last = std::make_unique<VORNConverter>();
    for (auto const& context : {first.get(), second.get(), last.get()}) {
        context->SetMultiThreadFlag(true);
        options.Add("Limit", options.GetCount() ? option("/Record/Limit") + 1 : 10);
        context->SetLastInstanceFlag(context == last.get());
        if (context != last.get()) {
            EXPECT_EQ(convert(*context, options), VORN_S_OK);
            // Neither feature steps nor releases are in the log: a converter that is not the last
            // leaves its features open and holds on to its body importer and exporter.
            EXPECT_EQ(run.take(), (Log{"BRep DoPreProcess", "BRep DoImport", "BRep DoPostProcess"}));
        }
    }
    second.reset();                                      // its part was given up
    EXPECT_EQ(run.take().front(), "BRep DoPostProcess"); // but not while threads repair its bodies

    // The last one has no bodies of its own, but somebody must wait for the others'.
    VORNTranslators::Register({.name = "Empty"});
    EXPECT_EQ(QEBIConverter(last.get()).Convert(document("Empty"), document("Record")), VORN_S_OK);
    // One round of features is left, that of the first converter, as the second one's went with
    // it. There are two body importers to one exporter, since the empty source had no exporter to
    // offer but an importer was still needed for waiting.
    EXPECT_EQ(run.take(), (Log{"BRep DoPostProcess", "DocumentFeature DoPreProcess", "DocumentFeature DoImport",
                               "DocumentFeature DoPostProcess", "~DocumentFeature importer",
                               "~DocumentFeature exporter", "~BRep importer", "~BRep importer", "~BRep exporter"}));
    // Three contexts set this option and ended in another order than they began. The value from
    // before the batch must still be the one that is left.
    EXPECT_EQ(option("/Record/Limit"), 3);
    VORNInternalOptionManager::RemoveOption("/Record/Limit");
}

// An assembly translates its parts in a batch of their own. Features of the assembly look up what is placed afterwards.
TEST_F(Conversion, OfABatchImportsFeaturesWhenAllBodiesArePlaced) {
    for (bool const breaksOff : {false, true}) {
        SCOPED_TRACE(breaksOff);
        QEBIDocument const source = document("Script");
        source.GetDocument()->SetExportRep(new ScriptedExporter(run, VornAssembly, source.GetDocument()));
        // Runs a complete conversion inside a step of the outer one. The inner converter is the
        // last of its own batch and must finish that batch without touching the features that the
        // outer one still holds back.
        run.steps["Assembly DoImport"] = [&]() -> QEBIResult {
            VORNConverter part;
            part.SetMultiThreadFlag(true);
            part.SetLastInstanceFlag(true);
            EXPECT_EQ(convert(part), VORN_S_OK);
            run.log.push_back("placed");
            // Breaks off after the part is complete, so the part's features are in the log, but
            // those of the assembly must never be.
            if (breaksOff) throw VORNAbortException();
            return VORN_S_OK;
        };
        VORNConverter context;
        context.SetMultiThreadFlag(true);
        context.SetLastInstanceFlag(true);
        auto const translate = [&] { return QEBIConverter(&context).Convert(source, document("Record")); };
        if (breaksOff)
            EXPECT_THROW(translate(), VORNAbortException);
        else
            EXPECT_EQ(translate(), VORN_S_OK);
        Log const log = run.take();
        auto const placed = std::ranges::find(log, "placed");
        // Before the mark only the part's features may appear. The assembly's come behind it, or
        // not at all after an abort.
        EXPECT_EQ(std::count(log.begin(), placed, "DocumentFeature DoImport"), 1); // the part's
        EXPECT_EQ(std::count(placed, log.end(), "DocumentFeature DoImport"), breaksOff ? 0 : 1);

        VORNConverter next; // finds nothing left over
        next.SetMultiThreadFlag(true);
        next.SetLastInstanceFlag(true);
        EXPECT_EQ(convert(next), VORN_S_OK);
        // Exactly its own features: anything left by the batch before would make the count 2.
        EXPECT_EQ(std::ranges::count(run.take(), "DocumentFeature DoImport"), 1);
    }
}

// The last part could not even be read. The others' bodies are still in repair, and their features still to come.
TEST_F(Conversion, OfABatchEndsWithoutItsLast) {
    VORNConverter first, second;
    for (VORNConverter* context : {&first, &second}) {
        context->SetMultiThreadFlag(true);
        EXPECT_EQ(convert(*context), VORN_S_OK);
    }
    run.take();
    {
        // This converter gets its flag and goes without converting anything. That alone has to
        // finish what the other two left open.
        VORNConverter last;
        last.SetMultiThreadFlag(true);
        last.SetLastInstanceFlag(true);
    }
    Log const log = run.take();
    // The wait for the bodies must come before the features, which then follow for both
    // converters.
    EXPECT_EQ(log.front(), "BRep DoPostProcess");
    EXPECT_EQ(std::ranges::count(log, "DocumentFeature DoImport"), 2);
}

TEST_F(Conversion, OfABatchWaitsOnceMoreWhenItsLastBreaksOffThere) {
    VORNConverter last;
    last.SetMultiThreadFlag(true);
    last.SetLastInstanceFlag(true);
    int times = 0;
    run.steps["BRep DoPostProcess"] = [&] {
        // Only the first wait fails. The second must still take place, as bodies could otherwise
        // be in work when their importer is released, and the first failure remains the result.
        if (++times == 1) throw std::runtime_error("lost");
        return QEBIResult();
    };
    EXPECT_EQ(convert(last), VORN_E_UNEXPECTED);
    EXPECT_EQ(times, 2);
}

// The bodies of all of them come while the last one runs, perhaps into one document.
TEST_F(Conversion, OfABatchAreKeptTogetherOrNotAtAll) {
    // Static, because the member functions of a local class cannot use the ordinary variables
    // around them.
    static int kept = 0;
    struct Change : framework_detail::target_change {
        void keep() override { ++kept; }
        void hand_on() override {}
    };
    kept_value const noDocuments(framework_detail::target_change::begin);
    // Puts a counting change in place of the real one, so the test sees how many conversions had
    // their target's changes kept.
    framework_detail::target_change::begin = [](VORNDocument*) -> std::unique_ptr<framework_detail::target_change> {
        return std::make_unique<Change>();
    };
    for (bool const isCancelled : {false, true}) {
        kept = 0;
        int features = 0;
        run.steps["DocumentFeature DoImport"] = [&]() -> QEBIResult {
            // By the second import the first converter's turn has already succeeded. Its change
            // must be dropped all the same, so the count is 0 and not 1. Without the abort both
            // are kept.
            if (++features == 2 && isCancelled) throw VORNAbortException();
            return VORN_S_OK;
        };
        VORNConverter first, last;
        first.SetMultiThreadFlag(true);
        last.SetMultiThreadFlag(true);
        last.SetLastInstanceFlag(true);
        convert(first);
        if (isCancelled)
            EXPECT_THROW(convert(last), VORNAbortException);
        else
            convert(last);
        EXPECT_EQ(kept, isCancelled ? 0 : 2);
    }
}

// Threads still repair the first one's bodies when the second is cancelled, and both documents are about to go.
TEST_F(Conversion, OfACancelledBatchWaitsForTheOthers) {
    VORNConverter first, second;
    first.SetMultiThreadFlag(true);
    second.SetMultiThreadFlag(true);
    EXPECT_EQ(convert(first), VORN_S_OK);
    run.take();
    bool waited = false;
    run.steps["BRep DoImport"] = []() -> QEBIResult { throw VORNAbortException(); };
    run.steps["BRep DoPostProcess"] = [&] {
        // The second converter was never flagged as the last. It has to take on that role when it
        // is cancelled, so that the importer really waits for everybody's bodies.
        waited = second.IsLastInstance();
        return QEBIResult();
    };
    EXPECT_THROW(convert(second), VORNAbortException);
    EXPECT_TRUE(waited);
    // The first converter's features are given up, so no step of theirs appears. Of the three
    // importers one has no exporter at its side, as in the batch with the empty source.
    EXPECT_EQ(run.take(), (Log{"BRep DoPreProcess", "BRep DoImport", "BRep DoPostProcess", "~BRep importer",
                               "~BRep importer", "~BRep exporter", "~BRep importer", "~BRep exporter"}));
}

} // namespace
