/*
 * Checks the threads, events and lock that the platform layer offers. WorkerThread runs a callable
 * once it is resumed, Thread runs an overridden Run, and WaitEvent passes signals between them.
 * The tests steer the order of steps with events and joins instead of sleeping, so they do not
 * depend on timing.
 */
#include <gtest/gtest.h>
#include <mutex>
#include <pthread.h>

#include "platform/CriticalSection.h"
#include "platform/Thread.h"

using namespace platform;

namespace {

TEST(WorkerThreadTest, RunsOnceItIsResumed) {
    WorkerThread thread;
    EXPECT_FALSE(thread.Resume());
    uint32_t innerId = 0;
    size_t innerStack = 0;
    auto owned = std::make_shared<int>();
    // The body takes over the only shared_ptr, so this weak pointer tells when the body itself has
    // been destroyed.
    const std::weak_ptr<int> watched = owned;
    constexpr size_t Stack = 3'000'000;
    ASSERT_TRUE(thread.Create(
        [&, owned = std::move(owned)] {
            innerId = CurrentThreadId();
            pthread_attr_t attributes;
            pthread_getattr_np(pthread_self(), &attributes);
            pthread_attr_getstacksize(&attributes, &innerStack);
            pthread_attr_destroy(&attributes);
            return 7u;
        },
        Stack));
    // A created thread counts as unfinished until it has been resumed and has run.
    EXPECT_FALSE(thread.Wait(0));
    EXPECT_TRUE(thread.Resume());
    EXPECT_FALSE(thread.Resume());
    EXPECT_EQ(thread.Id() != 0 && thread.Id() != CurrentThreadId(), true);
    EXPECT_TRUE(thread.Wait() && thread.Wait(0));
    // Wait must not return before the body and what it captured are gone.
    EXPECT_TRUE(watched.expired());
    EXPECT_EQ(thread.ExitCode(), 7u);
    EXPECT_EQ(thread.Id(), innerId);
    // The system may round the stack size up, so only the lower bound is checked.
    EXPECT_GE(innerStack, Stack);
    EXPECT_FALSE(thread.Resume());
}

TEST(WorkerThreadTest, OutlivesItsObject) {
    // The first event holds the body back and the second reports that it got through. The body
    // shares ownership of both, as it may still be using them after the test has moved on.
    const auto shared = std::make_shared<std::pair<WaitEvent, WaitEvent>>();
    std::weak_ptr<int> owned;
    {
        auto value = std::make_shared<int>(1);
        owned = value;
        WorkerThread thread, neverResumed;
        ASSERT_TRUE(neverResumed.Create([value] { return 0u; }));
        ASSERT_TRUE(thread.Create([shared, value = std::move(value)] {
            shared->first.Wait();
            shared->second.Set();
            return 0u;
        }));
        ASSERT_TRUE(thread.Resume());
        EXPECT_FALSE(thread.Wait(0));
    }
    // Both thread objects are gone, but the running body still holds the value.
    EXPECT_FALSE(owned.expired());
    shared->first.Set();
    shared->second.Wait();
    // The body is destroyed some time after it sets the second event, hence the loop. It ends only
    // if the copy held by the thread that was never resumed is released too.
    while (!owned.expired())
        YieldThread();
}

TEST(WaitEventTest, WakesOneOrStaysSet) {
    WaitEvent once, lasting(true);
    once.Set();
    // Two Sets before a Wait count as one: the first Wait uses up the signal and the next finds
    // none.
    once.Set();
    EXPECT_TRUE(once.Wait(0));
    EXPECT_FALSE(once.Wait(0));
    lasting.Set();
    EXPECT_TRUE(lasting.Wait(0) && lasting.Wait());
    lasting.Reset();
    EXPECT_FALSE(lasting.Wait(1));
}

TEST(WaitEventTest, ClosedItNeitherIsSetNorLetsWait) {
    WaitEvent event;
    EXPECT_TRUE(event.Set());
    event.Close();
    EXPECT_FALSE(event.Wait(0));
    EXPECT_FALSE(event.Set());
    event.Create();
    EXPECT_FALSE(event.Wait(0)) << "a new event is not set";

    // Close may come before or during this Wait; in both cases it has to return false, or join
    // would hang.
    std::thread waiter([&event] { EXPECT_FALSE(event.Wait()); });
    event.Close();
    waiter.join();
}

// Works once for each order, until it is told to stop.
class Worker final : public Thread {
public:
    // The thread uses the events and the overrides of this class, so it must have ended before
    // they are destroyed. A base destructor would be too late.
    ~Worker() override {
        RequestStop();
        Join();
    }

    WaitEvent orders, done;
    // No lock is needed: the thread writes it before done.Set(), and the test reads it after
    // done.Wait().
    int worked = 0;

private:
    uint32_t Run() override {
        while (orders.Wait() && !IsStopRequested()) {
            worked++;
            done.Set();
        }
        return 7;
    }
    // Wakes a Run that is waiting for orders; without it Join would wait for good. The loop then
    // sees the stop request and does not count this signal as work.
    void OnStopRequested() override { orders.Set(); }
};

TEST(ThreadTest, StartsOnceWorksAndStops) {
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
    EXPECT_FALSE(worker.Start());
}

TEST(ThreadTest, StartReturnsWhenTheBodyHasLongEnded) {
    struct Brief final : Thread {
        uint32_t Run() override { return 0; }
        void OnStopRequested() override {}
    };
    // Whether the body ends before Start returns is a matter of chance, so it is tried 50 times.
    for (int i = 0; i < 50; i++) {
        Brief thread;
        EXPECT_TRUE(thread.Start());
        EXPECT_TRUE(thread.Join());
    }
}

TEST(CriticalSectionTest, KeepsOthersOutAndKnowsItsHolder) {
    struct Counting final : Thread {
        CriticalSection& section;
        int& count;
        Counting(CriticalSection& shared, int& counted) : section(shared), count(counted) {}
        uint32_t Run() override {
            for (int i = 0; i < 1000; i++) {
                const std::lock_guard outer(section);
                // The same thread enters twice, which a lock that is not recursive would answer
                // with a deadlock.
                const std::lock_guard inner(section);
                EXPECT_EQ(section.Owner(), CurrentThreadId());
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
    // Twice 1000; without exclusion, increments would get lost.
    EXPECT_EQ(count, 2000);

    section.Enter();
    section.Enter();
    section.Leave();
    // One Leave for two Enters keeps the section held; the owner becomes 0 only after the second.
    EXPECT_EQ(section.Owner(), CurrentThreadId());
    section.Leave();
    EXPECT_EQ(section.Owner(), 0u);
}

}  // namespace
