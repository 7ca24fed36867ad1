#pragma once

// Tells the log that the player's chat rooms are heard, as long as the game shows nobody's words.

#include "client/outside/TalkSink.h"

class RoomReport final : public TalkListener {
public:
    void OnRoomMessage(int32_t room, const wpstring& speaker, const wpstring& text,
                       std::span<const uint8_t> parameters) override;

private:
    bool isHeard = false;
};
