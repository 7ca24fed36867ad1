#include "online/Debug.h"

#include "online/OrvelleLog.h"
#include "platform/Crash.h"
#include "platform/File.h"
#include "platform/FloatExceptions.h"
#include "platform/Memory.h"

namespace online {

std::atomic<uint32_t> OrvelleDebugFlags = 0xFFFFFFFF;

namespace Debug {

namespace {

constexpr size_t EmergencyReserveSize = 100 << 20;

PSString applicationName;
PSString mailRecipient;

// A program of its own, which lies beside this one, reports crashes.
bool HandleCrashes() {
    if (TestFlags(TrapsDivisionByZero)) platform::SetFloatExceptions(true, platform::float_exception::DivideByZero);
    if (!TestFlags(CatchesExceptions)) return true;
    if (!platform::HandleCrashes("ZR2report")) return false;
    platform::SetCrashNote("Program", platform::ProgramPath());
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
    if (void* reserve = emergencyReserve.exchange(nullptr)) platform::ReleaseMemory(reserve, EmergencyReserveSize);
}

}  // namespace Debug
}  // namespace online
