#include "client/scene/WorldView.h"

#include "client/scene/world/WorldMakers.h"

bool WorldView::Init(WorldMakers& makers) {
    scene = makers.CreateWorldScene();
    return scene && scene->Init(makers);
}

void WorldView::PrepareFrame() {
    if (isEnabled) scene->Prepare(camera);
}

void WorldView::DrawFrame() {
    if (isEnabled) scene->Draw(camera);
}
