// A program that really fails, and what ZR2report makes of it.

#include <gmock/gmock.h>

#include "platform/FileUpdate.h"
#include "tests/platform/Sandbox.h"

namespace {

using testing::HasSubstr;

class CrashTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PLATFORM_DISPLAY", "picture");
    }

    // Answers the report; empty when there is none. The reporter holds the pipe for as long as it works.
    std::string Fail(const std::string& how) {
        const std::string peer = platform::FolderPart(platform::ProgramPath()) + "services_peer";
        // The shell takes the first word after the command as $0, here the peer, and the rest as
        // its arguments. cat ends only when the last holder of the pipe has closed it, so the
        // shell outlasts the reporter too. The pipeline answers with the status of cat, which
        // hides that the peer crashed.
        const std::string command = "\"$0\" \"$@\" 2>/dev/null | cat >/dev/null";
        EXPECT_TRUE(platform::StartProgram(
            "sh", {"-c", command, peer, how, root, "-z", "my ticket", "--vaskticketoverride", "another"}, true));
        std::vector<platform::FolderEntry> entries;
        EXPECT_TRUE(platform::ListFolder(root, entries));
        for (const platform::FolderEntry& entry : entries) {
            // Takes the first match, so the folder must not hold the report of an earlier run.
            if (entry.name.starts_with("services_peer crash ")) return Contents(entry.name);
        }
        return {};
    }
};

TEST_F(CrashTest, EveryFaultLeavesAReportWithItsStack) {
    const struct {
        const char* how;
        const char* summary;
        // Looked for anywhere in the report, while the summary must be its very beginning.
        const char* function;
    } cases[] = {
        {"write", "Program fault: ACCESS_VIOLATION (0xc0000005) trying to write to 0x00000010\n", "WriteToNowhere()"},
        {"call", "Program fault: ACCESS_VIOLATION (0xc0000005) trying to read from 0x00000010\n",
         "services_peer: main + "},
        {"divide", "Program fault: INT_DIVIDE_BY_ZERO (0xc0000094)\n", "DivideByZero()"},
        {"real", "Program fault: FLT_DIVIDE_BY_ZERO (0xc000008e)\n", "DivideRealByZero()"},
        {"stack", "Program fault: STACK_OVERFLOW (0xc00000fd)\n", "FillStack(int)"},
        {"thread", "Program fault: STACK_OVERFLOW (0xc00000fd)\n", "FillStack(int)"},
        {"abort", "Program fault: FATAL_APP_EXIT (0x40000015)\n", "Abort()"},
    };
    for (const auto& [how, summary, function] : cases) {
        const std::string report = Fail(how);
        EXPECT_TRUE(report.starts_with(summary)) << how << ": " << report;
        EXPECT_THAT(report, HasSubstr(function)) << how;
        EXPECT_THAT(report, HasSubstr("Peer.cpp, Line ")) << how;
        // Empties the folder, or the next Fail could find this report again.
        std::filesystem::remove_all(root);
        std::filesystem::create_directory(root);
    }
}

TEST_F(CrashTest, TheReportTellsWhatTheProgramKnewButNoSecret) {
    const std::string report = Fail("write");
    EXPECT_THAT(report, HasSubstr("BraskenBuildVersion : 0.1.2.0042.r\n"));
    EXPECT_THAT(report, HasSubstr("Modules : talkclient.dll, VaskDll.dll\n"));
    // Fail passes "my ticket" and "another" after these two options; both values must be starred
    // out, while the other arguments stay readable.
    EXPECT_THAT(report, HasSubstr(" write " + root + " -z ***** --vaskticketoverride *****\n"));
}

TEST_F(CrashTest, ABreakpointIsLeftToDebuggers) {
    // Empty means that no report file was written.
    EXPECT_EQ(Fail("break"), "");
}

TEST_F(CrashTest, TheUserCanReadTheReport) {
    // The dialog belongs to another process, so its steps go through a file named in the
    // environment instead of StartScript. The picture exists only if the steps got as far as the
    // shot.
    WriteFile("steps", "wait 110; click 151; wait 103; click 103; pause 1; wait 101; shot \"" + In("shown.png") +
                           "\"; click 104");
    SetVariable("PLATFORM_REPORT_SCRIPT", In("steps"));
    EXPECT_NE(Fail("write"), "");
    EXPECT_TRUE(platform::FileExists(In("shown.png")));
}

}  // namespace
