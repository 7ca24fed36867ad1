#pragma once

// Calls that are due at a game time. The main thread runs them once a frame; any part of the client pushes them.

#include <cstdint>

#include "core/MinHeap.h"
#include "core/RefCounted.h"

class DeferredCall : public RefCounted {
public:
    // `due` is the game time that the call was pushed with.
    virtual void Run(double due) = 0;
};

class DeferredCallQueue {
public:
    // A script that pushes itself again at once must not hold a frame up for ever: the rest waits for the next one.
    static constexpr int MostCallsInAFrame = 1000;

    void Push(RefHandle<DeferredCall> call, double due) { calls.Push(due, std::move(call)); }
    uint32_t Count() const { return static_cast<uint32_t>(calls.Count()); }

    // Runs what is due, what the calls push meanwhile included. An entry has left the queue before it runs.
    void RunDue(double now) {
        for (int run = 0; run < MostCallsInAFrame && !calls.IsEmpty() && calls.Top().key <= now; run++) {
            const auto entry = calls.Pop();
            entry.value->Run(entry.key);
        }
    }
    void Clear() { calls = {}; }

private:
    MinHeap<double, RefHandle<DeferredCall>> calls;
};

// The program's one queue.
DeferredCallQueue& DeferredCalls();
