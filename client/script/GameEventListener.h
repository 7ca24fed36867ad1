#pragma once

// What can happen in the game, and how one hears of it: a listener overrides the operations of the events that it
// registers for. Each row below the interface ties an event's id to its operation; it is what is fired.
//
// Records are the same for all listeners of an event. Who wants to change one makes a copy.

#include <cstdint>

#include "core/SmallVector.h"

class CharacterSet;
class EventRegistry;
class StringInfo;

class GameEventListener {
public:
    GameEventListener() = default;
    GameEventListener(const GameEventListener&) = delete;
    GameEventListener& operator=(const GameEventListener&) = delete;
    // Leaves every registry.
    virtual ~GameEventListener();

    // A listener that is being taken down may go before its last event.
    virtual bool IsDead() const { return false; }

    virtual void OnCharacterSet(const CharacterSet& /*set*/) {}
    virtual void OnPlayerName(const StringInfo& /*name*/) {}
    virtual void OnReAuthenticationWanted() {}
    virtual void OnReAuthenticationDone(bool /*succeeded*/) {}

private:
    friend EventRegistry;

    SmallVector<EventRegistry*, 4> registries;  // one entry for each registration
};

template <class... Arguments>
struct GameEvent {
    uint32_t id;
    void (GameEventListener::*operation)(Arguments...);

    // The server's own events reach listeners that are dead, too.
    constexpr bool ReachesDead() const { return id >= 0x10000; }
};

namespace game_event {
inline constexpr GameEvent CharacterSetReceived{66562, &GameEventListener::OnCharacterSet};
inline constexpr GameEvent PlayerNamed{66582, &GameEventListener::OnPlayerName};
inline constexpr GameEvent ReAuthenticationWanted{1131, &GameEventListener::OnReAuthenticationWanted};
inline constexpr GameEvent ReAuthenticationDone{1132, &GameEventListener::OnReAuthenticationDone};
}  // namespace game_event
