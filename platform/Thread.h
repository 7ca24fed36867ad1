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

// Wakes one waiter for each time that it is set, or stays set until reset.
class WaitEvent {
public:
    explicit WaitEvent(bool manualReset = false, bool set = false) : manualReset(manualReset), signalled(set) {}

    void Set();
    void Reset();
    bool Wait(uint32_t milliseconds = Forever);

private:
    std::mutex mutex;
    std::condition_variable condition;
    const bool manualReset;
    bool signalled;
};

}  // namespace platform
