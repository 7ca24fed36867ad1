#pragma once

// Every diagnostic of the online libraries is a report: a text with a severity and a channel. The router formats it
// once and hands it to the channel's sinks, or to those of the default channel when the channel has none of its own.
//
// One lock makes reports come one after the other, so all sinks see them in the same order. A sink may report itself.

#include <cstdint>

#include "online/LogSink.h"
#include "online/PSString.h"
#include "platform/Format.h"

namespace online {

struct ReportRecord {
    uint32_t severity;
    uint32_t channel;
};

constexpr uint32_t DefaultChannel = 0;
constexpr uint32_t LongestReport = 4095;

class OrvelleLog {
public:
    // Until it is started the router drops reports and takes no sinks. Starting gives the default channel the program's
    // plain log file and the debugger.
    static void Start(bool inCurrentDirectory);
    static void Stop();
    // The path of the program's plain log file; empty before the start.
    static PSString ProgramLog();

    // What the sinks answered: 1 when all wrote it, 0 when one did not, 2 when there was none.
    template <class... Arguments>
    static int Report(ReportRecord record, const char* format, const Arguments&... arguments) {
        const std::initializer_list<platform::FormatArgument> list{platform::FormatArgument(arguments)...};
        return ReportFormatted(record, format, {list.begin(), list.size()});
    }
    static int ReportFormatted(ReportRecord record, const char* format, platform::FormatArguments arguments);
    static int ReportText(uint32_t severity, uint32_t channel, const char* text);

    // Answers the registration's number, 0 when it was refused. A sink is in a channel once.
    static uint32_t AddSink(uint32_t channel, const Ref<LogSink>& sink);
    // Answers how many sinks the channel had. The default channel stays, without sinks.
    static uint32_t RemoveChannel(uint32_t channel);

    // A channel that is switched off takes reports and writes nothing. A severity with an answer other than 0 is not
    // delivered; reports of it get that answer.
    static void EnableChannel(uint32_t channel, bool on);
    static void SetSeverityAnswer(uint8_t severity, uint8_t answer);
};

// The channel that goes by a name.
inline uint32_t ChannelNamed(const char* name) {
    return static_cast<uint32_t>(HashOf(std::string_view(name)));
}

// Faults in what a server or a file holds, on the channel "IError::DataError".
template <class... Arguments>
void ReportDataError(const char* format, const Arguments&... arguments) {
    OrvelleLog::Report({1, ChannelNamed("IError::DataError")}, format, arguments...);
}

}  // namespace online
