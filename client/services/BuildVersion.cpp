/*
 * Keeps one version for the whole program, filled once from the text in the program's file.
 * GetBuildVersion may be called earlier, but has real values only after InitBuildVersion.
 */
#include "client/services/BuildVersion.h"

#include "client/services/FrameCounter.h"
#include "platform/Process.h"

namespace {

BuildVersion version;
bool isKnown = false;

}  // namespace

int64_t BuildVersion::BuildNumber() const {
    int64_t number = 0;
    // `build` has no ending zero, so a string that has one is made for Scan.
    platform::Scan(std::string(build, std::size(build)).c_str(), "%I64d", &number);
    return number;
}

bool InitBuildVersion(const PString& program) {
    // Keeps later calls from making a second counter. After a failed read the next call tries
    // again.
    if (isKnown) return true;
    std::string text;
    if (!platform::ReadVersionText(program.Text(), "BraskenBuildVersion", text)) return false;
    // From "1.2.3.4567.a" come 1, 2 and 3, then "4567" and 'a'.
    int32_t numbers[3] = {};
    platform::Scan(text.c_str(), "%d.%d.%d.%c%c%c%c.%c", &numbers[0], &numbers[1], &numbers[2], &version.build[0],
                   &version.build[1], &version.build[2], &version.build[3], &version.letter);
    version.major = static_cast<uint8_t>(numbers[0]);
    version.minor = static_cast<uint8_t>(numbers[1]);
    version.patch = static_cast<uint8_t>(numbers[2]);
    isKnown = true;
    // The registry keeps it.
    RefHandle<PerfCounter>::Adopt(new FrameCounter(
        0, u"Build_Number", u"Last four digits of this application's build number.", version.BuildNumber()));
    return true;
}

const BuildVersion& GetBuildVersion() {
    return version;
}
