/*
 * Lets the first caller of RunAll run the registered cleanups; later or nested calls return at
 * once, perhaps before those finish.
 */
#include "client/services/EmergencyCleanup.h"

#include <atomic>
#include <cstdlib>

namespace {

std::atomic_flag hasBegun;

}  // namespace

void EmergencyCleanup::RunAll() {
    if (hasBegun.test_and_set()) return;
    for (EmergencyCleanup* const each : All())
        each->CleanUp();
}

bool EmergencyCleanup::HasBegun() {
    return hasBegun.test();
}

void QuickExit(int exitCode) {
    EmergencyCleanup::RunAll();
    std::_Exit(exitCode);
}
