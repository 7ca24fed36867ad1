/*
 * Sets up the client's data, view and input in one process, and lets time pass only when told.
 * Open must succeed before anything else is used. A derived class then brings a player in with
 * Arrive or ArriveAt, moves everything on through Step or Run, and takes him out with Leave.
 */
#pragma once

// A player in the land without a server, whom keys move as in the game.

#include "client/data/ClientDatabase.h"
#include "client/input/InputActionDispatcher.h"
#include "client/objects/PlayerMovementControl.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/WorldView.h"
#include "core/GameClock.h"
#include "platform/StandingClock.h"
#include "tools/place/LandPlaces.h"
#include "tools/show/objects/ObjectMakers.h"

class PlayerStage {
public:
    PlayerStage() { GameClock::Restart(); }
    PlayerStage(const PlayerStage&) = delete;
    PlayerStage& operator=(const PlayerStage&) = delete;
    // Runs before the members go, so the dispatcher and its movement control end while view and
    // database still exist.
    ~PlayerStage() { InputActionDispatcher::Destroy(); }

    // The data are those that PROJECT_DAT names.
    [[nodiscard]] bool Open() {
        return database.OpenDatFiles("vantor.dat", true) && view.Init(makers, picture) && view.Scene().SetRegion(1) &&
               InputActionDispatcher::Create(std::make_unique<PlayerMovementControl>());
    }

protected:
    // Time moves first, so that all that follows sees the new moment. With a frame of 0 no time
    // passes, but data are still served and the view updated.
    void Step(double frame) {
        clock.Pass(frame);
        GameClock::Update();
        database.Service(true);
        PlayerMovementControl::Get()->Update();
        view.Update();
        InputActionDispatcher::Get()->Update();
    }
    // Takes whole frames only and may overshoot: 1 s in frames of 0.4 s makes three steps, 1.2 s.
    // The frame must be above zero, or the loop would not end.
    void Run(double seconds, double frame) {
        for (double time = 0; time < seconds; time += frame)
            Step(frame);
    }
    static Vector Seen(const WorldObject& object) {
        const Position& place = object.GetWorldPosition();
        return place.frame.origin + LandDefs::BlockOffset(land_places::Corner, place.cellId);
    }

    // Metres from the land's corner; without a height, on the ground.
    static Position PlaceAt(const Vector& from, const Heading& heading) {
        Position place(land_places::Corner, Frame(from, {}));
        (void)place.AdjustToOutside();
        place.SetHeading(heading);
        // The cell must be settled by AdjustToOutside before this, as it tells which block's
        // ground to read.
        const auto land = FetchData<LandBlock>(place.cellId | LandDefs::LandBlockIndex);
        Plane ground;
        if (from.z == 0 && land && land->FindGround(place.frame.origin, ground)) ground.SolveZ(place.frame.origin);
        return place;
    }

    WorldObject& Arrive(const Position& place) {
        WorldObject& made = *MakeLocalPlayer();
        view.SetTarget(made.GetID());
        view.Camera().SetOverhead(true);  // keeping it behind him would take nearly all of the time
        view.PlaceTargetAt(made, place);
        // Waits for him to enter in steps without length, so loading costs no game time.
        for (int patience = 100000; patience > 0 && !made.IsInWorld(); patience--)
            Step(0);
        return made;
    }
    // He has come to rest there.
    WorldObject& ArriveAt(Position place, double frame) {
        WorldObject& player = Arrive(place);
        // Lifts him a little and gives him a second to settle.
        place.frame.origin.z += 0.1f;
        (void)player.PlaceAt(place, true);
        Run(1, frame);
        return player;
    }
    void Leave(const WorldObject& who) {
        ObjectMaintainer::Get()->DeleteObject(who.GetID());
        ObjectMaintainer::Get()->SetPlayerID(InstanceID::Null);
    }

private:
    platform::StandingClock clock;
    ObjectMakers makers;
    ClientDatabase database;
    RenderFrame picture;
    WorldView view;
};
