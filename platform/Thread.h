#pragma once

// Threads and what they wait for.

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <thread>

namespace platform {

constexpr uint32_t Forever = 0xFFFFFFFF;

uint32_t CurrentThreadId();
void SetThreadName(const char* name);
void YieldThread();

// A thread that is made suspended and begins when it is resumed. Destruction does not wait for it: the body then owns
// whatever it uses.
class WorkerThread {
public:
    WorkerThread() = default;
    WorkerThread(const WorkerThread&) = delete;
    WorkerThread& operator=(const WorkerThread&) = delete;
    ~WorkerThread();

    [[nodiscard]] bool Create(std::function<uint32_t()> body, size_t stackSize = 0);
    // True exactly once for each created thread.
    [[nodiscard]] bool Resume();
    // True when the thread has ended within the time. One never resumed does not end.
    bool Wait(uint32_t milliseconds = Forever);
    uint32_t Id() const;
    uint32_t ExitCode() const;

private:
    struct State;
    std::shared_ptr<State> state;
};

// A thread whose body is the Run of a derived class. It is made suspended and begins with Start.
//
// Destruction neither stops nor waits for the thread, which would go on in an object that is gone: its owner calls
// RequestStop and Join first.
class Thread {
public:
    // The thread calls `prepare` before its body.
    explicit Thread(size_t stackSize = 0, void (*prepare)() = nullptr);
    Thread(const Thread&) = delete;
    Thread& operator=(const Thread&) = delete;
    virtual ~Thread() = default;

    // False for any but the first call, or when the system has no thread to give.
    [[nodiscard]] bool Start() { return worker.Resume(); }
    // 0 before the start.
    uint32_t Id() const { return worker.Id(); }
    // True when the thread is not running, or ends within the time.
    bool Wait(uint32_t milliseconds = Forever) { return Id() == 0 || worker.Wait(milliseconds); }
    bool Join() { return Wait(); }
    bool IsRunning() { return !Wait(0); }

    void RequestStop(bool stop = true);
    bool IsStopRequested() const { return isStopRequested; }

protected:
    // The result becomes the thread's exit code.
    virtual uint32_t Run() = 0;
    // Called by whoever requests the stop: wakes a body that waits for something.
    virtual void OnStopRequested() = 0;

private:
    WorkerThread worker;
    std::atomic<bool> isStopRequested = false;
};

// Wakes one waiter for each time that it is set, or stays set until reset. A closed one can be neither set nor waited
// for, until it is created anew; waits that it interrupts fail.
class WaitEvent {
public:
    explicit WaitEvent(bool manualReset = false, bool set = false) : manualReset(manualReset), signalled(set) {}

    void Create();
    void Close();

    bool Set();  // false when closed
    void Reset();
    // True when it was set, or is within the time.
    bool Wait(uint32_t milliseconds = Forever);

private:
    std::mutex mutex;
    std::condition_variable condition;
    const bool manualReset;
    bool signalled;
    bool isOpen = true;
};

}  // namespace platform
