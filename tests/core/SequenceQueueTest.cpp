/*
 * Checks what a queue does with numbered messages: hand them out at once, hold them back or drop
 * them. Player keeps the two values that Submit and PopReady update, the last number handed out
 * and the handle of its message. The tests compare them with the result after a call.
 */
#include <gtest/gtest.h>

#include "core/RefCounted.h"
#include "core/SequenceQueue.h"
#include "tests/core/FakeTime.h"

namespace {

struct Message : RefCounted {
    explicit Message(uint32_t sent) : number(sent) { alive++; }
    ~Message() override { alive--; }
    const uint32_t number;
    static inline int alive = 0;
};
using Handle = RefHandle<Message>;

struct Player {
    SequenceQueue<Handle> queue;
    uint32_t last = 0;
    Handle delivered;

    explicit Player(SequenceMode mode) : queue(mode) {}
    SequenceResult Submit(uint32_t number) { return queue.Submit(number, MakeRef<Message>(number), last, delivered); }
    // The number of the item that was handed out, 0 for none.
    uint32_t Delivered() const { return delivered ? delivered->number : 0; }
};

constexpr SequenceResult Delivered = SequenceResult::Delivered, Held = SequenceResult::Held,
                         Dropped = SequenceResult::Dropped;

TEST(SequenceQueue, PutsItemsInOrder) {
    {
        Player player(SequenceMode::InOrder);
        for (uint32_t number = 1; number <= 5; number++)
            EXPECT_EQ(player.Submit(number), Delivered);
        // 7 closes the gap between 6 and 8, but Submit hands out just that one; 8 and 9 wait for
        // PopReady. A call that delivers nothing clears the handle, so Delivered() gives 0.
        const struct {
            uint32_t number;
            SequenceResult result;
            uint32_t last, delivered;
        } cases[] = {{6, Delivered, 6, 6}, {9, Held, 6, 0},    {8, Held, 6, 0},   {20, Held, 6, 0},
                     {7, Delivered, 7, 7}, {4, Dropped, 7, 0}, {7, Dropped, 7, 0}};
        for (const auto& each : cases) {
            EXPECT_EQ(player.Submit(each.number), each.result) << each.number;
            EXPECT_EQ(player.last, each.last) << each.number;
            EXPECT_EQ(player.Delivered(), each.delivered) << each.number;
        }
        for (const uint32_t next : {8u, 9u}) {
            EXPECT_TRUE(player.queue.PopReady(player.last, player.delivered));
            EXPECT_EQ(player.Delivered(), next);
        }
        // 20 stays behind because 10 is still missing.
        EXPECT_FALSE(player.queue.PopReady(player.last, player.delivered));
        EXPECT_EQ(player.last, 9u);
        EXPECT_EQ(player.queue.PendingCount(), 1u);
    }
    // 20 was still pending when the player died, so this also proves that the queue releases what
    // it holds.
    EXPECT_EQ(Message::alive, 0);
}

TEST(SequenceQueue, GivesUpANumberThatNeverComes) {
    FakeTime time;
    Player player(SequenceMode::InOrder);
    player.Submit(0);
    for (uint32_t number = 2; number <= 21; number++)
        EXPECT_EQ(player.Submit(number), Held);
    time.Pass(300'000);
    EXPECT_EQ(player.Submit(22), Held);
    // Exactly 300'000 is not yet too long. One more and the wait for 1 ends: 2 comes out, and of
    // the 22 numbers held, 21 remain.
    time.Pass(1);
    EXPECT_EQ(player.Submit(23), Delivered);
    EXPECT_EQ(player.Delivered(), 2u);
    EXPECT_EQ(player.queue.PendingCount(), 21u);
}

TEST(SequenceQueue, LetsOnlyNewsThrough) {
    Player player(SequenceMode::NewestOnly);
    // Newer is judged by wrapping distance: 5 - 0xFFFFFFF0 is 21, so 5 counts as newer, while
    // 0xFFFFFFFF lies 6 behind 5.
    const struct {
        uint32_t number;
        SequenceResult result;
    } cases[] = {{0x7FFFFFFF, Delivered}, {0xFFFFFFF0, Delivered}, {0xFFFFFFF0, Dropped}, {5, Delivered}, {4, Dropped},
                 {0xFFFFFFFF, Dropped},   {9, Delivered}};
    for (const auto& [number, result] : cases)
        EXPECT_EQ(player.Submit(number), result) << number;
    EXPECT_EQ(player.Delivered(), 9u);
}

}  // namespace
