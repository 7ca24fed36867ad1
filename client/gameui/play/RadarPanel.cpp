/*
 * Keeps two lists of known objects, one of marks and one of noise values, and turns them into a
 * picture around the player and a level for the music. Object events change the lists through Add
 * and Drop; Rebuild makes them anew from the object table. On a frame, Look places the blips and
 * asks for a redraw if the result differs, and once the field is drawn DrawMarks paints what Look
 * left in marks. Look also notes the object under the mouse, which a press on the base selects.
 * Listen reads the noises at its own pace, even while the panel is hidden.
 */
#include "client/gameui/play/RadarPanel.h"

#include <algorithm>
#include <cmath>

#include "client/events/GameEventRegistry.h"
#include "client/gameui/common/Player.h"
#include "client/gameui/play/OverlayNames.h"
#include "client/gameui/play/OverlayText.h"
#include "client/glue/calls/OptionCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/SystemCalls.h"
#include "client/objects/world/WorldObject.h"
#include "client/sound/SoundSystem.h"
#include "client/ui/UITexts.h"
#include "core/GameClock.h"
#include "core/ids/IntProperties.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName RadarField("RadarField"), HeadingField("HeadingField"), NorthField("NorthField"),
    BaseField("BaseField"), CoordBoxButton("CoordBoxButton"), CoordinatesText("CoordinatesText"),
    CenterX("RadarCenter_X"), CenterY("RadarCenter_Y"), Radius("RadarRadius"), GrooveDelay("GrooveDelay"),
    MouseReleaseOn("mouse_release_on");

// How kinds of things are marked: three rows of three pixels. The first is 0x40000001.
constexpr uint32_t FirstShape = 0x40000001;
constexpr const char* Shapes[] = {
    "... .#. ...", "### ### ###", ".#. ### .#.", "#.# .#. #.#", "### #.# ###",
    "#.. #.. ##.", ".#. #.# .#.", "#.# ... #.#", "### .#. .#.", "#.# ... ###",
};

void DrawShape(SurfaceRect& picture, platform::Point place, uint32_t shape, const RGBAColor& color) {
    // The subtraction is unsigned, so a shape below the first wraps to a huge number and is turned
    // away by the same test as one past the end.
    if (shape - FirstShape >= std::size(Shapes)) return;
    for (int32_t i = 0; i < 9; i++) {
        const platform::Point pixel = place + platform::Point{i % 3 - 1, i / 3 - 1};
        // Each row takes four characters with its space. Pixel 5 is row 1, column 2, so it reads
        // character 6 and lies one to the right of the middle.
        if (Shapes[shape - FirstShape][i / 3 * 4 + i % 3] == '#')
            (void)picture.FillRect(color, platform::PixelRect::Of(pixel, {1, 1}));
    }
}

// Around the mark of whom the player has selected.
void DrawRing(SurfaceRect& picture, platform::Point place, const RGBAColor& color) {
    // Four strokes, five pixels long and three away from the middle. The mark reaches one pixel
    // out, so a gap of one pixel stays between them, and the corners are left open.
    for (const int32_t side : {-3, 3}) {
        (void)picture.FillRect(color, platform::PixelRect::Of(place + platform::Point{-2, side}, {5, 1}));
        (void)picture.FillRect(color, platform::PixelRect::Of(place + platform::Point{side, -2}, {1, 5}));
    }
}

const WorldObject* PlayerInWorld() {
    ObjectMaintainer* const objects = ObjectMaintainer::Get();
    const WorldObject* const player = objects ? objects->FindWorldObject(objects->PlayerID()) : nullptr;
    // A cell of 0 means that the player has no place yet, and then nothing can be measured from
    // him.
    return player && player->GetWorldPosition().cellId ? player : nullptr;
}

}  // namespace

RadarPanel::RadarPanel(UIController& parentController) : UIPanelController(parentController) {
    field = FindElement(layout::Popups, RadarField);
    ring = FindElement(layout::Popups, HeadingField);
    north = FindElement(layout::Popups, NorthField);
    // The measures of the picture come from properties of the field. Without the field they keep
    // their defaults and base stays null, which the other methods test before they draw.
    if (field) {
        center = {field->GetIntProperty(CenterX), field->GetIntProperty(CenterY)};
        radius = field->GetIntProperty(Radius);
        listenPause = static_cast<double>(field->GetFloatProperty(GrooveDelay));
        field->SetBoolProperty(ui_property::NotifyOnDraw, true);
        base = field->NeedDescendant(BaseField);
        (void)field->SaveLocation(place);
    }
    ListenToElement(BaseField, ui_message::MousePressTop);
    ListenToElement(CoordBoxButton, MouseReleaseOn);
    ListenToElement(RadarField, ui_message::DrawDone);
    ListenToElement(RadarField, ui_message::LocationChanged);
    ListenToMessage(ui_notice::Frame);
    ListenToMessage(ui_notice::BeforeRelayout);
    ListenToMessage(ui_notice::AfterRelayout);
    GameEventRegistry::Listen(*this, game_event::ObjectAppeared);
    if (WeenieObject* const player = PlayerWeenie()) {
        // The event tells only of later changes, so the present selection has to be fetched here.
        selected = weenie_call::Selected(player);
        player->Events().Register(game_event::SelectionChanged, *this);
        player->Events().Register(game_event::OptionsLoaded, *this);
        player->Events().Register(game_event::OptionsChanged, *this);
    }
    // Objects that are already there will not be announced again, so they are gathered once by
    // hand.
    Rebuild();
}

RadarPanel::~RadarPanel() {
    for (UIElement* each : std::initializer_list<UIElement*>{field, ring, north})
        DestroyElement(each);
}

void RadarPanel::SetActive(bool on) {
    UIPanelController::SetActive(on);
    // Field, ring and letter are separate elements, so each must be shown and hidden by itself.
    // IsShown decides and not the argument, as the panel may be active while the interface is
    // hidden.
    for (UIElement* const each : std::initializer_list<UIElement*>{field, ring, north}) {
        if (each) each->SetVisible(IsShown());
    }
}

// What was kept of the window says also whether it is seen; but not while nothing of the interface is.
void RadarPanel::Refresh() {
    UIPanelController::Refresh();
    // An active panel that is not shown has an invisible field for that reason alone; reading it
    // then would switch the panel off for good.
    if (field && (IsShown() || !IsActive())) SetActive(field->IsVisible());
}

// --- who is there ---------------------------------------------------------------------------------------------------

void RadarPanel::Rebuild() {
    blips.clear();
    noises.clear();
    system_call::RadarRanges(ScriptHost::Machine(), indoorRange, outdoorRange);
    // ShowWhetherOpen uses field without a test. That holds because base is looked up only inside
    // field.
    if (base) ShowWhetherOpen(base->GetStateId() == ui_state::Open);
    ObjectMaintainer* const objects = ObjectMaintainer::Get();
    if (!objects) return;
    objects->ForEachEntry([this](const ObjectEntry& each) {
        if (each.GetWeenie()) Add(*each.GetWeenie());
    });
}

void RadarPanel::Add(WeenieObject& object) {
    const InstanceID id = object.GetID();
    object.Events().Register(game_event::NameChanged, *this);
    object.Events().Register(game_event::ObjectLeft, *this);
    // Add also runs for objects that are already listed, as after a change of name. The old
    // entries go first, so that no object is marked or heard twice.
    Drop(id);
    if (const auto value = static_cast<uint8_t>(object.GetInt(int_property::Liveliness))) noises.push_back({id, value});
    RGBAColor color{0, 0, 0, 0};
    uint32_t shape = 0;
    // An object without a mark is still listened to, since a later change of its name brings it
    // here again and may give it one.
    if (weenie_call::GetNameColor(&object, color, shape) && shape != radar_mark::None)
        blips.push_back({id, color, shape});
}

void RadarPanel::Drop(InstanceID object) {
    std::erase_if(blips, [object](const Blip& each) { return each.object == object; });
    std::erase_if(noises, [object](const Noise& each) { return each.object == object; });
}

void RadarPanel::OnObjectAppeared(InstanceID id) {
    ObjectMaintainer* const objects = ObjectMaintainer::Get();
    if (WeenieObject* const object = objects ? objects->GetWeenieObject(id) : nullptr) Add(*object);
}

void RadarPanel::OnObjectLeft(WeenieObject& source, bool) {
    source.Events().UnregisterAll(*this);
    Drop(source.GetID());
}

// Others may have other colours when the player is somebody else.
void RadarPanel::OnNameChanged(WeenieObject& source) {
    source.IsPlayer() ? Rebuild() : Add(source);
}

void RadarPanel::OnOptionsLoaded(WeenieObject& source) {
    // The state is set before Rebuild, which reads it to choose the tooltip of the button. The
    // remembered coordinates are cleared so that the next frame writes the text again.
    if (base) base->SetState(weenie_call::ShowsCoordinates(&source) ? ui_state::Open : ui_state::Closed);
    coordinates.Clear();
    Rebuild();
}

// --- what is seen ---------------------------------------------------------------------------------------------------

float RadarPanel::RangeAt(const Position& place) const {
    return LandDefs::IsOutdoor(place.cellId) ? outdoorRange : indoorRange;
}

void RadarPanel::OnMessage(uint32_t message, uintptr_t) {
    if (message == ui_notice::BeforeRelayout || message == ui_notice::AfterRelayout) {
        // The flag goes up before the place is restored, so that a change of location which comes
        // of the new layout does not overwrite the place that was saved.
        isRelayout = message == ui_notice::BeforeRelayout;
        if (isRelayout && field) (void)field->RestoreLocation(place);
        return;
    }
    const WorldObject* const player = PlayerInWorld();
    if (!player) return;
    if (IsShown() && field && base) Look(*player);
    // The time starts at 0, so the first frame with the player in the world listens at once.
    if (GameClock::GameTime() >= listenTime) Listen(*player);
}

// The picture is drawn anew only when a mark has moved.
void RadarPanel::Look(const WorldObject& player) {
    constexpr int32_t Reach = 4;  // of the mouse, in pixels
    const Position& here = player.GetWorldPosition();
    ShowCoordinates(here);
    TurnRing(here);
    const UILayer* const layer = field->GetRootLayer();
    const platform::Point mouse = UIManager::Get()->GetCursorPlace() - (layer ? layer->Area().Corner() : center);
    // Pixels for each unit of distance. With a radius of 50 and a range of 100 the scale is 0.5. A
    // range of 0 gives 0 instead of a division by zero.
    const float range = RangeAt(here), scale = range > 0 ? static_cast<float>(radius) / range : 0;
    std::vector<Mark> seen;
    seen.reserve(blips.size());
    underMouse = InstanceID::Null;
    for (const Blip& each : blips) {
        const WorldObject* const object = ObjectMaintainer::Get()->FindWorldObject(each.object);
        if (!object || !object->IsInWorld()) continue;
        // The offset is in the player's own frame, so the marks turn with him and what is ahead
        // has a positive y. Pictures count y downwards, hence the minus: at a scale of 0.5 an
        // offset of 30, 41 becomes 15, -20, cut to whole pixels.
        const Vector offset = here.LocalToLocal(object->GetWorldPosition(), {});
        if (offset.HorizontalLengthSquared() > range * range) continue;
        const platform::Point way{static_cast<int32_t>(offset.x * scale), -static_cast<int32_t>(offset.y * scale)};
        seen.push_back({center + way, each.color, each.shape, each.object == selected});
        const platform::Point away = mouse - seen.back().place;
        // The first blip in reach wins, in the order of the list. A mouse 2 and 3 pixels away
        // gives 13, within 16; one 3 and 3 away gives 18 and misses.
        if (underMouse == InstanceID::Null && away.x * away.x + away.y * away.y <= Reach * Reach)
            underMouse = each.object;
    }
    // Colour, shape and selection are compared as well as the place, so a new selection also
    // brings a redraw.
    if (seen != marks) {
        marks = std::move(seen);
        field->Invalidate();
    }
    const WeenieObject* const named = ObjectMaintainer::Get()->GetWeenieObject(underMouse);
    const StringInfo text = named ? GetShownName(*named) : StringInfo();
    if (text != tooltip) base->SetTooltipText(tooltip = text);
}

void RadarPanel::DrawMarks() const {
    UILayer* const layer = field ? field->GetRootLayer() : nullptr;
    Surface* const surface = layer ? layer->Picture() : nullptr;
    if (!surface) return;
    SurfaceRect picture(*surface);
    for (const Mark& each : marks) {
        DrawShape(picture, each.place, each.shape, each.color);
        if (each.isSelected) DrawRing(picture, each.place, each.color);
    }
}

// North is as far to the left of what lies ahead as the player has turned to the right. Its letter stays upright: an N
// that lies on its side is a Z.
void RadarPanel::TurnRing(const Position& place) {
    constexpr double RingRadius = 65;  // pixels
    UILayer* const layer = ring ? ring->GetRootLayer() : nullptr;
    if (!layer || !field->GetRootLayer()) return;
    // The ring and the letter have layers of their own that do not follow the field when it is
    // moved, so their places are worked out from it on each call.
    const platform::Point corner = field->GetRootLayer()->Area().Corner() + base->GetRootRelativePlace();
    if (layer->Area().Corner() != corner) layer->MoveTo(corner);
    const auto degrees = static_cast<int32_t>(place.frame.GetHeading().GetDegrees());
    // Whole degrees only: smaller turns leave the layer alone.
    if (std::exchange(heading, degrees) != degrees) layer->SetRotation({0, 0, degrees});
    UILayer* const letter = north ? north->GetRootLayer() : nullptr;
    if (!letter) return;
    // The room is what the ring leaves beside the letter, so half of it puts the letter in the
    // middle. With a room of 140, heading 0 gives 70, 5, at the top, and heading 90 gives 5, 70,
    // at the left.
    const auto along = [](double way, int32_t room) {
        return static_cast<int32_t>(std::lround(room / 2 - way * RingRadius));
    };
    const double turned = static_cast<double>(degrees) * static_cast<double>(RadiansPerDegree);
    const platform::Point onRing{along(std::sin(turned), ring->GetWidth() - north->GetWidth()),
                                 along(std::cos(turned), ring->GetHeight() - north->GetHeight())};
    if (letter->Area().Corner() != corner + onRing) letter->MoveTo(corner + onRing);
}

void RadarPanel::ShowCoordinates(const Position& place) {
    if (base->GetStateId() != ui_state::Open) return;
    StringInfo text;
    place.ToMapCoordinates(text);
    // This runs on each frame that is looked at, so the text is set only when it has changed.
    // Whoever opens the box must clear coordinates first, or an unchanged place would not be
    // written.
    if (text == coordinates) return;
    coordinates = text;
    if (UIElement* const paper = field->FindDescendantById(CoordinatesText)) paper->SetText(text);
}

void RadarPanel::Listen(const WorldObject& player) {
    listenTime = GameClock::GameTime() + listenPause;
    const Position& here = player.GetWorldPosition();
    const float range = RangeAt(here);
    // The sum has eight bits and wraps: 200 and 100 give 44.
    uint8_t sum = 0;
    for (const Noise& each : noises) {
        const WorldObject* const object = ObjectMaintainer::Get()->FindWorldObject(each.object);
        if (object && here.HorizontalDistanceSquared(object->GetWorldPosition()) <= range * range)
            sum = static_cast<uint8_t>(sum + each.value);
    }
    // The level is passed on only when it changes. As liveliness starts at -1, which no sum can
    // be, even a first sum of 0 counts as a change.
    if (std::exchange(liveliness, sum) != sum && SoundSystem::Get()) SoundSystem::Get()->SetGrooveLevel(sum);
}

// --- what the player does -------------------------------------------------------------------------------------------

void RadarPanel::OnElementMessage(uint32_t elementId, UIElement*, uint32_t message, uintptr_t data) {
    if (message == ui_message::DrawDone) return DrawMarks();
    if (ui_action::IsWheel(data)) return;
    // The object is the one that the last Look found. The ring around it comes later, when the
    // selection event has set selected and Look runs again.
    if (elementId == BaseField && underMouse != InstanceID::Null) weenie_call::Select(PlayerWeenie(), underMouse);
    if (elementId == CoordBoxButton) ToggleCoordinates();
    if (message != ui_message::LocationChanged) return;
    // During a new layout the place is not saved, but the others are still told that the layout
    // has changed.
    if (field && !isRelayout) (void)field->SaveLocation(place);
    GameEventRegistry::Tell(game_event::LayoutChanged);
}

void RadarPanel::ToggleCoordinates() {
    WeenieObject* const player = PlayerWeenie();
    if (!player || !base) return;
    // This is the state to come, the opposite of the present one. Box, tooltip and the player's
    // option all take it, so that they agree when the event is fired.
    const bool isOpen = base->GetStateId() != ui_state::Open;
    base->SetState(isOpen ? ui_state::Open : ui_state::Closed);
    coordinates.Clear();
    ShowWhetherOpen(isOpen);
    weenie_call::SetShowsCoordinates(player, isOpen);
    player->Events().Fire(game_event::OptionSwitched, *player);
}

void RadarPanel::ShowWhetherOpen(bool isOpen) {
    if (UIElement* const button = field->FindDescendantById(CoordBoxButton))
        button->SetTooltipText(InterfaceText(isOpen ? "ID_Radar_TT_CurLoc_Shown" : "ID_Radar_TT_CurLoc_Hidden"));
}
