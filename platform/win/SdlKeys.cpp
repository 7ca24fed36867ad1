#include "platform/win/SdlKeys.h"

#include <SDL_keyboard.h>

#include "platform/win/Keys.h"
#include "platform/win/Screen.h"

namespace platform {

std::string key::NameAt(uint8_t scanCode) {
    const SDL_Scancode place = SdlKeys.places[scanCode];
    if (place == SDL_SCANCODE_UNKNOWN) return {};
    Desktop* const desktop = Screen::Get().GetDesktop();
    const std::string printed = desktop ? desktop->KeyNameAt(scanCode) : std::string();
    return printed.empty() ? SDL_GetScancodeName(place) : printed;
}

}  // namespace platform
