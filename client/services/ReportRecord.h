#pragma once

// One thing to report: a line that says what, and everything that is known about the program at that moment.

#include <cstdint>

#include "core/PString.h"
#include "platform/Crash.h"
#include "platform/Question.h"

class ReportRecord {
public:
    // What the calling thread has to say of itself.
    explicit ReportRecord(const PString& summary);
    // Of a program that has ended.
    explicit ReportRecord(const platform::Crash& crash);
    // As another program or library tells it.
    explicit ReportRecord(const platform::Question& question);

    const PString& Summary() const { return summary; }
    // With or without the stack of function calls, which is long and means little to most.
    PString Detail(bool withStack = true) const;

    const PString& ProgramName() const { return programName; }
    uint32_t ProcessId() const { return processId; }

private:
    void Build(const PString& program, const PString& commandLine, const PString& sections);

    PString summary;
    PString programName;
    uint32_t processId;
    PString beforeStack;
    PString stack;
    PString afterStack;
};

// The names of notes that a program keeps ready for the report of its crash.
namespace crash_note {
constexpr const char* Program = "Program";
constexpr const char* CommandLine = "Command Line";
constexpr const char* ReportFolder = "Report Folder";
constexpr const char* Modules = "Modules";
constexpr const char* LogFile = "Log File";  // which gets the report as well
constexpr const char* MailAddress = "Mail Address";
constexpr const char* Silent = "Silent";  // the user hears nothing of it
}  // namespace crash_note

// The texts of questions have another form.
PString TextOfQuestion(const std::string& text);

// As it was typed, but for login tickets.
PString ReportedCommandLine();
