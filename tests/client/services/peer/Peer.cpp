// A program that fails in the way that its first argument names, after it has prepared for that as the client does. The
// second is the folder for reports.

#include <cstdint>
#include <cstdlib>
#include <map>
#include <string>

#include "client/services/CrashReporter.h"
#include "client/services/ReportFile.h"
#include "platform/FloatExceptions.h"
#include "platform/Thread.h"

namespace {

volatile uintptr_t nowhere = 0x10;
volatile int zero = 0;
volatile double realZero = 0;

int FillStack(int depth) {
    volatile char room[1000] = {};
    room[depth % 1000] = 1;
    return depth < 0 ? 0 : FillStack(depth + 1) + room[0];
}

void WriteToNowhere() {
    *reinterpret_cast<volatile int*>(nowhere) = 1;
}
void CallNowhere() {
    asm volatile("call *%0" : : "r"(nowhere));  // else a sanitizer looks at what stands before the function
}
void DivideByZero() {
    asm volatile("idivl %0" : : "r"(zero), "a"(1), "d"(0));
}
void DivideRealByZero() {
    platform::SetFloatExceptions(true, platform::float_exception::DivideByZero);
    realZero = 1 / realZero;
}
void OverflowStack() {
    FillStack(0);
}
void OverflowStackOfThread() {
    platform::WorkerThread thread;
    const bool isStarted = thread.Create([] { return static_cast<uint32_t>(FillStack(0)); }) && thread.Resume();
    if (isStarted) thread.Wait();
}
void Abort() {
    std::abort();
}
void Break() {
    asm volatile("int3");
}
void Assert() {
    CrashReporter::FailAssertion("One is two");
    std::exit(7);
}

const std::map<std::string, void (*)()> Failures = {
    {"write", WriteToNowhere},  {"call", CallNowhere},    {"divide", DivideByZero},
    {"real", DivideRealByZero}, {"stack", OverflowStack}, {"thread", OverflowStackOfThread},
    {"abort", Abort},           {"break", Break},         {"assert", Assert},
};

}  // namespace

int main(int, char** arguments) {
    if (!CrashReporter::Initialize()) return 1;
    const PString folder = arguments[2];
    CrashReporter::SetReportFolder(folder);
    CrashReporter::AddModule("talkclient.dll");
    CrashReporter::AddModule("VaskDll.dll");
    if (!ReportFile::SetPath(PString::Concat(folder, "/log"))) return 1;
    Failures.at(arguments[1])();
    return 0;
}
