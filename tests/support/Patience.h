#pragma once

// How long a test waits for its own threads. The time that the process works counts, not that on the wall: on a busy
// machine both sides come on slowly, and neither is at fault.

#include <ctime>

class Patience {
public:
    bool IsOver() const { return std::clock() - start > Seconds * CLOCKS_PER_SEC; }

private:
    static constexpr std::clock_t Seconds = 30;
    const std::clock_t start = std::clock();
};
