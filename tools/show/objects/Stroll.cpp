// Whether others see somebody leap who walks, runs, jumps and swims by chance.

#include "tools/show/objects/Stroll.h"

#include <cstdio>
#include <cstdlib>

#include "platform/Process.h"
#include "tools/show/Verb.h"

namespace {

// Lets somebody stroll for a number of simulated minutes and reports how far his figure, as others
// see it, leaps. Each minute is a separate walk whose number alone decides start, seed and frame
// lengths. FIRST can thus pick out one minute to repeat.
int Watch(Verb::Arguments arguments) {
    constexpr double Frames[] = {1.0 / 60, 1.0 / 20, 1.0 / 144, 1.0 / 10}, Minute = 60;
    const uint32_t minutes = arguments.size() >= 2 ? static_cast<uint32_t>(std::atoi(arguments[1])) : 0;
    const uint32_t first = arguments.size() == 3 ? static_cast<uint32_t>(std::atoi(arguments[2])) : 0;
    // Without arguments minutes is 0, so this also guards the reading of arguments[0] below.
    if (minutes == 0 || arguments.size() > 3) return Verb::Misused;
    platform::WriteEnvironment("PROJECT_DAT", arguments[0]);
    Stroll stroll;
    if (!stroll.Open()) return std::fprintf(stderr, "%s has no data files\n", arguments[0]), 1;
    int leaps = 0;
    float longest = 0;
    for (uint32_t i = first; i < first + minutes; i++) {
        const Stroll::Start& start = Stroll::Starts[i % std::size(Stroll::Starts)];
        // The walker's frame changes every minute, the watcher's every four, so 16 minutes cover
        // all pairs. Minute 6 walks at 1/144 s and is watched at 1/20 s.
        const Stroll::Sight sight = stroll.Watch(start, i, Minute, Frames[i % 4], Frames[i / 4 % 4]);
        std::printf(
            "%3u  %-20s %d leaps, %5.2f m after %4.1f s at %.1f %.1f %.1f, %5.2f m aside after %4.1f s, "
            "%5.2f m apart at the end\n",
            i, start.name, sight.leaps, static_cast<double>(sight.longest), sight.when,
            static_cast<double>(sight.where.x), static_cast<double>(sight.where.y), static_cast<double>(sight.where.z),
            static_cast<double>(sight.aside), sight.strayed, static_cast<double>(sight.apart));
        leaps += sight.leaps;
        longest = std::max(longest, sight.longest);
    }
    std::printf("%u minutes, %d leaps; the longest step was %.2f m longer than his own\n", minutes, leaps,
                static_cast<double>(longest));
    // 1 when anybody leapt, otherwise 0.
    return leaps > 0;
}

const Verb verb("stroll", "DATA MINUTES [FIRST]: somebody walks about by chance; tells where others see him leap",
                Watch);

}  // namespace
