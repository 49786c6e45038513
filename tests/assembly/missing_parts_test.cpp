// What an assembly lacks is named once, with the reason, however often it is placed.
#include <gtest/gtest.h>

#include <stdexcept>
#include <string>
#include <vector>

#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "tests/assembly/scripted_assembly.h"

namespace {

using Id = VORNIdentifier;

// Reads like any other part until somebody asks for its bodies.
struct Unreadable : VORNBRepExporter {
    using VORNBRepExporter::VORNBRepExporter;
    // Filling the document has succeeded by the time this throws, so the failure shows up during
    // translation and not during reading.
    QEBIResult GetNumberOfBodies(int&) override { throw std::runtime_error("page 7 is torn"); }
};

// The wheel, if it can be had.
struct Lack {
    // Goes into the trace only, to tell which case and which thread setting failed.
    char const* what;
    // Adds the faulty definition to the source and returns its identifier for the test to place.
    // It is a plain function pointer, so the lambdas in the table can't capture anything.
    Id (*tell)(ToldAssembly& source);
    // The complete texts in the order in which they must be heard, for all placements together.
    std::vector<std::string> warnings;
};

Id wheelFrom(ToldAssembly& source, char const* documentType, VORNListedAssemblyExporter::Fill const& fill) {
    return source.AddPart("wheel", documentType, fill);
}

Lack const lacks[] = {
    {"it can't be read",
     [](ToldAssembly& source) { return wheelFrom(source, "ELSEWHERE", [](VORNDocument&) { return VORN_E_FAIL; }); },
     {"The part \"wheel\" was left out: it could not be read"}},
    {"it has no name",
     [](ToldAssembly& source) { return source.AddPart("", "ELSEWHERE", [](VORNDocument&) { return VORN_E_FAIL; }); },
     {"The part was left out: it could not be read"}},
    {"its reader throws",
     [](ToldAssembly& source) {
         // The return type has to be written out: without a return statement the lambda would be
         // deduced to return void, not a result.
         return wheelFrom(source, "ELSEWHERE",
                          [](VORNDocument&) -> QEBIResult { throw std::runtime_error("page 7 is torn"); });
     },
     {"The part \"wheel\" was left out: page 7 is torn"}},
    {"its reader throws later",
     [](ToldAssembly& source) {
         // Two warnings are due here: the reader's own message when the bodies are counted, then
         // the one saying that nothing of the part arrived.
         return wheelFrom(source, "ELSEWHERE", [](VORNDocument& part) {
             part.SetExportRep(new Unreadable(&part)); // the part's
             return VORN_S_OK;
         });
     },
     {"page 7 is torn", "The part \"wheel\" was left out: nothing of it could be translated"}},
    {"nobody knows its kind of document",
     [](ToldAssembly& source) { return wheelFrom(source, "NOWHERE", {}); },
     {"The part \"wheel\" was left out: no document could be made for it; is its format registered?"}},
    {"nobody reads its document",
     [](ToldAssembly& source) {
         // This translator can make a document but has no exporters, so the part is created and
         // filled and fails only when it is to be translated. The registration outlasts this case
         // and is cleared when the fixture goes.
         VORNTranslator mute{.name = "Mute", .documentType = "MUTE"};
         mute.newDocument = [](VORNConverter*) { return new VORNDocument; };
         VORNTranslators::Register(mute);
         return wheelFrom(source, "MUTE", {});
     },
     {"the source's translator \"Mute\" has no exporter",
      "The part \"wheel\" was left out: nothing of it could be translated"}},
    {"the repair leaves nothing of it",
     [](ToldAssembly& source) {
         // A single wire with one edge. With the healing option set in the test, the repair
         // deletes it and the part ends up with no body.
         return source.part("wheel", [] { return list_of({make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}})}); });
     },
     {"A body without a name is a wire or a point and is deleted",
      "The part \"wheel\" was left out: nothing of it could be translated"}},
    {"it has no definition",
     [](ToldAssembly&) { return Id(); },
     {"The component \"placed\" was left out: it has no definition"}},
    {"it contains itself",
     [](ToldAssembly& source) {
         // The wheel holds the rim and the rim holds the wheel twice, so the circle is closed by
         // two components. Still only one warning may come.
         Id const wheel = source.AddSubAssembly("wheel"), rim = source.AddSubAssembly("rim");
         source.place(wheel, rim, "outside");
         for (char const* const name : {"inside", "inside as well"}) source.place(rim, wheel, name);
         return wheel;
     },
     {"The sub-assembly \"wheel\" was left out: it can't be a part of itself"}},
};

TEST_F(AssembliesTest, NameWhatIsMissingOnce) {
    Ko_OptionDoc::HealBodyPostProcessInventor->SetValue(true); // its repair drops wires
    for (Lack const& lack : lacks)
        for (bool const onThreads : {false, true}) {
            SCOPED_TRACE(testing::Message() << lack.what << (onThreads ? ", on threads" : ""));
            // Each run needs a fresh source, because tell adds its definitions to it.
            ScriptedAssembly source;
            Id const wheel = lack.tell(*source.told);
            // The sound cube must survive whatever happens to its neighbour. It accounts for the
            // one body and makes the result partial instead of failed.
            source->place({}, source->part("cube", [] { return list_of({make_cube()}); }), "sound");
            // The same definition stands at x = 0, 5, 10 and so on up to 1995. A warning given per
            // placement would be heard 400 times.
            for (int i = 0; i < 400; ++i) source->place({}, wheel, "placed", movedBy(5 * i, 0, 0));
            // Has to exist before the target, whose constructor runs the whole conversion.
            VORNEventRecorder const heard;
            Assembled const target(source, {{"Healing", true}}, onThreads);
            EXPECT_EQ(target.result, VORN_S_PARTIAL);
            EXPECT_EQ(target.bodies().size(), 1u);
            std::vector<std::string> warnings;
            for (VORNWarningEvent const& warning : heard.GetEvents<VORNWarningEvent>())
                warnings.push_back(warning.text);
            // Comparing the whole lists checks number, wording and order at once, with threads as
            // without.
            EXPECT_EQ(warnings, lack.warnings);
        }
}

TEST_F(AssembliesTest, SayWhyTheyCannotBeRead) {
    ScriptedAssembly source;
    source->place({}, source->part("cube", [] { return list_of({make_cube()}); }), "cube");
    // From here on the queries that ask beforeEach first throw, so the structure itself can't be
    // read. Unlike a missing part, this makes the whole result a failure and leaves the target
    // empty.
    source->beforeEach = []() -> QEBIResult { throw std::runtime_error("the file is locked"); };
    VORNEventRecorder const heard;
    Assembled const target(source);
    EXPECT_TRUE(target.bodies().empty());
    EXPECT_FALSE(target.result.IsSuccess());
    // Must stop the test if it fails, since the next line reads the first element.
    ASSERT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 1u);
    EXPECT_EQ(heard.GetEvents<VORNWarningEvent>()[0].text, "The assembly could not be read: the file is locked");
}

} // namespace
