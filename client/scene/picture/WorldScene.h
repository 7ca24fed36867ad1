#pragma once

// The world as the player sees it: land, rooms, everything that stands there, and the sky.
//
// One depth buffer does for all of it. Rooms are seen from inside only and houses from outside only; where a house has
// rooms, its doors and windows are open as soon as the viewer is near.

#include <array>
#include <functional>
#include <optional>

#include "client/render/effects/StreakSet.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/hearing/WorldSound.h"
#include "client/scene/picture/FarThings.h"
#include "client/scene/picture/LampGlows.h"
#include "client/scene/picture/LandscapeDrawObject.h"
#include "client/scene/picture/LandscapeFrill.h"
#include "client/scene/picture/Precipitation.h"
#include "client/scene/picture/RoomLight.h"
#include "client/scene/picture/SceneMarks.h"
#include "client/scene/picture/SkyObjectSet.h"
#include "client/scene/picture/StandingEffects.h"
#include "client/scene/picture/SunSpots.h"
#include "client/scene/picture/TravelTunnel.h"
#include "client/scene/picture/WaterEffects.h"
#include "client/scene/picture/WaterMirror.h"
#include "client/scene/picture/Weather.h"
#include "client/scene/picture/WeatherSound.h"
#include "client/scene/picture/WindowPanes.h"
#include "client/scene/world/SceneBase.h"

class WorldScene final : public SceneBase {
public:
    // Which outlives it.
    explicit WorldScene(RenderFrame& frame) : picture(frame) {}
    ~WorldScene() override;

    // False when the makers have another landscape, too.
    [[nodiscard]] bool Init(WorldMakers& makers, CameraTargetSink* followed = nullptr) override;
    void Update() override;
    void Reset(bool withObjects) override;
    void UpdateLandscape(LandEdit kind) override;

    // Before the device begins to draw, and while it does.
    void Prepare(const CameraView& camera) override;
    void Draw(const CameraView& camera) override;

    void UpdateAmbientSound(const Position& listener) override;
    void SetMusicEnabled(bool on) { heard.SetMusicEnabled(on); }

    LandscapeDrawObject& DrawnLand() const { return *land; }
    // What lights the land was lost, or has changed.
    void InvalidateLandscape() { land->Invalidate(); }

    Weather weather;

    // --- a journey ---
    void StartEffect(bool isSeen) override {
        sidesToSee = 0;
        tunnel.Enter(isSeen);
    }
    void StopEffect() override {
        if (tunnel.HidesArrival()) sidesToSee = Sides;
        tunnel.Leave();
    }
    bool IsEffectActive() const override { return tunnel.IsUnderWay(); }

    // --- what is seen where ---
    // The next picture answers what is drawn within the rectangle of the back buffer; a value that is not 0 is for
    // those who are asked.
    void RequestPick(const platform::PixelRect& rect, uint32_t value) { pickRequest = {rect, value}; }
    bool IsPicking() const { return pickRequest.has_value(); }
    // Of the last request, nearest first.
    const std::vector<PickEntry>& PickResults() const { return pickResults; }

    // Marks on the ground, and ribbons behind what moves. Null before Init.
    DecalManager* Marks() { return marks ? &marks->marks : nullptr; }
    StreakSet& Streaks() { return *streaks; }

private:
    enum class Environment { Outdoors, Indoors };

    CameraView BesideWater(const CameraView& camera) const;
    void Gather(CellBase& cell, const ViewedFrom& view);
    std::vector<WorldCell*> FindHouses() const;
    FogRecord FogOverLand() const;
    void FollowLight();
    void LightWindows();
    float Darkness() const;
    void ApplyEnvironment(Environment kind);
    RGBAColor ScatteredLight() const;
    void DrawRooms();
    void DrawClosedDoorways();
    void DrawObjects(Environment where);
    void DrawObject(const DrawItem& item);
    float OpacityNearby(const IDrawnObject& object) const;
    bool ThrowsShadow(const DrawItem& item) const;
    void DrawMovers(Environment where);
    void DrawOrKeep(const DrawItem& item, float nearby);
    void DrawSeenThrough(std::vector<DrawItem>& things);
    void DrawOutside(void (WorldScene::*draw)());
    void DrawLand();
    void DrawWater();
    void AddOutdoorLights();
    void DrawEffects();
    void LookAside(CellBase& cell, const CameraView& camera);
    void DrawWorld(CellBase& cell, const CameraView& camera);
    void FinishPick();
    void TakeReflections(const CameraView& camera);
    void TakeReflection(const CameraView& camera, float level, const WaterMirror::Part& part, bool hasThings,
                        WaterMirror& mirror);
    void DrawLandAndSky(const CameraView& eye);
    void DrawAtWater(const CameraView& eye, float level, bool isAbove, const std::function<void()>& drawBehind);

    RenderFrame& picture;
    CameraTargetSink* camera = nullptr;
    LandscapeDrawObject* land = nullptr;
    SkyObjectSet sky;
    RoomView rooms;
    RoomLight roomLight;
    SunSpots sunSpots;
    WindowPanes panes;
    std::array<WaterMirror, WaterMirror::MostLevels> mirrors;
    std::optional<SceneMarks> marks;
    std::optional<StreakSet> streaks;
    StandingEffects standing;
    LandscapeFrill frill;
    Precipitation rain;
    WaterEffects waterEffects;
    FarThings farThings;
    LampGlows lampGlows;
    WeatherSound weatherSound;
    WorldSound heard{*this};
    TravelTunnel tunnel;
    static constexpr int Sides = 6;
    int sidesToSee = 0;  // at its end, which hides the world still
    struct PickRequest {
        platform::PixelRect rect;
        uint32_t value;
    };
    std::optional<PickRequest> pickRequest;
    std::vector<PickEntry> pickResults;

    // --- of this frame ---
    DrawList drawList;
    std::vector<DrawItem> seenThrough, seenThroughWater;
    WorldCell* ownRoom = nullptr;
    bool seesLand = false;
};
