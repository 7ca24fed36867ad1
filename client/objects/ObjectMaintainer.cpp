#include "client/objects/ObjectMaintainer.h"

void ObjectMaintainer::Update() {
    if (player) player->Update();
}
