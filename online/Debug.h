#pragma once

// What a library does with debug texts, assertions and crashes is decided by one word of flags. All are set until the
// maker of a component clears some.

#include <atomic>
#include <cstdint>

#include "online/PSString.h"

namespace online {

extern std::atomic<uint32_t> OrvelleDebugFlags;

namespace Debug {

enum Flag : uint32_t {
    WritesToDebugger = 0x1,  // every routed text
    WritesToLog = 0x2,       // routed texts, crash summaries and reports, on the channel "Debug::Assert"
    ShowsMessages = 0x4,     // in a dialog
    ShowsCrashes = 0x8,      // with HandlesAssertions, exceptions too
    TracesAborts = 0x10,
    AsksForDebugHelp = 0x20,
    HandlesAssertions = 0x40,
    Starting = 0x100,
    CatchesExceptions = 0x200,
    TrapsDivisionByZero = 0x400,  // in every thread of the libraries
    LogsBesideProgram = 0x800,    // and not in the current folder
    HidesStack = 0x1000,
    NotStarted = 0x2000,
};

void SetFlags(uint32_t mask, bool on);
bool TestFlags(uint32_t mask);  // whether all are set

// Starts what the flags ask for, once; a later call only clears flags. False when the crash handling lacks what it
// needs.
bool Start(const PSString& applicationName, const PSString& mailRecipient, uint32_t flagsToClear);

// What Start was told.
const PSString& ApplicationName();
const PSString& MailRecipient();
// As the program was started, but for passwords and tickets.
PSString CommandLine();
// The program that reports crashes and asks about failures; it lies beside this one.
constexpr const char* Reporter = "ZR2report";
// Of these libraries, as reports tell it by this name.
constexpr const char *VersionName = "OrvlVersion", *LibraryVersion = "2.0.2 (0x02000002)";

// What Start calls to have crashes handled, with the flags set that it is to go by. Before the start another may take
// its place, or none.
using CrashHandling = bool (*)();
void SetCrashHandling(CrashHandling install);
// Addresses that Start keeps free, for the time when a crash finds no memory. They are given back once.
void ReleaseEmergencyReserve();

}  // namespace Debug
}  // namespace online
