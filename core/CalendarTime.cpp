#include "core/CalendarTime.h"

#include "platform/Clock.h"

int64_t TimeNowSeconds() {
    return platform::CalendarSeconds();
}

PString LocalTimeText(int64_t seconds) {
    char text[64];
    platform::FormatLocalTime(text, sizeof(text), "%a %b %e %H:%M:%S %Y\n", seconds ? seconds : TimeNowSeconds());
    return text;
}

size_t FormatLocalTime(char* out, size_t size, const char* format) {
    return platform::FormatLocalTime(out, size, format, TimeNowSeconds());
}
