/*
 * Tests the thread class, the event and the two locks. The worker sleeps on an event and leaves
 * when asked to stop, which brings thread and event together. The locks are tested first for their
 * bookkeeping in one thread and then by four threads that count under them.
 */
#include <gtest/gtest.h>
#include <thread>
#include <vector>

#include "online/CriticalSection.h"
#include "online/Debug.h"
#include "online/Event.h"
#include "online/SpinLock.h"
#include "online/Thread.h"

using namespace online;

namespace {

class Worker : public Thread {
public:
    Worker() { wake.Create(); }
    int runs = 0;

protected:
    uint32_t Run() override {
        runs++;
        while (!IsStopRequested())
            wake.Wait();
        return 0;
    }
    // Without this signal the worker would sleep on, and waiting for its end would not return.
    void OnStopRequested() override { wake.Set(); }

private:
    Event wake;
};

TEST(ThreadTest, RunsOnceUntilAskedToStop) {
    Debug::SetFlags(Debug::TrapsDivisionByZero, false);
    Worker worker;
    // A thread that was never started has nothing to wait for, so this succeeds at once.
    EXPECT_TRUE(worker.Wait());
    EXPECT_TRUE(worker.Start());
    EXPECT_TRUE(worker.IsRunning());
    EXPECT_FALSE(worker.Start());
    worker.SetStopRequested(true);
    EXPECT_TRUE(worker.Wait());
    EXPECT_FALSE(worker.IsRunning());
    EXPECT_TRUE(worker.Wait());
    EXPECT_EQ(worker.runs, 1);
}

TEST(EventTest, WakesOncePerSignal) {
    Event event;
    EXPECT_FALSE(event.Set());
    // Before Create there is nothing to signal or to wait for, and both calls say so.
    EXPECT_FALSE(event.Wait(0));
    event.Create();
    EXPECT_FALSE(event.Wait(0));
    EXPECT_TRUE(event.Set());
    EXPECT_TRUE(event.Wait(0));
    // The wait before has used up the signal.
    EXPECT_FALSE(event.Wait(0));
    event.Close();
    event.Close();
    EXPECT_FALSE(event.Set());
}

TEST(CriticalSectionTest, TellsItsOwner) {
    CriticalSection section;
    const uint32_t thread = section.Lock();
    section.Lock();
    EXPECT_EQ(thread, platform::CurrentThreadId());
    EXPECT_EQ(section.Owner(), thread);
    section.Unlock();
    // The section was locked twice by the same thread, so it is free only after the second Unlock.
    EXPECT_EQ(section.Owner(), thread);
    section.Unlock();
    EXPECT_EQ(section.Owner(), 0u);
    EXPECT_EQ(section.Count(), 0u);
}

template <class Lock>
void CountUnder() {
    constexpr int Threads = 4, Steps = 5000;
    Lock lock;
    int counted = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < Threads; i++) {
        threads.emplace_back([&] {
            for (int step = 0; step < Steps; step++) {
                const Guard guard(lock);
                // A plain int, so without a working lock some of the 20000 additions could get
                // lost.
                counted++;
            }
        });
    }
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(counted, Threads * Steps);
}

TEST(LockTest, LetsOneThreadIn) {
    CountUnder<SpinLock>();
    CountUnder<CriticalSection>();
}

}  // namespace
