#include "online/Thread.h"

#include "online/Debug.h"
#include "platform/FloatExceptions.h"

namespace online {

Thread::Thread(uint32_t stackSize) {
    const auto routine = [this] {
        isRunning = true;
        isStarted = true;
        if (Debug::TestFlags(Debug::TrapsDivisionByZero))
            platform::SetFloatExceptions(true, platform::float_exception::DivideByZero);
        const uint32_t exitCode = Run();
        isRunning = false;  // from here on the object may be gone
        return exitCode;
    };
    static_cast<void>(thread.Create(routine, stackSize));  // Start tells of a failure
}

bool Thread::Start() {
    if (!thread.Resume()) return false;
    while (!isStarted)
        platform::YieldThread();
    return true;
}

bool Thread::Wait() {
    return !isStarted || thread.Wait();
}

void Thread::SetStopRequested(bool stop) {
    isStopRequested = stop;
    if (stop) OnStopRequested();
}

}  // namespace online
