/*
 * Hands each call on to the platform's clock, a time of 0 included, and keeps no state.
 */
#include "online/CalendarTime.h"

#include "platform/Clock.h"

namespace online {

int64_t CurrentUnixTime() {
    return platform::CalendarSeconds();
}

platform::LocalTime LocalTimeFields(int64_t time) {
    return platform::ToLocalTime(time);
}

PSString LocalTimeText(int64_t time) {
    return PSString(std::string_view(platform::LocalTimeText(time)));
}

}  // namespace online
