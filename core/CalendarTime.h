#pragma once

// Wall-clock time.

#include <cstddef>
#include <cstdint>

#include "core/PString.h"

// Since 1970.
int64_t TimeNowSeconds();
// "Fri Mar  7 09:05:00 2003" and a line feed; 0 stands for now.
PString LocalTimeText(int64_t seconds = 0);
// The local time as strftime writes it; the length written, 0 when it does not fit.
size_t FormatLocalTime(char* out, size_t size, const char* format);
