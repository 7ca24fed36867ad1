#pragma once

// Where debug texts and failed conditions go: the debugger, the log, the user. The flags of online/Debug.h decide.

#include "online/Debug.h"
#include "online/HighResClock.h"
#include "online/report/CrashReport.h"

namespace online::Debug {

enum class TextKind : uint8_t { Trace = 0, Message = 1, LoggedMessage = 2, Assertion = 3 };

// What the user wants after a failure, or what is to be done without him.
enum class CrashDialogResult : uint32_t { Quit = 0, Debug = 1, Ignore = 2, Done = 3, NoDecision = 4 };

enum CrashDialogFlag : uint32_t { CannotIgnore = 0x2, CannotDebug = 0x4 };
constexpr uint32_t LogsOnly = 0x4;  // of an assertion: nobody is asked

CrashDialogResult Route(TextKind kind, const PSString& text, uint32_t options = 1);
// With the time in front.
template <class... Arguments>
CrashDialogResult Printf(TextKind kind, const char* format, const Arguments&... arguments) {
    PSString text = PSString::Format("%.3lf: ", CurrentTime());
    text.AppendFormat(format, arguments...);
    return Route(kind, text);
}
template <class... Arguments>
void Trace(const char* format, const Arguments&... arguments) {
    if (TestFlags(TracesAborts)) Printf(TextKind::Trace, format, arguments...);
}

void LogText(const PSString& text);
void ShowMessage(const PSString& text);
CrashDialogResult ShowCrashDialog(const PSString& caption, const CrashReport& report, uint32_t flags);

// A condition that must hold does not: reports it and does what the user wants. Returns when the program is to go on.
void FailAssertion(const PSString& text);
// Takes the program down at once, with what must be done before.
[[noreturn]] void Abort();
// Whether a debugger watches the program afterwards; the system's settings may name one to be started.
bool AttachProcess();

}  // namespace online::Debug
