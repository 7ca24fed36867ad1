/*
 * Gathers a report in pieces: a summary, the text before the stack, the stack, and the text after
 * it. There are three sources: the running program describes itself, a crashed one is described by
 * its Crash and notes, and a Question brings its texts along. The first two go through Build,
 * which lays out version, command line and sections; the third skips it. Detail joins the pieces
 * on demand, so the stack can be left out without gathering anything again.
 */
#include "client/services/ReportRecord.h"

#include <algorithm>

#include "client/services/ReportSection.h"
#include "core/CalendarTime.h"
#include "core/Paths.h"
#include "platform/CodePage.h"
#include "platform/Process.h"
#include "platform/StackTrace.h"
#include "platform/Thread.h"

namespace {

// Names that the program's file lacks or leaves empty are skipped; if none remains, a fixed
// sentence stands in.
PString VersionText(const PString& program) {
    constexpr const char* Names[] = {"CompanyName",         "FileDescription", "FileVersion",      "InternalName",
                                     "LegalCopyright",      "LegalTrademarks", "OriginalFilename", "ProductName",
                                     "ProductVersion",      "Comments",        "PrivateBuild",     "SpecialBuild",
                                     "BraskenBuildVersion", "BraskenType",     "NetVersion"};
    PString text;
    std::string value;
    for (const char* const name : Names) {
        if (platform::ReadVersionText(program.Text(), name, value) && !value.empty()) {
            text.AppendFormat("%s : %s\n", name, value);
        }
    }
    return text.IsEmpty() ? "(No version information available.)\n" : text;
}

void AppendSection(PString& text, const PString& title, const PString& body) {
    text.AppendFormat("%s:\n%s\n\n", title, body);
}

PString OwnSections() {
    PString text;
    for (const ReportSection* const section : ReportSection::All()) {
        // Passes the id of the calling thread, so the record must be made on the thread that
        // failed, not on the dialog thread.
        if (section->IsEnabled()) AppendSection(text, section->Title(), section->Text(platform::CurrentThreadId()));
    }
    return text;
}

// What the program knew before, and what only its end could tell.
PString CrashSection(const platform::Crash& crash) {
    PString body;
    body.Format("Process : %u\nThread : %u\nAddress : 0x%08I64X\n", crash.processId, crash.threadId, crash.instruction);
    for (const auto& [name, text] : crash.notes) {
        // Skipped here because Build prints the command line above the stack.
        if (name != crash_note::CommandLine) body.AppendFormat("%s : %s\n", name, text);
    }
    PString text;
    AppendSection(text, "Crashed Program", body);
    return text;
}

}  // namespace

ReportRecord::ReportRecord(const PString& text) : summary(text), processId(platform::CurrentProcessId()) {
    constexpr size_t Own = 1;  // this function
    // Taken in the constructor itself; a helper would add a frame that Own does not count.
    stack = platform::DescribeStack(platform::TakeStack(Own)).c_str();
    Build(GetModulePath(), ReportedCommandLine(), OwnSections());
}

ReportRecord::ReportRecord(const platform::Crash& crash)
    : summary(crash.Summary().c_str()), processId(crash.processId), stack(crash.stack.c_str()) {
    Build(crash.Note(crash_note::Program).c_str(), crash.Note(crash_note::CommandLine).c_str(), CrashSection(crash));
}

PString TextOfQuestion(const std::string& text) {
    // Goes from UTF-8 through wide text to the program's narrow strings.
    return wpstring(platform::FromUtf8(text).c_str()).ToNarrow();
}

ReportRecord::ReportRecord(const platform::Question& question)
    : summary(TextOfQuestion(question.text)),
      programName(question.program.c_str()),
      processId(question.processId),
      beforeStack(TextOfQuestion(question.beforeStack)),
      stack(TextOfQuestion(question.stack)),
      afterStack(TextOfQuestion(question.afterStack)) {
    PathStripDirectory(programName);
}

void ReportRecord::Build(const PString& program, const PString& commandLine, const PString& sections) {
    programName = program;
    PathStripDirectory(programName);
    beforeStack.Format("Detailed report:\n\nCurrent local time: %s\n\n", LocalTimeText());
    // Reading the version needs the path as given, so this gets program and not the stripped
    // programName.
    AppendSection(beforeStack, "Version Information", VersionText(program));
    beforeStack.AppendFormat("C++ Stack Trace:\nCommand Line: %s\n\n", commandLine);
    afterStack.Format("\n\n%s\n", sections);
}

PString ReportRecord::Detail(bool withStack) const {
    PString text = beforeStack;
    if (withStack) text.AppendString(stack);
    text.AppendString(afterStack);
    return text;
}

PString ReportedCommandLine() {
    return platform::ShownCommandLine({"z", "sornticketdirect", "vaskticketoverride"}).c_str();
}
