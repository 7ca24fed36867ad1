#pragma once

// The dialog after a failure: a short one for players, and an advanced one with the whole report.

#include <cstdint>

#include "client/services/CrashReporter.h"
#include "client/services/ReportRecord.h"

class CrashDialog {
public:
    static constexpr uint32_t CannotIgnore = 0x2;
    static constexpr uint32_t CannotDebug = 0x4;

    // Keys that change what a choice means. They are known as it is made alone: with its window, the dialog takes them
    // along.
    struct HeldKeys {
        bool isShift = false;
        bool isControl = false;

        static HeldKeys Now();
    };

    // On a thread of its own while the caller waits, so that none of the program's windows does anything meanwhile.
    // Where no dialog can be shown, a message box asks.
    static ReportChoice RunThreaded(const PString& caption, const ReportRecord& record, uint32_t options = 0,
                                    HeldKeys* held = nullptr);
    static ReportChoice Run(const PString& caption, const ReportRecord& record, uint32_t options = 0,
                            HeldKeys* held = nullptr);
};
