#pragma once

// Work for copies of this program, side by side: each begins with all that this one has in memory, and none disturbs
// another or this one.

#include <cstddef>
#include <functional>

namespace platform {

// Shares the numbers below `count` out among as many copies as there are processors, which call `work` with each, and
// waits for them. What copies do reaches others by files alone; what they print is lost, and so is the work of one that
// ends before its time. No other thread may run meanwhile.
void WorkInCopies(size_t count, const std::function<void(size_t number)>& work);

}  // namespace platform
