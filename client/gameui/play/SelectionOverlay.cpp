/*
 * Keeps the marks of the selection, the name plates and the floating texts in step with the world.
 * Events change what is to be shown: who is selected, his name and bars, whose plates exist. Where
 * it is shown is worked out anew in Update for each frame: first the view is read, then the
 * selection is placed, then texts and plates share one RectStack. The selection leaves its extent
 * in selectionPlace, through which the plates keep clear of it. The selected id changes only when
 * the player's event tells of it, also after this class has itself asked for another selection.
 */
#include "client/gameui/play/SelectionOverlay.h"

#include <algorithm>

#include "client/events/GameEventRegistry.h"
#include "client/gameui/common/Player.h"
#include "client/gameui/common/VitalMeter.h"
#include "client/gameui/play/OverlayNames.h"
#include "client/gameui/play/OverlayText.h"
#include "client/glue/calls/OptionCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/objects/world/WorldObject.h"
#include "client/scene/WorldView.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/elements/UIMeter.h"
#include "core/ids/Layouts.h"

using platform::PixelRect;
using platform::Point;
using platform::Size;

namespace {

constexpr UIName AverageBBoxFrames("AverageBBoxFrames"), MaxNamePlacementAttempts("MaxNamePlacementAttempts"),
    FloatyTextTravel("FloatyTextTravel"), MaxSelectionDistance("MaxSelectionDistance");

// Ties a bar to the two numbers that fill it, so that OnSelectionMeasured can treat the bars alike
// in one loop.
struct SelectionMeter {
    UIName name;
    uint32_t SelectionInfo::*value;
    uint32_t SelectionInfo::*most;
};
// The loss bars are measured against the same most as the bar they belong to: a loss of 25 with
// mostHealth 100 is a quarter of the bar.
constexpr SelectionMeter SelectionMeters[] = {
    {UIName("SelectionHealthMeter"), &SelectionInfo::health, &SelectionInfo::mostHealth},
    {UIName("SelectionPKDamageMeter"), &SelectionInfo::healthLoss, &SelectionInfo::mostHealth},
    {UIName("SelectionVigorMeter"), &SelectionInfo::vigor, &SelectionInfo::mostVigor},
    {UIName("SelectionPKVigorlossMeter"), &SelectionInfo::vigorLoss, &SelectionInfo::mostVigor},
};

Size ScreenSize() {
    const RenderDevice* const device = RenderDevice::Get();
    if (!device) return {};
    return {static_cast<int32_t>(device->GetBackBufferWidth()), static_cast<int32_t>(device->GetBackBufferHeight())};
}

// Also where there is too little room.
int32_t Within(int32_t place, int32_t least, int32_t most) {
    // The upper bound is raised to the lower one, since std::clamp is undefined when they are
    // crossed. The lower one wins then: Within(50, 0, -20) gives 0.
    return std::clamp(place, least, std::max(least, most));
}

}  // namespace

SelectionOverlay::SelectionOverlay(UIController& parentController) : UIPanelController(parentController) {
    GameEventRegistry::Listen(*this, game_event::ObjectAppeared, game_event::TopInsetChanged,
                              game_event::BottomInsetChanged);
    ListenToElement(overlay_name::NamePlate, ui_message::MousePressTop);
    ListenToMessage(ui_notice::Frame);
    ListenToMessage(ui_notice::ActionPressed);
    // Comes before the player is asked for his selection, because ShowSelectedName needs the name
    // element that is found here.
    Layout();
    plates.ReadRanges();
    if (WeenieObject* const player = PlayerWeenie()) {
        selected = weenie_call::Selected(player);
        player->Events().Register(game_event::SelectionChanged, *this);
        player->Events().Register(game_event::SelectionMeasured, *this);
        player->Events().Register(game_event::OptionsLoaded, *this);
        player->Events().Register(game_event::OptionsChanged, *this);
        ShowSelectedName();
    }
    if (ObjectMaintainer* const objects = ObjectMaintainer::Get()) {
        // Those who are in the world already will not be announced by ObjectAppeared, so they are
        // listened to here. Plates are not made yet; they wait until the options have been loaded.
        objects->ForEachEntry([this](const ObjectEntry& each) {
            if (each.GetWeenie()) ListenTo(*each.GetWeenie());
        });
    }
}

SelectionOverlay::~SelectionOverlay() {
    plates.RemoveAll();
    texts.RemoveAll();
    for (UIElement* each :
         std::initializer_list<UIElement*>{corners[0], corners[1], corners[2], corners[3], indicator, name, meters})
        DestroyElement(each);
}

void SelectionOverlay::Layout() {
    for (UILink<>& each : corners)
        each = FindElement(layout::Popups, overlay_name::Reticle);
    indicator = FindElement(layout::Popups, overlay_name::Indicator);
    name = FindElement(layout::Popups, overlay_name::SelectionName);
    meters = FindElement(layout::Popups, overlay_name::SelectionMeters);
    HideSelection();
    // The settings are properties of the reticle's element, so without it they keep the values
    // they were declared with.
    if (!corners[0]) return;
    sight.SetAveragedFrames(corners[0]->GetIntProperty(AverageBBoxFrames));
    mostMoves = corners[0]->GetIntProperty(MaxNamePlacementAttempts);
    texts.SetTravel(corners[0]->GetIntProperty(FloatyTextTravel));
    largestDistance = static_cast<float>(corners[0]->GetIntProperty(MaxSelectionDistance));
}

// --- who comes and goes ---------------------------------------------------------------------------------------------

void SelectionOverlay::ListenTo(WeenieObject& object) {
    object.Events().Register(game_event::TextFloated, *this);
    object.Events().Register(game_event::ItemChanged, *this);
    object.Events().Register(game_event::NameChanged, *this);
    object.Events().Register(game_event::ObjectLeft, *this);
}

void SelectionOverlay::OnObjectAppeared(InstanceID id) {
    ObjectMaintainer* const objects = ObjectMaintainer::Get();
    WeenieObject* const object = objects ? objects->GetWeenieObject(id) : nullptr;
    if (!object) return;
    ListenTo(*object);
    // A selected object can be absent and appear later; its name and colour can be had only from
    // now on.
    if (id == selected) ShowSelectedName();
    if (showsPlates) plates.Add(*object);
}

void SelectionOverlay::OnObjectLeft(WeenieObject& source, bool) {
    // The selected id is kept, so that the name is fetched again should the same object come back.
    source.Events().UnregisterAll(*this);
    plates.Remove(source.GetID());
    texts.Remove(source.GetID());
}

// All names may have other colours when the player is somebody else.
void SelectionOverlay::OnNameChanged(WeenieObject& source) {
    // A change of the player himself can alter the colour of the selected name, so it is shown
    // anew for him as well.
    if (source.GetID() == selected || source.IsPlayer()) ShowSelectedName();
    if (!showsPlates) return;
    if (source.IsPlayer()) return plates.Rebuild();
    // The plate is taken away and made again, as it was built with the former name.
    plates.Remove(source.GetID());
    plates.Add(source);
}

void SelectionOverlay::OnTextFloated(WeenieObject& source, const DamageTextBlob& text) {
    texts.Add(source.GetID(), text);
}

// --- what the player wishes -----------------------------------------------------------------------------------------

void SelectionOverlay::OnOptionsLoaded(WeenieObject& source) {
    ShowNamePlates(weenie_call::ShowsNamePlates(&source));
}

void SelectionOverlay::ShowNamePlates(bool on) {
    showsPlates = on;
    // Rebuilding makes plates for those present; while plates are off, OnObjectAppeared adds none,
    // so switching on cannot rely on earlier ones.
    on ? plates.Rebuild() : plates.RemoveAll();
}

void SelectionOverlay::OnMessage(uint32_t message, uintptr_t data) {
    if (message == ui_notice::Frame) return Update();
    WeenieObject* const player = PlayerWeenie();
    if (message != ui_notice::ActionPressed || data != action::NAME_PLATES || !player) return;
    // Only the key turns the wish round and hands it back to the player's options. OnOptionsLoaded
    // just follows what the options say.
    ShowNamePlates(!showsPlates);
    weenie_call::SetShowsNamePlates(player, showsPlates);
}

void SelectionOverlay::OnElementMessage(uint32_t, UIElement* sender, uint32_t, uintptr_t data) {
    // Turning the wheel over a plate comes as a press, too, and must not select anybody.
    if (ui_action::IsWheel(data)) return;
    const InstanceID object{sender->GetInt64Property(overlay_name::ObjectId)};
    if (object != InstanceID::Null) weenie_call::Select(PlayerWeenie(), object);
}

// --- whom he has selected -------------------------------------------------------------------------------------------

void SelectionOverlay::OnSelectionChanged(WeenieObject&, InstanceID object) {
    selected = object;
    // The bars still show the former one, so they stay hidden until SelectionMeasured brings new
    // numbers. The history holds his boxes and would draw the new reticle towards the old place.
    hasMeters = false;
    history.Clear();
    ShowSelectedName();
}

void SelectionOverlay::ShowSelectedName() {
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    const WeenieObject* const object = objects ? objects->GetWeenieObject(selected) : nullptr;
    // Without a name ShowReticle shows nothing at all, so this also decides whether the corners
    // are seen.
    hasName = object && name;
    if (!hasName) return;
    RGBAColor color;
    uint32_t kind = 0;
    (void)weenie_call::GetNameColor(object, color, kind);
    ShowWords(*name, GetShownName(*object), color);
}

void SelectionOverlay::OnSelectionMeasured(WeenieObject&, const SelectionInfo& told) {
    if (told.kind != SelectionInfo::Meters || !meters) return;
    hasMeters = true;
    for (const SelectionMeter& each : SelectionMeters) {
        UIElement* const meter = meters->FindDescendantById(each.name);
        if (!meter) continue;
        meter->SetFloatProperty(ui_meter::GoalPosition, VitalMeter::FillOf(*meter, told.*each.value, told.*each.most));
    }
}

// --- every frame ----------------------------------------------------------------------------------------------------

void SelectionOverlay::Update() {
    UIScreenManager* const screens = GetScreenManager();
    // Without a visible scene there is nothing to hang over, and labels left from the last frame
    // would stand still on the screen.
    if (!IsShown() || !screens || !screens->GetSceneView().HasScene() ||
        screens->GetSceneView().IsSceneEffectActive()) {
        HideSelection();
        texts.Hide();
        return plates.Hide();
    }
    // The order matters. Sight must be current before anything is projected. The texts are placed
    // before the selection's extent is taken, so they do not make way for it; instead they are
    // told the height of labels and corner. The plates come last and give way to what is in the
    // stack by then.
    sight.LookThrough(screens->GetSceneView(), ScreenSize());
    UpdateSelection();
    RectStack room(sight.Screen(), mostMoves);
    texts.Update(sight, room, selected, HeightOfLabels() + (corners[0] ? corners[0]->GetHeight() : 0));
    room.Push(selectionPlace);
    if (showsPlates) plates.Update(sight, room, selected);
}

void SelectionOverlay::HideReticle() {
    for (UIElement* const each :
         std::initializer_list<UIElement*>{corners[0], corners[1], corners[2], corners[3], name, meters}) {
        if (each) ShowAt(*each, {});
    }
}

void SelectionOverlay::HideSelection() {
    // An empty rectangle is ignored by RectStack::Push, so a hidden selection takes no room from
    // the plates.
    selectionPlace = {};
    HideReticle();
    if (indicator) ShowAt(*indicator, {});
}

void SelectionOverlay::UpdateSelection() {
    ObjectMaintainer* const objects = ObjectMaintainer::Get();
    const WorldObject* const object =
        objects && selected != InstanceID::Null ? objects->FindWorldObject(selected) : nullptr;
    if (!ObjectSight::IsDrawn(object)) return HideSelection();
    const WorldObject* const player = objects->FindWorldObject(objects->PlayerID());
    // Both sides are squared, which spares the root: with a limit of 50, somebody 60 away gives
    // 3600 against 2500 and is let go. Height does not count. The marks are hidden at once,
    // without waiting for the event that clears the selected id.
    if (player &&
        player->GetPosition().HorizontalDistanceSquared(object->GetPosition()) > largestDistance * largestDistance) {
        HideSelection();
        weenie_call::Select(PlayerWeenie(), InstanceID::Null);
        return;
    }
    PixelRect seen;
    // The rectangle is used in both cases: around him when he is in the picture, or else as the
    // direction for the arrow.
    sight.Project(*object, object->GetPosedBox(), history, seen) ? ShowReticle(seen) : ShowIndicator(seen);
}

int32_t SelectionOverlay::HeightOfLabels() const {
    // Only labels that are to be shown count, so that no gap is kept for bars that have not been
    // measured.
    return (hasName && name ? name->GetHeight() : 0) + (hasMeters && meters ? meters->GetHeight() : 0);
}

// From above to below: his name, his bars, and the four corners around him.
void SelectionOverlay::ShowReticle(const PixelRect& around) {
    if (!std::ranges::all_of(corners, [](const UILink<>& each) { return each != nullptr; }) || !hasName)
        return HideSelection();
    if (indicator) ShowAt(*indicator, {});
    const Size corner = corners[0]->Area().Extent();
    const PixelRect room = sight.Room();
    // The upper corners stay low enough for the labels above them: with room from 40 on and labels
    // 30 high, they go no higher than 70, and the topmost label begins at 40.
    const int32_t top = room.top + HeightOfLabels();
    // The corners lie outside the box: a left edge at 100 and a corner 16 wide give 84. Each is
    // then held inside the room, so a very near object still has all four on the screen.
    const int32_t left = Within(around.left - corner.width, 0, room.right - corner.width),
                  right = Within(around.right, 0, room.right - corner.width),
                  upper = Within(around.top - corner.height, top, room.bottom - corner.height),
                  lower = Within(around.bottom, top, room.bottom - corner.height);
    // One picture, drawn as the upper left corner, is turned counterclockwise for the others. The
    // rows must keep the order of the corners array.
    const struct {
        Point place;
        int32_t angle;
    } turned[] = {{{left, upper}, 0}, {{left, lower}, 90}, {{right, upper}, 270}, {{right, lower}, 180}};
    for (size_t i = 0; i < std::size(turned); i++) {
        if (UILayer* const layer = corners[i]->GetRootLayer()) layer->SetRotation({0, 0, turned[i].angle});
        ShowAt(*corners[i], turned[i].place);
    }
    selectionPlace = {left, upper, right + corner.width, lower + corner.height};

    int32_t y = upper;
    const auto putAbove = [&](UIElement& label) {
        // Each call goes up from where the last label began, so the bars must be put before the
        // name. With corners from 84 to 216 the middle is 150, and a label 100 wide begins at 100.
        // The taken place grows with each label, so that plates avoid these as well.
        y -= label.GetHeight();
        const int32_t middle = (left + right + corner.width) / 2;
        const Point place{Within(middle - label.GetWidth() / 2, 0, room.right - label.GetWidth()), y};
        ShowAt(label, place);
        selectionPlace = Around(selectionPlace, PixelRect::Of(place, label.Area().Extent()));
    };
    if (meters && hasMeters) {
        putAbove(*meters);
    } else if (meters) {
        ShowAt(*meters, {});
    }
    putAbove(*name);
}

// Where the edge of the picture is nearest to him. An arrow to the right is drawn at an angle of 0.
void SelectionOverlay::ShowIndicator(const PixelRect& outside) {
    HideReticle();
    if (!indicator) return;
    const Size size = indicator->Area().Extent();
    const PixelRect room = sight.Room();
    const int32_t top = room.top + HeightOfLabels();
    Point place{outside.left + outside.Width() / 2, outside.top + outside.Height() / 2};
    // The arrow's place is its upper left corner, hence its own size is taken off the far edges.
    // Several sides can hold at once, which gives the slanting angles. Below is decided first and
    // excludes above, so that a room that is too low gives just one of them.
    const bool isLeft = place.x<0, isRight = place.x> room.right - size.width;
    const bool isBelow = place.y > room.bottom - size.height, isAbove = !isBelow && place.y < top;
    int32_t angle = isLeft ? 180 : 0;
    if (isBelow) angle = isLeft ? 225 : isRight ? 315 : 270;
    if (isAbove) angle = isLeft ? 135 : isRight ? 45 : 90;
    if (!isLeft && !isRight && !isBelow && !isAbove) {  // he is behind the viewer
        place = {(room.right - size.width) / 2, room.bottom - size.height};
        angle = 270;
    }
    // In a room 800 wide an arrow of 32 stops at 768: a middle at 900 counts as right and is drawn
    // there, at its own height.
    place = {Within(place.x, 0, room.right - size.width), Within(place.y, top, room.bottom - size.height)};
    if (UILayer* const layer = indicator->GetRootLayer()) layer->SetRotation({0, 0, angle});
    ShowAt(*indicator, place);
    selectionPlace = PixelRect::Of(place, size);
}
