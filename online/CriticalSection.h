#pragma once

// The libraries' names for the lock that its holder can take again, and a guard for it and for the SpinLock.

#include <cstdint>

#include "platform/CriticalSection.h"

namespace online {

class CriticalSection : public platform::CriticalSection {
public:
    uint32_t Lock() { return Enter(); }  // answers the calling thread's id
    void Unlock() { Leave(); }
};

// Holds a SpinLock or a CriticalSection as long as it lives.
template <class Lock>
class Guard {
public:
    explicit Guard(Lock& lock) : lock(lock) { lock.Lock(); }
    Guard(const Guard&) = delete;
    Guard& operator=(const Guard&) = delete;
    ~Guard() { lock.Unlock(); }

private:
    Lock& lock;
};

}  // namespace online
