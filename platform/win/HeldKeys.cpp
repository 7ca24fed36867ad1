/*
 * Asks SDL for its modifier state; left and right keys count alike.
 */
#include "platform/win/HeldKeys.h"

#include <SDL.h>

namespace platform {

bool IsShiftHeld() {
    return (SDL_GetModState() & KMOD_SHIFT) != 0;
}

bool IsControlHeld() {
    return (SDL_GetModState() & KMOD_CTRL) != 0;
}

}  // namespace platform
