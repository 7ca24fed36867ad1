#include "platform/ThreadExit.h"

#include <pthread.h>

namespace platform {

// A thread's value of the key is the function itself: the system clears it before the call, so each Arm gives one call.
static void Call(void* function) {
    reinterpret_cast<void (*)()>(function)();
}

ThreadExitHook::ThreadExitHook(void (*toCall)()) : function(toCall), ready(pthread_key_create(&key, Call) == 0) {}

bool ThreadExitHook::Arm() const {
    return ready && pthread_setspecific(key, reinterpret_cast<void*>(function)) == 0;
}

}  // namespace platform
