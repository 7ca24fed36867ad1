// Reports of a living program, with a user who is played by a script.

#include <gmock/gmock.h>

#include "client/services/BuildVersion.h"
#include "client/services/ClipboardText.h"
#include "client/services/CrashReporter.h"
#include "client/services/PlainReportDialog.h"
#include "client/services/ReportFile.h"
#include "client/services/ReportFlags.h"
#include "client/services/ReportSection.h"
#include "client/services/StepAsideHooks.h"
#include "core/config/PerfCounter.h"
#include "platform/CodePage.h"
#include "platform/FileUpdate.h"
#include "platform/Mail.h"
#include "platform/Registry.h"
#include "platform/win/Display.h"
#include "platform/win/MessageBox.h"
#include "platform/win/Script.h"
#include "tests/platform/Sandbox.h"

namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

// The report path, the answerer of boxes and the flags belong to the whole process, not to the
// fixture, so TearDown puts them back for the next test.
class ReportTest : public Sandbox {
protected:
    static void SetUpTestSuite() { platform::UsePictureDisplay(); }

    void SetUp() override {
        Sandbox::SetUp();
        ASSERT_TRUE(ReportFile::SetPath(In("log").c_str()));
        // Boxes are answered with Ok at once and kept as lines of "caption: text", so that no test
        // waits for a person.
        platform::SetBoxAnswerer([this](std::u16string_view text, std::u16string_view caption, uint32_t) {
            boxes += platform::ToUtf8(caption) + ": " + platform::ToUtf8(text) + "\n";
            return platform::BoxAnswer::Ok;
        });
    }
    void TearDown() override {
        // A script that still runs has steps left over, so a dialog it waited for never came.
        EXPECT_FALSE(platform::IsScriptRunning()) << "nobody asked the user";
        // The answerer holds this fixture's address and must be gone before the fixture is.
        platform::SetBoxAnswerer({});
        ReportFile::SetPath("");
        ReportFlags::Replace(flags);
        Sandbox::TearDown();
    }

    // A mail program that does what the script says.
    void Install(const std::string& name, const std::string& script) {
        WriteFile("bin/" + name, "#!/bin/sh\n" + script + "\n");
        std::filesystem::permissions(In("bin/" + name), std::filesystem::perms::owner_all);
        SetVariable("PATH", In("bin") + ":/usr/bin:/bin");
    }

    std::string boxes;
    // Read when the fixture is made, before a test can change the flags.
    const uint32_t flags = ReportFlags::Get();
};

TEST_F(ReportTest, AFailedAssertionIsReportedAndTheUserDecides) {
    const struct {
        const char* script;
        ReportChoice choice;
    } cases[] = {
        {"wait 151; click 104", ReportChoice::End},
        {"click 151; wait 102; click 2", ReportChoice::Ignore},
        {"click 151; wait 103; key Escape", ReportChoice::Ignore},
        {"click 151; click 103; wait 102; click 102", ReportChoice::Debug},
    };
    for (const auto& [script, choice] : cases) {
        // Started before the report, since ReportAssertion returns only when the user has decided.
        ASSERT_TRUE(platform::StartScript(script));
        EXPECT_EQ(CrashReporter::ReportAssertion("One is two"), choice) << script;
    }
    // The test's own name is expected because the stack passes through its body.
    EXPECT_THAT(Contents("log"), AllOf(HasSubstr("\nAssertion failed. Dialog Displayed. Report follows.\nOne is two\n"),
                                       HasSubstr("AFailedAssertionIsReportedAndTheUserDecides"),
                                       HasSubstr("Printing report a second time with stack:\n")));
}

TEST_F(ReportTest, FlagsSettleWhatBecomesOfReports) {
    // No script runs in this test: with this flag off the assertion is ignored without asking.
    ReportFlags::Set(ReportFlags::StopOnAssertions, false);
    EXPECT_EQ(CrashReporter::ReportAssertion("ignored"), ReportChoice::Ignore);
    ReportFlags::Set(ReportFlags::ShowAlerts, false);
    CrashReporter::Alert("an alert\n");
    CrashReporter::DebugPrint("frame %d", 7);
    EXPECT_THAT(Contents("log"), AllOf(HasSubstr("an alert\n"), HasSubstr(": frame 7\n")));

    // Replace sets the whole mask, so flags not named here are off, and the print no longer
    // reaches the log.
    ReportFlags::Replace(ReportFlags::ToDebugger | ReportFlags::DebugPrints);
    CrashReporter::DebugPrint("unheard");
    EXPECT_THAT(Contents("log"), Not(HasSubstr("unheard")));
}

// Raises an assertion while a report is being written. The nested report must come back with
// Ignore, which shows as "(none)", and must not ask this section again, or the calls would never
// end.
class NestingSection : public ReportSection {
    PString Title() const override { return "Scripts"; }
    PString Text(uint32_t) const override {
        return CrashReporter::ReportAssertion("within the report") == ReportChoice::Ignore ? "(none)" : "(failed)";
    }
};

TEST_F(ReportTest, SectionsOfOthersBelongToTheReportWhileTheyLive) {
    ReportFlags::Set(ReportFlags::StopOnAssertions, false);
    {
        // Belongs to reports just by existing; the end of the block takes it out again.
        const NestingSection section;
        EXPECT_EQ(CrashReporter::ReportAssertion("with"), ReportChoice::Ignore);
    }
    EXPECT_THAT(Contents("log"), HasSubstr("Scripts:\n(none)\n\n"));
    // A new file is needed, as the first log keeps the section's title from the report before.
    ASSERT_TRUE(ReportFile::SetPath(In("later").c_str()));
    EXPECT_EQ(CrashReporter::ReportAssertion("without"), ReportChoice::Ignore);
    EXPECT_THAT(Contents("later"), Not(HasSubstr("Scripts")));
}

TEST_F(ReportTest, ACrashReportIsReallyMailed) {
    Install("sendmail", "cat >'" + In("mail") + "'");
    ASSERT_TRUE(platform::StartScript("wait 151; click 1; type 103 \"I was walking\"; click 1; wait 151; key Enter"));
    EXPECT_EQ(CrashReporter::ReportAssertion("One is two"), ReportChoice::End) << "the focus is on End Program";
    EXPECT_THAT(boxes, HasSubstr("E-mail Successfully Sent: Thank you for sending the crash report!"));
    // What the user typed must come before the report, and the stack after it.
    EXPECT_THAT(
        Contents("mail"),
        AllOf(HasSubstr("\nSubject: client_services_tests Assertion Failure Report\n"),
              HasSubstr("happened:\n\nI was walking\n\nclient_services_tests Assertion Failure:\n\nOne is two\n"),
              HasSubstr("C++ Stack Trace:\n")));
}

TEST_F(ReportTest, PlainReportsAnswerWhichButtonWasPressed) {
    ASSERT_TRUE(platform::StartScript("wait 102; click 102"));
    const PlainReport report{.title = "Title", .text = "Text", .buttons = {"One", "Two"}};
    // Buttons are counted from 0, so the script's 102 is "Two" and answers 1.
    EXPECT_EQ(RunPlainReportDialog(report).button, 1);

    PlainReport brief = report;
    // No script runs for this dialog, so only the timeout can end it, and -1 says that no button
    // was pressed.
    brief.timeout = 1;
    const PlainReportAnswer answer = RunPlainReportDialog(brief);
    EXPECT_TRUE(answer.hasTimedOut);
    EXPECT_EQ(answer.button, -1);

    // The two programs fail with different codes, so the number in the box tells whose failure was
    // reported: here 3, from xdg-email.
    Install("sendmail", "exit 75");
    Install("xdg-email", "exit 3");
    PlainReport mailed = report;
    mailed.mailSubject = "Subject";
    mailed.mailBody = "Body";
    // The failed mail must leave the dialog open, as 101 still has to close it.
    ASSERT_TRUE(platform::StartScript("click 100; click 101"));
    EXPECT_FALSE(RunPlainReportDialog(mailed).isMailed);
    EXPECT_EQ(boxes, "Couldn't Send E-mail Report: Messaging API error 3.\n");

    // Who wants to see his mails before they go has them shown first.
    SetVariable("XDG_CONFIG_DIRS", In("machine"));
    std::filesystem::create_directories(In("machine/brasken"));
    // The number is stored as four bytes, lowest first, so these are 1. The length is given
    // because a plain C string would end at the first zero. XDG_CONFIG_DIRS has to point into the
    // sandbox before this.
    ASSERT_TRUE(platform::WriteRegistry(platform::Hive::LocalMachine, "SOFTWARE\\Brasken", "GuiEmail",
                                        {platform::RegistryType::Number, {"\1\0\0\0", 4}}));
    ASSERT_TRUE(platform::StartScript("click 100; click 101"));
    EXPECT_FALSE(RunPlainReportDialog(mailed).isMailed);
    // Only the end is compared, since boxes still holds the message from before. Now sendmail's 75
    // is reported, as the order of the programs is turned round.
    EXPECT_THAT(boxes, EndsWith("Messaging API error 75.\n"));
}

TEST_F(ReportTest, MailTakesNoOrdersFromItsTexts) {
    Install("sendmail", "cat >'" + In("mail") + "'");
    std::string error;
    // A line break in the address or subject would begin a header line of its own, a leading dash
    // could be read as an option of the mail program, and the last has no recipient.
    for (const platform::Mail& mail : {platform::Mail{"a@b\nBcc: c@d", "subject", ""},
                                       {"a@b", "subject\r\nBcc: c@d", ""},
                                       {"-oQ/tmp", "subject", ""},
                                       {"", "subject", ""}}) {
        EXPECT_FALSE(platform::SendMail(mail, error)) << mail.to << mail.subject;
    }
    EXPECT_FALSE(platform::FileExists(In("mail")));
}

TEST_F(ReportTest, HooksStepAsideOnceAroundNestedReports) {
    struct Hook : StepAsideHook {
        // The comma notes the call and then answers true, which Restore gets back and turns into
        // "back ".
        bool StepAside() override { return calls += "aside ", true; }
        void Restore(bool steppedAside) override { calls += steppedAside ? "back " : "kept "; }
        std::string calls;
    } hook;
    ASSERT_TRUE(platform::StartScript("wait 101; click 101"));
    // Declared after the hook, so it is destroyed first and can still call Restore on it.
    const StepAsideGuard outer(StepAsideGuard::Pair::Threaded);
    RunPlainReportDialog({.title = "Title", .text = "Text", .buttons = {"OK"}});
    // The dialog inside the guard adds neither a second "aside " nor an early "back "; the guard
    // is still alive at this check.
    EXPECT_EQ(hook.calls, "aside ");
}

TEST_F(ReportTest, TheBuildNumberIsAStatistic) {
    const std::string folder = platform::FolderPart(platform::ProgramPath());
    EXPECT_FALSE(InitBuildVersion((folder + "ZR2report").c_str()));
    ASSERT_TRUE(InitBuildVersion((folder + "services_peer").c_str()));
    const BuildVersion& version = GetBuildVersion();
    // Exactly four characters are taken, so nothing here relies on a terminating zero.
    EXPECT_EQ(std::string(version.build, 4) + version.letter, "0042r");
    // Version 0.1.2 gives 0 + 10 + 2 = 12.
    EXPECT_EQ(version.major * 100 + version.minor * 10 + version.patch, 12);
    const RefHandle<PerfCounter> counter = CounterRegistry::Find(u"Build_Number", 9);
    ASSERT_TRUE(counter);
    // "0042" counts as decimal despite its zeros; read as octal it would be 34.
    EXPECT_EQ(counter->GetValue(), 42);
}

TEST_F(ReportTest, TextGoesThroughTheClipboard) {
    wpstring text;
    // Must come before the copy, while there is no text to paste.
    EXPECT_FALSE(PasteTextFromClipboard(text));
    // A Cyrillic letter and a Windows line end must both come back unchanged.
    EXPECT_TRUE(CopyTextToClipboard(u"\u0416uk\r\nzwei"));
    EXPECT_TRUE(PasteTextFromClipboard(text));
    EXPECT_EQ(text, u"\u0416uk\r\nzwei");
}

}  // namespace
