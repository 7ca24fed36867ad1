/*
 * Keeps both sides of a registration in step: the registry's list names the listener, and the
 * listener's own list names the registry, so whichever dies first takes itself out of the other.
 * While a telling runs, leaving only nulls a place, so that the indices in Fire stay right.
 */
#include "client/events/GameEventRegistry.h"

#include <algorithm>

GameEventListener::~GameEventListener() {
    while (!registries.empty())
        (*registries.begin())->UnregisterAll(*this);
}

EventRegistry::~EventRegistry() {
    // These lie on the stack of calls to Fire that still run; the mark makes each return without
    // touching the registry again.
    for (Telling* telling = innermost; telling; telling = telling->outer)
        telling->isCutShort = true;
    for (auto& [id, registered] : listeners) {
        for (GameEventListener* const listener : registered) {
            if (listener) listener->registries.Remove(this);
        }
    }
}

void EventRegistry::Add(Listeners& to, GameEventListener& listener) {
    if (std::ranges::find(to, &listener) != to.end()) return;
    to.push_back(&listener);
    listener.registries.push_back(this);
}

void EventRegistry::UnregisterAll(GameEventListener& listener) {
    for (auto& [id, registered] : listeners)
        Remove(registered, listener);
}

void EventRegistry::MoveListenersTo(EventRegistry& other) {
    for (auto& [id, registered] : listeners) {
        // A copy is walked, since Remove may erase from the list itself.
        for (GameEventListener* const listener : Listeners(registered)) {
            if (!listener) continue;
            other.Add(other.listeners[id], *listener);
            Remove(registered, *listener);
        }
    }
}

void EventRegistry::Remove(Listeners& from, GameEventListener& listener) {
    const auto place = std::ranges::find(from, &listener);
    if (place == from.end()) return;
    listener.registries.Remove(this);
    if (innermost) {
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
