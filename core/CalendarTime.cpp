/*
 * Passes the platform's clock and its local time texts on; FormatLocalTime takes no time and so
 * writes the present one.
 */
#include "core/CalendarTime.h"

#include "platform/Clock.h"
#include "platform/LocalTime.h"

int64_t TimeNowSeconds() {
    return platform::CalendarSeconds();
}

PString LocalTimeText(int64_t seconds) {
    return std::string_view(platform::LocalTimeText(seconds));
}

size_t FormatLocalTime(char* out, size_t size, const char* format) {
    return platform::FormatLocalTime(out, size, format, TimeNowSeconds());
}
