/*
 * Puts the player's three key maps in force and saves them, with one table giving each map's file
 * option, data key, modifier and defaults. Both loaders first pop back to the default key map and
 * then load in table order. Saving ends by loading the files again, so the keys in force come from
 * what was written.
 */
#include "client/input/PlayerKeyMaps.h"

#include "client/input/DirectInputManager.h"
#include "client/input/InputCodes.h"
#include "client/input/KeyMap.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "core/config/StringOption.h"
#include "core/document/PFileParser.h"
#include "core/ids/KeyMaps.h"
#include "platform/File.h"

namespace {

constexpr KeyMapDefault MainDefaults[] = {{1, 0x81000413, "REPLY_KEY"}};

struct PlayerKeyMap {
    const OptionRow& file;
    uint32_t data;
    uint32_t modifier;
    std::span<const KeyMapDefault> defaults;
};
// Indexed by KeyMapKind, so the rows must keep its order. Callers' arrays of keys and maps follow
// it too.
constexpr PlayerKeyMap PlayerKeyMaps[KeyMapKinds] = {
    {OptionNamed("MainKeyMap"), key_map::Main, 0, MainDefaults},
    {OptionNamed("ShiftKeyMap"), key_map::Shift, input_code::LeftShift, {}},
    {OptionNamed("ControlKeyMap"), key_map::Control, input_code::LeftControl, {}},
};

}  // namespace

bool LoadKeyMaps() {
    DirectInputManager* const manager = GetInputManager();
    if (!manager) return false;
    manager->PopToDefaultKeyMap();
    for (const PlayerKeyMap& each : PlayerKeyMaps) {
        // Without preferences no file is tried, and the data files' map is loaded instead.
        const bool isLoaded = Preferences::GetInstance() &&
                              manager->LoadKeyMapFile(StringOption(each.file).GetValue(), each.modifier, each.defaults);
        // Decided for each map on its own: one bad file does not cost the player the other two.
        // The result is dropped, so true means only that there is a manager.
        if (!isLoaded) (void)manager->LoadKeyMapData(each.data, each.modifier);
    }
    return true;
}

bool LoadPresetKeyMaps(const uint32_t (&keys)[KeyMapKinds]) {
    DirectInputManager* const manager = GetInputManager();
    if (!manager) return false;
    manager->PopToDefaultKeyMap();
    bool areLoaded = true;
    for (uint32_t i = 0; i < KeyMapKinds; i++)
        areLoaded &= manager->LoadKeyMapData(keys[i], PlayerKeyMaps[i].modifier);
    return areLoaded;
}

// All are written beside the old ones before the first takes its place.
bool SaveKeyMaps(const KeyMap (&maps)[KeyMapKinds]) {
    const RefHandle<EnumMapper> actions = FetchActionNames();
    if (!actions || !Preferences::GetInstance()) return false;
    std::string paths[KeyMapKinds];
    bool areWritten = true;
    for (uint32_t i = 0; i < KeyMapKinds && areWritten; i++) {
        paths[i] = StringOption(PlayerKeyMaps[i].file).GetValue().Text();
        PFileNode document;
        maps[i].WriteDocument(document, *actions);
        // An option without a path fails the save before any old file is touched.
        areWritten = !paths[i].empty() && PFileParser().WriteFile(document, PString(paths[i] + ".new"));
    }
    for (const std::string& path : paths) {
        const std::string written = path + ".new";
        if (areWritten) areWritten = platform::RenameFile(written, path);
        if (!areWritten) (void)platform::DeleteFile(written);
    }
    // The keys are reloaded only when every rename succeeded.
    return areWritten && LoadKeyMaps();
}
