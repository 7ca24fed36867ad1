#pragma once

// What a player finds as long as the game has neither screens nor people of its own: its name over a land in the evening,
// a walk through that land, and what is heard of its doors. All of it lies in this folder, which can go as a whole.
//
// It stands before the interface is made and until that is gone.

#include <optional>

#include "client/app/start/PlayerDoors.h"
#include "client/app/start/RoomReport.h"
#include "client/app/start/StandInModels.h"
#include "client/app/start/StartScene.h"
#include "client/app/start/StartScreen.h"
#include "client/app/start/StartView.h"

class Start {
public:
    // Account and host are looked at in every frame; `leave` ends the program.
    Start(WorldView& worldView, SoundSystem& sound, OverlayList& overlayList, const PString& account,
          const wpstring& host, std::function<void()> leave)
        : world(worldView),
          overlay(overlayList),
          player(account),
          screen(account, host, std::move(leave)),
          doors(sound) {}

    // What the screen's element of that name says.
    void SetLine(const PString& name, const wpstring& text) { screen.SetLine(name, text); }
    // Hears what is said in the player's chat rooms.
    TalkListener& Rooms() { return rooms; }
    // For scenes of the interface.
    SceneModelMaker& Models() { return models; }

    // Once a frame, from when on it may be seen.
    void Update();
    // Over the picture.
    void Draw(RenderDevice& device) { screen.DrawMissing(device); }

private:
    void EnterWorld();

    WorldView& world;
    OverlayList& overlay;
    const PString& player;
    bool hasEntered = false;
    StandInModels models;
    StartScreen screen;
    RoomReport rooms{screen};
    PlayerDoors doors;
    std::optional<StartView> view;
    std::optional<StartScene> scene;
};
