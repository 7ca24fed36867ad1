/*
 * Hands the main window's key, character and cancel messages to the DirectInputManager and chooses
 * what the window procedure answers. An empty optional leaves the message to its usual handling,
 * which is also the outcome for every message while there is no manager.
 */
#include "client/input/InputMessages.h"

#include "client/input/DirectInputManager.h"

std::optional<intptr_t> HandleInputMessage(platform::Window, uint32_t message, uintptr_t first, intptr_t second) {
    namespace message_number = platform::message;
    DirectInputManager* const manager = GetInputManager();
    if (!manager) return std::nullopt;

    const auto virtualKey = static_cast<uint16_t>(first);
    const auto keyData = static_cast<uint32_t>(second);
    switch (message) {
        case message_number::KeyDown:
            if (manager->OnWindowKey(virtualKey, keyData, true)) return 0;
            return std::nullopt;
        case message_number::KeyUp: manager->OnWindowKey(virtualKey, keyData, false); return 0;
        // The manager must hear of this release too, or the key would stay held; the empty answer
        // keeps the system's own Alt handling.
        case message_number::SysKeyUp:  // Alt may have come after the key
            manager->OnWindowKey(virtualKey, keyData, false);
            return std::nullopt;
        case message_number::Char:
        case message_number::App:  // what an input method has typed
            // The bool becomes the optional's value, 1 or 0, so a refused character still counts
            // as answered.
            return first != 0 && manager->GetActiveWindow() && manager->OnWindowChar(static_cast<char16_t>(first));
        case message_number::CancelMode: manager->DropKeyMessages(); return std::nullopt;
        default: return std::nullopt;
    }
}
