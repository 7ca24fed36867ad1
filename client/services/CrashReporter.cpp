/*
 * Sends the program's messages to debugger, file or dialog as ReportFlags says, and leaves notes
 * for the separate crash reporter. The notes are set ahead of time, because a crashed process can
 * no longer be asked. An assertion is captured as a ReportRecord, logged with its full stack, and
 * then either ignored, put to the user or settled without asking; FailAssertion carries out the
 * choice.
 */
#include "client/services/CrashReporter.h"

#include <mutex>

#include "client/services/CrashDialog.h"
#include "client/services/EmergencyCleanup.h"
#include "client/services/PlainReportDialog.h"
#include "client/services/ReportFile.h"
#include "client/services/ReportRecord.h"
#include "core/GameClock.h"
#include "platform/Debugger.h"
#include "platform/File.h"

bool CrashReporter::Initialize() {
    if (!platform::HandleCrashes("ZR2report")) return false;
    platform::SetCrashNote(crash_note::Program, platform::ProgramPath());
    platform::SetCrashNote(crash_note::CommandLine, ReportedCommandLine().AsView());
    return true;
}

// Made a full path, as the reporting program need not share this one's working directory.
void CrashReporter::SetReportFolder(const PString& path) {
    platform::SetCrashNote(crash_note::ReportFolder, platform::FullPath(path.Text()));
}

void CrashReporter::AddModule(const PString& name) {
    static std::mutex mutex;
    static PString modules;
    // Covers the note as well, so that a shorter list from one thread cannot replace a longer one
    // from another. Adding a, then b, gives "a, b".
    const std::lock_guard lock(mutex);
    modules.AppendFormat(modules.IsEmpty() ? "%s" : ", %s", name);
    platform::SetCrashNote(crash_note::Modules, modules.AsView());
}

void CrashReporter::PrintLine(const PString& text) {
    PString line;
    line.Format("%.3lf: %s", GameClock::LocalTime(), text);
    if (line.AsView().back() != '\n') line.Append("\n");
    Log(line);
}

void CrashReporter::Log(const PString& text) {
    if (ReportFlags::Test(ReportFlags::ToDebugger)) platform::WriteToDebugger(text.Text());
    if (ReportFlags::Test(ReportFlags::ToFile)) ReportFile::Write(text);
}

void CrashReporter::Alert(const PString& text) {
    Log(text);
    if (ReportFlags::Test(ReportFlags::ShowAlerts)) {
        RunPlainReportDialog({.title = "Debug Messsage!", .text = text, .buttons = {"OK"}});
    }
}

ReportChoice CrashReporter::ReportAssertion(const PString& text) {
    // A report that fails itself would otherwise report that, and so on.
    static thread_local bool isReporting = false;
    // The flag is set only while the record is built, and per thread, so assertions on other
    // threads are still reported.
    if (isReporting) return ReportChoice::Ignore;
    isReporting = true;
    const ReportRecord record(text);
    isReporting = false;

    const bool asks = ReportFlags::Test(ReportFlags::ShowAssertions);
    PString line;
    line.Format("\nAssertion failed. %s. Report follows.\n%s\n%s\n", asks ? "Dialog Displayed" : "No Dialog Displayed",
                text, record.Detail());
    Log(line);
    if (!ReportFlags::Test(ReportFlags::StopOnAssertions)) return ReportChoice::Ignore;
    if (asks) return CrashDialog::RunThreaded("Assertion Failure", record);
    EmergencyCleanup::RunAll();
    return platform::IsDebugged() ? ReportChoice::Debug : ReportChoice::End;
}

void CrashReporter::FailAssertion(const PString& text) {
    const ReportChoice choice = ReportAssertion(text);
    // Ignore and NothingShown match neither test, so the program goes on.
    if (choice == ReportChoice::End) QuickExit();
    if (choice == ReportChoice::Debug) platform::BreakIntoDebugger();
}
