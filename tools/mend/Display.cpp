/*
 * Writes progress to standard output: one line that is overwritten on a terminal, separate lines
 * otherwise. Begin sets the total and the first mark, which Show needs for its speed. Show hands
 * its text to ShowText, which drops it when the last one is too recent, while Say is not held back
 * and first erases an open line.
 */
#include "tools/mend/Display.h"

#include <algorithm>
#include <cstdio>

#include "platform/Clock.h"
#include "platform/Format.h"
#include "platform/Terminal.h"

namespace {

constexpr double Megabyte = 1 << 20;

}  // namespace

Display::Display() : isTerminal(platform::PrintsToTerminal()) {}

void Display::Begin(uint64_t newTotal) {
    total = newTotal;
    marks = {{platform::Ticks(), 0}};
    lastShown = platform::Ticks();
}

bool Display::IsDue() {
    constexpr uint32_t TerminalPause = 100, LogPause = 2000;
    const uint32_t now = platform::Ticks();
    // The unsigned difference stays right when the tick count wraps around.
    if (now - lastShown < (isTerminal ? TerminalPause : LogPause)) return false;
    lastShown = now;
    return true;
}

void Display::ShowText(std::string line) {
    if (!IsDue()) return;
    constexpr size_t Width = 79;
    // The cut keeps the line from wrapping at 80 columns, where \r would return to its last row
    // only.
    if (isTerminal) line = "\r\033[K" + line.substr(0, Width);
    std::printf(isTerminal ? "%s" : "%s\n", line.c_str());
    std::fflush(stdout);
    isLineOpen = isTerminal;
}

// The speed is that of the last seconds, so that it follows what happens.
void Display::Show(const std::string& item, uint64_t done) {
    constexpr uint32_t Memory = 5000, Step = 100;
    const uint32_t now = platform::Ticks();
    if (now - marks.back().time >= Step) marks.push_back({now, done});
    // Two marks stay even when both are old, so that there is a span to measure after a long
    // silence.
    while (marks.size() > 2 && now - marks.front().time > Memory)
        marks.pop_front();
    const double seconds = (now - marks.front().time) / 1000.0;
    // Should done fall below the oldest mark, the speed becomes 0 instead of a huge unsigned
    // difference.
    const double speed = seconds > 0 ? static_cast<double>(done - std::min(done, marks.front().done)) / seconds : 0;
    std::string line;
    if (total > 0) line = platform::Format("%3d%%  ", static_cast<int>(100 * std::min(done, total) / total));
    line += platform::Format("%.1f of %.1f MB  %.1f MB/s", static_cast<double>(done) / Megabyte,
                             static_cast<double>(std::max(done, total)) / Megabyte, speed / Megabyte);
    // With 50 MB to come at 4 MB/s, 12.5 is cut to 12 and shown as 13 s.
    if (speed > 0 && done < total)
        line += "  " + TimeText(static_cast<uint64_t>(static_cast<double>(total - done) / speed) + 1) + " left";
    ShowText(line + "  " + item);
}

void Display::Say(const std::string& text) {
    std::printf("%s%s\n", isLineOpen ? "\r\033[K" : "", text.c_str());
    std::fflush(stdout);
    isLineOpen = false;
}

std::string Display::TimeText(uint64_t seconds) {
    constexpr uint64_t Minute = 60, Hour = 60 * Minute;
    if (seconds >= Hour) return platform::Format("%I64u h %I64u min", seconds / Hour, seconds % Hour / Minute);
    if (seconds >= Minute) return platform::Format("%I64u min %I64u s", seconds / Minute, seconds % Minute);
    return platform::Format("%I64u s", seconds);
}
