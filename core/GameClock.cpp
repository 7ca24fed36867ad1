#include "core/GameClock.h"

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <mutex>

#include "platform/Clock.h"

namespace {

// The counter's nature. Written while the clock starts, only read afterwards.
uint64_t counterStart = 0;
uint64_t counterFrequency = 0;
uint64_t counterPerMillisecond = 0;
double secondsPerCount = 0;

double SecondsAt(uint64_t counter) {
    return static_cast<double>(static_cast<int64_t>(counter - counterStart)) * secondsPerCount;
}

// An earlier look at the machine's clocks, from which the next one counts on.
struct Reading {
    uint64_t counter = 0;
    uint64_t milliseconds = 0;  // by the ticks, since the start; unlike them it does not wrap
    uint32_t tick = 0;
    bool isStarted = false;
    bool isCounterTrusted = false;

    double Advance();
};

double Reading::Advance() {
    if (!isStarted) return 0;
    const uint32_t now = platform::Ticks();
    const uint32_t passed = now - tick;
    tick = now;
    milliseconds += passed;
    if (isCounterTrusted) {
        const uint64_t nowCounter = platform::Counter();
        const uint64_t expected = passed * counterPerMillisecond;
        if (nowCounter - counter < expected + counterFrequency / 2) {
            counter = nowCounter;
            return SecondsAt(counter);
        }
        // The counter leapt ahead, or back. Time goes on from where the ticks say that it should be.
        isCounterTrusted = false;
        milliseconds = (counter + expected - counterStart + counterPerMillisecond - 1) / counterPerMillisecond;
    }
    return static_cast<double>(milliseconds) * 0.001;
}

std::mutex lock;
Reading shared;
// The counter of the shared reading, or 0 when it is not to be trusted. Within a millisecond of it the ticks have
// nothing to tell, and the time costs one look at the counter.
std::atomic<uint64_t> trustedCounter = 0;

thread_local double lastOnThread = 0;

void Share(const Reading& reading) {
    shared = reading;
    trustedCounter = reading.isCounterTrusted ? reading.counter : 0;
}

double Sample() {
    if (const uint64_t trusted = trustedCounter) {
        const uint64_t now = platform::Counter();
        if (now - trusted < counterPerMillisecond) return SecondsAt(now);
    }
    // On a copy, so that the lock is never held while the machine is asked.
    std::unique_lock guard(lock);
    Reading reading = shared;
    guard.unlock();
    const double now = reading.Advance();
    guard.lock();
    if (reading.milliseconds > shared.milliseconds) Share(reading);
    return now;
}

}  // namespace

void GameClock::Init() {
    static std::once_flag isStarted;
    std::call_once(isStarted, Restart);
}

void GameClock::Restart() {
    offset = gameTime = localTime = lastOnThread = 0;
    counterFrequency = platform::CounterFrequency();
    counterPerMillisecond = counterFrequency / 1000;
    secondsPerCount = 1.0 / static_cast<double>(std::max<uint64_t>(counterFrequency, 1));
    counterStart = platform::Counter();
    const uint32_t tick = platform::Ticks();
    const std::lock_guard guard(lock);
    Share({counterStart, 0, tick, true, counterPerMillisecond > 0});
}

double GameClock::Now() {
    return lastOnThread = std::max(lastOnThread, Sample());
}

void GameClock::Update() {
    constexpr double SmallestStep = 1e-12;
    const double now = Now() + offset;
    gameTime = now < gameTime ? gameTime + SmallestStep : now;
    localTime = gameTime - offset;
}

void GameClock::AdvanceTo(double target) {
    constexpr double Noticeable = 1e-9;
    const double ahead = target - (Now() + offset);
    if (!(ahead > Noticeable)) return;
    offset += ahead;
    gameTime = target;
}
