// A program on the online libraries. It reads orvelle.ini, whose section [sample] says what to do, and writes its plain
// log, its event log and a small event log that wraps, the latter from several threads at once.

#include <csignal>
#include <thread>
#include <vector>

#include "online/Debug.h"
#include "online/EventLogHelper.h"
#include "online/HighResClock.h"
#include "online/OrvelleConfig.h"
#include "online/OrvelleLog.h"
#include "online/Startup.h"

using namespace online;

int main() {
    constexpr ReportRecord Common{1, DefaultChannel};
    if (!StartDebugging(Debug::LogsBesideProgram)) return 1;
    const OrvelleConfig config(u"sample");
    const PSWideString greeting = config.GetString(u"greeting", u"(none)");
    PublishGlobalTime();
    OrvelleLog::Report(Common, "Greeting: %ls", greeting);

    if (!StartLogging("Sample")) return 1;
    OrvelleLog::Report(Common, "Greeting: %ls", greeting);

    const uint32_t wrapped = ChannelNamed("Wrapped");
    const Ref<EventLogHelper> helper = EventLogHelper::Share();
    OrvelleLog::AddSink(wrapped, helper->CreateEventLog("Wrapped", "A short log", config.GetInt(u"limit", 10'000)));
    const int lines = config.GetInt(u"lines", 100);
    std::vector<std::thread> writers;
    for (int writer = 0; writer < config.GetInt(u"writers", 4); writer++) {
        writers.emplace_back([=] {
            for (int line = 0; line < lines; line++) {
                OrvelleLog::Report({1, wrapped}, "writer %d line %d\n", writer, line);
            }
        });
    }
    if (const int signal = config.GetInt(u"signal", 0)) std::raise(signal);
    for (std::thread& writer : writers)
        writer.join();
}
