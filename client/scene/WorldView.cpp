#include "client/scene/WorldView.h"

#include <utility>

#include "client/scene/world/WorldMakers.h"

bool WorldView::Init(WorldMakers& makers, RenderFrame& picture) {
    scene = makers.CreateWorldScene(picture);
    return scene && scene->Init(makers);
}

void WorldView::Update() {
    if (camera.current.cellId) scene->UpdateViewer(camera.current, std::exchange(hasArrived, false));
    scene->Update();
}

void WorldView::SetViewPosition(const Position& place, bool isNew) {
    camera.current = place;
    hasArrived |= isNew;
}

void WorldView::PrepareFrame() {
    if (isEnabled) scene->Prepare(camera);
}

void WorldView::DrawFrame() {
    if (isEnabled) scene->Draw(camera);
}
