#include "online/Thread.h"

#include "online/Debug.h"
#include "platform/FloatExceptions.h"

namespace online {

static void TrapDivisionByZero() {
    if (Debug::TestFlags(Debug::TrapsDivisionByZero))
        platform::SetFloatExceptions(true, platform::float_exception::DivideByZero);
}

Thread::Thread(uint32_t stackSize) : platform::Thread(stackSize, TrapDivisionByZero) {}

}  // namespace online
