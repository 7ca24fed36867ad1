#pragma once

// Who listens to which events. The game has a registry for what concerns it as a whole, and each object one for what
// concerns that object alone.
//
//     registry.Register(game_event::QuitWanted, listener);
//     registry.Fire(game_event::QuitWanted);
//
// Listeners hear in the order of their registration. Whoever registers, leaves or dies while an event is told, the
// telling goes on: who is new hears the next event, and a place that becomes empty is closed after the outermost
// telling. When the registry itself dies, with its object, the telling ends there.

#include <map>
#include <type_traits>
#include <vector>

#include "client/events/GameEvents.h"

class EventRegistry {
public:
    EventRegistry() = default;
    EventRegistry(const EventRegistry&) = delete;
    EventRegistry& operator=(const EventRegistry&) = delete;
    ~EventRegistry();

    // Whoever is registered already stays so once.
    template <class... Arguments>
    void Register(const GameEvent<Arguments...>& event, GameEventListener& listener) {
        Add(listeners[event.id], listener);
    }
    template <class... Arguments>
    void Unregister(const GameEvent<Arguments...>& event, GameEventListener& listener) {
        const auto found = listeners.find(event.id);
        if (found != listeners.end()) Remove(found->second, listener);
    }
    void UnregisterAll(GameEventListener& listener);
    // They hear there, and no longer here.
    void MoveListenersTo(EventRegistry& other);

    template <class... Arguments>
    void Fire(const GameEvent<Arguments...>& event, std::type_identity_t<Arguments>... arguments) {
        const auto found = listeners.find(event.id);
        if (found == listeners.end()) return;
        Telling telling{innermost};
        innermost = &telling;
        const size_t count = found->second.size();
        for (size_t i = 0; i < count; i++) {
            GameEventListener* const listener = found->second[i];
            if (!listener || (listener->IsDead() && !event.ReachesDead())) continue;
            (listener->*event.operation)(arguments...);
            if (telling.isCutShort) return;
        }
        innermost = telling.outer;
        if (!innermost && hasGaps) CloseGaps();
    }

private:
    using Listeners = std::vector<GameEventListener*>;

    // An event that is being told, on the stack of whoever fired it.
    struct Telling {
        Telling* outer;
        bool isCutShort = false;  // the registry is gone
    };

    void Add(Listeners& to, GameEventListener& listener);
    void Remove(Listeners& from, GameEventListener& listener);
    void CloseGaps();

    std::map<uint32_t, Listeners> listeners;
    Telling* innermost = nullptr;
    bool hasGaps = false;
};

// The game's own.
class GameEventRegistry final : public EventRegistry {
public:
    GameEventRegistry() { current = this; }
    ~GameEventRegistry() { current = nullptr; }

    // Null before it is made and after it is gone. Then there is nothing to hear, and these two do nothing.
    static GameEventRegistry* Get() { return current; }
    template <class... Arguments>
    static void Tell(const GameEvent<Arguments...>& event, std::type_identity_t<Arguments>... arguments) {
        if (current) current->Fire(event, arguments...);
    }
    template <class... Events>
    static void Listen(GameEventListener& listener, const Events&... events) {
        if (current) (current->Register(events, listener), ...);
    }

private:
    static inline GameEventRegistry* current = nullptr;
};
