#pragma once

// Calls that are due at a game time. The main thread runs them once a frame; any part of the client pushes them.

#include <cmath>
#include <cstdint>
#include <limits>

#include "core/MinHeap.h"
#include "core/RefCounted.h"

class DeferredCall : public RefCounted {
public:
    // `due` is the game time that the call was pushed with, or the present one when that was no number.
    virtual void Run(double due) = 0;
};

class DeferredCallQueue {
public:
    // A script that pushes itself again at once must not hold a frame up for ever: the rest waits for the next one.
    static constexpr int MostCallsInAFrame = 1000;

    void Push(RefHandle<DeferredCall> call, double due) {
        calls.Push(std::isnan(due) ? AtOnce : due, std::move(call));  // what has no order would stop all behind it
    }
    uint32_t Count() const { return static_cast<uint32_t>(calls.Count()); }

    // Runs what is due, what the calls push meanwhile included. An entry has left the queue before it runs.
    void RunDue(double now) {
        for (int run = 0; run < MostCallsInAFrame && !calls.IsEmpty() && calls.Top().key <= now; run++) {
            const auto entry = calls.Pop();
            entry.value->Run(entry.key == AtOnce ? now : entry.key);
        }
    }
    void Clear() { calls = {}; }

private:
    static constexpr double AtOnce = -std::numeric_limits<double>::infinity();

    MinHeap<double, RefHandle<DeferredCall>> calls;
};

// The program's one queue.
DeferredCallQueue& DeferredCalls();
