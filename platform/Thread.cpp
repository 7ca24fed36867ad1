// What a thread and its owner share lives in a State that both hold, so either may go first. The system's thread is
// made when it is resumed: one that never is costs nothing and leaves nothing.

#include "platform/Thread.h"

#include <algorithm>
#include <chrono>
#include <pthread.h>
#include <sched.h>
#include <unistd.h>
#include <utility>

#include "platform/Error.h"
#include "platform/FaultStack.h"

namespace platform {

namespace {

template <class Condition>
bool WaitUntil(std::condition_variable& changed, std::unique_lock<std::mutex>& lock, uint32_t milliseconds,
               Condition isMet) {
    if (milliseconds != Forever) return changed.wait_for(lock, std::chrono::milliseconds(milliseconds), isMet);
    changed.wait(lock, isMet);
    return true;
}

}  // namespace

struct WorkerThread::State {
    enum class Phase : uint8_t { Suspended, Starting, Running, Ended };

    std::mutex mutex;
    std::condition_variable changed;
    std::function<uint32_t()> body;
    size_t stackSize = 0;
    Phase phase = Phase::Suspended;
    bool isJoinable = false;
    pthread_t thread{};
    uint32_t id = 0;
    uint32_t exitCode = 0;

    ~State() {
        if (isJoinable) pthread_detach(thread);
    }
    void Enter(Phase next) {
        phase = next;
        changed.notify_all();
    }
    static void* Run(void* argument);
};

void* WorkerThread::State::Run(void* argument) {
    const FaultStack faultStack;
    const std::unique_ptr<std::shared_ptr<State>> owned(static_cast<std::shared_ptr<State>*>(argument));
    State& state = **owned;
    {
        const std::lock_guard lock(state.mutex);
        state.id = CurrentThreadId();
        state.Enter(Phase::Running);
    }
    // What the body owns is gone before anybody hears that it has ended.
    const uint32_t exitCode = std::exchange(state.body, nullptr)();
    const std::lock_guard lock(state.mutex);
    state.exitCode = exitCode;
    state.Enter(Phase::Ended);
    return nullptr;
}

WorkerThread::~WorkerThread() = default;

bool WorkerThread::Create(std::function<uint32_t()> body, size_t stackSize) {
    if (!body) return Fail(Error::InvalidParameter);
    state = std::make_shared<State>();
    state->body = std::move(body);
    state->stackSize = stackSize;
    return true;
}

bool WorkerThread::Resume() {
    // The body may delete this object before the wait below is over.
    const std::shared_ptr<State> shared = state;
    if (!shared) return Fail(Error::InvalidHandle);
    std::unique_lock lock(shared->mutex);
    if (shared->phase != State::Phase::Suspended) return false;

    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    // Stack is only reserved, so a small wish costs nothing when it is rounded up to what the C library itself needs.
    constexpr size_t SmallestStack = 256 * 1024, Page = 4096;
    if (shared->stackSize) {
        pthread_attr_setstacksize(&attributes, (std::max(shared->stackSize, SmallestStack) + Page - 1) & ~(Page - 1));
    }
    auto owned = std::make_unique<std::shared_ptr<State>>(shared);
    const int error = pthread_create(&shared->thread, &attributes, State::Run, owned.get());
    pthread_attr_destroy(&attributes);
    if (error != 0) return Fail(Error::OutOfMemory);
    static_cast<void>(owned.release());
    shared->isJoinable = true;
    shared->phase = State::Phase::Starting;
    shared->changed.wait(lock, [&] { return shared->phase != State::Phase::Starting; });
    return true;
}

bool WorkerThread::Wait(uint32_t milliseconds) {
    const std::shared_ptr<State> shared = state;
    if (!shared) return Fail(Error::InvalidHandle);
    std::unique_lock lock(shared->mutex);
    if (!WaitUntil(shared->changed, lock, milliseconds, [&] { return shared->phase == State::Phase::Ended; }))
        return false;
    // Its last steps, the ends of its thread-local objects, are soon over; a library that it ran in may be freed then.
    if (std::exchange(shared->isJoinable, false)) pthread_join(shared->thread, nullptr);
    return true;
}

uint32_t WorkerThread::Id() const {
    if (!state) return 0;
    const std::lock_guard lock(state->mutex);
    return state->id;
}

uint32_t WorkerThread::ExitCode() const {
    if (!state) return 0;
    const std::lock_guard lock(state->mutex);
    return state->exitCode;
}

uint32_t CurrentThreadId() {
    static thread_local const uint32_t id = static_cast<uint32_t>(gettid());
    return id;
}

void SetThreadName(const char* name) {
    constexpr size_t Longest = 15;
    pthread_setname_np(pthread_self(), std::string(name).substr(0, Longest).c_str());
}

void YieldThread() {
    sched_yield();
}

Thread::Thread(size_t stackSize, void (*prepare)()) {
    const auto body = [this, prepare] {
        if (prepare) prepare();
        return Run();
    };
    (void)worker.Create(body, stackSize);  // Start tells of a failure
}

void Thread::RequestStop(bool stop) {
    isStopRequested = stop;
    if (stop) OnStopRequested();
}

void WaitEvent::Create() {
    const std::lock_guard lock(mutex);
    isOpen = true;
    signalled = false;
}

void WaitEvent::Close() {
    const std::lock_guard lock(mutex);
    isOpen = false;
    condition.notify_all();
}

// Waiters are woken under the lock: one that runs on may destroy the event at once.
bool WaitEvent::Set() {
    const std::lock_guard lock(mutex);
    if (!isOpen) return false;
    signalled = true;
    if (manualReset) {
        condition.notify_all();
    } else {
        condition.notify_one();
    }
    return true;
}

void WaitEvent::Reset() {
    const std::lock_guard lock(mutex);
    signalled = false;
}

bool WaitEvent::Wait(uint32_t milliseconds) {
    std::unique_lock lock(mutex);
    const bool isWoken = WaitUntil(condition, lock, milliseconds, [this] { return signalled || !isOpen; });
    if (!isWoken || !isOpen) return false;
    if (!manualReset) signalled = false;
    return true;
}

}  // namespace platform
