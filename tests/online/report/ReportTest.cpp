// Programs on the online libraries that fail, what they leave, and what their users see.

#include <gmock/gmock.h>

#include "platform/FileUpdate.h"
#include "tests/platform/Sandbox.h"

namespace {

using testing::HasSubstr;
using testing::Not;

class FailureTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        std::filesystem::create_directory(In("mail"));
        SetVariable("PLATFORM_DISPLAY", "picture");
        SetVariable("PLATFORM_MAIL", In("mail"));
    }

    // Answers what the program said. The reporter holds the pipe for as long as it works.
    std::string Fail(const std::string& how) {
        const std::string peer = platform::FolderPart(platform::ProgramPath()) + "online_failing";
        EXPECT_TRUE(platform::StartProgram(
            "sh", {"-c", "exec 2>/dev/null; \"$0\" \"$1\" -password secret -t secret | cat >out", peer, how}, true,
            nullptr, root));
        return Contents("out");
    }
    std::string Log() const { return Contents("online_failing.log"); }
    void Play(const std::string& steps) {
        WriteFile("steps", steps);
        SetVariable("PLATFORM_REPORT_SCRIPT", In("steps"));
    }
};

TEST_F(FailureTest, ACrashLeavesItsReportInTheLog) {
    const std::tuple<const char*, const char*, const char*, const char*> cases[] = {
        {"read", "ACCESS_VIOLATION (0xc0000005) trying to read from 0x00000010", "ReadNowhere()", "abc"},
        {"stack", "STACK_OVERFLOW (0xc00000fd)", "FillStack(int)", "abc"},
        // A second crash, in a cleaner, keeps nobody from cleaning up.
        {"twice", "ACCESS_VIOLATION (0xc0000005)", "ReadNowhere()", "abc"},
    };
    for (const auto& [how, summary, function, said] : cases) {
        EXPECT_EQ(Fail(how), said) << how;
        const std::string log = Log();
        EXPECT_THAT(log, HasSubstr(summary));
        EXPECT_THAT(log, HasSubstr(function));
        EXPECT_THAT(log, HasSubstr("peer/Main.cpp, Line "));
        EXPECT_THAT(log, HasSubstr("OrvlVersion : 2.0.2 (0x02000002)\n"));
        EXPECT_THAT(log, Not(HasSubstr("secret")));
    }
}

TEST_F(FailureTest, TheUserMailsTheReport) {
    Play(
        "wait 110; click 1; wait 103; type 103 \"I was fishing.\"; click 1; wait \"E-mail Successfully Sent\"; "
        "key Enter; wait 104; shot \"" +
        In("crash.png") + "\"; click 104");
    Fail("read");
    std::vector<platform::FolderEntry> mails;
    ASSERT_TRUE(platform::ListFolder(In("mail"), mails));
    ASSERT_EQ(mails.size(), 1u);
    const std::string mail = Contents("mail/" + mails[0].name);
    EXPECT_THAT(mail, HasSubstr("Subject: online_failing Program Fault Report\n"));
    EXPECT_THAT(mail, HasSubstr("I was fishing."));
    EXPECT_THAT(mail, HasSubstr("ReadNowhere()"));
}

TEST_F(FailureTest, ASilentProgramAsksNobody) {
    Play("wait 110; shot \"" + In("crash.png") + "\"; click 104");
    Fail("silent read");
    EXPECT_THAT(Log(), HasSubstr("ReadNowhere()"));
    EXPECT_FALSE(std::filesystem::exists(In("crash.png")));
}

TEST_F(FailureTest, TheUserDecidesAboutAssertions) {
    Play("wait 110; click 151; wait 103; shot \"" + In("assertion.png") + "\"; click 2");
    EXPECT_EQ(Fail("assertion"), "end") << "ignored";
    EXPECT_THAT(Log(), HasSubstr("Assertion failed. Dialog Displayed. Report follows."));
    EXPECT_THAT(Log(), HasSubstr("what it knows"));
    EXPECT_THAT(Log(), HasSubstr("peer/Main.cpp, Line "));
    Play("wait 110; click 104");
    EXPECT_EQ(Fail("assertion"), "abc") << "ended";

    SetVariable("PLATFORM_REPORT_SCRIPT", {});
    EXPECT_EQ(Fail("assertion"), "end") << "nobody was asked";
    EXPECT_THAT(Log(), HasSubstr("No Dialog Displayed"));
    EXPECT_EQ(Fail("silent assertion"), "abcend");
    EXPECT_THAT(Log(), HasSubstr("peer/Main.cpp, Line "));
}

TEST_F(FailureTest, LibrariesAskWithoutWindowsOfTheirOwn) {
    Play("wait 90; click 102");
    EXPECT_EQ(Fail("question"), "1end");
    SetVariable("PLATFORM_REPORT_SCRIPT", {});
    EXPECT_EQ(Fail("question"), "-1end");
}

}  // namespace
