#include <gtest/gtest.h>
#include <pthread.h>

#include "platform/Thread.h"

using namespace platform;

namespace {

TEST(WorkerThreadTest, RunsOnceItIsResumed) {
    WorkerThread thread;
    EXPECT_FALSE(thread.Resume());
    uint32_t innerId = 0;
    size_t innerStack = 0;
    auto owned = std::make_shared<int>();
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
    EXPECT_FALSE(thread.Wait(0));
    EXPECT_TRUE(thread.Resume());
    EXPECT_FALSE(thread.Resume());
    EXPECT_EQ(thread.Id() != 0 && thread.Id() != CurrentThreadId(), true);
    EXPECT_TRUE(thread.Wait() && thread.Wait(0));
    EXPECT_TRUE(watched.expired());
    EXPECT_EQ(thread.ExitCode(), 7u);
    EXPECT_EQ(thread.Id(), innerId);
    EXPECT_GE(innerStack, Stack);
    EXPECT_FALSE(thread.Resume());
}

TEST(WorkerThreadTest, OutlivesItsObject) {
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
    EXPECT_FALSE(owned.expired());
    shared->first.Set();
    shared->second.Wait();
    while (!owned.expired())
        YieldThread();
}

TEST(WaitEventTest, WakesOneOrStaysSet) {
    WaitEvent once, lasting(true);
    once.Set();
    once.Set();
    EXPECT_TRUE(once.Wait(0));
    EXPECT_FALSE(once.Wait(0));
    lasting.Set();
    EXPECT_TRUE(lasting.Wait(0) && lasting.Wait());
    lasting.Reset();
    EXPECT_FALSE(lasting.Wait(1));
}

}  // namespace
