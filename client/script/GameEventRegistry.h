#pragma once

// Who listens to which events. The game has a registry for what concerns it as a whole, and each object one for what
// concerns that object alone.
//
// Listeners hear in the order of their registration. Whatever registers, leaves or dies while an event is told, the
// telling goes on: who is new hears the next event, and a place that becomes empty is closed after the outermost
// telling.

#include <map>
#include <type_traits>
#include <vector>

#include "client/script/GameEvents.h"

class EventRegistry {
public:
    EventRegistry() = default;
    EventRegistry(const EventRegistry&) = delete;
    EventRegistry& operator=(const EventRegistry&) = delete;
    ~EventRegistry();

    // Whoever is registered already stays so once.
    void Register(uint32_t eventId, GameEventListener& listener);
    void Unregister(uint32_t eventId, GameEventListener& listener);
    void UnregisterAll(GameEventListener& listener);

    template <class... Arguments>
    void Fire(const GameEvent<Arguments...>& event, std::type_identity_t<Arguments>... arguments) {
        const auto found = listeners.find(event.id);
        if (found == listeners.end()) return;
        depth++;
        const size_t count = found->second.size();
        for (size_t i = 0; i < count; i++) {
            GameEventListener* const listener = found->second[i];
            if (listener && (event.ReachesDead() || !listener->IsDead())) (listener->*event.operation)(arguments...);
        }
        if (--depth == 0 && hasGaps) CloseGaps();
    }

private:
    using Listeners = std::vector<GameEventListener*>;

    void Remove(Listeners& from, GameEventListener& listener);
    void CloseGaps();

    std::map<uint32_t, Listeners> listeners;
    int depth = 0;  // of events that are being told
    bool hasGaps = false;
};

// The game's own.
class GameEventRegistry final : public EventRegistry {
public:
    GameEventRegistry() { current = this; }
    ~GameEventRegistry() { current = nullptr; }

    // Null before it is made and after it is gone.
    static GameEventRegistry* Get() { return current; }

private:
    static inline GameEventRegistry* current = nullptr;
};
