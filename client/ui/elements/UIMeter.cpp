/*
 * Lays out the fills of a bar from one number, the position, and lets that number travel to a
 * goal. Setting the goal property starts a movement or jumps; each frame then advances the
 * movement and writes the position property, and that write arranges the fills. On the way the
 * fills change state at thresholds, which are measured in the share of time passed and not in the
 * position.
 */
#include "client/ui/elements/UIMeter.h"

#include "client/ui/UIElementType.h"

namespace {

const UIElementType meter("meter", NewElement<UIMeter>);

// Cuts off fractions: half of 99 is 49.
int32_t PartOf(int32_t whole, float share) {
    return static_cast<int32_t>(static_cast<float>(whole) * share);
}

}  // namespace

// With "move_fill" the fills keep their size and slide into the meter, else they are as large as their part.
void UIMeter::ArrangeFills() {
    const float told = GetFloatProperty(ui_meter::Position);
    // Written so that anything not above 0, even no number at all, counts as empty.
    const float position = told > 0 ? std::min(told, 1.0f) : 0;
    const int32_t width = GetWidth(), height = GetHeight();
    const int32_t x = PartOf(width, position), y = PartOf(height, position);
    const bool moves = GetProperty(ui_meter::MoveFill);
    // For a width of 200 and a position of 0.25, the left fill either slides to -150 or is 50 wide
    // at 0. The right one begins at 50 in both cases, and is cut to 150 only when it is sized.
    const struct {
        uint32_t name;
        platform::Point moved;
        platform::PixelRect sized;
    } fills[] = {
        {ui_fill::Left, {-PartOf(width, 1 - position), 0}, {0, 0, x, height}},
        {ui_fill::Top, {0, -PartOf(height, 1 - position)}, {0, 0, width, y}},
        {ui_fill::Right, {x, 0}, {x, 0, width, height}},
        {ui_fill::Bottom, {0, y}, {0, y, width, height}},
    };
    for (const auto& fill : fills) {
        UIElement* const element = FindChildById(fill.name);
        if (!element) continue;
        if (!moves) element->SetSize(fill.sized.Width(), fill.sized.Height());
        const platform::Point place = moves ? fill.moved : fill.sized.Corner();
        element->MoveTo(place.x, place.y);
    }
}

void UIMeter::SetSize(int32_t width, int32_t height) {
    UIElement::SetSize(width, height);
    ArrangeFills();
}

bool UIMeter::SetState(uint32_t newState) {
    const bool isDone = UIElement::SetState(newState);
    ArrangeFills();
    return isDone;
}

bool UIMeter::SetFloatProperty(uint32_t name, float value) {
    const bool isChanged = UIElement::SetFloatProperty(name, value);
    // Step and GoToGoal rely on this: they only write the position and leave the fills to it.
    if (isChanged && name == ui_meter::Position) ArrangeFills();
    // To be told the same goal again is no reason to start again.
    if (name == ui_meter::GoalPosition && (isChanged || !move.IsRunning())) GoToGoal();
    return isChanged;
}

void UIMeter::GoToGoal() {
    const float goal = GetFloatProperty(ui_meter::GoalPosition), now = GetFloatProperty(ui_meter::Position);
    const float duration = GetFloatProperty(ui_meter::SmoothMovementDuration, UISmoothMove::UsualDuration);
    if (GetProperty(ui_meter::SmoothMovement) && duration > 0) {
        move.Start({now, 0}, {goal, 0}, duration);
        // Chosen anew for each movement, as the last one may have used up its thresholds.
        next = NextThreshold(0);
    } else {
        move.Stop();
        SetFloatProperty(ui_meter::Position, goal);
    }
}

void UIMeter::AddStateThreshold(uint32_t fillState, float share) {
    // A state has one threshold at most, so telling it again moves it.
    std::erase_if(thresholds, [fillState](const Threshold& each) { return each.fillState == fillState; });
    thresholds.push_back({fillState, share});
}

UIMeter::Threshold UIMeter::NextThreshold(double share) const {
    // Finds the nearest threshold at or after the share. With 0.3 and 0.7, a share of 0 gives 0.3
    // and a share of 0.35 gives 0.7. When none is left, the default with its share of 1 comes
    // back, which stands for the end of the way.
    Threshold found;
    double nearest = 1;
    for (const Threshold& each : thresholds) {
        const double distance = each.share - share;
        if (distance < 0 || distance >= nearest) continue;
        nearest = distance;
        found = each;
    }
    return found;
}

void UIMeter::OnMessage(uint32_t message, uintptr_t data) {
    UIElement::OnMessage(message, data);
    if (message == ui_notice::Frame && move.IsRunning()) Step();
}

void UIMeter::Step() {
    UISmoothMove::Place place;
    const double share = move.Step(place);
    // Without thresholds the default must not be applied, as it would make the fills stateless.
    if (!thresholds.empty() && next.share < share) {
        for (const uint32_t name : {ui_fill::Left, ui_fill::Top, ui_fill::Right, ui_fill::Bottom}) {
            if (UIElement* const fill = FindChildById(name)) fill->SetState(next.fillState);
        }
        next = NextThreshold(share);
        ArrangeFills();  // a new state may bring a place of its own
    }
    // Comes last, so that the fills are arranged for the new position in the state they now have.
    SetFloatProperty(ui_meter::Position, static_cast<float>(place.x));
}
