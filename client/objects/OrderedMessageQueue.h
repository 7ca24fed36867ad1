#pragma once

// Puts the server's messages about one object into the order of their sequences.

#include "client/net/NetBlob.h"
#include "core/MessageStamp.h"
#include "core/MinHeap.h"

class OrderedMessageQueue {
public:
    // Whether it is the next, and nothing waits: then it needs no place here.
    bool Pass(uint16_t sequence) {
        const bool passes = waiting.IsEmpty() && sequence == static_cast<uint16_t>(current + 1);
        current += passes;
        return passes;
    }
    void Push(uint16_t sequence, RefHandle<NetBlob> message) {
        waiting.Push(ExtendStamp(sequence, current), std::move(message));
    }
    // The next in order; null when there is none, or one before it has yet to come.
    RefHandle<NetBlob> PopReady(double now);
    // One has been missing for long.
    bool IsStuck(double now) const { return gapSince >= 0 && now - gapSince > LongGap; }
    // Messages up to this one have no news any more. The first sequence counts, whatever it is; later ones never go
    // back.
    void SetSequence(uint16_t sequence);
    void Clear() { waiting = {}, gapSince = NoGap; }

private:
    static constexpr double LongGap = 20;  // seconds
    static constexpr double NoGap = -1;

    MinHeap<int64_t, RefHandle<NetBlob>> waiting;
    int64_t current = 0;
    double gapSince = NoGap;
    bool hasSequence = false;
};
