/*
 * Tells time, sleeps and formats local time, by the machine's clocks or by a replacement that
 * SetTimeSource put in their place. Ticks and Counter then read the same monotonic clock, so a
 * change of the calendar does not move them. The replacement is a plain pointer without a lock,
 * and FormatLocalTime does not ask it.
 */
#include "platform/Clock.h"

#include <clocale>
#include <ctime>

namespace platform {

namespace {

constexpr uint64_t Second = 1'000'000'000, Millisecond = 1'000'000;  // in nanoseconds, the counter's unit

TimeSource* source = nullptr;

uint64_t Nanoseconds() {
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    return static_cast<uint64_t>(now.tv_sec) * Second + static_cast<uint64_t>(now.tv_nsec);
}

}  // namespace

uint32_t Ticks() {
    // The cast keeps the low 32 bits, which is what makes the tick wrap.
    return source ? source->Ticks() : static_cast<uint32_t>(Nanoseconds() / Millisecond);
}

uint64_t Counter() {
    return source ? source->Counter() : Nanoseconds();
}

uint64_t CounterFrequency() {
    return source ? source->CounterFrequency() : Second;
}

void Sleep(uint32_t milliseconds) {
    if (source) return source->Sleep(milliseconds);
    timespec left{static_cast<time_t>(milliseconds / 1000), static_cast<long>(milliseconds % 1000 * Millisecond)};
    while (nanosleep(&left, &left) != 0) {  // a signal came; the rest is left
    }
}

int64_t CalendarSeconds() {
    return source ? source->CalendarSeconds() : time(nullptr);
}

TimeSource* SetTimeSource(TimeSource* newSource) {
    TimeSource* earlier = source;
    source = newSource;
    return earlier;
}

size_t FormatLocalTime(char* out, size_t size, const char* format, int64_t seconds) {
    if (size == 0) return 0;
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    const time_t moment = seconds;
    tm local;
    const size_t length = localtime_r(&moment, &local) ? strftime_l(out, size, format, &local, plain) : 0;
    // strftime leaves the buffer undefined when the text does not fit, so the end is written here.
    out[length] = '\0';
    return length;
}

}  // namespace platform
