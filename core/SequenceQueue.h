#pragma once

// Puts numbered items from a peer into order, or lets only news through. Numbers wrap around; see IsNewer.
//
// In order: an item whose predecessor was delivered is delivered at once, so that the caller then asks PopReady for
// those that waited for it. Others wait in the order of their numbers. A number that never comes is given up when many
// items have waited for it for long.

#include <cstdint>
#include <utility>

#include "core/GameClock.h"
#include "core/List.h"

enum class SequenceMode : uint8_t { InOrder = 0, NewestOnly = 1 };
enum class SequenceResult : uint8_t { Delivered = 1, Held = 2, Dropped = 3 };

// Items are handles that own what they point to; a default one is none.
template <class Item>
class SequenceQueue {
public:
    explicit SequenceQueue(SequenceMode order) : mode(order) {}

    // `delivered` becomes the item that the caller may use now, which can be an earlier one, or none. `lastNumber` is
    // that of the last item delivered.
    SequenceResult Submit(uint32_t number, Item item, uint32_t& lastNumber, Item& delivered) {
        delivered = Item();
        const SequenceResult result = mode == SequenceMode::InOrder ? SubmitInOrder(number, item, delivered)
                                                                    : SubmitNewest(number, item, delivered);
        lastNumber = last;
        return result;
    }

    // The next item that waited and need not wait longer.
    bool PopReady(uint32_t& lastNumber, Item& delivered) {
        const bool isReady = PopNext(delivered);
        lastNumber = last;
        return isReady;
    }

    uint32_t PendingCount() const { return pending.Count(); }

    // Within half of all numbers ahead.
    static constexpr bool IsNewer(uint32_t a, uint32_t b) {
        constexpr uint32_t Half = 1u << 31;
        return a > b ? a - b < Half : b - a >= Half;
    }

private:
    static constexpr uint32_t ManyPending = 20;
    static constexpr double LongGap = 300;  // seconds

    struct Pending {
        uint32_t number;
        Item item;
    };

    SequenceResult Deliver(uint32_t number, Item& item, Item& delivered) {
        last = number;
        delivered = std::move(item);
        return SequenceResult::Delivered;
    }

    SequenceResult SubmitNewest(uint32_t number, Item& item, Item& delivered) {
        return IsNewer(number, last) ? Deliver(number, item, delivered) : SequenceResult::Dropped;
    }

    SequenceResult SubmitInOrder(uint32_t number, Item& item, Item& delivered) {
        const bool isFirst = !std::exchange(hasSeenAny, true);
        if (number <= last && !isFirst) return SequenceResult::Dropped;
        if (IsNext(number)) return Deliver(number, item, delivered);

        Hold(number, item);
        if (pending.Count() < ManyPending || GameClock::Now() - gapStart <= LongGap) return SequenceResult::Held;
        last++;
        return PopNext(delivered) ? SequenceResult::Delivered : SequenceResult::Held;
    }

    bool IsNext(uint32_t number) const { return number - last <= 1; }

    void Hold(uint32_t number, Item& item) {
        auto* next = pending.First();
        while (next && next->value.number != number && !IsNewer(next->value.number, number))
            next = next->next;
        pending.InsertBefore(next, {number, std::move(item)});
        if (pending.Count() == 1) gapStart = GameClock::Now();
    }

    bool PopNext(Item& delivered) {
        delivered = Item();
        if (pending.IsEmpty()) return false;
        if (!IsNext(pending.First()->value.number)) {
            gapStart = GameClock::Now();
            return false;
        }
        Pending next;
        pending.PopFront(next);
        Deliver(next.number, next.item, delivered);
        return true;
    }

    const SequenceMode mode;
    bool hasSeenAny = false;
    uint32_t last = 0;
    List<Pending> pending;
    double gapStart = 0;  // of the wait for the number after `last`, while items are pending
};
