#pragma once

#include "online/OrvelleLog.h"

namespace online {

// What goes wrong with messages stands in one channel of the log.
template <class... Arguments>
void ReportMessage(const char* format, const Arguments&... arguments) {
    constexpr uint32_t Severity = 2;
    OrvelleLog::Report({Severity, ChannelNamed("MessageSystem")}, format, arguments...);
}

}  // namespace online
