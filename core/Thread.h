#pragma once

// A thread whose body is the Run of a derived class. It is made suspended and begins with Start.
//
// Destruction neither stops nor waits for the thread, which would go on in an object that is gone: its owner calls
// RequestStop and Join first.

#include <atomic>
#include <cstddef>
#include <cstdint>

#include "platform/Thread.h"

class Thread {
public:
    explicit Thread(size_t stackSize = 0);
    Thread(const Thread&) = delete;
    Thread& operator=(const Thread&) = delete;
    virtual ~Thread() = default;

    // False for any but the first call, or when the system has no thread to give.
    [[nodiscard]] bool Start() { return worker.Resume(); }
    // 0 before the start.
    uint32_t Id() const { return worker.Id(); }
    // True when the thread is not running, or ends within the time.
    bool Wait(uint32_t milliseconds) { return Id() == 0 || worker.Wait(milliseconds); }
    bool Join() { return Wait(platform::Forever); }
    bool IsRunning() { return !Wait(0); }

    void RequestStop(bool stop = true);
    bool IsStopRequested() const { return isStopRequested; }

protected:
    // The result becomes the thread's exit code.
    virtual uint32_t Run() = 0;
    // Called by whoever requests the stop: wakes a body that waits for something.
    virtual void OnStopRequested() = 0;

private:
    platform::WorkerThread worker;
    std::atomic<bool> isStopRequested = false;
};
