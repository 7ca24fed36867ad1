/*
 * Hands out waiting messages one sequence after another, and keeps the time since when a gap has
 * held them up.
 */
#include "client/objects/OrderedMessageQueue.h"

RefHandle<NetBlob> OrderedMessageQueue::PopReady(double now) {
    // Duplicates and what SetSequence has overtaken must go, or they would block the top.
    while (!waiting.IsEmpty() && waiting.Top().key <= current)
        waiting.Pop();
    const bool isNext = !waiting.IsEmpty() && waiting.Top().key == current + 1;
    if (waiting.IsEmpty() || isNext) {
        gapSince = NoGap;
    } else if (gapSince < 0) {
        gapSince = now;
    }
    if (!isNext) return {};
    current++;
    return waiting.Pop().value;
}

void OrderedMessageQueue::SetSequence(uint16_t sequence) {
    const int64_t extended = ExtendStamp(sequence, current);
    if (!std::exchange(hasSequence, true) || extended > current) current = extended;
}
