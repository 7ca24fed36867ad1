#pragma once

// What the network has to tell goes to the log of its thread, on three channels. Strangers can give it much to tell, so
// of all lines of one kind one a second is written, and how many others there were with the next.

#include "online/OrvelleLog.h"

namespace online::network_log {

constexpr const char* Network = "catNetwork";
constexpr const char* Critical = "catNetCritical";
constexpr const char* Hacker = "catNetHacker";

// Leads the channels to the threads' own logs.
void Attach();

// Whether a line of this kind is due on the calling thread, and how many were left out before it.
struct Turn {
    bool isDue;
    uint32_t leftOut;
};
Turn TakeTurn(const char* format);

template <class... Arguments>
void Report(const char* category, const char* format, const Arguments&... arguments) {
    const auto [isDue, leftOut] = TakeTurn(format);
    if (!isDue) return;
    const ReportRecord record{5, ChannelNamed(category)};
    if (leftOut > 0) OrvelleLog::Report(record, "%u more lines were like the next one\n", leftOut);
    OrvelleLog::Report(record, format, arguments...);
}

}  // namespace online::network_log
