#include "online/CalendarTime.h"

#include "platform/Clock.h"

namespace online {

int64_t CurrentUnixTime() {
    return platform::CalendarSeconds();
}

platform::LocalTime LocalTimeFields(int64_t time) {
    return platform::ToLocalTime(time ? time : CurrentUnixTime());
}

PSString LocalTimeText(int64_t time) {
    char text[64];
    platform::FormatLocalTime(text, sizeof(text), "%a %b %e %H:%M:%S %Y\n", time ? time : CurrentUnixTime());
    return text;
}

}  // namespace online
