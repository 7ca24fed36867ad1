/*
 * Runs the time in the game before the player's character can be steered. The first update with
 * isPlaying set puts the hour back to evening and sets a local figure on the green. Each one after
 * that moves the hour on, passes the figure's position to the doors and ends the scene effect once
 * loading is over. Leaving the game and entering it again begins anew.
 */
#include "client/app/start/Start.h"

#include <cmath>
#include <utility>

#include "client/data/FetchData.h"
#include "client/events/GameEventRegistry.h"
#include "client/gameui/shell/FirstView.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/scene/WorldView.h"
#include "client/scene/picture/WorldScene.h"
#include "client/scene/sky/GameTime.h"
#include "core/GameClock.h"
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
    // True for one update only, since the exchange has stored the new state by the next one.
    const bool hasEntered = !std::exchange(wasPlaying, isPlaying) && isPlaying;
    if (!isPlaying || !objects) return;
    if (hasEntered) {
        hour = FirstView::Evening;
        updateTime = GameClock::GameTime();
        SetPlayerDown();
    }
    PassTime();
    const PlayerBody* const player = objects->Player();
    if (player && player->IsInWorld()) doors.Update(player->GetPosition());
    if (!world.Scene().IsLoading()) world.StopSceneEffect();
}

// The calendar is the server's, too, which may set it to any hour.
void Start::PassTime() {
    // A part of the day, just under three minutes of its 24 hours. The calendar is not set anew
    // for less.
    constexpr float Unnoticed = 0.002f;
    const RefHandle<GameTime>& calendar = GameTime::Current();
    if (!calendar) return;
    const double now = GameClock::GameTime();
    hour += static_cast<float>(now - std::exchange(updateTime, now)) / calendar->DayLength();
    // Keeps the part below one whole day: 1.03 becomes 0.03.
    hour -= std::floor(hour);
    if (std::fabs(calendar->DayFraction() - hour) > Unnoticed) (void)calendar->SetDayFraction(hour);
}

void Start::SetPlayerDown() {
    ObjectMaintainer& objects = *ObjectMaintainer::Get();
    if (!world.Scene().SetRegion(Region)) return;
    VisualObjectCache* const bodies = objects.Bodies();
    // The marks are handed over before the body is made from the same cache.
    if (auto* const scene = dynamic_cast<WorldScene*>(&world.Scene())) bodies->surroundings.marks = scene->Marks();
    Position place = FirstView::PlaceOnGround(Green);
    std::unique_ptr<PlayerBody> made = PlayerBody::Create(MapDataID(single::Traveller, id_map::Singles),
                                                          MakeInstanceId(InstanceKind::Local, 1), bodies);
    // Tested before anything is given to the objects or the view, so a failure leaves the player
    // and the target as they were.
    if (!place.cellId || !made) return;
    // Taken while made still owns the body; the move on the next line empties it.
    PlayerBody& body = *made;
    objects.SetPlayer(std::move(made));
    place.SetHeading(Heading(GreenHeading));
    world.SetTarget(body.GetID());
    world.PlaceTargetAt(body, place);
    world.StartSceneEffect();
}
