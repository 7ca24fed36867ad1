/*
 * Keeps both sides of a registration in step: the event's list points to the listener, and the
 * listener notes the registry. Either side may die first, because each destructor uses these links
 * to take itself out of the other. While an event is told, Remove only empties places, and Fire
 * has CloseGaps sweep them out after the outermost telling.
 */
#include "client/script/GameEventRegistry.h"

#include <algorithm>

GameEventListener::~GameEventListener() {
    // UnregisterAll shortens this list, so its beginning is read anew each time.
    while (!registries.empty())
        (*registries.begin())->UnregisterAll(*this);
}

EventRegistry::~EventRegistry() {
    for (auto& [id, registered] : listeners) {
        for (GameEventListener* const listener : registered) {
            if (listener) listener->registries.Remove(this);
        }
    }
}

void EventRegistry::Register(uint32_t eventId, GameEventListener& listener) {
    Listeners& registered = listeners[eventId];
    // A place emptied during a telling does not match, so who leaves and comes back then stands at
    // the end.
    if (std::ranges::find(registered, &listener) != registered.end()) return;
    registered.push_back(&listener);
    listener.registries.push_back(this);
}

void EventRegistry::Unregister(uint32_t eventId, GameEventListener& listener) {
    const auto found = listeners.find(eventId);
    if (found != listeners.end()) Remove(found->second, listener);
}

void EventRegistry::UnregisterAll(GameEventListener& listener) {
    for (auto& [id, registered] : listeners)
        Remove(registered, listener);
}

void EventRegistry::Remove(Listeners& from, GameEventListener& listener) {
    const auto place = std::ranges::find(from, &listener);
    if (place == from.end()) return;
    listener.registries.Remove(this);
    // Fire walks by index: erasing now would move the next listener into a place already passed,
    // and it would miss the event.
    if (depth) {
        *place = nullptr;
        hasGaps = true;
    } else {
        from.erase(place);
    }
}

void EventRegistry::CloseGaps() {
    for (auto& [id, registered] : listeners)
        std::erase(registered, nullptr);
    hasGaps = false;
}
