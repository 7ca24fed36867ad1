#pragma once

// The line that a person watches while files come: how much, how fast, how long still.

#include <cstdint>
#include <deque>
#include <string>

class Display {
public:
    Display();

    // What is to come, in bytes; 0 when nobody knows.
    void Begin(uint64_t total);
    void Show(const std::string& item, uint64_t done);
    // Until something else is shown. Most texts pass unseen when many come.
    void ShowText(std::string line);
    // A line that stays.
    void Say(const std::string& text);

private:
    struct Mark {
        uint32_t time;
        uint64_t done;
    };
    bool IsDue();
    static std::string TimeText(uint64_t seconds);

    const bool isTerminal;
    uint64_t total = 0;
    std::deque<Mark> marks;  // of the last seconds
    uint32_t lastShown = 0;
    bool isLineOpen = false;
};
