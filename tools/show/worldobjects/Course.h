/*
 * Keeps a handful of objects and serves as the register through which they find each other. Open
 * comes first, then Load for the place, since heights above ground need loaded cells; after that
 * objects are added and Step moves time and all of them on together. The objects belong to the map
 * here, and callers get borrowed pointers that end with Remove or with the Course. Most notices of
 * the register are ignored, so nothing leaves the map by itself.
 */
#pragma once

// A few objects in the made world, which take their steps as in the game. Places are metres from the land's corner.

#include <map>

#include "client/data/ClientDatabase.h"
#include "client/objects/world/WorldObject.h"
#include "client/scene/world/LandCell.h"
#include "client/scene/world/SceneBase.h"
#include "client/scene/world/WorldMakers.h"
#include "core/GameClock.h"
#include "platform/StandingClock.h"
#include "tools/place/LandPlaces.h"

class Course final : public IObjectRegister {
public:
    Course() {
        // Has to be set before the first object is made.
        bodies.surroundings.makeController = WorldObject::MakeController;
        GameClock::Restart();
    }
    // The objects go while the scene, the bodies and this register, which they were made with,
    // still stand.
    ~Course() { objects.clear(); }

    // The data are those that PROJECT_DAT names.
    [[nodiscard]] bool Open() {
        return database.OpenDatFiles("vantor.dat", true) && scene.Init(makers) && scene.SetRegion(1);
    }
    // Everything around there.
    void Load(const Vector& place) {
        // The first pass always runs and reports the arrival; further ones follow only while
        // something loads.
        for (bool hasArrived = true; hasArrived || scene.IsLoading(); hasArrived = false) {
            database.Service(true);
            scene.UpdateViewer(At(place), hasArrived);
            scene.Update();
        }
        scene.Update();
    }
    static Position At(const Vector& place) {
        Position position(land_places::Corner, Frame(place, {}));
        (void)position.AdjustToOutside();
        return position;
    }
    // The way back from At: the place within its block plus that block's offset from the corner.
    static Vector Seen(const Position& place) {
        return place.frame.origin + LandDefs::BlockOffset(land_places::Corner, place.cellId);
    }
    // On the ground, and so far above it.
    static Position Above(const Vector& place, float height) {
        Position position = At(place);
        const LandCell* const land = GetOutdoorCell(position.cellId);
        const Polygon* const ground = land ? land->FindTriangleAt(position.frame.origin) : nullptr;
        // Without ground there the given height stays, and `height` is added to that.
        if (ground) ground->plane.SolveZ(position.frame.origin);
        position.frame.origin.z += height;
        return position;
    }

    // Null when there is no such thing.
    WorldObject* Add(DataID source) {
        const auto id = static_cast<InstanceID>(objects.size() + 1);
        auto made = WorldObject::CreateFromDID(this, source, id, true, true);
        return made ? (objects[id] = std::move(made)).get() : nullptr;
    }
    // Of one setup, which moves as a `.midesc` says.
    WorldObject* Add(DataID setup, DataID motions) {
        constexpr uint32_t MovesAndParts = 0x204, Body = 0x41000001, IsOf = 0x9;
        // Handed to UnPack as raw bytes, so the order and number of the words have to be just what
        // it reads.
        const uint32_t look[] = {MovesAndParts, motions, 1, Body, IsOf, Body, setup};
        VisualDesc desc;
        const auto id = static_cast<InstanceID>(objects.size() + 1);
        if (!desc.UnPack({reinterpret_cast<const uint8_t*>(look), sizeof(look)})) return nullptr;
        auto made = WorldObject::CreateFromVisualDesc(this, desc, id, true, true);
        return made ? (objects[id] = std::move(made)).get() : nullptr;
    }
    void Remove(InstanceID id) { objects.erase(id); }
    // That was added.
    WorldObject* Last() const { return objects.empty() ? nullptr : objects.rbegin()->second.get(); }

    // All take a step, as ObjectStepDriver has them.
    void Step(float seconds) {
        // Time moves before the objects do, so all of them see the new time in their updates.
        GameClock::AdvanceTo(GameClock::GameTime() + static_cast<double>(seconds));
        // An object that calls CreateLocalObject meanwhile adds to this map, which leaves the
        // iterators of a std::map valid. Erasing the current object here would not.
        for (const auto& [id, object] : objects) {
            if (object->WantsMotionUpdate()) {
                object->Update(seconds);
                // A resting object gets no more motion updates until somebody switches them on, so
                // new input needs SetUpdateMotion(true) with it. The player is exempt.
                if (object->IsAtRest() && !object->IsPlayer()) object->SetUpdateMotion(false);
            }
            if (object->WantsContactUpdate()) {
                object->UpdateContacts(seconds);
                if (object->IsSettled()) object->SetUpdateContacts(false);
            }
            object->UpdateAnimation(seconds);
        }
    }

    WorldObject* FindWorldObject(InstanceID id) override {
        const auto found = objects.find(id);
        return found == objects.end() ? nullptr : found->second.get();
    }
    InstanceID PlayerID() const override { return player; }
    VisualObjectCache* Bodies() override { return &bodies; }
    void OnCellChange(InstanceID, uint32_t) override {}
    // Keeps only the latest id that asked, and always agrees.
    bool WaitForCell(InstanceID id, uint32_t) override { return waiting = id, true; }
    void ReturnToWorld(InstanceID) override {}
    void ScheduleExpiry(InstanceID) override {}
    void CancelExpiry(InstanceID) override {}
    void RemoveSoon(InstanceID) override {}
    void FadeAndRemove(InstanceID, double, double) override {}
    WorldObject* CreateLocalObject(DataID source, double) override { return Add(source); }

    // Nobody is the player until the user of the class sets this.
    InstanceID player = InstanceID::Null;
    InstanceID waiting = InstanceID::Null;  // for its cell

private:
    platform::StandingClock clock;
    ClientDatabase database;
    VisualObjectCache bodies;
    WorldMakers makers;
    SceneBase scene;
    std::map<InstanceID, std::unique_ptr<WorldObject>> objects;
};
