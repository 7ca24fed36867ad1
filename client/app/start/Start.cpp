#include "client/app/start/Start.h"

#include "client/net/ClientNet.h"
#include "client/net/GlueMessages.h"
#include "client/net/PacketController.h"
#include "client/objects/ObjectMaintainer.h"

void Start::Update() {
    EnterWorld();
    if (!view) view.emplace(world, UIManager::Get());
    view->Update();
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    const PlayerBody* const player = objects ? objects->Player() : nullptr;
    if (player && player->IsInWorld()) doors.Update(player->GetPosition());
    screen.SetLine("walk", view->GetInvitation());
    screen.Update(!view->IsWalking());
    if (view->IsSeen() || view->IsComing()) return;
    if (!scene) scene.emplace(overlay);
    scene->Update();
}

// Nobody asks the player for a character yet, so that he has none.
void Start::EnterWorld() {
    PacketController* const packets = PacketController::Get();
    const transport::Peer* const server = packets ? packets->GetNet().FindPeer(packets->GetNet().ServerB()) : nullptr;
    const bool isConnected = server && server->state == transport::PeerState::Connected;
    if (isConnected && !hasEntered) (void)SendEnterWorld(InstanceID::Null, player);
    hasEntered = isConnected;
}
