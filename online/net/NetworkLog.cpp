/*
 * Keeps for each thread when a line of each format was last written, so that repeated lines are
 * only counted until a second has passed.
 */
#include "online/net/NetworkLog.h"

#include <map>
#include <utility>

#include "online/ThreadLogRegistry.h"
#include "platform/Clock.h"

namespace online::network_log {

void Attach() {
    const Ref<ThreadLogRegistry> logs = ThreadLogRegistry::Share();
    for (const char* const each : {Network, Critical, Hacker})
        OrvelleLog::AddSink(ChannelNamed(each), logs);
}

Turn TakeTurn(const char* format) {
    constexpr uint32_t Pause = 1000;
    struct Kind {
        uint32_t told;  // when the last line was
        uint32_t leftOut;
    };
    thread_local std::map<const char*, Kind> kinds;  // by their formats, of which there are few
    const uint32_t now = platform::Ticks();
    const auto [found, isNew] = kinds.try_emplace(format, Kind{now, 0});
    Kind& kind = found->second;
    // The unsigned difference stays right when the ticks wrap around. After a line at 5000, those
    // at 5400 and 5900 are counted, and one at 6000 is due and returns 2.
    if (!isNew && now - kind.told < Pause) {
        kind.leftOut++;
        return {false, 0};
    }
    kind.told = now;
    return {true, std::exchange(kind.leftOut, 0)};
}

}  // namespace online::network_log
