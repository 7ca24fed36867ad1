#include "platform/LocalTime.h"

#include <ctime>

namespace platform {

LocalTime ToLocalTime(int64_t secondsSince1970) {
    const time_t moment = secondsSince1970;
    tm local{};
    localtime_r(&moment, &local);
    return {local.tm_sec,  local.tm_min,  local.tm_hour, local.tm_mday,     local.tm_mon,
            local.tm_year, local.tm_wday, local.tm_yday, local.tm_isdst > 0};
}

}  // namespace platform
