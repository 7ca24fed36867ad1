#include "client/input/PlayerKeyMaps.h"

#include "client/input/DirectInputManager.h"
#include "client/input/InputCodes.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "core/config/StringOption.h"
#include "core/ids/KeyMaps.h"

namespace {

constexpr KeyMapDefault MainDefaults[] = {{1, 0x81000413, "REPLY_KEY"}};

struct PlayerKeyMap {
    const OptionRow& file;
    uint32_t data;
    uint32_t modifier;
    std::span<const KeyMapDefault> defaults;
};
constexpr PlayerKeyMap PlayerKeyMaps[] = {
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
        const bool isLoaded = Preferences::GetInstance() &&
                              manager->LoadKeyMapFile(StringOption(each.file).GetValue(), each.modifier, each.defaults);
        if (!isLoaded) (void)manager->LoadKeyMapData(each.data, each.modifier);
    }
    return true;
}
