/*
 * Starts Run on the worker and passes on stop requests; the flag is set before OnStopRequested is
 * called, so the hook already finds it, and taking a request back calls no hook.
 */
#include "core/Thread.h"

Thread::Thread(size_t stackSize) {
    (void)worker.Create([this] { return Run(); }, stackSize);
}

void Thread::RequestStop(bool stop) {
    isStopRequested = stop;
    if (stop) OnStopRequested();
}
