#pragma once

// Moments in seconds since 1970, and the texts by which logs tell them. 0 stands for now.

#include <cstdint>

#include "online/PSString.h"
#include "platform/LocalTime.h"

namespace online {

int64_t CurrentUnixTime();
platform::LocalTime LocalTimeFields(int64_t time = 0);
PSString LocalTimeText(int64_t time = 0);  // "Wed Dec 31 13:02:00 2003", and a line end

}  // namespace online
