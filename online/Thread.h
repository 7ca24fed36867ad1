#pragma once

// The base of the libraries' worker threads. The object must outlive Run: its owner asks the thread to stop and waits
// for it before the object goes.

#include <atomic>
#include <cstdint>

#include "online/Memory.h"
#include "platform/Thread.h"

namespace online {

class Thread : public SharedHeapObject {
public:
    explicit Thread(uint32_t stackSize = 0);  // 0: as the system likes
    Thread(const Thread&) = delete;
    Thread& operator=(const Thread&) = delete;
    virtual ~Thread() = default;

    // Answers when the thread is running; false when there is none or it was started before.
    bool Start();
    // True when the thread is not running, or no longer.
    bool Wait();
    void SetStopRequested(bool stop);

    bool IsRunning() const { return isRunning; }
    bool IsStopRequested() const { return isStopRequested; }
    uint32_t Id() const { return thread.Id(); }

protected:
    virtual uint32_t Run() = 0;  // answers the exit code
    virtual void OnStopRequested() = 0;

private:
    platform::WorkerThread thread;
    std::atomic<bool> isStarted = false;
    std::atomic<bool> isRunning = false;
    std::atomic<bool> isStopRequested = false;
};

}  // namespace online
