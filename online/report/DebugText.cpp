/*
 * Sends each debug text to the places that the flags allow, and for a failed assertion finds out
 * what to do next. Route is the common way in: traces go to the log, messages also to a dialog,
 * and assertions get a report and perhaps a question to the user. FailAssertion carries out the
 * answer by ending the program, breaking into a debugger or returning.
 */
#include "online/report/DebugText.h"

#include <cstdlib>

#include "online/CrashCleaner.h"
#include "online/OrvelleLog.h"
#include "online/report/SuperGenericDlg.h"
#include "platform/CodePage.h"
#include "platform/Debugger.h"
#include "platform/File.h"
#include "platform/Process.h"
#include "platform/Question.h"
#include "platform/Registry.h"

namespace online::Debug {

// Line by line, as the log cuts what is long.
void LogText(const PSString& text) {
    if (!TestFlags(WritesToLog)) return;
    const uint32_t channel = ChannelNamed("Debug::Assert");
    std::string_view rest = text;
    do {
        const size_t end = rest.find('\n');
        OrvelleLog::ReportText(1, channel, std::string(rest.substr(0, end)).c_str());
        // Steps over the line break too, or to the end when there is none. Two breaks in a row
        // give an empty line, a final break gives none, and an empty text is still logged once.
        rest.remove_prefix(end == rest.npos ? rest.size() : end + 1);
    } while (!rest.empty());
}

void ShowMessage(const PSString& text) {
    LogText(text);
    if (TestFlags(ShowsMessages)) ShowSuperGenericDlg({.title = "Debug Messsage!", .text = text, .buttons = {"OK"}});
}

CrashDialogResult ShowCrashDialog(const PSString& caption, const CrashReport& report, uint32_t flags) {
    // Once the cleaners have run nobody is asked any more, and the caller is told to quit.
    if (CrashCleaner::HaveRun()) return CrashDialogResult::Quit;
    const auto toUtf8 = [](const PSString& text) { return platform::ToUtf8(ToWide(text)); };
    const platform::Question question{.title = toUtf8(caption),
                                      .text = toUtf8(report.GetSummary()),
                                      .beforeStack = toUtf8(report.BeforeStack()),
                                      .stack = toUtf8(report.Stack()),
                                      .afterStack = toUtf8(report.AfterStack()),
                                      .program = platform::ProgramPath(),
                                      .processId = platform::CurrentProcessId(),
                                      .options = flags,
                                      .mailAddress = toUtf8(MailRecipient())};
    const int answer = platform::Ask(Reporter, question);
    // Only the numbers up to Ignore are decisions. A 3 would otherwise read as Done, so it becomes
    // NoDecision like the larger ones.
    return answer <= static_cast<int>(CrashDialogResult::Ignore) ? static_cast<CrashDialogResult>(answer)
                                                                 : CrashDialogResult::NoDecision;
}

CrashDialogResult Route(TextKind kind, const PSString& text, uint32_t options) {
    if (TestFlags(WritesToDebugger)) platform::WriteToDebugger(text.CString());
    if (kind == TextKind::Trace) LogText(text);
    if (kind == TextKind::Message || kind == TextKind::LoggedMessage) ShowMessage(text);
    if (kind != TextKind::Assertion) return CrashDialogResult::Done;

    CrashDialogResult result = CrashDialogResult::Ignore;
    const char* note = "No Dialog Displayed";
    // Without HandlesAssertions, LogsOnly has no effect. The default options of 1 do not contain
    // its bit 4.
    if (TestFlags(HandlesAssertions) && options & LogsOnly) {
        LogText(text);
        return result;
    }
    const CrashReport report(text);
    if (TestFlags(HandlesAssertions | ShowsCrashes)) {
        result = ShowCrashDialog("Assertion Failure", report, 0);
        if (result != CrashDialogResult::NoDecision) note = "Dialog Displayed";
    } else if (TestFlags(HandlesAssertions)) {
        SetFlags(HidesStack, false);  // nobody can ask for it
        CrashCleaner::RunAll();
        result = CrashDialogResult::Debug;
    }
    // Logged after the dialog, as the note tells whether one was displayed.
    LogText(PSString::Format("\nAssertion failed. %s. Report follows.\n%s\n", note, text));
    LogText(report.GetReport());
    return result;
}

void FailAssertion(const PSString& text) {
    switch (Route(TextKind::Assertion, text)) {
        case CrashDialogResult::Quit: Abort();
        case CrashDialogResult::Debug:
            // A breakpoint with no debugger attached would end the program, so it is reached only
            // when one is there.
            if (AttachProcess()) platform::BreakIntoDebugger();
            break;
        default: break;
    }
}

void Abort() {
    Trace("Debug::Abort - Calling CrashCleaners.\n");
    CrashCleaner::RunAll();
    Trace("Debug::Abort - CrashCleaners done, calling exit(0)!\n");
    // exit still runs the destructors of static objects, after the cleaners.
    std::exit(0);
}

bool AttachProcess() {
    constexpr uint32_t Patience = 120'000;
    platform::RegistryValue command;
    if (platform::IsDebugged()) return true;
    return platform::ReadRegistry(platform::Hive::LocalMachine, "SOFTWARE\\Brasken\\AeDebug", "Debugger", command) &&
           platform::AttachDebugger(command.bytes, Patience);
}

}  // namespace online::Debug
