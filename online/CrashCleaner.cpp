/*
 * Keeps the living cleaners in a fixed array whose places are taken and given back by atomic
 * exchange, so that RunAll itself needs neither a lock nor memory.
 */
#include "online/CrashCleaner.h"

#include <atomic>

#include "platform/Require.h"

namespace online {

namespace {

constexpr int MostCleaners = 64;
std::atomic<CrashCleaner*> cleaners[MostCleaners];
std::atomic<int> next = 0;  // that is to run

}  // namespace

CrashCleaner::CrashCleaner() {
    for (auto& place : cleaners) {
        CrashCleaner* nobody = nullptr;
        if (place.compare_exchange_strong(nobody, this)) return;
    }
    platform::Require(false, "there are more crash cleaners than places for them");
}

CrashCleaner::~CrashCleaner() {
    for (auto& place : cleaners) {
        CrashCleaner* self = this;
        if (place.compare_exchange_strong(self, nullptr)) return;
    }
}

void CrashCleaner::RunAll() {
    // The index moves on before Clean is called: if the cleaner at 3 crashes and RunAll is entered
    // again, it goes on at 4.
    for (int index; (index = next++) < MostCleaners;)
        if (CrashCleaner* const cleaner = cleaners[index]) cleaner->Clean();
    next = MostCleaners;
}

bool CrashCleaner::HaveRun() {
    return next > 0;
}

}  // namespace online
