/*
 * Checks the order in which the queue runs calls by their due time, and what becomes of calls
 * pushed while others run. Call wraps a function and passes it the due time that the queue hands
 * to Run.
 */
#include <functional>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/DeferredCallQueue.h"

namespace {

struct Call : DeferredCall {
    explicit Call(std::function<void(double)> work) : body(std::move(work)) {}
    void Run(double due) override { body(due); }
    std::function<void(double)> body;
};

TEST(DeferredCallQueue, RunsInOrderOfTimeAndKeepsTheRest) {
    DeferredCallQueue queue;
    std::vector<double> ran;
    for (const double due : {3.0, 1.0, 5.0, 2.0, 4.0, 3.5}) {
        queue.Push(MakeRef<Call>([&ran](double at) { ran.push_back(at); }), due);
    }
    // NaN compares as false with every number, so it has no place in an order by time. This call
    // runs first and is told 3.5, the time given to RunDue.
    queue.Push(MakeRef<Call>([&ran](double at) { ran.push_back(at); }), std::nan(""));
    queue.RunDue(3.5);
    EXPECT_THAT(ran, testing::ElementsAre(3.5, 1, 2, 3, 3.5)) << "a call due at no time is due now";
    EXPECT_EQ(queue.Count(), 2u);
}

TEST(DeferredCallQueue, CallsMayPushCalls) {
    DeferredCallQueue queue;
    int first = 0, again = 0;
    // Due before everything else, so it lies on top while its parent is still running.
    queue.Push(MakeRef<Call>([&](double) {
                   first++;
                   queue.Push(MakeRef<Call>([&](double) { first += 10; }), 0);
               }),
               1);
    queue.RunDue(1);
    EXPECT_EQ(first, 11);
    EXPECT_EQ(queue.Count(), 0u);

    // Each run pushes a copy of forever that is due at once, so RunDue would not come back without
    // its limit. The last one pushed is left in the queue.
    std::function<void(double)> forever = [&](double) {
        again++;
        queue.Push(MakeRef<Call>(forever), 0);
    };
    queue.Push(MakeRef<Call>(forever), 0);
    queue.RunDue(1);
    EXPECT_EQ(again, DeferredCallQueue::MostCallsInAFrame);
    EXPECT_EQ(queue.Count(), 1u);
}

}  // namespace
