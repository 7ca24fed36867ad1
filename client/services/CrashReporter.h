#pragma once

// What the program reports: texts for its developers, alerts, and conditions that must hold and do not. Flags settle
// what becomes of each; see ReportFlags.h.
//
// A crash is reported by a program of its own, ZR2report, which this one starts with its last breath.

#include <cstdint>

#include "client/services/ReportFlags.h"
#include "core/PString.h"

// What the user wants after a failure; NothingShown when nobody could be asked.
enum class ReportChoice : uint8_t { End = 0, Debug = 1, Ignore = 2, NothingShown = 4 };

class CrashReporter {
public:
    // The first thing that the program does.
    [[nodiscard]] static bool Initialize();
    // Crash reports are kept there, and among the temporary files until it is set.
    static void SetReportFolder(const PString& path);
    // A library that the program loads, or may load, for the report of a crash.
    static void AddModule(const PString& name);

    // One line with the game's time in front.
    template <class... Arguments>
    static void DebugPrint(const char* format, const Arguments&... arguments) {
        if (!ReportFlags::Test(ReportFlags::DebugPrints)) return;
        PString text;
        text.Format(format, arguments...);
        PrintLine(text);
    }
    static void Log(const PString& text);
    // Shows it too.
    static void Alert(const PString& text);

    // Reports a condition that does not hold, and asks what to do about it unless the flags say otherwise.
    [[nodiscard]] static ReportChoice ReportAssertion(const PString& text);
    // Does what was chosen, too: returns when the program is to go on.
    static void FailAssertion(const PString& text);

private:
    static void PrintLine(const PString& text);
};
