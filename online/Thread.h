#pragma once

// The base of the libraries' worker threads: objects of the shared heap, whose bodies trap divisions by zero when the
// debug flags say so.

#include <cstdint>

#include "online/Memory.h"
#include "platform/Thread.h"

namespace online {

class Thread : public platform::Thread, public SharedHeapObject {
public:
    explicit Thread(uint32_t stackSize = 0);  // 0: as the system likes

    void SetStopRequested(bool stop) { RequestStop(stop); }
};

}  // namespace online
