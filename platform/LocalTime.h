#pragma once

#include <cstdint>

namespace platform {

// The parts of a moment in local time, counted as calendars of the C library do.
struct LocalTime {
    int32_t second, minute, hour;
    int32_t day;        // of the month, from 1
    int32_t month;      // from 0
    int32_t year;       // since 1900
    int32_t dayOfWeek;  // from 0, a Sunday
    int32_t dayOfYear;  // from 0
    bool isDaylightSaving;
};

LocalTime ToLocalTime(int64_t secondsSince1970);

}  // namespace platform
