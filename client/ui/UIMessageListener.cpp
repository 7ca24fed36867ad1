/*
 * Hands registrations on to the manager's UIListeners, where element id 0 stands for messages to
 * all, so both kinds go through the same calls.
 */
#include "client/ui/UIMessageListener.h"

#include "client/ui/UIManager.h"

namespace {

// Null while there is no manager; a registration made then is dropped, not kept for later.
UIListeners* Listeners() {
    return UIManager::Get() ? &UIManager::Get()->Listeners() : nullptr;
}

}  // namespace

// Without keys no list can hold it, so there is nothing to take back.
UIMessageListener::~UIMessageListener() {
    if (!keys.empty() && Listeners()) Listeners()->RemoveAllOf(*this);
}

// Id 0 is turned away, or it would register for messages to all.
void UIMessageListener::ListenToElement(uint32_t elementId, uint32_t message) {
    if (elementId && Listeners()) Listeners()->Add(*this, elementId, message);
}

void UIMessageListener::StopListeningToElement(uint32_t elementId, uint32_t message) {
    if (elementId && Listeners()) Listeners()->Remove(*this, elementId, message);
}

void UIMessageListener::StopListeningToElements() {
    if (Listeners()) Listeners()->RemoveWhere(*this, [](uint32_t elementId) { return elementId != 0; });
}

void UIMessageListener::ListenToMessage(uint32_t message) {
    if (Listeners()) Listeners()->Add(*this, 0, message);
}

void UIMessageListener::StopListeningToMessage(uint32_t message) {
    if (Listeners()) Listeners()->Remove(*this, 0, message);
}

void UIMessageListener::StopListeningToMessages() {
    if (Listeners()) Listeners()->RemoveWhere(*this, [](uint32_t elementId) { return elementId == 0; });
}
