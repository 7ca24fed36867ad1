/*
 * Makes the shared queue at the first call of DeferredCalls.
 */
#include "core/DeferredCallQueue.h"

DeferredCallQueue& DeferredCalls() {
    static DeferredCallQueue queue;
    return queue;
}
