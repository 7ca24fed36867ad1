#include "platform/win/SdlKeys.h"

#include <SDL_keyboard.h>

#include "platform/win/Keys.h"
#include "platform/win/Screen.h"

namespace platform {

std::string key::NameAt(uint8_t scanCode) {
    const SDL_Scancode place = SdlKeys.places[scanCode];
    if (place == SDL_SCANCODE_UNKNOWN) return {};
    std::string printed;
    if (Desktop* const desktop = Screen::Get().GetDesktop()) {
        desktop->Run([&] { printed = SDL_GetKeyName(SDL_GetKeyFromScancode(place)); });
    }
    return printed.empty() ? SDL_GetScancodeName(place) : printed;
}

}  // namespace platform
