#pragma once

// Tells what is said in the player's chat rooms. While the game has no screens of its own, the newest words stand on the
// first one; the log says only that there are any.

#include "client/outside/TalkSink.h"

class StartScreen;

class RoomReport final : public TalkListener {
public:
    explicit RoomReport(StartScreen& firstScreen) : screen(firstScreen) {}

    void OnRoomMessage(int32_t room, const wpstring& speaker, const wpstring& text,
                       std::span<const uint8_t> parameters) override;

private:
    StartScreen& screen;
    bool isHeard = false;
};
