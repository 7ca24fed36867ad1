/*
 * Fills the settings from an ini file, whose path comes from the environment or else from the
 * registry. Load finds the path and calls ReadKey for each index; a setting without a value gets a
 * placeholder and counts as missing.
 */
#include "core/BuildSettings.h"

#include "core/Paths.h"
#include "core/RegistryValues.h"
#include "platform/IniFile.h"

// In the order of Index, as ReadKey uses one index for key and value.
static constexpr const char* Keys[BuildSettings::Count] = {
    "PROJECT_ENGINE",           "PROJECT_NAME",           "PROJECT_BASE",        "PROJECT_VARIANT",
    "PROJECT_LONGNAME",         "PROJECT_WLINK",          "PROJECT_DB",          "PROJECT_SOURCE_LOCAL",
    "PROJECT_ENGINEDATA_LOCAL", "PROJECT_GAMEDATA_LOCAL", "PROJECT_TOOLS_LOCAL", "PROJECT_RCS",
    "PROJECT_SOURCE_REMOTE",    "PROJECT_SDK_LOCAL",      "PROJECT_SDK_REMOTE",  "PROJECT_DOC_LOCAL",
    "PROJECT_DOC_REMOTE",
};

bool BuildSettings::Load(bool required) {
    PString path;
    if (!GetEnvironmentString("BUILD_INI", path) && !FindFileInRegistry(path)) return false;
    bool isWhole = true;
    // Goes on after a missing setting, so that the others are still read.
    for (uint32_t index = 0; index < Count; index++)
        isWhole &= ReadKey(path, index);
    // With required false, missing settings do not matter once a path was found.
    return isWhole || !required;
}

bool BuildSettings::ReadKey(const PString& path, uint32_t index) {
    if (index >= Count) return false;
    const std::string value = platform::ReadIniValue(path.Text(), "Settings", Keys[index]);
    values[index] = value.empty() ? PString("<unset>") : PString(value);
    return !value.empty();
}

bool BuildSettings::Set(uint32_t index, const PString& value) {
    if (index >= Count) return false;
    values[index] = value;
    return true;
}

// One value names the current project, and the value of that name the project's file.
bool BuildSettings::FindFileInRegistry(PString& path) {
    constexpr const char* Key = "SOFTWARE\\Brasken\\Preproc";
    char project[1024], file[1024];
    if (!RegistryReadValue(Key, "CURRENT_PROJECT", project, platform::Hive::LocalMachine) ||
        !RegistryReadValue(Key, project, file, platform::Hive::LocalMachine)) {
        return false;
    }
    path = file;
    return true;
}
