/*
 * Gets the keeper of the objects from the makers and updates it; Update needs a successful Init.
 */
#include "client/scene/WorldScene.h"

#include "client/scene/WorldMakers.h"

bool WorldScene::Init(WorldMakers& makers) {
    objects = makers.CreateObjectMaintainer();
    return objects != nullptr;
}

void WorldScene::Update() {
    objects->Update();
}

void WorldScene::PrepareFrame() {}

void WorldScene::DrawFrame() {}
