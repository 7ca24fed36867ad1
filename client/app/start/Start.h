#pragma once

// What moves the player as long as his character does not hear the keys: a figure of its own on the village's green, which
// the view follows, in an evening that goes on from that of the first view, and what is heard of the doors that it goes
// through. All of it lies in this folder, which can go as a
// whole.

#include "client/app/start/PlayerDoors.h"

class WorldView;

class Start {
public:
    Start(WorldView& worldView, SoundSystem& sound);

    // Once a frame: whether the player is in the game.
    void Update(bool isPlaying);

private:
    void SetPlayerDown();
    void PassTime();

    WorldView& world;
    PlayerDoors doors;
    bool wasPlaying = false;
    float hour = 0;  // a part of the day
    double updateTime = 0;
};
