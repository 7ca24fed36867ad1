/*
 * Owns the parts of the world and ties loader, objects and region together. Init has to succeed
 * before the frame methods are used, as they go through these parts unchecked. In a frame, Update
 * moves time and objects on and UpdateViewer drives the loading; while an arrival is waited for,
 * only time and loading go on.
 */
#include "client/scene/world/SceneBase.h"

#include "client/scene/land/RgnData.h"
#include "client/scene/sky/GameTime.h"
#include "client/scene/world/WorldMakers.h"
#include "platform/Memory.h"

std::unique_ptr<SceneBase> WorldMakers::CreateWorldScene(RenderFrame&) {
    return std::make_unique<SceneBase>();
}

std::unique_ptr<LandscapeGrid> WorldMakers::CreateLandscape() {
    return std::make_unique<LandscapeGrid>();
}

std::unique_ptr<SceneObjects> WorldMakers::CreateObjectMaintainer(CameraTargetSink*) {
    return std::make_unique<SceneObjects>();
}

bool SceneBase::Init(WorldMakers& makers, CameraTargetSink* followed) {
    platform::WarmHeap(48 << 20);  // large things are unpacked while somebody walks
    objects = makers.CreateObjectMaintainer(followed);
    landscape = makers.CreateLandscape();
    if (!objects || !landscape || !landscape->Init()) return false;
    world.objects = objects.get();
    world.landscape = landscape.get();
    // Made only when all else is there, so the destructor can tell by the loader whether Init went
    // through.
    loader = std::make_unique<LandscapeLoader>(*landscape);
    RgnData::SetLeaveHandler([this] { LeaveRegion(); });
    return true;
}

SceneBase::~SceneBase() {
    if (!loader) return;
    LeaveRegion();
    // The handler holds this scene, so it is taken out before ClearCurrent and cannot be called
    // from there.
    RgnData::SetLeaveHandler(nullptr);
    RgnData::ClearCurrent();
    loader.reset();
    // The world is the first member and so is destroyed last, after the landscape and the objects.
    // Its destructor still releases rooms, and a lookup from there has to find null, not a
    // dangling pointer.
    world.landscape = nullptr;
    world.objects = nullptr;
}

// Blocks and rooms have the same ids in every region: none of the old one may answer for the new.
void SceneBase::LeaveRegion() {
    loader->Reset();
    // The loader updates the rooms only if it had a viewer's cell; whatever is still waiting in
    // releasedCells goes here.
    world.DropReleasedCells();
}

void SceneBase::Update() {
    if (GameTime::Current()) GameTime::Current()->Tick();
    if (IsLoading()) return;
    objects->Update();
    objects->Step();
}

void SceneBase::UpdateViewer(const Position& viewer, bool hasArrived) {
    loader->UpdateViewer(viewer, hasArrived);
    if (!IsLoading()) UpdateAmbientSound(viewer);
}

bool SceneBase::SetRegion(uint32_t number) {
    const uint32_t current = RgnData::CurrentRegion() ? RgnData::CurrentRegion()->number : 0;
    if (number == current) return true;
    if (number == 0) {
        LeaveRegion();
        RgnData::ClearCurrent();
        return true;
    }
    if (!RgnData::SetCurrentByNumber(number)) return false;
    if (GameTime::Current()) GameTime::Current()->Tick();
    landscape->Rebuild();
    return true;
}

void SceneBase::Reset(bool withObjects) {
    // Objects go first, while the region and its cells are still there.
    if (withObjects) objects->Reset();
    (void)SetRegion(0);
}
