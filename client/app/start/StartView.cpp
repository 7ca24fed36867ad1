/*
 * Shows the land from a fixed place in the evening until the player presses a key to walk, then
 * sets down a figure for the view to follow. The constructor puts this object in front of the
 * interface's receiver of actions, and the destructor gives the place back. Released keys change
 * only the wanted turn and the hours to pass; Update brings the real values towards them bit by
 * bit. Once the figure walks, the view is no longer turned from here, but time goes on. Without
 * region or land isThere stays false and Update does nothing.
 */
#include "client/app/start/StartView.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "client/data/FetchData.h"
#include "client/data/text/StringInfo.h"
#include "client/events/GameEventRegistry.h"
#include "client/input/DirectInputManager.h"
#include "client/input/InputActionDispatcher.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/objects/PlayerMovementControl.h"
#include "client/render/RenderDevice.h"
#include "client/scene/WorldView.h"
#include "client/scene/land/LandBlock.h"
#include "client/scene/picture/WorldScene.h"
#include "client/scene/sky/GameTime.h"
#include "core/GameClock.h"
#include "core/ids/Actions.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"
#include "core/ids/StringTables.h"

namespace {

constexpr uint32_t Region = 1;
// From the corner of the land that may be walked on, in metres. Heights are above the ground, and above the sea's level 0.
constexpr uint32_t LandCorner = 0x09090001;
constexpr Vector EyePlace{1835, 1160, 2.4f}, Target{1400, 2300, 80};
constexpr float SeaLevel = 32;
constexpr Vector Green{1657, 1280, 0};  // south of the well
constexpr float GreenHeading = 350;
constexpr float HalfView = 35;  // degrees, to each side

// Together 54 degrees a second, so one press is turned through in about 0.8 seconds.
constexpr float Turn = 45, TurnsInSecond = 1.2f;
constexpr int32_t FairDay = 0;  // of the region's kinds of days
constexpr float Evening = 0.8f;
// Two hours asked for by one press pass in about 1.3 seconds.
constexpr float HoursAtOnce = 2, HoursInSecond = 1.5f, HoursInDay = 24;

// The figure that stands for the player: a key, and its map.

enum Action : uint32_t {
    Left = action::LEFT,
    Right = action::RIGHT,
    Later = action::PAGE_DOWN,
    Earlier = action::PAGE_UP
};

// Between the vertices around it.
float GroundAt(const LandBlock& block, const Vector& place) {
    const float x = place.x / LandDefs::VertexSpacing(), y = place.y / LandDefs::VertexSpacing();
    const auto i = static_cast<int32_t>(x), j = static_cast<int32_t>(y);
    const float u = x - static_cast<float>(i), v = y - static_cast<float>(j);
    return std::lerp(std::lerp(block.HeightAt(i, j), block.HeightAt(i + 1, j), u),
                     std::lerp(block.HeightAt(i, j + 1), block.HeightAt(i + 1, j + 1), u), v);
}

// Cell 0 where there is no land.
Position PlaceOnGround(const Vector& fromCorner) {
    Vector place = fromCorner;
    uint32_t cell = LandCorner;
    // Both cell and place are passed to be adjusted, and from here on they are used as the call
    // leaves them.
    const auto block = Position::AdjustToOutside(cell, place) ? FetchData<LandBlock>(cell | LandDefs::LandBlockIndex)
                                                              : RefHandle<LandBlock>();
    if (!block) return {};
    // The height given is kept as a height above the ground: 2.4 for the eye, 0 for the figure.
    place.z = GroundAt(*block, place) + fromCorner.z;
    return Position(cell, Frame(place, {}));
}

// Ends exactly on the goal instead of swinging about it: from 43 to 45 with at most 5 gives 45.
// The most must not be negative, or the clamp has no valid range.
float StepTowards(float from, float to, float most) {
    return from + std::clamp(to - from, -most, most);
}

}  // namespace

StartView::StartView(WorldView& worldView, InterfaceReceiver* ofInterface) : view(worldView), interface(ofInterface) {
    if (InputActionDispatcher* const input = InputActionDispatcher::Get()) input->SetInterface(this);
    // It follows whom the keys move. The object that the server has for the player does not hear them yet.
    if (GameEventRegistry* const events = GameEventRegistry::Get())
        events->Unregister(game_event::PlayerObjectCreated, view);
    // The receiver is already in place by now, so keys still reach the interface when there is no
    // land to show.
    if (!view.Scene().SetRegion(Region)) return;
    eye = PlaceOnGround(EyePlace);
    if (!eye.cellId) return;
    // From the eye to the target, with both counted from the eye's block. The target's height is
    // above the sea, so it comes to 80 + 32 = 112 before the eye's own height is taken off.
    ahead = LandDefs::BlockOffset(eye.cellId, LandCorner) + Target + Vector{0, 0, SeaLevel} - eye.frame.origin;
    view.SetViewPosition(eye, true);
    view.StartSceneEffect();
    if (auto* const scene = dynamic_cast<WorldScene*>(&view.Scene())) scene->weather.Wish({.always = FairDay});
    hour = Evening;
    updateTime = GameClock::GameTime();
    // A press left over from before would otherwise set the figure down in the first Update.
    if (PlayerMovementControl* const keys = PlayerMovementControl::Get()) (void)keys->TakeMotionPress();  // of earlier
    isThere = true;
}

StartView::~StartView() {
    if (InputActionDispatcher* const input = InputActionDispatcher::Get()) input->SetInterface(interface);
}

bool StartView::IsSeen() const {
    return isThere && !view.Scene().IsLoading();
}

void StartView::Update() {
    const RenderDevice* const device = RenderDevice::Get();
    // LookAround uses the device without a test and divides by its width, so both are settled
    // here.
    if (!isThere || !device || device->GetBackBufferWidth() == 0) return;
    if (!view.Scene().IsLoading()) view.StopSceneEffect();
    const double now = GameClock::GameTime();
    // A long pause counts as a tenth of a second, so that the turn and the hours do not leap after
    // it.
    const auto seconds = static_cast<float>(std::min(now - std::exchange(updateTime, now), 0.1));
    PassTime(seconds);
    PlayerMovementControl* const keys = PlayerMovementControl::Get();
    // A press is taken only until the figure walks. If it cannot be set down, the press is spent
    // and the next one tries again.
    isWalking = isWalking || (keys && keys->TakeMotionPress() && SetPlayerDown());
    if (!isWalking) LookAround(seconds);
}

void StartView::LookAround(float seconds) {
    const RenderDevice& device = *RenderDevice::Get();
    turned = StepTowards(turned, wantedTurn, seconds * Turn * TurnsInSecond);
    const float way = turned * RadiansPerDegree;
    // Turned from the first direction each time, so that errors do not add up. A positive way goes
    // to the right: 90 degrees take (0, 1) to (1, 0).
    eye.frame.SetFacing({ahead.x * std::cos(way) + ahead.y * std::sin(way),
                         ahead.y * std::cos(way) - ahead.x * std::sin(way), ahead.z});
    view.SetViewPosition(eye, false);
    const float tall =
        static_cast<float>(device.GetBackBufferHeight()) / static_cast<float>(device.GetBackBufferWidth());
    // The width always shows 35 degrees to each side, and the height follows from the window's
    // shape. At 1920 by 1080 that is about 43 degrees from top to bottom.
    view.SetFieldOfView(2 * std::atan(std::tan(HalfView * RadiansPerDegree) * tall) / RadiansPerDegree);
}

// --- into the land --------------------------------------------------------------------------------------------------

wpstring StartView::GetInvitation() const {
    DynArray<KeyBinding> keys;
    DirectInputManager* const input = GetInputManager();
    // Empty once the figure walks, and also when no key is bound to walking forward; past this
    // line keys[0] exists.
    if (!isThere || isWalking || !input || input->GetBindings(action::MOVE_FORWARD, keys) == 0) return {};
    StringInfo text;
    text.SetVariableLiteral(StringHash("KEY"), input->GetInputName(keys[0].inputCode));
    text.Set(StringHash("ID_Start_Walk"), string_table::Interface);
    return text.ToString();
}

bool StartView::SetPlayerDown() {
    ObjectMaintainer* const objects = ObjectMaintainer::Get();
    if (!objects) return false;
    VisualObjectCache* const bodies = objects->Bodies();
    if (auto* const scene = dynamic_cast<WorldScene*>(&view.Scene())) bodies->surroundings.marks = scene->Marks();
    Position place = PlaceOnGround(Green);
    std::unique_ptr<PlayerBody> made = PlayerBody::Create(MapDataID(single::Traveller, id_map::Singles),
                                                          MakeInstanceId(InstanceKind::Local, 1), bodies);
    // Nothing has been given away yet, so a false answer leaves the view free to go on looking
    // around.
    if (!place.cellId || !made) return false;
    PlayerBody& body = *made;
    objects->SetPlayer(std::move(made));
    place.SetHeading(Heading(GreenHeading));
    view.SetTarget(body.GetID());
    view.PlaceTargetAt(body, place);
    view.StartSceneEffect();
    return true;
}

// --- keys -----------------------------------------------------------------------------------------------------------

void StartView::OnActionPress(uint32_t parameter, float value) {
    if (interface) interface->OnActionPress(parameter, value);
}

// The interface hears of it first, whatever the action. Presses add up: two quick ones to the
// right ask for 90 degrees.
void StartView::OnActionRelease(uint32_t action) {
    if (interface) interface->OnActionRelease(action);
    if (action == Left) wantedTurn -= Turn;
    if (action == Right) wantedTurn += Turn;
    if (action == Later) hoursToPass += HoursAtOnce;
    if (action == Earlier) hoursToPass -= HoursAtOnce;
}

// The calendar is the server's, too, which may set it to any hour; here it goes on from the evening.
void StartView::PassTime(float seconds) {
    constexpr float Unnoticed = 0.002f;
    const RefHandle<GameTime>& calendar = GameTime::Current();
    if (!calendar) return;
    // What is taken off the waiting hours is added to the hour, in either direction. With 2
    // waiting, 0.1 seconds take 0.15 hours, or 0.00625 of a day, beside the time that passes by
    // itself.
    const float left = StepTowards(hoursToPass, 0, seconds * HoursInSecond);
    hour += (std::exchange(hoursToPass, left) - left) / HoursInDay + seconds / calendar->DayLength();
    // Wraps at midnight both ways: 1.05 becomes 0.05, and -0.1 becomes 0.9.
    hour -= std::floor(hour);
    if (std::fabs(calendar->DayFraction() - hour) > Unnoticed) (void)calendar->SetDayFraction(hour);
}
