#include "client/scene/picture/WorldScene.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "client/data/FetchData.h"
#include "client/qualities/motion/LOSParameters.h"
#include "client/render/effects/ParticleSystem.h"
#include "client/scene/body/SceneBodies.h"
#include "client/scene/land/LandBlockInfo.h"
#include "client/scene/sky/SunPlaces.h"
#include "core/config/Chosen.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"

namespace {

constexpr uint32_t PicturePass = 1, ReflectionPass = 2;  // in which things of the sky may be seen
constexpr float HousesOpenWithin = 55;                   // metres: farther away their doors and windows are painted

RefHandle<LandBlockInfo> PlaceOf(const WorldCell& room) {
    return FetchData<LandBlockInfo>((room.GetCellId() & LandDefs::BlockMask) | LandDefs::BlockInfoIndex);
}

// What the room asks for, as far as the player wants it.
float DetailOf(const WorldCell& room) {
    constexpr float Most[] = {0, 0.5f, 1};
    return std::min(room.GetDetail(), Most[std::min(ChoiceOf(OptionNamed("ModelDetail")), 2u)]);
}

// It is in nobody's way who points at something.
template <class Draw>
void DrawBesidePick(RenderFrame& picture, const Draw& draw) {
    PickQuery asked = std::exchange(picture.pick, {});
    draw();
    picture.pick = std::move(asked);
}

// All of it is on the other side of the water's surface.
bool IsBehindWater(const LandscapeDrawObject& land, const IDrawnObject& thing) {
    const Position& place = thing.GetWorldPosition();
    const LandscapeBlock* const block = land.FindBlock(place.cellId);
    const float level = block && block->HasWater() ? block->Land()->WaterLevel() : std::numeric_limits<float>::lowest();
    const BBox box = thing.GetScaledBox();
    return land.IsViewerUnderwater() ? place.frame.origin.z + box.min.z > level
                                     : place.frame.origin.z + box.max.z < level;
}

// How much of a thing's shadow is seen through the fog: as much as of the ground on which it falls.
float ClearnessOfShadow(const LandscapeDrawObject& land, const IDrawnObject& thing, const Position& eye,
                        const FogRecord& fog) {
    constexpr float Lowest = 0.1f;  // the sun
    const Vector& rays = land.environment.Sun();
    Position place = thing.GetWorldPosition();
    const LandCell* const cell = land.FindCell(place.cellId);
    const Polygon* const ground = cell ? cell->FindTriangleAt(place.frame.origin) : nullptr;
    const float above = ground ? std::max(ground->plane.Distance(place.frame.origin), 0.0f) : 0;
    place.frame.origin += rays * (above / std::max(-rays.z, Lowest));
    const float fogged = (eye.Distance(place) - fog.start) / std::max(fog.end - fog.start, Tolerance);
    return fog.isOn == 1 ? 1 - std::clamp(fogged, 0.0f, 1.0f) : 1;
}

// The farthest first. But woods appear as one: there the nearest come first, and what they hide need not be painted.
void SortSeenThrough(std::vector<DrawItem>& things) {
    std::ranges::sort(things, {}, [](const DrawItem& each) {
        const bool appears = each.fade < 1;
        return std::pair(!appears, appears ? each.distance : -each.distance);
    });
}

}  // namespace

bool WorldScene::Init(WorldMakers& makers, CameraTargetSink* followed) {
    if (!SceneBase::Init(makers, followed)) return false;
    land = dynamic_cast<LandscapeDrawObject*>(&Landscape());
    if (!land || !ParticleSystem::InitShared(picture)) return false;
    camera = followed;
    marks.emplace(*land);
    streaks.emplace();
    if (auto* const objects = dynamic_cast<SceneBodies*>(&Objects())) {
        objects->bodies.surroundings.marks = &marks->marks;
        objects->bodies.surroundings.streaks = &*streaks;
        objects->bodies.surroundings.camera = followed;
    }
    return true;
}

WorldScene::~WorldScene() {
    standing.Clear();
    waterEffects.Clear();
    if (land) ParticleSystem::ShutdownAll();
}

void WorldScene::Reset(bool withObjects) {
    sky.Clear();
    standing.Clear();
    waterEffects.Clear();
    farThings.Clear();
    lampGlows.Clear();
    sunSpots.Clear();
    heard.Clear();
    SceneBase::Reset(withObjects);
}

void WorldScene::UpdateLandscape(LandEdit kind) {
    SceneBase::UpdateLandscape(kind);
    land->Invalidate();
    farThings.Clear();
}

// --- every frame ----------------------------------------------------------------------------------------------------

void WorldScene::Update() {
    land->FollowOptions();
    SceneBase::Update();
    const Weather::Change change = weather.Update();
    if (change != Weather::Change::None && weather.Day()) {
        land->environment.SetLight(weather.light, weather.rays);
        land->environment.SetFog(weather.fog);
    } else if (change != Weather::Change::None) {
        land->environment.SetDefaultLight();
        land->environment.SetFog({});
        sky.Clear();
    }
    if (change == Weather::Change::Enough) land->Invalidate();
    if (weather.Day()) sky.Update(*weather.Day(), weather.Hour());
    weatherSound.SetLevel(weather.Day() && !IsLoading() ? weather.Rain() : 0, heard.Openness());
    if (weatherSound.HasStruckNearby() && camera)  // in a house it is less bright
        camera->ShowEvent(MapDataID(single::Thunderclap, id_map::Singles), heard.Openness(), InstanceID::Null);
    LoadedWorld::Get()->wind = weather.Wind();
    tunnel.Update();
}

// The water is never cut open by the picture's near edge: who swims looks from above or from below.
CameraView WorldScene::BesideWater(const CameraView& camera) const {
    constexpr float ToCorner = 1.7f;  // of the way to the middle of that edge
    CameraView beside = camera;
    land->KeepOffWater(beside.current, camera.nearDistance * ToCorner);
    return beside;
}

void WorldScene::Prepare(const CameraView& wanted) {
    for (WaterMirror& each : mirrors)
        each.Forget();
    if (!RenderDevice::Get() || !land->Center()) return;
    const CameraView camera = BesideWater(wanted);
    land->SetViewer(camera.current);
    FollowLight();
    if (land->PrepareShadows(picture)) frill.Invalidate();
    ApplyEnvironment(Environment::Outdoors);
    farThings.Update(picture, *land);
    lampGlows.Update(*land);
    if (LandDefs::IsOutdoor(camera.current.cellId) || seesLand) TakeReflections(camera);
}

// He hears with the eye's ears, also where the eye looks into a house from its door.
void WorldScene::UpdateAmbientSound(const Position& listener) {
    CellBase* const cell = FindCellOf(listener);
    heard.Update(listener, cell ? cell->AsIndoorCell() : nullptr, weather.Rain() > 0);
}

std::vector<WorldCell*> WorldScene::FindHouses() const {
    std::vector<WorldCell*> houses;
    const Position& eye = picture.Viewer();
    for (const LandscapeBlock* const block : land->Window()) {
        if (!block || !block->BlockInfo()) continue;
        const Vector place = eye.frame.origin - LandDefs::BlockOffset(eye.cellId, block->BlockId());
        for (const uint32_t id : block->BlockInfo()->cellIds) {
            WorldCell* const room = GetLoadedIndoorCell(id);
            if (room && room->HasOutdoorPortal() &&
                (room->bounds.GetCenter() - place).Length() < HousesOpenWithin + room->bounds.GetHalfSize().Length())
                houses.push_back(room);
        }
    }
    return houses;
}

void WorldScene::Gather(CellBase& cell, const ViewedFrom& view) {
    drawList.objects.clear();
    drawList.effects.clear();
    seenThrough.clear();
    seenThroughWater.clear();
    ownRoom = cell.AsIndoorCell();
    rooms.Begin(view);
    if (ownRoom) rooms.LookAround(*ownRoom);
    seesLand = land->Center() && (!ownRoom || rooms.SeesLand());
    if (seesLand) {
        rooms.LookInto(FindHouses());
        if (ownRoom) {  // from where all that stands outside is seen through doors and windows
            for (const ViewFrustum& each : rooms.Openings())
                land->UpdateVisibility({each, view.viewer, view.frameNumber});
        } else {
            land->UpdateVisibility(view);
        }
        land->CollectDrawables(drawList, view);
    }
    rooms.CollectDrawables(drawList);
    std::ranges::sort(drawList.objects, {}, &DrawItem::distance);
}

void WorldScene::Draw(const CameraView& camera) {
    if (!RenderDevice::Get() || !land) return;
    const bool isHidden = tunnel.HidesArrival() && !tunnel.ShowsDeparture();
    CellBase* const cell = isHidden ? nullptr : FindCellOf(camera.current);
    if (cell && sidesToSee > 0) LookAside(*cell, camera);
    if (cell) DrawWorld(*cell, BesideWater(camera));
    tunnel.Draw(picture);
}

// Drivers take up to a sixth of a second for each kind of surface that they have not drawn yet. So all sides are drawn
// once, one in a picture, while the end of the tunnel still hides them, and nobody waits who turns round later.
void WorldScene::LookAside(CellBase& cell, const CameraView& camera) {
    CameraView turned = BesideWater(camera);
    turned.current.SetHeading(Heading(360.0f * static_cast<float>(--sidesToSee) / Sides));
    DrawWorld(cell, turned);
    // On slow machines the tunnel opens before all are drawn, and what stands aside would hide what lies ahead.
    RenderDevice::Get()->Clear(RenderDevice::ClearDepth | RenderDevice::ClearStencil, {}, 1);
}

void WorldScene::DrawWorld(CellBase& cell, const CameraView& camera) {
    RenderDevice* const device = RenderDevice::Get();
    picture.SetCamera(camera);
    Gather(cell, {picture.Frustum(), picture.Viewer(), picture.FrameNumber()});
    picture.lights.ClearLights();
    roomLight.AddLights(rooms.Rooms(), picture.lights);
    if (seesLand) AddOutdoorLights();
    for (const auto* const list : {&drawList.objects, &drawList.effects}) {
        for (const DrawItem& each : *list)
            each.object->UpdateEffects(picture);
    }
    if (pickRequest) picture.pick.SetPickRect(picture, pickRequest->rect, pickRequest->value);

    // What lies behind everything, also under water. Deep in rooms it is dark between the stones.
    const bool isUnderwater = land->IsViewerUnderwater();
    const FogRecord& fog = land->environment.Fog();
    const RGBAColor farthest = seesLand ? land->environment.GetBackgroundColour() : RGBAColor{0, 0, 0, 1};
    device->Clear(RenderDevice::ClearTarget, isUnderwater ? fog.color : farthest, 1);
    const Environment own = ownRoom ? Environment::Indoors : Environment::Outdoors;
    const Environment other = ownRoom ? Environment::Outdoors : Environment::Indoors;
    for (const Environment where : {own, other}) {
        if (where == Environment::Outdoors && !seesLand) continue;
        ApplyEnvironment(where);
        if (where == Environment::Indoors) DrawRooms();
        DrawObjects(where);
        if (where == Environment::Outdoors) DrawOutside(&WorldScene::DrawLand);
        DrawMovers(where);
        if (where == Environment::Outdoors) DrawOutside(&WorldScene::DrawWater);
    }
    if (!ownRoom) panes.Draw(picture, rooms.Rooms(), drawList.objects, land->environment, Darkness());
    sky.PlaceAtCamera(picture.Viewer());
    sky.SetTint(isUnderwater ? fog.tint : 0, fog.color);
    if (seesLand && !isUnderwater) {
        device->SetFog(false, {}, 0, 1000);
        DrawBesidePick(picture, [this] { sky.Draw(picture, 0, PicturePass); });
    }
    DrawSeenThrough(seenThrough);
    if (std::exchange(pickRequest, {})) FinishPick();
    ApplyEnvironment(own);
    DrawClosedDoorways();
    DrawEffects();
    device->SetFog(false, {}, 0, 1000);
    if (seesLand) sky.Draw(picture, 1, PicturePass);
    picture.lights.ResetSunLight(*device);
    picture.SetOriginCell(picture.Viewer().cellId);
}

// Ground and walls are in the way, too.
void WorldScene::FinishPick() {
    constexpr float Far = 1000;
    PickQuery& pick = picture.pick;
    LOSParameters query;
    query.mode = LOSParameters::NoObjects;
    query.SetStartRay({picture.UnprojectPoint(pick.Middle()), picture.UnprojectDirection(pick.Middle()), Far},
                      picture.Viewer().cellId);
    if (TraceLineOfSight(query) && query.result == LOSParameters::Result::Blocked) {
        Vector met;
        picture.SetWorldMatrixAsIs({});
        (void)picture.ProjectPoint(query.resultRay.GetEnd(), met);
        pick.AddPickCandidate({.depth = met.z}, false);
    }
    (void)pick.FinishPickRect();
    pickResults = pick.Results();
}

void WorldScene::DrawEffects() {
    constexpr uint32_t Off = 0;
    if (ChoiceOf(OptionNamed("DynamicObjectShadows")) != Off)
        marks->AddBlobShadows(picture, drawList.objects, !picture.shadows.IsWanted());
    marks->marks.ExpireAll();
    marks->marks.Draw(picture);
    if (!land->IsViewerUnderwater() && IsChosen(OptionNamed("LightCoronas")))
        lampGlows.Draw(picture, seesLand ? Darkness() : 0, roomLight.Fixed());
    if (land->Center()) standing.Update(picture.FrameNumber(), *land, rooms.Rooms());
    RenderDevice::Get()->SetAmbientColor(ScatteredLight());
    waterEffects.Begin(picture);
    if (seesLand) {
        waterEffects.AddThings(picture, *land, drawList.objects, weather.Rain(), Precipitation::WayIn(weather.Wind()));
        rain.Update(*land, picture.Viewer(), weather.Wind(), weather.Rain(), waterEffects);
    }
    ParticleSystem::UpdateAll(picture);
    streaks->Update();
    streaks->Draw(picture);
    if (seesLand && !land->IsViewerUnderwater()) rain.Draw(picture, land->environment.Fog().color);
}

// Where the land ends sooner than the day's fog, it would be cut off before the sky.
FogRecord WorldScene::FogOverLand() const {
    constexpr float Clear = 0.7f;  // of the way
    const float end = static_cast<float>(land->Radius() + land->DrawRadius()) * LandDefs::BlockLength();
    FogRecord fog = land->environment.Fog();
    if (fog.end > end) {
        fog.end = end;
        fog.start = std::min(fog.start, end * Clear);
        fog.color = land->environment.GetBackgroundColour();
    }
    return fog;
}

// --- light ----------------------------------------------------------------------------------------------------------

void WorldScene::FollowLight() {
    if (!land->UpdateLighting()) return;
    frill.Invalidate();
    farThings.FollowLight(land->environment);
    const LightingEnvironment& environment = land->environment;
    const LightRecord& light = environment.Light();
    const float strength = light.sunIntensity;
    const SunShare sun = BetweenSunPlaces(environment.Sun());
    Daylight daylight{.rays = environment.Sun(), .sky = ScatteredLight()};
    daylight.sun = {light.sunColor.r * strength, light.sunColor.g * strength, light.sunColor.b * strength, 1};
    daylight.place = sun.first;
    daylight.otherPlace = sun.second;
    daylight.share = sun.share;
    roomLight.SetDaylight(daylight);
    picture.lights.SetDaylight(environment.GetAmbient());
    sunSpots.SetSun(daylight.rays, daylight.sun);
    LightWindows();
}

// Windows that are only painted have a lamp behind them as well, as soon as it gets dark outside. So it is with all
// that shines at night alone.
void WorldScene::LightWindows() {
    const float glow = Darkness();
    for (const uint32_t key : {single::Window, single::Carving}) {
        const DataID id = MapDataID(key, id_map::Singles);
        const auto material = id ? FetchData<MaterialInstance>(id) : RefHandle<MaterialInstance>();
        if (material && material->Rebuild() && material->Drawn()->layers.size() > 1)
            material->Drawn()->layers.back().SetSecondColor({glow, glow, glow, 1});
    }
}

// From 0, by day, to 1, when every lamp is lit.
float WorldScene::Darkness() const {
    constexpr float Bright = 0.62f, Dark = 0.46f;
    const RGBAColor light = ScatteredLight();
    return std::clamp((Bright - (light.r + light.g + light.b) / 3) / (Bright - Dark), 0.0f, 1.0f);
}

// Smoke, spray and foam take the sun's light from all sides.
RGBAColor WorldScene::ScatteredLight() const {
    constexpr float Scattered = 0.45f;
    const LightRecord& light = land->environment.Light();
    RGBAColor around = land->environment.GetAmbient();
    for (const auto channel : {&RGBAColor::r, &RGBAColor::g, &RGBAColor::b})
        around.*channel = std::min(around.*channel + light.sunColor.*channel * light.sunIntensity * Scattered, 1.0f);
    return around;
}

void WorldScene::ApplyEnvironment(Environment kind) {
    RenderDevice& device = *RenderDevice::Get();
    const LightingEnvironment& environment = land->environment;
    const LightRecord& light = environment.Light();
    const FogRecord fog = FogOverLand();
    RGBAColor ambient = environment.GetAmbient();
    if (kind == Environment::Outdoors || !ownRoom) device.SetFog(fog.isOn == 1, fog.color, fog.start, fog.end);
    if (kind == Environment::Indoors && !rooms.Rooms().empty()) {
        const auto info = PlaceOf(ownRoom ? *ownRoom : *rooms.Rooms().front().room);
        if (info) ambient = info->ambientColor;
        if (ownRoom) {
            const bool hasFog = info && info->viewMode != EnumValue{LandBlockInfo::NoViewDistance};
            device.SetFog(hasFog, hasFog ? info->fogColor : RGBAColor{}, hasFog ? info->fogStart : 0,
                          hasFog ? info->viewDistance : 1000);
        }
    }
    picture.lights.SetSunLight(environment.Sun(), light.sunColor, light.sunIntensity, light.sunColor, ambient);
    device.SetAmbientColor(picture.lights.Ambient());
}

// Lamps on houses and at mouths of mines: those of a block that light no room.
void WorldScene::AddOutdoorLights() {
    for (const LandscapeBlock* const block : land->Window()) {
        const DataID id = block && block->BlockInfo() ? block->BlockInfo()->lightInfoId : 0;
        const auto info = id ? FetchData<LightInfo>(id) : RefHandle<LightInfo>();
        for (size_t i = 0; info && i < info->lights.size(); i++) {
            const LightEntry& each = info->lights[i];
            if (!each.lists.empty()) continue;
            each.light->cellId = (id & LandDefs::BlockMask) | LandDefs::FirstOutdoorCell;
            picture.lights.AddLight(each.light, false);
        }
    }
}

// --- drawing --------------------------------------------------------------------------------------------------------

void WorldScene::DrawRooms() {
    // The materials of walls have a relief in all passes but the first one.
    const bool hasRelief = RenderDevice::Get()->Capabilities().vertexShaders;
    const uint32_t relief = hasRelief ? ChoiceOf(OptionNamed("MaterialDetail")) : 0;
    roomLight.Update(rooms.Rooms(), picture.lights);
    for (const RoomView::SeenRoom& seen : rooms.Rooms()) {
        PartArray* const mesh = seen.room->mesh.GetItem();
        if (!mesh) continue;
        roomLight.SetUpLamps(picture, *seen.room);
        picture.SetOriginCell(seen.room->GetCellId());
        (void)mesh->SelectLod(picture, seen.room->worldMatrix, {.detail = DetailOf(*seen.room), .pass = relief});
    }
    sunSpots.Draw(picture, rooms.Rooms());
}

// A place that shows its rooms only so far ends in its own fog there.
void WorldScene::DrawClosedDoorways() {
    if (!ownRoom || rooms.ClosedDoorways().empty()) return;
    const auto info = PlaceOf(*ownRoom);
    picture.SetWorldMatrixAsIs({});
    for (const Polygon& each : rooms.ClosedDoorways())
        (void)picture.painter.DrawPolygon(each.Corners(), info ? info->fogColor : RGBAColor(), true);
}

// The nearest first: what they hide need not be painted.
void WorldScene::DrawObjects(Environment where) {
    for (const DrawItem& each : drawList.objects) {
        if (each.isIndoors != (where == Environment::Indoors) || each.object->IsDynamic()) continue;
        const float nearby = each.isIndoors ? 1 : OpacityNearby(*each.object);
        const bool isCard =
            !each.isIndoors && nearby == 1 && farThings.TakeOver(picture, *land, *each.object, each.distance);
        if (!isCard) DrawOrKeep(each, nearby);
    }
}

// What one sees through waits until all is there that lies behind it: the land, its water and the sky, or the land
// alone when the water lies before it.
void WorldScene::DrawOrKeep(const DrawItem& item, float nearby) {
    const bool comesLast = item.isIndoors && !ownRoom;
    if (comesLast) return DrawObject(item);
    DrawItem left = item;
    if (item.fade * nearby * item.object->OpacityIn(picture) >= 1) {
        picture.hasLeftGlass = false;
        picture.thingParts = ThingParts::AllButGlass;
        DrawObject(item);
        picture.thingParts = ThingParts::All;
        if (!picture.hasLeftGlass) return;
        left.isGlassAlone = true;
    }
    const bool isBehindWater = !item.isIndoors && IsBehindWater(*land, *item.object);
    if (nearby > 0) (isBehindWater ? seenThroughWater : seenThrough).push_back(left);
}

void WorldScene::DrawSeenThrough(std::vector<DrawItem>& things) {
    SortSeenThrough(things);
    std::optional<Environment> around;
    for (DrawItem& each : things) {
        const Environment where = each.isIndoors ? Environment::Indoors : Environment::Outdoors;
        if (std::exchange(around, where) != where) ApplyEnvironment(where);
        const float nearby = each.isIndoors ? 1 : OpacityNearby(*each.object);
        each.fade *= nearby;
        picture.thingParts = each.isGlassAlone ? ThingParts::Glass : ThingParts::All;
        if (nearby < 1 || each.isGlassAlone) {
            DrawBesidePick(picture, [&] { DrawObject(each); });
        } else {
            DrawObject(each);
        }
        picture.thingParts = ThingParts::All;
    }
}

// Trees give way to a camera that comes into them: whoever follows somebody through a wood would see but leaves.
float WorldScene::OpacityNearby(const IDrawnObject& object) const {
    constexpr float HiddenWithin = 0.85f, WholeFrom = 1.1f;  // in parts of the way out
    const BBox box = object.GetScaledBox();
    const Vector half = box.GetHalfSize();
    const Position& place = object.GetWorldPosition();
    const Vector eye = place.frame.GlobalToLocalVec(place.GetOffset(picture.Viewer())) - box.GetCenter();
    const float out = Vector{eye.x / half.x, eye.y / half.y, eye.z / half.z}.Length();
    if (!(out < WholeFrom) || !farThings.IsPlant(object)) return 1;
    return std::max((out - HiddenWithin) / (WholeFrom - HiddenWithin), 0.0f);
}

void WorldScene::DrawObject(const DrawItem& item) {
    RenderDevice& device = *RenderDevice::Get();
    if (item.isIndoors) {
        const RGBAColor around = roomLight.LightAround(item.object->GetWorldPosition(), picture.lights.Ambient());
        device.SetAmbientColor(around);
    }
    // Of a figure that fades one sees the outside, and not what it wears below: its depths come first.
    if (item.object->IsDynamic() && item.fade * item.object->OpacityIn(picture) < 1) {
        constexpr uint32_t None = 0, Colors = 7;
        device.SetColorWriteEnable(None);
        picture.takesDepths = true;
        DrawBesidePick(picture, [&] { item.object->UpdateInScene(picture, item.fade); });
        picture.takesDepths = false;
        device.SetColorWriteEnable(Colors);
    }
    item.object->UpdateInScene(picture, item.fade);
}

// The land has the shadows of what stands on it.
bool WorldScene::ThrowsShadow(const DrawItem& item) const {
    constexpr float SeenWithin = 45;  // from farther away they would be broken lines
    // A volume goes on behind walls, which only those see who stand there.
    const bool isBehindWall =
        item.isIndoors && (!ownRoom || item.object->GetWorldPosition().cellId != ownRoom->GetCellId());
    return !isBehindWall && item.distance < SeenWithin && picture.shadows.IsWanted();
}

// What moves comes behind the land and all that stands there: it throws its shadow on them.
void WorldScene::DrawMovers(Environment where) {
    bool hasShadows = false;
    float clearness = 0;  // of the clearest shadow
    const FogRecord fog = FogOverLand();
    const auto isHere = [&](const DrawItem& each) {
        return each.isIndoors == (where == Environment::Indoors) && each.object->IsDynamic();
    };
    for (const DrawItem& each : drawList.objects) {
        if (!isHere(each) || !ThrowsShadow(each)) continue;
        each.object->AddShadow(picture);
        clearness =
            std::max(clearness, each.isIndoors ? 1 : ClearnessOfShadow(*land, *each.object, picture.Viewer(), fog));
        hasShadows = true;
    }
    constexpr RGBAColor Indoors{0.5f, 0.5f, 0.5f, 1};  // many lights shine there, and a shadow keeps out but one
    const RGBAColor left = where == Environment::Outdoors ? land->LeftInShadow() : Indoors;
    const auto soften = [&left](float share) {
        const auto softer = [share](float light) { return std::lerp(1.0f, std::min(light, 1.0f), share); };
        return RGBAColor{softer(left.r), softer(left.g), softer(left.b), 1};
    };
    if (hasShadows) picture.shadows.DrawStencilShadows(picture, soften(clearness));
    for (const DrawItem& each : drawList.objects) {
        if (isHere(each)) DrawOrKeep(each, 1);
    }
    if (where == Environment::Outdoors) DrawSeenThrough(seenThroughWater);
    // Their dark sides are dark already.
    constexpr float Deep = 0.6f;
    if (picture.shadows.FallOnCasters()) picture.shadows.DrawStencilShadows(picture, soften(Deep));
}

// Ground and water go on below houses, and over their cellars. From a room they are seen through its openings alone.
void WorldScene::DrawOutside(void (WorldScene::*draw)()) {
    using platform::BlendFactor;
    using platform::Compare;
    using platform::StencilOperation;
    RenderDevice& device = *RenderDevice::Get();
    if (!ownRoom || !device.Capabilities().stencil) return (this->*draw)();

    // Whatever has been drawn is marked, and what is seen through an opening no longer.
    device.SetStencilEnable(true);
    device.SetStencilFunc(Compare::Always);
    device.SetStencilRef(1);
    device.SetStencilZFail(StencilOperation::Replace);
    picture.SaveTransforms();
    picture.ResetTransforms();
    (void)picture.painter.DrawScreenQuad({-1, -1}, {1, 1}, 1, {}, {}, BlendFactor::Zero, BlendFactor::One, true);
    picture.RestoreTransforms();
    device.SetStencilZFail(StencilOperation::Keep);
    device.SetStencilPass(StencilOperation::Zero);
    picture.SetWorldMatrixAsIs({});
    for (const Polygon& exit : rooms.Exits())
        (void)picture.painter.DrawPolygon(exit.Corners(), {0, 0, 0, 0}, true);
    device.SetStencilPass(StencilOperation::Keep);
    device.SetStencilRef(0);
    device.SetStencilFunc(Compare::Equal);

    (this->*draw)();
    device.SetStencilFunc(Compare::Always);
    device.SetStencilEnable(false);
    device.Clear(RenderDevice::ClearStencil, {}, 1);
}

void WorldScene::DrawLand() {
    land->DrawTerrain(picture);
    const bool showsPools = IsChosen(OptionNamed("DecalEffects"));  // else lit grass would stand on dark ground
    if (showsPools) marks->DrawLightPools(picture, weather.Hour());
    frill.Draw(picture, *land, showsPools ? SceneMarks::ShareOfLamps(weather.Hour()) : 0);
    farThings.Draw(picture);
}

// Over everything that stands in it.
void WorldScene::DrawWater() {
    constexpr uint32_t WithShallows = 1, WithFoam = 2;
    const uint32_t shores = ChoiceOf(OptionNamed("LandscapeShoreEffects"));
    RGBAColor foam = ScatteredLight();
    foam.a = shores >= WithFoam ? 1.0f : 0.0f;
    // Waves mirror more than the strip of sky that lies behind them: what is high above is bluer than the horizon.
    constexpr float FromAbove = 0.4f;
    const RGBAColor horizon = land->environment.GetBackgroundColour(), above = land->environment.GetAmbient();
    const float bright = (horizon.r + horizon.g + horizon.b) / (above.r + above.g + above.b + Tolerance);
    const RGBAColor ratio{above.r / (horizon.r + Tolerance), above.g / (horizon.g + Tolerance),
                          above.b / (horizon.b + Tolerance), 1};
    const float most = std::max({ratio.r, ratio.g, ratio.b, Tolerance});
    const auto tint = [&](float channel) { return std::lerp(1.0f, channel / most, FromAbove); };
    std::vector<WaterView> views;
    for (const WaterMirror& each : mirrors) {
        if (each.IsTaken()) views.push_back(each.View());
    }
    land->DrawWater(picture, {.color = horizon,
                              .ownColor = {above.r * bright, above.g * bright, above.b * bright, 1},
                              .mirrorColor = {tint(ratio.r), tint(ratio.g), tint(ratio.b), 1},
                              .views = std::move(views),
                              .isFromBelow = land->IsViewerUnderwater(),
                              .hasShallows = shores >= WithShallows,
                              .foam = foam});
}

// --- water ----------------------------------------------------------------------------------------------------------

void WorldScene::TakeReflections(const CameraView& camera) {
    constexpr uint32_t Disabled = 0, High = 2;
    const uint32_t choice = ChoiceOf(OptionNamed("WaterReflections"));
    if (choice == Disabled) return;
    WaterMirror::Part part;
    auto mirror = mirrors.begin();
    for (const float level : land->FindWatersBelow(camera.current.frame.origin.z)) {
        picture.SetCamera(camera);
        if (mirror != mirrors.end() && land->FindWater(picture, level, part.least, part.most))
            TakeReflection(camera, level, part, choice >= High, *mirror++);
    }
    if (choice < High || !land->IsViewerUnderwater()) return;
    picture.SetCamera(camera);
    const float level = land->WaterLevel();
    if (!land->FindWater(picture, level, part.least, part.most)) return;
    const auto drawAir = [&](const CameraView& eye) { DrawAtWater(eye, level, true, [&] { DrawLandAndSky(eye); }); };
    RenderDevice::Get()->SetFog(false, {}, 0, 1000);
    mirror->TakeFromBelow(picture, camera, level, part, land->environment.GetBackgroundColour(), drawAir);
}

void WorldScene::TakeReflection(const CameraView& camera, float level, const WaterMirror::Part& part, bool hasThings,
                                WaterMirror& mirror) {
    // What the waves bend reaches a little over the edge.
    constexpr float Edge = 0.15f;
    const auto drawAbove = [&](const CameraView& below) {
        picture.CutBehind({{0, 0, 1}, Edge - level});
        ApplyEnvironment(Environment::Outdoors);
        const auto drawBehind = [&] { DrawLandAndSky(below); };
        hasThings ? DrawAtWater(below, level, true, drawBehind) : drawBehind();
        lampGlows.Draw(picture, Darkness());
    };
    const auto drawBelow = [&](const CameraView& eye) {
        picture.CutBehind({{0, 0, -1}, Edge + level});
        ApplyEnvironment(Environment::Outdoors);
        RenderDevice::Get()->SetFog(false, {}, 0, 1000);  // the water will have it
        DrawAtWater(eye, level, false, [&] { land->DrawTerrain(picture, {.below = level}); });
    };
    (void)mirror.Take(picture, camera, level, part, land->environment.GetBackgroundColour(), drawAbove,
                      hasThings ? drawBelow : WaterMirror::Draw());
}

void WorldScene::DrawLandAndSky(const CameraView& eye) {
    land->DrawTerrain(picture, {.isSimple = true});
    farThings.Draw(picture);
    sky.PlaceAtCamera(eye.current);
    sky.Draw(picture, 0, ReflectionPass);
}

// The things that rise out of it, or those that reach into it, and what lies behind them.
void WorldScene::DrawAtWater(const CameraView& eye, float level, bool isAbove,
                             const std::function<void()>& drawBehind) {
    constexpr uint32_t OtherView = 0x80000000;  // whose marks are none of the picture's own
    constexpr float Noticed = 0.03f;            // of the picture, which is 2 wide
    const ViewedFrom view{picture.Frustum(), eye.current, picture.FrameNumber() | OtherView};
    drawList.objects.clear();
    seenThrough.clear();
    land->UpdateVisibility(view);
    land->CollectDrawables(drawList, view);
    const ThingReach reach = isAbove ? ThingReach::Short : ThingReach::Own;
    picture.thingReach = reach;
    for (const DrawItem& each : drawList.objects) {
        const BBox box = each.object->GetScaledBox();
        const Position place = each.object->GetWorldPosition();
        const float height = place.frame.origin.z;
        if (isAbove ? height + box.max.z <= level : height + box.min.z >= level) continue;
        ClipPoint least, most;
        picture.SetOriginCell(place.cellId);
        picture.SetWorldMatrix(place.frame.ToMatrix());
        if (!picture.IsBoxVisible(box, least, most) || std::max(most.x - least.x, most.y - least.y) <= Noticed ||
            (isAbove && farThings.TakeOver(picture, *land, *each.object, 2 * each.distance)))
            continue;
        const float opacity = each.fade * each.object->OpacityIn(picture);
        if (opacity >= 1) {
            DrawObject(each);
        } else if (opacity > 0) {
            seenThrough.push_back(each);
        }
    }
    picture.thingReach = ThingReach::Own;
    drawBehind();
    picture.thingReach = reach;
    SortSeenThrough(seenThrough);
    for (const DrawItem& each : seenThrough)
        DrawObject(each);
    picture.thingReach = ThingReach::Own;
}
