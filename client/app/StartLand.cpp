/*
 * Shows a piece of land under a sky that follows the game's hour. The constructor lists the blocks
 * around the eye; Update fetches and prepares them in portions, and Stand then sets up camera and
 * land. From then on FollowHour renews light, fog and sky colours at intervals, and Draw paints
 * with what it left in the environment. Where there is no ground, the list is empty or gets
 * emptied, and nothing is drawn.
 */
#include "client/app/StartLand.h"

#include <cmath>
#include <numbers>

#include "client/data/FetchData.h"
#include "client/scene/land/RgnData.h"
#include "client/scene/sky/DydData.h"
#include "client/scene/sky/GameTime.h"
#include "client/scene/sky/SkdData.h"
#include "client/scene/sky/SunPlaces.h"

namespace {

constexpr uint32_t Region = 1;
constexpr int32_t NearRadius = 1, FarWidth = 8;  // blocks; the peak stands in the seventh
constexpr size_t BlocksInFrame = 32;

// From the corner of the land that may be walked on, in metres. Heights are above the ground, and above the sea's level 0.
constexpr uint32_t LandCorner = 0x09090001;
// The eye's height counts from the ground below it, the target's from the sea.
constexpr Vector EyePlace{1835, 1160, 2.4f}, Target{1400, 2300, 80};
constexpr float SeaLevel = 32;
constexpr uint32_t FairDay = 0;  // of the region's kinds of days
constexpr float HalfView = 35;   // degrees, to each side

float Radians(float degrees) {
    return degrees * std::numbers::pi_v<float> / 180;
}

// Between the vertices around it.
float GroundAt(const LandBlock& block, const Vector& place) {
    // The whole part picks the vertex, the fraction weighs it against the next: x = 2.25 takes
    // three quarters of vertex 2 and one quarter of vertex 3. The cast cuts towards zero, so the
    // place must not be negative.
    const float x = place.x / LandDefs::VertexSpacing(), y = place.y / LandDefs::VertexSpacing();
    const auto i = static_cast<int32_t>(x), j = static_cast<int32_t>(y);
    const float u = x - static_cast<float>(i), v = y - static_cast<float>(j);
    return std::lerp(std::lerp(block.HeightAt(i, j), block.HeightAt(i + 1, j), u),
                     std::lerp(block.HeightAt(i, j + 1), block.HeightAt(i + 1, j + 1), u), v);
}

}  // namespace

// --- the sky --------------------------------------------------------------------------------------------------------

namespace {

// Written straight into the locked vertex buffer, so its fields must match SkyFormat: place, then
// colour.
struct SkyVertex {
    Vector place;
    uint32_t color;
};
constexpr uint32_t SkyFormat = platform::VertexPosition | platform::VertexDiffuse;
constexpr float Rings[] = {-90, -20, 0, 2, 4, 7, 11, 16, 23, 33, 48, 90};  // degrees above the horizon
// The last vertex of a ring lies where the first does and closes the circle. That makes 12 rings
// of 25, or 300 vertices.
constexpr uint32_t Sides = 24, RingVertices = Sides + 1;
constexpr uint32_t SkyVertices = std::size(Rings) * RingVertices;

}  // namespace

StartLand::Sky::Sky() {
    MaterialLayer& layer = material.layers.emplace_back();
    layer.features = shader_feature::NoFog;
    // The sky is drawn first and leaves no depth behind, so whatever follows covers it, although
    // the dome is only 100 wide in radius.
    layer.depthCompare = platform::Compare::Always;
    layer.writesDepth = 0;
    layer.cullMode = platform::CullMode::None;
    layer.stages.emplace_back().coordinates = coordinate_source::None;

    indices.Init((std::size(Rings) - 1) * Sides * 6);
    uint32_t place = 0;
    for (uint32_t ring = 0; ring + 1 < std::size(Rings); ring++) {
        for (uint32_t side = 0; side < Sides; side++) {
            // Two triangles for each patch between two rings. The first patch has the corners 0,
            // 1, 25 and 1, 26, 25.
            for (const uint32_t corner : {0u, 1u, RingVertices, 1u, RingVertices + 1, RingVertices})
                indices.SetIndex(place++, ring * RingVertices + side + corner);
        }
    }
}

void StartLand::Sky::SetColors(const RGBAColor& horizon, const RGBAColor& top) {
    constexpr float Radius = 100, Rise = 3;
    // The buffer is made at the first call; if that fails, the next call tries again.
    if (vertices.Count() == 0 && !vertices.Init(SkyVertices, SkyFormat)) return;
    auto* vertex = reinterpret_cast<SkyVertex*>(vertices.LockVertices(0, SkyVertices));
    for (const float ring : Rings) {
        const float up = std::sin(Radians(ring)), out = std::cos(Radians(ring));
        // The colour changes fast near the horizon and slowly above: at 30 degrees the share of
        // the top colour is 1 - exp(-1.5), about 0.78, at the zenith 0.95. Below the horizon it is
        // 0.
        const float share = 1 - std::exp(-std::max(up, 0.0f) * Rise);
        const RGBAColor color{std::lerp(horizon.r, top.r, share), std::lerp(horizon.g, top.g, share),
                              std::lerp(horizon.b, top.b, share), 1};
        for (uint32_t side = 0; side < RingVertices; side++, vertex++) {
            const float around = Radians(360) * static_cast<float>(side) / Sides;
            *vertex = {Vector{std::sin(around) * out, std::cos(around) * out, up} * Radius, color.ToARGB()};
        }
    }
    vertices.UnlockVertices(true);
}

void StartLand::Sky::Draw(RenderFrame& picture) {
    // The dome moves along with the eye but does not turn with it.
    Matrix4 place;
    place.SetTranslationVector(picture.Viewer().frame.origin);
    picture.SetWorldMatrixAsIs(place);
    vertices.DrawIndexed(indices, {.material = material});
}

// --- reading --------------------------------------------------------------------------------------------------------

StartLand::StartLand() {
    if (!RgnData::SetCurrentByNumber(Region)) return;
    Vector place = EyePlace;
    uint32_t cell = LandCorner;
    // AdjustToOutside changes both arguments, from a place relative to the corner's cell to the
    // cell that holds it and the place there. An early return leaves the list empty, so IsComing
    // is false from the start.
    if (!Position::AdjustToOutside(cell, place) || !FetchData<LandBlock>(cell | LandDefs::LandBlockIndex)) return;
    eye.current = Position(cell, Frame(place, {}));
    // The normals at the rim need one more.
    constexpr int32_t Reach = NearRadius + FarWidth + 1;
    // At most 21 by 21 blocks, 441 in all; offsets without a block are left out.
    for (int32_t x = -Reach; x <= Reach; x++) {
        for (int32_t y = -Reach; y <= Reach; y++) {
            if (const DataID id = LandDefs::LandBlockIdAtOffset(cell, x, y)) wanted.push_back(id);
        }
    }
}

StartLand::~StartLand() {
    // Land and blocks are let go while their region is still the current one.
    land.Release();
    blocks.clear();
    RgnData::ClearCurrent();
}

void StartLand::Update() {
    if (!isThere && !wanted.empty()) ReadOn();
    if (isThere) FollowHour();
}

// First all are fetched, then all are prepared, for which each needs its neighbours.
void StartLand::ReadOn() {
    // Each turn fetches one block, prepares one, or ends the reading. With all 441 blocks that is
    // 883 turns, done in the 28th frame.
    for (size_t i = 0; i < BlocksInFrame; i++) {
        if (blocks.size() < wanted.size()) {
            // A block that can't be had is kept as null, so the count still reaches the end of the
            // list; preparing skips it.
            blocks.push_back(FetchData<LandBlock>(wanted[blocks.size()]));
        } else if (prepared < blocks.size()) {
            if (blocks[prepared]) {
                blocks[prepared]->PrepareSurfaces();
                things.AddThingsOf(*blocks[prepared]);
            }
            prepared++;
        } else {
            isThere = Stand();
            // Makes IsComing false and keeps Update from trying again.
            if (!isThere) wanted.clear();
            return;
        }
    }
}

// False when there is no ground to stand on.
bool StartLand::Stand() {
    Frame& frame = eye.current.frame;
    const auto block = FetchData<LandBlock>(eye.current.cellId | LandDefs::LandBlockIndex);
    if (!block || !block->SurfacesPrepared() || !land.Init(NearRadius, FarWidth)) return false;
    frame.origin.z = GroundAt(*block, frame.origin) + EyePlace.z;
    // The offset carries the target from the corner's block into that of the eye. Its height of 80
    // above the sea becomes 112 in the land's own heights.
    const Vector corner = LandDefs::BlockOffset(eye.current.cellId, LandCorner);
    frame.SetFacing(corner + Target + Vector{0, 0, SeaLevel} - frame.origin);
    eye.nearDistance = 0.5f;
    eye.farDistance = 2600;
    environment.SetViewerCell(eye.current, nullptr);
    FollowHour();
    land.Rebuild(eye.current.cellId);
    // Makes the next FollowHour, which Update calls right after, light the rebuilt land at once
    // instead of waiting for the interval.
    hour = -1;
    return true;
}

// --- every frame ----------------------------------------------------------------------------------------------------

void StartLand::FollowHour() {
    const auto& calendar = GameTime::Current();
    const auto schedule = FetchData<SkdData>(GetRegionSkyId());
    if (!calendar || !schedule) return;
    calendar->Tick();
    const float now = calendar->DayFraction();
    // The part of the day that has passed is turned into time before it is compared. At midnight
    // the fraction falls from nearly 1 to 0, which counts as a long time and renews the light. A
    // negative hour does so too.
    if (hour >= 0 && std::fabs(now - hour) * calendar->DayLength() < schedule->RefreshInterval()) return;
    // Noted before the day is fetched, so a missing day is asked for again only after another
    // interval.
    hour = now;
    const auto day = FetchData<DydData>(schedule->DayDescriptionAt(FairDay));
    if (!day) return;

    LightRecord light;
    FogRecord fog;
    Vector rays;
    day->GetLight(now, light, rays);
    day->GetFog(now, fog);
    environment.SetLight(light, rays);
    environment.SetFog(fog);
    (void)environment.Update(eye.current);
    land.SetSunFilter(NearestSunPlace(environment.Sun()));
    land.ApplyLighting(environment.Sun(), environment.Light().sunColor, environment.GetAmbient());

    std::vector<SkyObjectState> things;
    day->ComputeSkyObjects(now, things);
    const RGBAColor& horizon = environment.GetBackgroundColour();
    sky.SetColors(horizon, things.empty() ? horizon : things[0].color);  // which is the dome
}

void StartLand::Draw(RenderFrame& picture) {
    RenderDevice* const device = RenderDevice::Get();
    // A viewport without width would be divided by below.
    if (!isThere || !device || device->Viewport().width == 0) return;
    const float tall = static_cast<float>(device->Viewport().height) / static_cast<float>(device->Viewport().width);
    // The view to the sides is fixed and the height follows the window: at 16 to 9 this gives
    // about 43 degrees from top to bottom. Dividing by Radians(1) turns the result into degrees.
    eye.fieldOfView = 2 * std::atan(std::tan(Radians(HalfView)) * tall) / Radians(1);
    picture.SetCamera(eye);
    sky.Draw(picture);

    const LightRecord& light = environment.Light();
    const FogRecord& fog = environment.Fog();
    device->SetFog(fog.isOn == 1, fog.color, fog.start, fog.end);
    picture.lights.ClearLights();
    picture.lights.SetSunLight(environment.Sun(), light.sunColor, light.sunIntensity, light.sunColor,
                               environment.GetAmbient());
    picture.lights.SetupObjectLights(*device, eye.current.cellId, eye.current, 1, {});
    device->SetAmbientColor(picture.lights.Ambient());
    land.DrawTerrain(picture);
    things.Draw(picture);
    land.DrawWater(picture, environment.GetBackgroundColour());  // it mirrors the sky
    // Fog and sun were set for this land alone and are taken back before anything else is drawn.
    device->SetFog(false, fog.color, fog.start, fog.end);
    picture.lights.ResetSunLight(*device);
}
