// ZR2report: reports the crash of the program that starts it. The report is kept in a file, and the user may read and
// mail it. It also puts the questions of libraries that have no windows, and answers by its exit code.

#include <cstdio>
#include <cstring>

#include "client/services/CrashDialog.h"
#include "client/services/PlainReportDialog.h"
#include "client/services/ReportMail.h"
#include "core/CalendarTime.h"
#include "core/Paths.h"
#include "platform/File.h"

namespace {

bool Has(const char* variable) {
    std::string value;
    return platform::ReadEnvironment(variable, value) && !value.empty();
}

// A script that is played into the crashed program is not meant for this one; it has its own.
void TakeOwnScript() {
    std::string script;
    const bool isThere = platform::ReadEnvironment("PLATFORM_REPORT_SCRIPT", script);
    platform::WriteEnvironment("PLATFORM_SCRIPT", isThere ? script.c_str() : nullptr);
}

// Without a desktop nobody could answer but a script.
bool CanAsk() {
    return Has("PLATFORM_SCRIPT") || (!Has("PLATFORM_DISPLAY") && (Has("DISPLAY") || Has("WAYLAND_DISPLAY")));
}

PString Save(const platform::Crash& crash, const ReportRecord& record) {
    PString folder = crash.Note(crash_note::ReportFolder).c_str();
    if (folder.IsEmpty()) folder = platform::TemporaryFolder().c_str();
    char time[32];
    FormatLocalTime(time, sizeof(time), "%Y-%m-%d %H.%M.%S");
    PString path, text;
    path.Format("%s/%s crash %s.txt", folder, record.ProgramName(), time);
    text.Format("%s\n\n%s", record.Summary(), record.Detail());
    return platform::WriteWholeFile(path.Text(), text.AsView()) ? path : "";
}

// Into the log of the program that is gone, too.
void AppendToLog(const PString& path, const ReportRecord& record) {
    platform::File file;
    const platform::FileMode mode{platform::Access::ReadWrite, platform::Sharing::All, platform::Creation::OpenAlways};
    if (path.IsEmpty() || !file.Open(path.Text(), mode) || !file.Seek(file.Size())) return;
    PString text;
    text.Format("%s\n%s", record.Summary(), record.Detail());
    file.Write(text.Text(), text.Length());
}

int AnswerQuestion() {
    platform::Question question;
    TakeOwnScript();
    if (!platform::ReadQuestion(question) || !CanAsk()) return platform::NoAnswer;
    SetReportAddress(question.mailAddress);
    if (question.buttons.empty()) {
        const ReportRecord record(question);
        return static_cast<int>(CrashDialog::RunThreaded(TextOfQuestion(question.title), record, question.options));
    }
    PlainReport report{
        .title = TextOfQuestion(question.title), .text = TextOfQuestion(question.text), .timeout = question.timeout};
    for (const std::string& each : question.buttons)
        report.buttons.push_back(TextOfQuestion(each));
    const int button = RunPlainReportDialog(report).button;
    return button >= 0 ? platform::FirstButton + button : platform::NoAnswer;
}

}  // namespace

int main(int count, char** arguments) {
    if (count > 1 && std::strcmp(arguments[1], platform::AskArgument) == 0) return AnswerQuestion();
    platform::Crash crash;
    if (!platform::ReadCrash(crash)) {
        std::fputs("This program is started by others when they crash.\n", stderr);
        return 1;
    }
    TakeOwnScript();
    const ReportRecord record(crash);
    const PString path = Save(crash, record);
    AppendToLog(crash.Note(crash_note::LogFile).c_str(), record);
    SetReportAddress(crash.Note(crash_note::MailAddress));
    std::fprintf(stderr, "%s\n%s%s\n", record.Summary().Text(),
                 path.IsEmpty() ? "The report could not be saved." : "The report is in ", path.Text());
    if (CanAsk() && crash.Note(crash_note::Silent).empty())
        CrashDialog::RunThreaded("Program Fault", record, CrashDialog::CannotIgnore | CrashDialog::CannotDebug);
    return path.IsEmpty();
}
