#include "client/scene/WorldView.h"

#include "client/scene/WorldMakers.h"

bool WorldView::Init(WorldMakers& makers) {
    scene = makers.CreateWorldScene();
    return scene && scene->Init(makers);
}

void WorldView::PrepareFrame() {
    if (isEnabled) scene->PrepareFrame();
}

void WorldView::DrawFrame() {
    if (isEnabled) scene->DrawFrame();
}
