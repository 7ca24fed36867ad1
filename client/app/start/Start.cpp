#include "client/app/start/Start.h"

#include <utility>

#include "client/data/FetchData.h"
#include "client/events/GameEventRegistry.h"
#include "client/gameui/shell/FirstView.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/scene/WorldView.h"
#include "client/scene/picture/WorldScene.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"

namespace {

constexpr uint32_t Region = 1;
constexpr Vector Green{1657, 1280, 0};  // south of the well
constexpr float GreenHeading = 350;

}  // namespace

// The object that the server has for the player is followed once it hears the keys.
Start::Start(WorldView& worldView, SoundSystem& sound) : world(worldView), doors(sound) {
    if (GameEventRegistry* const events = GameEventRegistry::Get())
        events->Unregister(game_event::PlayerObjectCreated, world);
}

void Start::Update(bool isPlaying) {
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    const bool hasEntered = !std::exchange(wasPlaying, isPlaying) && isPlaying;
    if (!isPlaying || !objects) return;
    if (hasEntered) SetPlayerDown();
    const PlayerBody* const player = objects->Player();
    if (player && player->IsInWorld()) doors.Update(player->GetPosition());
    if (!world.Scene().IsLoading()) world.StopSceneEffect();
}

void Start::SetPlayerDown() {
    ObjectMaintainer& objects = *ObjectMaintainer::Get();
    if (!world.Scene().SetRegion(Region)) return;
    VisualObjectCache* const bodies = objects.Bodies();
    if (auto* const scene = dynamic_cast<WorldScene*>(&world.Scene())) bodies->surroundings.marks = scene->Marks();
    Position place = FirstView::PlaceOnGround(Green);
    std::unique_ptr<PlayerBody> made = PlayerBody::Create(MapDataID(single::Traveller, id_map::Singles),
                                                          MakeInstanceId(InstanceKind::Local, 1), bodies);
    if (!place.cellId || !made) return;
    PlayerBody& body = *made;
    objects.SetPlayer(std::move(made));
    place.SetHeading(Heading(GreenHeading));
    world.SetTarget(body.GetID());
    world.PlaceTargetAt(body, place);
    world.StartSceneEffect();
}
