/*
 * Turns the fine counter and the millisecond tick into seconds that don't go back, and publishes
 * them for the process. Read works on a copy of the state, so the lock is held only for copying
 * and for storing the outcome. StartGlobalClock must come first, and PublishGlobalTime must then
 * be called regularly, since its persistent readings move the base.
 */
#include "online/HighResClock.h"

#include <algorithm>

#include "online/CriticalSection.h"
#include "online/OrvelleLog.h"
#include "platform/Clock.h"

namespace online {

namespace {

constexpr ReportRecord ClockReport{2, 0};

std::atomic<bool> isGlobalClockStarted = false;
std::atomic<double> currentTime = 0;
std::atomic<double> currentRawTime = 0;

void ReportOnce(std::atomic<bool>& isReported, const char* text) {
    if (!isReported.exchange(true)) OrvelleLog::Report(ClockReport, text);
}

}  // namespace

void HighResClock::Calibrate() {
    const uint64_t counterFrequency = platform::CounterFrequency();
    const uint64_t counter = counterFrequency ? platform::Counter() : 0;
    const Guard guard(lock);
    if (state.isCalibrated) return;
    frequency = static_cast<double>(counterFrequency);
    counterPerMillisecond = static_cast<int64_t>(counterFrequency / 1000);
    halfSecond = static_cast<int64_t>(counterFrequency / 2);
    // A frequency of 0 means there is no fine counter, and the ticks count from the start.
    state = {.baseTicks = platform::Ticks(),
             .baseCounter = counter,
             .isCalibrated = true,
             .usesTicks = counterFrequency == 0};
}

double HighResClock::Read(bool persist) {
    constexpr uint32_t LongestBase = 9999;  // milliseconds
    State now;
    {
        const Guard guard(lock);
        now = state;
    }
    if (!now.isCalibrated) return 0;

    // The counter first: a pause between the two must not look like a counter that ran ahead.
    const uint64_t counter = now.usesTicks ? now.baseCounter : platform::Counter();
    const uint32_t ticks = platform::Ticks();
    // Unsigned subtraction stays right across one wrap of the tick: from 0xFFFFFFF0 to 0x10 gives
    // 32.
    const uint32_t elapsed = ticks - now.baseTicks;
    const auto counted = static_cast<int64_t>(counter - now.baseCounter);
    // At 10,000,000 counts a second and 100 ms of ticks, the limit is 1,000,000 + 5,000,000
    // counts, or 0.6 seconds.
    if (!now.usesTicks && counted >= elapsed * counterPerMillisecond + halfSecond) {
        static std::atomic<bool> isFaultReported, isSwitchReported;
        now.usesTicks = true;
        ReportOnce(isFaultReported, "Timer is accomodating a buggy PCI bus!\n");
        if (persist) ReportOnce(isSwitchReported, "Timer is switching to timeGetTime!\n");
    }
    const double passed = now.usesTicks ? elapsed * 0.001 : static_cast<double>(counted) / frequency;
    const double time = now.baseTime + passed;
    // A switch to ticks can yield a time behind the last reading. The clock then stands still
    // until the ticks catch up.
    if (time > now.last) {
        now.last = time;
        if (elapsed > LongestBase) {
            now.baseTime = time;
            now.baseTicks = ticks;
            now.baseCounter = counter;
        }
    }

    const Guard guard(lock);
    // Another thread may have stored a later reading meanwhile. Returning that one keeps time from
    // going back.
    if (state.last >= now.last) return state.last;
    if (persist) {
        state = now;
    } else {
        state.last = now.last;
    }
    return now.last;
}

HighResClock& GetGlobalClock() {
    // Never destroyed, so code that runs while the program ends can still read the clock.
    static HighResClock& clock = *new HighResClock;
    return clock;
}

void StartGlobalClock() {
    if (isGlobalClockStarted) return;
    currentTime = currentRawTime = 0;
    GetGlobalClock().Calibrate();
    // Set last, so that whoever sees the flag finds a calibrated clock.
    isGlobalClockStarted = true;
}

double GlobalNow() {
    return isGlobalClockStarted ? GetGlobalClock().Read(false) + GetGlobalClock().offset : 0;
}

void PublishGlobalTime() {
    if (!isGlobalClockStarted) return;
    const double raw = GetGlobalClock().Read(true);
    // Published raw time only moves forward. The offset is added afterwards, so a changed offset
    // shows with the next advance.
    if (raw <= currentRawTime) return;
    currentRawTime = raw;
    currentTime = raw + GetGlobalClock().offset;
}

double CurrentTime() {
    return currentTime;
}

double CurrentRawTime() {
    return currentRawTime;
}

}  // namespace online
