/*
 * Checks the thread, event and lock classes with real threads. Worker shows the handshake: the
 * test sets orders, Run wakes, counts and sets done, and a stop request sets orders once more so
 * that a waiting Run can leave. The lock test lets two threads raise one shared counter.
 */
#include <gtest/gtest.h>
#include <mutex>

#include "core/CriticalSection.h"
#include "core/Event.h"
#include "core/Thread.h"

namespace {

// Works once for each order, until it is told to stop.
class Worker final : public Thread {
public:
    // The thread uses orders, done and worked, so it must have ended before those members are
    // destroyed, which happens before the base destructor runs.
    ~Worker() override {
        RequestStop();
        Join();
    }

    Event orders, done;
    // Needs no lock, since the test reads it only after done has come and before it sets the next
    // order.
    int worked = 0;

private:
    uint32_t Run() override {
        while (orders.Wait() && !IsStopRequested()) {
            worked++;
            done.Set();
        }
        return 7;
    }
    void OnStopRequested() override { orders.Set(); }
};

TEST(Thread, StartsOnceWorksAndStops) {
    Worker worker;
    EXPECT_TRUE(worker.Wait(0)) << "one that never ran is not waited for";
    EXPECT_TRUE(worker.Start());
    EXPECT_FALSE(worker.Start());
    EXPECT_TRUE(worker.IsRunning());
    EXPECT_FALSE(worker.Wait(0));
    for (int i = 1; i <= 3; i++) {
        worker.orders.Set();
        EXPECT_TRUE(worker.done.Wait());
        EXPECT_EQ(worker.worked, i);
    }
    worker.RequestStop();
    EXPECT_TRUE(worker.Join());
    EXPECT_FALSE(worker.IsRunning());
    // A thread object runs once; after Join it cannot be started again.
    EXPECT_FALSE(worker.Start());
}

TEST(Thread, StartReturnsWhenTheBodyHasLongEnded) {
    struct Brief final : Thread {
        uint32_t Run() override { return 0; }
        void OnStopRequested() override {}
    };
    // Repeated because it depends on chance whether the body ends before Start returns.
    for (int i = 0; i < 50; i++) {
        Brief thread;
        EXPECT_TRUE(thread.Start());
        EXPECT_TRUE(thread.Join());
    }
}

TEST(Event, LetsOneWaiterThroughUntilClosed) {
    Event event;
    EXPECT_TRUE(event.Set());
    EXPECT_TRUE(event.Wait(0));
    EXPECT_FALSE(event.Wait(0));
    event.Set();
    // Closing also throws away the signal set just before.
    event.Close();
    EXPECT_FALSE(event.Set());
    EXPECT_FALSE(event.Wait(0));
}

TEST(CriticalSection, KeepsOthersOutAndKnowsItsHolder) {
    struct Counting final : Thread {
        CriticalSection& section;
        int& count;
        Counting(CriticalSection& shared, int& counted) : section(shared), count(counted) {}
        uint32_t Run() override {
            for (int i = 0; i < 1000; i++) {
                const std::lock_guard outer(section);
                // The same thread may enter again; the lock is free only after as many calls of
                // Leave.
                const std::lock_guard inner(section);
                EXPECT_EQ(section.Owner(), platform::CurrentThreadId());
                count++;
            }
            return 0;
        }
        void OnStopRequested() override {}
    };
    CriticalSection section;
    int count = 0;
    Counting first(section, count), second(section, count);
    EXPECT_TRUE(first.Start() && second.Start());
    EXPECT_TRUE(first.Join() && second.Join());
    EXPECT_EQ(count, 2000);

    section.Enter();
    section.Enter();
    section.Leave();
    EXPECT_EQ(section.Owner(), platform::CurrentThreadId());
    section.Leave();
    EXPECT_EQ(section.Owner(), 0u);
}

}  // namespace
