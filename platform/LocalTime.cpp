/*
 * Splits a moment into the parts of local time or writes it out as text, taking the current time
 * when given 0.
 */
#include "platform/LocalTime.h"

#include <ctime>

#include "platform/Clock.h"

namespace platform {

LocalTime ToLocalTime(int64_t seconds) {
    const time_t moment = seconds ? seconds : CalendarSeconds();
    tm local{};
    localtime_r(&moment, &local);
    return {local.tm_sec,  local.tm_min,  local.tm_hour, local.tm_mday,     local.tm_mon,
            local.tm_year, local.tm_wday, local.tm_yday, local.tm_isdst > 0};
}

std::string LocalTimeText(int64_t seconds) {
    char text[64];
    // The result of FormatLocalTime serves as the length of the string.
    return {text, FormatLocalTime(text, sizeof(text), "%a %b %e %H:%M:%S %Y\n", seconds ? seconds : CalendarSeconds())};
}

}  // namespace platform
