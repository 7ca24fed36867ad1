#include "client/input/PlayerKeyMaps.h"

#include "client/input/DirectInputManager.h"
#include "client/input/InputCodes.h"
#include "core/config/Preferences.h"
#include "core/config/StringOption.h"

namespace {

constexpr KeyMapDefault MainDefaults[] = {{1, 0x81000413, "REPLY_KEY"}};

struct PlayerKeyMap {
    uint32_t option;
    const char* file;
    uint32_t data;
    uint32_t modifier;
    std::span<const KeyMapDefault> defaults;
};
constexpr PlayerKeyMap PlayerKeyMaps[] = {{0x40000030, "Main.keymap", 0x41000001, 0, MainDefaults},
                                          {0x40000031, "Shift.keymap", 0x41000003, input_code::LeftShift, {}},
                                          {0x40000032, "Control.keymap", 0x41000002, input_code::LeftControl, {}}};

}  // namespace

bool LoadKeyMaps() {
    constexpr uint32_t InputOptions = 0x40000006;
    DirectInputManager* const manager = GetInputManager();
    if (!manager) return false;
    manager->PopToDefaultKeyMap();
    for (const PlayerKeyMap& each : PlayerKeyMaps) {
        StringOption file;
        file.SetValueAndDefault(each.file);
        if (Preferences::GetInstance()) {
            file.SetKey(InputOptions, each.option);
            if (manager->LoadKeyMapFile(file.GetValue(), each.modifier, each.defaults)) continue;
        }
        (void)manager->LoadKeyMapData(each.data, each.modifier);
    }
    return true;
}
