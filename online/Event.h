#pragma once

// Wakes one waiter for each time that it is set. Without an event between Create and Close, setting and waiting fail.

#include <cstdint>
#include <optional>

#include "platform/Thread.h"

namespace online {

class Event {
public:
    void Create() { event.emplace(); }
    void Close() { event.reset(); }
    bool Set() {
        if (event) event->Set();
        return event.has_value();
    }
    // True only when the event was set within the time.
    bool Wait(uint32_t milliseconds = platform::Forever) { return event && event->Wait(milliseconds); }

private:
    std::optional<platform::WaitEvent> event;
};

}  // namespace online
