#pragma once

// Wakes one waiter for each time that it is set. There is no event until Create: setting and waiting fail.

#include "platform/Thread.h"

namespace online {

class Event : public platform::WaitEvent {
public:
    Event() { Close(); }
};

}  // namespace online
