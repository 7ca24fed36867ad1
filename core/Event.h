#pragma once

// An event that lets one waiter through for each time that it is set.

#include <atomic>
#include <cstdint>

#include "platform/Thread.h"

class Event {
public:
    // A closed event can neither be set nor waited for.
    void Close() { isOpen = false; }
    bool Set() {
        if (isOpen) event.Set();
        return isOpen;
    }
    // True when it was set, or is within the time.
    bool Wait(uint32_t milliseconds = platform::Forever) { return isOpen && event.Wait(milliseconds); }

private:
    platform::WaitEvent event;
    std::atomic<bool> isOpen = true;
};
