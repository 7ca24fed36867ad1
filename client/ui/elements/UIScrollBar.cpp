/*
 * Runs a scroll bar whose state is a position from 0 to 1 for each axis, kept in properties.
 * Dragging, stops and smooth movements all end in writing that property, and the write arranges
 * thumb and fills. Line and page steps are only sent as messages: whoever listens scrolls and sets
 * the position in return. Every such message names the top ancestor, and frames drive both
 * repeated paging and the movement to a goal.
 */
#include "client/ui/elements/UIScrollBar.h"

#include <algorithm>
#include <cmath>

#include "client/ui/UIElementType.h"
#include "client/ui/UIManager.h"
#include "core/ids/Actions.h"

namespace {

const UIElementType scrollBar("scrollbar", NewElement<UIScrollBar>);

constexpr uint32_t Widget = UIName("widget");

constexpr uint32_t Horizontal = UIName("horizontal"), Vertical = UIName("vertical");
constexpr uint32_t Proportional = UIName("proportional");  // the thumb is as large as what is seen of the whole
constexpr uint32_t MinWidgetWidth = UIName("min_widget_width"), MinWidgetHeight = UIName("min_widget_height");
constexpr uint32_t MoveToTouchedPosition = UIName("move_to_touched_position");  // where others turn a page
// The thumb rests at a few places alone, and arrow buttons lead from one to the next instead of turning a line.
constexpr uint32_t StopLocations = UIName("stop_locations"), NumStopLocations = UIName("num_stop_locations");
constexpr uint32_t ButtonsInteract = UIName("buttons_interact");
constexpr uint32_t PageFirstInterval = UIName("page_first_interval"), PageInterval = UIName("page_interval");
constexpr uint32_t Goals[] = {UIName("goal_x_position"), UIName("goal_y_position")};
constexpr float NoGoal = -1;

// By side.
constexpr uint32_t ButtonNames[] = {ui_scroll::LeftButton, ui_scroll::RightButton, ui_scroll::UpButton,
                                    ui_scroll::DownButton};
// Sides count left 0, right 1, up 2, down 3. So down belongs to axis 1 and, being odd, leads
// forward.
constexpr int AxisOf(int side) {
    return side / 2;
}
constexpr bool IsForward(int side) {
    return side % 2 == 1;
}

// Layouts may tell any number.
float Share(float told) {
    return told > 0 ? std::min(told, 1.0f) : 0;
}

// Cuts off fractions, so a thumb may stand up to a pixel before its exact place. SetPosition
// allows for this.
int32_t Part(int32_t whole, float share) {
    return static_cast<int32_t>(static_cast<float>(whole) * Share(share));
}

}  // namespace

UIElement* UIScrollBar::Thumb() const {
    // Looked up at each use and not kept, so every caller must expect null.
    return FindChildById(Widget);
}

int32_t UIScrollBar::TrackLength(const UIElement& thumb) const {
    // The way that the thumb's corner can go, not the length of the bar: a thumb of 50 in a bar of
    // 200 has 150. It is 0 when the thumb fills the bar, and whoever divides by it must check.
    return std::max(Length() - (isHorizontal ? thumb.GetWidth() : thumb.GetHeight()), 0);
}

// --- how it looks ---------------------------------------------------------------------------------------------------

void UIScrollBar::Arrange() {
    // While updating is not allowed, nothing moves or hides. The properties still change, and the
    // next call that gets through shows them all.
    if (!GetProperty(ui_property::AllowUpdating, true)) return;
    UIElement* const thumb = Thumb();
    // A disabled bar leaves its thumb where it was, as UpdateVisibility hides it anyway.
    if (thumb && !GetProperty(ui_property::Disabled)) {
        if (GetProperty(Proportional)) {
            const auto size = [this](UIAxis axis, int32_t whole, uint32_t least) {
                const uint32_t name = ui_scroll::WidgetSize[static_cast<int>(axis)];
                // In a bar 200 wide a share of 0.25 gives 50, but a least width of 60 wins. The
                // thumb never gets smaller than one pixel, even if the layout asks for 0.
                return std::max(Part(whole, GetFloatProperty(name, 1)), std::max(GetIntProperty(least, 1), 1));
            };
            thumb->SetSize(size(UIAxis::Horizontal, GetWidth(), MinWidgetWidth),
                           size(UIAxis::Vertical, GetHeight(), MinWidgetHeight));
        }
        // Must follow the sizing, because the track depends on the size of the thumb: 200 less 50
        // at position 0.5 gives 75.
        const int32_t offset = Part(TrackLength(*thumb), Position(Axis()));
        isHorizontal ? thumb->MoveTo(offset, thumb->GetY()) : thumb->MoveTo(thumb->GetX(), offset);
        ArrangeFills(*thumb);
    }
    UpdateVisibility();
}

// They meet under the middle of the thumb.
void UIScrollBar::ArrangeFills(const UIElement& thumb) {
    const int32_t width = GetWidth(), height = GetHeight();
    // A thumb at 75 that is 50 wide gives 100, where the left fill ends and the right one begins.
    const int32_t x = thumb.GetX() + thumb.GetWidth() / 2, y = thumb.GetY() + thumb.GetHeight() / 2;
    const struct {
        uint32_t name;
        platform::PixelRect place;
    } fills[] = {
        {ui_fill::Left, {0, 0, x, height}},
        {ui_fill::Right, {x, 0, width, height}},
        {ui_fill::Top, {0, 0, width, y}},
        {ui_fill::Bottom, {0, y, width, height}},
    };
    for (const auto& fill : fills) {
        UIElement* const element = FindChildById(fill.name);
        if (!element) continue;
        element->SetSize(fill.place.Width(), fill.place.Height());
        element->MoveTo(fill.place.left, fill.place.top);
    }
}

void UIScrollBar::UpdateVisibility() {
    const bool isDisabled = GetProperty(ui_property::Disabled);
    const bool hides = isDisabled && GetProperty(ui_property::HideWhenDisabled);
    // The bar shows itself again only if it was the one that hid itself. If others made it
    // invisible, enabling it leaves it so.
    if (hides ? IsVisible() : isHidden) {
        isHidden = hides;
        SetVisible(!hides);
        const UIManager* const manager = UIManager::Get();
        for (const uint32_t button : buttons) {
            // The buttons need not be children of the bar, so they are looked for in the whole
            // tree to which it belongs.
            UIElement* const element = button ? manager->FindElementUnder(button, GetTopAncestor()) : nullptr;
            if (element) element->SetVisible(!hides);
        }
    }
    for (const uint32_t name : {Widget, ui_fill::Left, ui_fill::Right, ui_fill::Top, ui_fill::Bottom}) {
        UIElement* const child = FindChildById(name);
        // Thumb and fills follow the disabled property alone, even where the bar itself remains in
        // sight.
        if (child && child->IsVisible() == isDisabled) child->SetVisible(!isDisabled);
    }
}

void UIScrollBar::SetSize(int32_t width, int32_t height) {
    UIElement::SetSize(width, height);
    Arrange();
}

bool UIScrollBar::SetState(uint32_t newState) {
    const bool isDone = UIElement::SetState(newState);
    Arrange();
    return isDone;
}

// --- its position ---------------------------------------------------------------------------------------------------

bool UIScrollBar::SetIdProperty(uint32_t name, uint32_t value) {
    const bool isChanged = UIElement::SetIdProperty(name, value);
    for (int side = 0; isChanged && side < Sides; side++) {
        if (name != ButtonNames[side]) continue;
        // The old button is let go before the new one is taken, else both would turn lines. An id
        // of 0 leaves the side without a button.
        if (buttons[side]) StopListeningToElement(buttons[side], ui_message::HotClick);
        buttons[side] = value;
        if (value) ListenToElement(value, ui_message::HotClick);
    }
    return isChanged;
}

bool UIScrollBar::SetIntProperty(uint32_t name, int32_t value) {
    const bool isChanged = UIElement::SetIntProperty(name, value);
    if (isChanged && (name == MinWidgetWidth || name == MinWidgetHeight)) Arrange();
    return isChanged;
}

bool UIScrollBar::SetFloatProperty(uint32_t name, float value) {
    const bool isChanged = UIElement::SetFloatProperty(name, value);
    // Setting an equal value ends here. A goal told twice therefore does not start a second
    // movement, and StopMove has to clear goals so that they can be told again.
    if (!isChanged) return false;
    for (int axis = 0; axis < 2; axis++) {
        if (name == ui_scroll::Position[axis] || name == ui_scroll::WidgetSize[axis]) Arrange();
        // Negative values mean that there is no goal, so the clearing in StopMove starts nothing.
        if (name == Goals[axis] && value >= 0) GoToGoal();
    }
    return true;
}

bool UIScrollBar::SetBoolProperty(uint32_t name, bool value) {
    const bool isChanged = UIElement::SetBoolProperty(name, value);
    // Taken over even when the property does not change, and before Arrange, which reads it.
    // Either name may be told; the later one counts.
    if (name == Horizontal) isHorizontal = value;
    if (name == Vertical) isHorizontal = !value;
    const uint32_t layoutNames[] = {Horizontal, Vertical, Proportional, ui_property::HideWhenDisabled,
                                    ui_property::Disabled};
    if (isChanged && std::ranges::find(layoutNames, name) != std::end(layoutNames)) Arrange();
    return isChanged;
}

// In pixels of the track. The thumb at a stop may stand up to a pixel before it.
void UIScrollBar::SetPosition(int32_t pixel, int32_t track) {
    float position = track > 0 ? static_cast<float>(pixel) / static_cast<float>(track) : 0;
    const int32_t stops = GetIntProperty(NumStopLocations);
    if (GetProperty(StopLocations)) {
        const auto last = static_cast<float>(stops - 1);
        // With 4 stops on a track of 100, the second stop lies at pixel 33. 33 of 100 times 3 is
        // 0.99 and would fall back to the first stop; 34 gives 1.02 and keeps the second.
        const float reached = track > 0 ? static_cast<float>(pixel + 1) / static_cast<float>(track) : 0;
        // Rounds down to a stop: with 5 stops on 100 pixels, pixel 49 gives 0.5 and pixel 48 gives
        // 0.25. A single stop, or none, is the end of the track. This also keeps the division from
        // a `last` of 0.
        position = stops <= 1 || position >= 1 ? 1 : std::floor(reached * last) / last;
    }
    SetFloatProperty(ui_scroll::Position[static_cast<int>(Axis())], Share(position));
    // Sent even if the position is the same as before, unlike in StepBetweenStops.
    SendFromTop(ui_scroll::NewPosition);
}

void UIScrollBar::StepBetweenStops(bool isForward) {
    const int32_t stops = GetIntProperty(NumStopLocations);
    // 5 stops lie 0.25 apart. With fewer than two there is no step, and the position becomes 1.
    const float step = stops > 1 ? 1 / static_cast<float>(stops - 1) : 0;
    const float position = step > 0 ? Position(Axis()) + (isForward ? step : -step) : 1;
    // At the first or last stop, going further changes nothing and so tells nobody.
    if (SetFloatProperty(ui_scroll::Position[static_cast<int>(Axis())], Share(position)))
        SendFromTop(ui_scroll::NewPosition);
}

void UIScrollBar::GoToGoal() {
    const float duration = GetFloatProperty(ui_property::SmoothMovementDuration, UISmoothMove::UsualDuration);
    // The goal starts as the present place, so that an axis without a goal of its own stays where
    // it is.
    UISmoothMove::Place now{Position(UIAxis::Horizontal), Position(UIAxis::Vertical)}, goal = now;
    if (const float x = GetFloatProperty(Goals[0], NoGoal); x >= 0) goal.x = x;
    if (const float y = GetFloatProperty(Goals[1], NoGoal); y >= 0) goal.y = y;
    move.Start(now, goal, GetProperty(ui_property::SmoothMovement) && duration > 0 ? duration : 0);
    // A jump is carried out at once and does not wait for the next frame.
    if (duration <= 0 || !GetProperty(ui_property::SmoothMovement)) StepToGoal();
}

void UIScrollBar::StopMove() {
    move.Stop();
    // The goals are forgotten with the movement. If they stayed, setting the same goal later would
    // be no change and would not move the bar.
    for (const uint32_t goal : Goals)
        SetFloatProperty(goal, NoGoal);
}

void UIScrollBar::StepToGoal() {
    UISmoothMove::Place place;
    // Stopping clears only the goals, and `place` is a copy, so the last positions can still be
    // written after it.
    if (move.Step(place) >= 1) StopMove();
    SetFloatProperty(ui_scroll::Position[0], static_cast<float>(place.x));
    SetFloatProperty(ui_scroll::Position[1], static_cast<float>(place.y));
}

// --- the player -----------------------------------------------------------------------------------------------------

// The data let listeners of several equal panels tell whose bar it is.
void UIScrollBar::SendFromTop(uint32_t message) {
    SendMessage(message, reinterpret_cast<uintptr_t>(GetTopAncestor()));
}

void UIScrollBar::TurnWheel(bool isForward) {
    // With stops the bar moves itself. Without them it does not know how long a line is and leaves
    // the step to its listeners.
    if (GetProperty(StopLocations)) {
        StepBetweenStops(isForward);
    } else {
        SendFromTop(ui_scroll::LineSteps[static_cast<int>(Axis())][isForward]);
    }
}

void UIScrollBar::OnMousePress(int32_t x, int32_t y, uint32_t action, bool& isHandled) {
    UIElement::OnMousePress(x, y, action, isHandled);
    if (IsMoving() || IsResizing()) return;
    // Sent before the bar looks at its own state, so listeners hear of presses on a disabled bar
    // too.
    SendMessage(ui_message::MousePress, action);
    UIElement* const thumb = Thumb();
    if (!thumb || GetProperty(ui_property::Disabled)) return;
    if (ui_action::IsWheel(action)) {
        TurnWheel(action == action::WHEEL_DOWN);
        return;
    }
    const platform::Point cursor = UIManager::Get()->GetCursorPlace();
    const bool isOnThumb = platform::PixelRect::Of(thumb->GetScreenPlace(), thumb->Area().Extent()).Contains(cursor);
    if (!isOnThumb && !GetProperty(MoveToTouchedPosition)) {
        // The first page goes out with the press, and repeating begins only after this longer
        // pause, so that a short click turns one page.
        if (Page(true)) nextPageTime = GameClock::GameTime() + GetFloatProperty(PageFirstInterval, 0.3f);
        return;
    }
    // A movement still running would pull the thumb away from the cursor at the next frame.
    StopMove();
    if (!isOnThumb) {
        // Taking the thumb by its middle makes it jump under the cursor. Near the ends it cannot
        // go that far, so BeginDrag measures the real grip afterwards.
        grip = {thumb->GetWidth() / 2, thumb->GetHeight() / 2};
        DragTo(cursor);
    }
    BeginDrag(*thumb);
}

void UIScrollBar::BeginDrag(UIElement& thumb) {
    // The distance from the thumb's corner to the cursor stays the same during the drag, so the
    // thumb does not jump when it is taken.
    grip = UIManager::Get()->GetCursorPlace() - thumb.GetScreenPlace();
    thumb.SetState(ui_state::Pressed);
    Arrange();  // a new state may bring a place of its own
    // A second button pressed during a drag must not ask for the notice again, since the release
    // gives it up once.
    if (!isDragging) ListenToMessage(ui_notice::CursorMoved);
    isDragging = true;
    SendFromTop(ui_scroll::WidgetPress);
}

void UIScrollBar::DragTo(platform::Point cursor) {
    const UIElement* const thumb = Thumb();
    const int32_t track = thumb ? TrackLength(*thumb) : 0;
    // With the bar at 100 on the screen and a grip of 10, a cursor at 160 puts the thumb's corner
    // at 50. A cursor outside the bar leaves the thumb at the nearer end.
    SetPosition(std::clamp(Along(cursor - grip - GetScreenPlace()), 0, track), track);
}

// Sends a page to each side of the thumb on which the cursor is. Later pages come only from sides that had the first
// one, and not beyond the end.
bool UIScrollBar::Page(bool isFirst) {
    const UIElement* const thumb = Thumb();
    if (!thumb) return false;
    const platform::Point cursor = UIManager::Get()->GetCursorPlace(), corner = thumb->GetScreenPlace();
    const bool isBeyond[Sides] = {cursor.x < corner.x, cursor.x >= corner.x + thumb->GetWidth(), cursor.y < corner.y,
                                  cursor.y >= corner.y + thumb->GetHeight()};
    bool isSent = false;
    for (int side = 0; side < Sides; side++) {
        const float position = Position(static_cast<UIAxis>(AxisOf(side)));
        // When the thumb has gone past the cursor, the cursor is beyond its other side. That side
        // had no first page, so holding the button does not turn back and forth.
        const bool canGoOn = isPaging[side] && (IsForward(side) ? position < 1 : position > 0);
        if (!isBeyond[side] || (!isFirst && !canGoOn)) continue;
        isPaging[side] = isSent = true;
        SendFromTop(ui_scroll::PageSteps[AxisOf(side)][IsForward(side)]);
    }
    return isSent;
}

void UIScrollBar::OnMouseRelease(int32_t x, int32_t y, uint32_t action, bool& isHandled) {
    UIElement::OnMouseRelease(x, y, action, isHandled);
    SendMessage(ui_message::MouseRelease, action);
    if (isDragging) StopListeningToMessage(ui_notice::CursorMoved);
    // The flag is cleared before the thumb changes its state, but its old value is still needed to
    // know whether the thumb was pressed.
    const bool wasDragging = std::exchange(isDragging, false);
    std::ranges::fill(isPaging, false);
    UIElement* const thumb = Thumb();
    if (!thumb) return;
    if (wasDragging) {
        thumb->SetState(ui_state::Normal);
        Arrange();
    }
    // Follows every release on a bar with a thumb, also one that ended paging and had no press of
    // the thumb before it.
    SendFromTop(ui_scroll::WidgetRelease);
}

void UIScrollBar::OnMessage(uint32_t message, uintptr_t data) {
    // Only asks for a new arrangement, and goes no further.
    if (message == ui_scroll::Update) return Arrange();
    UIElement::OnMessage(message, data);
    if (message == ui_notice::CursorMoved && isDragging) DragTo(UIManager::Get()->GetCursorPlace());
    if (message != ui_notice::Frame) return;
    const double now = GameClock::GameTime();
    const bool isHeld = std::ranges::find(isPaging, true) != std::end(isPaging);
    if (isHeld && now >= nextPageTime)
        nextPageTime = Page(false) ? nextPageTime + std::max(GetFloatProperty(PageInterval, 0.1f), 0.0f) : now;
    if (move.IsRunning()) StepToGoal();
}

void UIScrollBar::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    UIElement::OnElementMessage(elementId, sender, message, data);
    if (message != ui_message::HotClick || !sender || !Hears(*sender)) return;
    for (int side = 0; side < Sides; side++) {
        if (elementId != buttons[side]) continue;
        // Here the buttons go from stop to stop and the bar moves itself; otherwise a click is one
        // line, as with the wheel.
        if (GetProperty(ButtonsInteract)) {
            StepBetweenStops(IsForward(side));
        } else {
            SendFromTop(ui_scroll::LineSteps[AxisOf(side)][IsForward(side)]);
        }
    }
}
