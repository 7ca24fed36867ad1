#pragma once

// Time. The millisecond tick wraps after 49.7 days; the counter is fine-grained and, on some machines, not to be
// trusted. Both can be replaced, so that wrap, leap and distrust can be tested.

#include <cstddef>
#include <cstdint>

namespace platform {

class TimeSource {
public:
    virtual ~TimeSource() = default;
    virtual uint32_t Ticks() = 0;             // milliseconds
    virtual uint64_t Counter() = 0;           // in units of 1 / CounterFrequency() seconds
    virtual uint64_t CounterFrequency() = 0;  // 0: there is no counter
    virtual void Sleep(uint32_t milliseconds) = 0;
    virtual int64_t CalendarSeconds() = 0;  // since 1970
};

uint32_t Ticks();
uint64_t Counter();
uint64_t CounterFrequency();
void Sleep(uint32_t milliseconds);
int64_t CalendarSeconds();

// Null gives back the machine's own clocks. Answers the earlier source. Not to be called while other threads read time.
TimeSource* SetTimeSource(TimeSource* source);

// strftime of local time, in the "C" locale; the length written, 0 when it does not fit.
size_t FormatLocalTime(char* out, size_t size, const char* format, int64_t seconds);

}  // namespace platform
