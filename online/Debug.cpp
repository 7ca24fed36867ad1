/*
 * Starts debugging once for the process and prepares for a crash, steered by a word of flags that
 * begins with all bits set. The first Start clears NotStarted, starts the log, reserves memory and
 * installs the crash handling, by default HandleCrashes, which registers EndInCrash.
 * SetCrashHandling therefore has to come before that Start.
 */
#include "online/Debug.h"

#include "online/CrashCleaner.h"
#include "online/OrvelleLog.h"
#include "platform/Crash.h"
#include "platform/File.h"
#include "platform/FloatExceptions.h"
#include "platform/Memory.h"
#include "platform/Process.h"

namespace online {

std::atomic<uint32_t> OrvelleDebugFlags = 0xFFFFFFFF;

namespace Debug {

namespace {

constexpr size_t EmergencyReserveSize = 100 << 20;

PSString applicationName;
PSString mailRecipient;

// In a crash: room first, then whatever must be done.
void EndInCrash() {
    ReleaseEmergencyReserve();
    CrashCleaner::RunAll();
}

// A program of its own, which lies beside this one, reports crashes.
bool HandleCrashes() {
    if (TestFlags(TrapsDivisionByZero)) platform::SetFloatExceptions(true, platform::float_exception::DivideByZero);
    if (!TestFlags(CatchesExceptions)) return true;
    if (!platform::HandleCrashes(Reporter)) return false;
    platform::SetCrashCleaner(EndInCrash);
    platform::SetCrashNote("Program", platform::ProgramPath());
    platform::SetCrashNote("Command Line", CommandLine());
    platform::SetCrashNote("Mail Address", mailRecipient);
    platform::SetCrashNote(VersionName, LibraryVersion);
    if (TestFlags(WritesToLog)) platform::SetCrashNote("Log File", OrvelleLog::ProgramLog());
    // TestFlags wants all bits of a mask, so crashes are reported silently as soon as one of the
    // two flags is off.
    if (!TestFlags(HandlesAssertions | ShowsCrashes)) platform::SetCrashNote("Silent", "yes");
    return true;
}

std::atomic<CrashHandling> installCrashHandling = HandleCrashes;
std::atomic<void*> emergencyReserve = nullptr;

}  // namespace

void SetFlags(uint32_t mask, bool on) {
    if (on) {
        OrvelleDebugFlags |= mask;
    } else {
        OrvelleDebugFlags &= ~mask;
    }
}

bool TestFlags(uint32_t mask) {
    return (OrvelleDebugFlags & mask) == mask;
}

bool Start(const PSString& application, const PSString& recipient, uint32_t flagsToClear) {
    // Flags are cleared and both texts replaced on later calls too. The recipient must be stored
    // before install runs, because HandleCrashes copies it into a crash note.
    SetFlags(flagsToClear, false);
    applicationName = application;
    mailRecipient = recipient;
    if (!TestFlags(NotStarted)) return true;
    SetFlags(NotStarted, false);
    OrvelleLog::Start(!TestFlags(LogsBesideProgram));
    if (TestFlags(CatchesExceptions)) emergencyReserve = platform::ReserveMemory(EmergencyReserveSize);
    SetFlags(Starting, false);
    const CrashHandling install = installCrashHandling;
    return !install || install();
}

PSString CommandLine() {
    return platform::ShownCommandLine({"password", "p", "ticket", "t", "z"}).c_str();
}

const PSString& ApplicationName() {
    return applicationName;
}

const PSString& MailRecipient() {
    return mailRecipient;
}

void SetCrashHandling(CrashHandling install) {
    installCrashHandling = install;
}

void ReleaseEmergencyReserve() {
    // The exchange lets just one caller get the pointer, so the memory is released once however
    // often this is called.
    if (void* reserve = emergencyReserve.exchange(nullptr)) platform::ReleaseMemory(reserve, EmergencyReserveSize);
}

}  // namespace Debug
}  // namespace online
