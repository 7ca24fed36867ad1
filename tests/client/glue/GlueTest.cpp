/*
 * Checks what compiled scripts and the native side must agree on, such as function numbers, type
 * numbers, stamps and versions, and what a failed script assertion leads to. The first tests ask
 * the name table and EngineGlue directly and compare fixed answers. The last one directs the
 * report to a log, starts a script that clicks, raises the question, and then looks for the
 * message and the stack trace in the log.
 */
#include <gmock/gmock.h>

#include "client/glue/EngineGlue.h"
#include "client/glue/GameScriptHost.h"
#include "client/services/ReportFile.h"
#include "platform/Process.h"
#include "platform/win/Display.h"
#include "platform/win/Script.h"
#include "tests/client/glue/Natives.h"
#include "tests/platform/Sandbox.h"

namespace {

// Compiled libraries know functions by number.
TEST(Glue, NumbersAreFixed) {
    const NativeTable table;
    // The upper 16 bits are the type, the lower ones the function: 0x004B0006 is function 6 of
    // type 0x4B. The last two numbers have no name and are answered as numbers.
    constexpr std::pair<uint32_t, const char*> Functions[] = {
        {0x0001000A, "AAHash.Begin"},
        {0x004B0006, "NAHash.Count"},
        {0x004B0012, "NAHash.Contains"},
        {0x00020006, "AAHashIter.Erase"},
        {0x00120006, "ARHashIter.IsValid"},
        {0x0013000B, "ARMultiHash.IsEmpty"},
        {0x000A001E, "AList.PeekFront"},
        {0x000A002B, "AList.InsertSorted"},
        {0x003B0030, "LList.InsertSorted"},
        {0x0065002A, "RList.Begin"},
        {0x0061000A, "RArray.Count"},
        {0x1AC40002, "AAMultiMapIter.Next"},
        {0x003B002B, "the native function 0x003b002b"},
        {0x00010013, "the native function 0x00010013"},
    };
    for (const auto& [id, name] : Functions)
        EXPECT_STREQ(table.NameOf(id).Text(), name);
}

TEST(Glue, TypesDoWhatTheyCan) {
    int exitCode = -1;
    ASSERT_TRUE(platform::StartProgram("scriptmaker", {"types"}, true, &exitCode));
    EXPECT_EQ(exitCode, 0);

    EngineGlue glue;
    PString text;
    EXPECT_TRUE(glue.TypeName(0, text) && text == "Undef");
    EXPECT_TRUE(glue.TypeName(103, text) && text == "SetPositionStruct");
    EXPECT_FALSE(glue.TypeName(21, text) || glue.TypeName(120, text) || glue.TypeName(6862, text));
    EXPECT_EQ(glue.Create(0), nullptr);
    // Under another module's name a different stamp passes; under the glue's own name the stamp
    // must match.
    EXPECT_TRUE(glue.VersionCheck("Another", "stamp", text) &&
                glue.VersionCheck(glue.ModuleName, glue.BuildStamp, text));
    EXPECT_FALSE(glue.VersionCheck(glue.ModuleName, "another stamp", text));
    EXPECT_TRUE(glue.CheckVersionNumbers(7, 1887947) && !glue.CheckVersionNumbers(1887947, 7));
}

using AssertionTest = Sandbox;

// Whoever ends the program there has nothing else to go by.
TEST_F(AssertionTest, LeavesAReportInTheLog) {
    platform::UsePictureDisplay();
    ASSERT_TRUE(ReportFile::SetPath(In("log").c_str()) && platform::StartScript("wait 151; click 104"));
    EXPECT_EQ(GameScriptHost::Services().AskAboutAssertion("Orn Assertion Failed, oven.orn:5."),
              ScriptServices::AssertionChoice::EndProgram);
    EXPECT_THAT(Contents("log"),
                testing::AllOf(testing::HasSubstr("Report follows.\nOrn Assertion Failed, oven.orn:5."),
                               testing::HasSubstr("Orn Stack Trace:\n")));
    ReportFile::SetPath("");
    // EXPECT_EXIT runs this in a child process, so the test run itself goes on.
    EXPECT_EXIT(GameScriptHost::Services().EndProgram(), testing::ExitedWithCode(0), "");
}

}  // namespace
