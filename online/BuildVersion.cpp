/*
 * Reads two texts from the version data of the file that holds this code and takes them apart on
 * the first Get; later calls share that result.
 */
#include "online/BuildVersion.h"

#include "platform/CodeFile.h"
#include "platform/Process.h"

namespace online {

BuildVersion BuildVersion::Parse(const char* version, const char* comments) {
    constexpr int FieldCount = 8;
    BuildVersion build;
    int32_t major, minor, patch;
    char letters[5];
    // Unless all eight fields are found, version stays empty and number 0; text is made in either
    // case.
    if (platform::Scan(version, "%d.%d.%d.%c%c%c%c.%c", &major, &minor, &patch, &letters[0], &letters[1], &letters[2],
                       &letters[3], &letters[4]) == FieldCount) {
        const auto byte = [](int32_t number) { return static_cast<uint8_t>(number); };
        build.version = PSString::Format("%2.2d.%2.2d.%2.2d.%c%c%c%c.%c", byte(major), byte(minor), byte(patch),
                                         letters[0], letters[1], letters[2], letters[3], letters[4]);
        const auto digit = [&letters](int index) { return static_cast<uint32_t>(letters[index] - '0'); };
        // "02.00.02.k017.d" gives 0 << 24 | 1 << 16 | 7 << 8, and the d at the end sets the lowest
        // bit: 67329. The letter in front of the digits does not count.
        build.number = static_cast<int32_t>(digit(1) << 24 | digit(2) << 16 | digit(3) << 8 | (letters[4] == 'd'));
    }
    build.text = PSString::Format("%s Vantor:%s", build.version, comments);
    return build;
}

const BuildVersion& BuildVersion::Get() {
    // Never destroyed, so the reference stays valid even while other static objects are torn down.
    static const BuildVersion& build = *new BuildVersion([] {
        const std::string module = platform::FileOfCode(reinterpret_cast<const void*>(&BuildVersion::Get));
        std::string version, comments;
        static_cast<void>(platform::ReadVersionText(module, "BraskenBuildVersion", version));
        static_cast<void>(platform::ReadVersionText(module, "Comments", comments));
        return Parse(version.c_str(), comments.c_str());
    }());
    return build;
}

}  // namespace online
