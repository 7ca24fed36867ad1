#pragma once

// The world that a view shows, with all that is in it. What it looks like is drawn by a class that derives from this.

#include "client/scene/world/LandscapeLoader.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/scene/world/SceneObjects.h"

class WorldMakers;
struct CameraView;

class SceneBase {
public:
    SceneBase() = default;
    SceneBase(const SceneBase&) = delete;
    SceneBase& operator=(const SceneBase&) = delete;
    virtual ~SceneBase();

    [[nodiscard]] virtual bool Init(WorldMakers& makers, CameraTargetSink* followed = nullptr);
    // Once a frame.
    virtual void Update();

    // The viewer's place, once a frame; `hasArrived` when he did not walk there.
    void UpdateViewer(const Position& viewer, bool hasArrived);
    // He has to wait.
    bool IsLoading() const { return loader && loader->IsBusy(); }

    // By the number that the server knows it by; 0 for none. False when it cannot be had.
    bool SetRegion(uint32_t number);
    // The viewer left the world, and the region goes. With objects, those go too.
    virtual void Reset(bool withObjects);
    // After edits of that kind.
    virtual void UpdateLandscape(LandEdit kind) { landscape->ApplyPendingEdits(kind); }

    LandscapeGrid& Landscape() const { return *landscape; }
    LandscapeLoader& Loader() const { return *loader; }
    SceneObjects& Objects() const { return *objects; }

    // --- what the picture and the sound add ---
    // Before the device begins to draw, and while it does.
    virtual void Prepare(const CameraView& /*camera*/) {}
    virtual void Draw(const CameraView& /*camera*/) {}
    // What is seen of a journey, from when it begins until the land at its end is there.
    virtual void StartEffect(bool /*isSeen*/) {}
    virtual void StopEffect() {}
    virtual bool IsEffectActive() const { return false; }
    virtual void UpdateAmbientSound(const Position& /*listener*/) {}

private:
    void LeaveRegion();

    LoadedWorld world;
    std::unique_ptr<SceneObjects> objects;
    std::unique_ptr<LandscapeGrid> landscape;
    std::unique_ptr<LandscapeLoader> loader;
};
