#pragma once

// What becomes of reports: one word for the program, of which every bit is set until somebody clears it. The command
// line may set it as a whole.

#include <atomic>
#include <cstdint>

class ReportFlags {
public:
    static constexpr uint32_t ToDebugger = 0x1;
    static constexpr uint32_t ToFile = 0x2;
    static constexpr uint32_t ShowAlerts = 0x4;
    static constexpr uint32_t ShowAssertions = 0x8;
    static constexpr uint32_t DebugPrints = 0x10;
    static constexpr uint32_t StopOnAssertions = 0x40;  // otherwise they are reported and ignored
    static constexpr uint32_t HideStack = 0x1000;       // dialogs show the stack only when asked

    static uint32_t Get() { return flags; }
    static bool Test(uint32_t bits) { return (flags & bits) == bits; }
    // Answers the new word.
    static uint32_t Set(uint32_t bits, bool on) { return on ? flags |= bits : flags &= ~bits; }
    static void Replace(uint32_t word) { flags = word; }

private:
    static constexpr uint32_t OfOnlineLibraries = 0xF00;  // they read the word as well
    static inline std::atomic<uint32_t> flags = ~OfOnlineLibraries;
};
