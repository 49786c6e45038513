/*
 * Checks the services shared by the whole process: results, abort requests, error reports,
 * options, events, units, paths and tolerances. Their state is global, so the fixture resets it
 * around each test; the aliases only give the groups suite names of their own. Cancelling joins
 * several services: a listener hears an event and requests an abort, and the next poll of the
 * working loop throws. A recorder collects the events fired during its lifetime, as lines of text
 * and as typed copies.
 */
#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/files.h"
#include "platform/framework/base/options.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/base/units.h"
#include "tests/support/testing.h"

namespace {

struct Services : testing::Test {
    Services() { vornResetBase(); }
    ~Services() override { vornResetBase(); }
};
using Results = Services;
using Errors = Services;
using Files = Services;
using Tolerances = Services;
using Options = Services;
using Events = Services;
using Units = Services;

// Hears events for exactly as long as it lives. The reaction is stored before the registration, so
// no event can meet an empty function.
class Listener : public QEBCEventListener {
public:
    explicit Listener(std::function<void(QEBCEvent const&)> react) : react_(std::move(react)) {
        QEBCEventBus::AddListener(this);
    }
    ~Listener() override { QEBCEventBus::RemoveListener(this); }
    void Notify(QEBCEvent const& event) override { react_(event); }

private:
    std::function<void(QEBCEvent const&)> react_;
};

// Stands for a working loop. The event goes out before the poll, so an abort requested by a
// listener stops the very face that was announced, and that face is not counted.
int translateFaces(int count) {
    int done = 0;
    for (int face = 0; face < count; ++face) {
        VORNStartTranslateEntityEvent::Fire("Face", "BRep", face);
        Gk_ErrMgr::checkAbort();
        ++done;
    }
    return done;
}

TEST_F(Results, KeepTheFirstFailure) {
    QEBIResult result;
    // Another kind of success does not displace VORN_S_OK, and once a failure is in, neither a
    // success nor a second failure replaces it.
    result &= VORN_S_NO_ENTITIES;
    EXPECT_EQ(result, VORN_S_OK);
    result &= VORN_E_ERROR;
    result &= VORN_S_OK;
    result &= VORN_E_FAIL;
    EXPECT_EQ(result, VORN_E_ERROR);
}

TEST_F(Errors, TheUserStopsTheWorkAndItStaysStopped) {
    VORNCallbackShared::RequestAbort(3);
    EXPECT_THROW(translateFaces(100), VORNAbortException);
    // Three polls are let through and the fourth throws, so three faces were done.
    EXPECT_EQ(VORNCallbackShared::GetPollCount(), 4);
    // The first throw does not use up the request. Polled directly, IsAborted throws
    // VORNStopException, where checkAbort throws VORNAbortException.
    EXPECT_THROW(VORNCallbackShared::IsAborted(), VORNStopException);
    // Clean-up code that polls while the exception passes must not end the process.
    struct PollsAtTheEnd {
        // An exception leaving a destructor during unwinding would end in std::terminate, so
        // IsAborted answers false here although the abort still stands.
        ~PollsAtTheEnd() { EXPECT_FALSE(VORNCallbackShared::IsAborted()); }
    };
    EXPECT_THROW(
        {
            PollsAtTheEnd const guard;
            Gk_ErrMgr::checkAbort();
        },
        VORNAbortException);
    VORNCallbackShared::ClearAbort();
    EXPECT_EQ(translateFaces(5), 5);

    VORNCallbackShared::RequestAbort(1); // polls of clean-up code count like all others
    try {
        PollsAtTheEnd const guard;
        throw Gk_Exception("no net");
    } catch (Gk_Exception const&) {
    }
    // The poll in the destructor used up the one that was allowed, so this one throws.
    EXPECT_THROW(Gk_ErrMgr::checkAbort(), VORNAbortException);
}

TEST_F(Errors, FailedChecksAreRecordedAndReturn) {
    for (int line = 0; line < 1005; ++line) Gk_ErrMgr::doAssert("ko_edgeutl", line);
    EXPECT_EQ(Gk_ErrMgr::GetReportCount(), 1005);
    ASSERT_EQ(Gk_ErrMgr::GetReports().size(), 1000u);
    EXPECT_EQ(Gk_ErrMgr::GetReports().front().line, 5);
    EXPECT_EQ(Gk_ErrMgr::GetReports().back().source, "ko_edgeutl");

    EXPECT_THROW(Gk_ErrMgr::raise(Gk_Exception("bad net")), Gk_Exception);
    // From here on raise comes back to its caller, so the code after a raise can be reached.
    Gk_ErrMgr::SetRaiseReturns(true);
    EXPECT_NO_THROW(Gk_ErrMgr::raise(Gk_Exception("bad net")));
}

TEST_F(Errors, MessagesOfAnyLengthReachTheOutput) {
    std::string received;
    VORNError::SetOutput([&](std::string const& text) { received = text; });
    // Long enough to overflow a buffer of modest fixed size, and made of percent signs, which
    // would be misread if the finished text were used as a format again.
    std::string const name(5000, '%');
    VORNError::Printf("%d faces of %s\n", 3, name.c_str());
    EXPECT_EQ(received, "3 faces of " + name + "\n");
}

TEST_F(Options, ReadStrictlyOrLeniently) {
    struct Row {
        VORNValue value;
        VORNValue::VORNValueType type;
        bool isBool, asBool;
        int asInt;
        double asDouble;
    };
    // Reading into a bool is strict and fails for other types. The utilities convert instead:
    // numbers other than 0 are true, -2.5 is cut to -2, and 1e300 stops at the largest int, where
    // a plain cast would be undefined. The text "true" is not parsed and counts as false.
    for (Row const& row :
         {Row{true, VORNValue::Boolean, true, true, 1, 1.0}, Row{2, VORNValue::Integer, false, true, 2, 2.0},
          Row{0, VORNValue::Integer, false, false, 0, 0.0}, Row{-2.5, VORNValue::Double, false, true, -2, -2.5},
          Row{1e300, VORNValue::Double, false, true, 2147483647, 1e300},
          Row{"true", VORNValue::Text, false, false, 0, 0.0},
          Row{VORNValue(), VORNValue::NoValue, false, false, 0, 0.0}}) {
        VORNOption const option("CheckBody", row.value);
        EXPECT_EQ(row.value.GetType(), row.type);
        bool preset = true;
        EXPECT_EQ(option.GetValue(preset), row.isBool ? VORN_S_OK : VORN_E_ERROR);
        // A failed read leaves the caller's preset alone; the one row that succeeds writes true
        // itself.
        EXPECT_TRUE(preset);
        EXPECT_EQ(VORNOptionUtils::GetBoolValue(&option), row.asBool);
        EXPECT_EQ(VORNOptionUtils::GetIntValue(&option), row.asInt);
        EXPECT_EQ(VORNOptionUtils::GetDoubleValue(&option), row.asDouble);
    }
    EXPECT_EQ(VORNOptionUtils::GetIntValue(nullptr), 0);
}

TEST_F(Options, SetsKeepTheirOrderAndCopyDeeply) {
    VORNOptions options;
    for (char const* name : {"c", "a", "b"}) options.AddOption(name, 1);
    // Adding a name again replaces the value but keeps the place, so the order stays c, a, b.
    options.AddOption("a", 7);
    VORNOptions const copy(options);
    options.GetOption("a")->SetValue(8);

    std::string names;
    VORNOption* option = nullptr;
    for (options.InitEnumeration(); options.GetNext(option).IsSuccess();) {
        VORNString name;
        option->GetName(name);
        names += VORNStringAsciiCharUtil(name);
        options.RemoveOption(name); // the enumeration goes on behind it
    }
    EXPECT_EQ(names, "cab");
    EXPECT_EQ(option, nullptr);
    EXPECT_EQ(options.GetCount(), 0);
    // The copy was made while a held 7; neither the later 8 nor the removals reach it.
    EXPECT_EQ(VORNOptionUtils::GetIntValue(copy.GetOption("a")), 7);
}

TEST_F(Options, InternalOnesNeverMove) {
    using Manager = VORNInternalOptionManager;
    // The translator's name does not show in the path, and a path that is already complete passes
    // unchanged.
    VORNString const path = Manager::MakePath("Tavisk", "Export/Preprocess/CleanModel");
    EXPECT_TRUE(path.equals("/XTolm/Export/Preprocess/CleanModel"));
    EXPECT_TRUE(Manager::MakePath("Ostrel", path).equals(path));

    EXPECT_EQ(Manager::GetOption(path), nullptr);
    VORNOption* const option = Manager::SetOption(path, true);
    {
        // The keeper notes the value now and restores it at the end of the block, so the option is
        // true again below.
        VORNOptionKeeper const keeper(option);
        option->SetValue(false);
        EXPECT_FALSE(VORNOptionUtils::GetBoolValue(Manager::GetOption(path)));
    }
    EXPECT_TRUE(VORNOptionUtils::GetBoolValue(option));
    Manager::RemoveOption(path);
    EXPECT_EQ(Manager::GetOption(path), nullptr);
    EXPECT_TRUE(VORNOptionUtils::GetBoolValue(option)); // whoever kept the pointer may still use it
    // Setting the path again brings back the same object, so pointers kept from before the removal
    // see the new value.
    EXPECT_EQ(Manager::SetOption(path, false), option);
    Manager::RemoveOption(path);
}

TEST_F(Events, ArriveInOrderWithTheirArguments) {
    VORNEventRecorder recorder;
    QEBCStartTaskEvent::Fire("TrimFacesStart", "TrimFaces", 50);
    VORNConversionStageEvent stage("Body", 3, 0.6, false);
    QEBCEventBus::Fire(stage);
    VORNWarningEvent::Fire("%d edges skipped", 2);
    // The same event object is fired twice. The recorder has to write its line at once, or the
    // first firing would read as finished too.
    stage.SetFinished();
    QEBCEventBus::Fire(stage);
    VORNEndTaskEvent::Fire(VORN_E_ERROR, "TrimFacesEnd", "TrimFaces", 50, true);
    // The null argument leaves no trace in the recorded line, and the letters outside ASCII must
    // come through the path unchanged.
    VORNStartTranslationTaskEvent::Fire("Open", "XTolm", false, nullptr, VORNFilePath("größe.x"), VORNFilePath());
    VORNEndTranslationTaskEvent::Fire(0, true);
    EXPECT_EQ(recorder.GetLines(),
              (std::vector<std::string>{"QEBCStartTaskEvent \"TrimFacesStart\" \"TrimFaces\" 50",
                                        "VORNConversionStageEvent \"Body\" 3 0.6 false open",
                                        "VORNWarningEvent \"2 edges skipped\"",
                                        "VORNConversionStageEvent \"Body\" 3 0.6 false finished",
                                        "VORNEndTaskEvent 0x1000002 \"TrimFacesEnd\" \"TrimFaces\" 50 true",
                                        "VORNStartTranslationTaskEvent \"Open\" \"XTolm\" false \"größe.x\" \"\"",
                                        "VORNEndTranslationTaskEvent 0 true"}));
    ASSERT_EQ(recorder.GetEvents<VORNWarningEvent>().size(), 1u);
    EXPECT_EQ(recorder.GetEvents<VORNWarningEvent>()[0].text, "2 edges skipped");
}

TEST_F(Events, AListenerCancelsAtTheThirdFace) {
    Listener const cancel([](QEBCEvent const& event) {
        auto const* const face = dynamic_cast<VORNStartTranslateEntityEvent const*>(&event);
        // Faces count from 0, so number 2 is the third. The poll right after its event throws, and
        // a fourth event never goes out.
        if (face && face->number == 2) VORNCallbackShared::RequestAbort();
    });
    VORNEventRecorder const recorder;
    EXPECT_THROW(translateFaces(10), VORNAbortException);
    EXPECT_EQ(recorder.GetLines().size(), 3u);
}

TEST_F(Events, ListenersMayFireAndLeaveOnTheWay) {
    std::string heard;
    // Declared before first, whose reaction resets it, but created after it, so that it is
    // registered between first and third.
    std::unique_ptr<Listener> second;
    Listener const first([&](QEBCEvent const& event) {
        heard += '1';
        if (dynamic_cast<VORNWarningEvent const*>(&event)) {
            // An event of another type, so the nested delivery does not fire again and the
            // recursion ends.
            QEBCStartTaskEvent::Fire("", "", 0);
            second.reset();
        }
    });
    second = std::make_unique<Listener>([&](QEBCEvent const&) { heard += '2'; });
    Listener const third([&](QEBCEvent const&) { heard += '3'; });
    VORNWarningEvent::Fire("go");
    // First writes 1, and the event it fires within adds 1, 2 and 3. Then second is gone, so the
    // warning goes on to third alone, which adds the last 3.
    EXPECT_EQ(heard, "11233");
    QEBCStartTaskEvent::Fire("", "", 0);
    EXPECT_EQ(heard, "1123313");
}

TEST_F(Units, ConvertBothWays) {
    // Relies on the unit codes following one another without a gap.
    for (int code = VORNUnitNanometre; code <= VORNUnitMile; ++code) {
        double metres = 0.0;
        VORNUnit unit = VORNUnitNone;
        EXPECT_EQ(GetUnitScaleFactor(static_cast<VORNUnit>(code), metres), VORN_S_OK);
        // A factor that is slightly off, here by one part in 1e9, must still find its unit.
        EXPECT_EQ(GetVORNUnit(metres * (1 + 1e-9), unit), VORN_S_OK);
        EXPECT_EQ(unit, code);
    }
    Gk_Unit source, target;
    GetGkUnitFromVORNUnit(VORNUnitInch, source);
    GetGkUnitFromVORNUnit(VORNUnitNone, target); // stays one millimetre
    // mapTo gives the size of its own unit in the other one: a millimetre is 1 / 25.4 inch, hence
    // the reciprocal.
    EXPECT_DOUBLE_EQ(1.0 / target.mapTo(source), 25.4);
    // A unit of size 0 gives the neutral factor 1, not 0 or infinity.
    EXPECT_EQ(Gk_Unit{0.0}.mapTo(source), 1.0);

    VORNUnit unit = VORNUnitFoot;
    EXPECT_EQ(GetVORNUnit(0.0, unit), VORN_E_ERROR);
    // After the reset no sending unit is known, which is an error; like the failed conversion
    // before, it leaves the caller's foot in place.
    EXPECT_EQ(get_sending_system_unit(unit), VORN_E_ERROR);
    EXPECT_EQ(unit, VORNUnitFoot);
    set_sending_system_unit(VORNUnitMil);
    EXPECT_EQ(get_sending_system_unit(unit), VORN_S_OK);
    EXPECT_EQ(unit, VORNUnitMil);
}

TEST_F(Files, NameTheirPathOrNothing) {
    VORNFilePath path(VORNString("old"));
    // A file without a path reports an error and does not touch the path passed in.
    EXPECT_EQ(VORNFile().GetFilePath(path), VORN_E_FILE_NOT_FOUND);
    EXPECT_TRUE(path.GetName().equals("old"));
}

TEST_F(Tolerances, IncludeTheirLimitAndComeBack) {
    EXPECT_TRUE(Gk_Func::equal(1.0, 1.5, 0.5));
    // 0.0 / 0.0 is not a number and compares false with everything, so a test written as "not
    // farther apart than" would wrongly accept it.
    EXPECT_FALSE(Gk_Func::equal(0.0 / 0.0, 0.0, 1.0));
    // The snap tolerance is a global that anyone can change; the fixture relies on the reset to
    // bring back 1e-3.
    Gk_Def::FuzzSnap = 1.0;
    vornResetBase();
    EXPECT_EQ(Gk_Def::FuzzSnap, 1e-3);
}

} // namespace
