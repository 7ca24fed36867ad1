#pragma once

// Moments in seconds since 1970, as people of this place tell them. 0 stands for now.

#include <cstdint>
#include <string>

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

LocalTime ToLocalTime(int64_t seconds = 0);
std::string LocalTimeText(int64_t seconds = 0);  // "Fri Mar  7 09:05:00 2003", and a line feed

}  // namespace platform
