#include "client/app/start/Start.h"

void Start::Update() {
    if (!view) view.emplace(world, UIManager::Get());
    view->Update();
    steps.Update();
    screen.SetLine("walk", view->GetInvitation());
    screen.Update(!view->IsWalking());
    if (view->IsSeen() || view->IsComing()) return;
    if (!scene) scene.emplace(overlay);
    scene->Update();
}
