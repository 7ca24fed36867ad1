/*
 * Shows the user a report with buttons and turns the one he pressed into an answer, acting on
 * Debug and Quit before it returns.
 */
#include "client/data/MissingDataDialog.h"

#include "client/services/EmergencyCleanup.h"
#include "client/services/PlainReportDialog.h"
#include "core/Paths.h"
#include "platform/Debugger.h"

ReportAnswer MissingDataDialog(const PString& text, bool quitAllowed) {
    // In the order of the buttons below, since the button's number is the index here: button 2,
    // Ignore All, gives IgnoreAll. Quit stands last because its button may be left out.
    constexpr ReportAnswer Answers[] = {ReportAnswer::Continue, ReportAnswer::Ignore, ReportAnswer::IgnoreAll,
                                        ReportAnswer::Debug, ReportAnswer::Quit};
    PString program = GetModulePath();
    PathStripDirectory(program);
    PlainReport report{.buttons = {"Continue", "Ignore", "Ignore All", "Debug"}};
    report.title.Format("%s Error", program);
    report.text.Format("%s\n\n", text);
    if (quitAllowed) report.buttons.push_back("Quit Immediately");

    const int32_t button = RunPlainReportDialog(report).button;
    const ReportAnswer answer = button >= 0 ? Answers[button] : ReportAnswer::None;
    if (answer == ReportAnswer::Debug) platform::BreakIntoDebugger();
    if (answer == ReportAnswer::Quit) QuickExit();
    return answer;
}
