/*
 * Holds an amount and its maximum and writes both to a bar and a text, either of which may be
 * missing. Changes pass through Set, which limits the amount and calls Show only when something
 * differs.
 */
#include "client/gameui/common/VitalMeter.h"

#include <algorithm>

#include "client/ui/UITexts.h"
#include "client/ui/elements/UIMeter.h"

float VitalMeter::FillOf(const UIElement& meter, uint64_t current, uint64_t maximum) {
    const double share = maximum ? static_cast<double>(std::min(current, maximum)) / static_cast<double>(maximum) : 0;
    // 30 of 120 is a share of 0.25; a meter with a Right child gets 0.75 instead.
    return static_cast<float>(meter.FindChildById(ui_fill::Right) ? 1 - share : share);
}

VitalMeter::VitalMeter(UIElement* meterElement, UIElement* textElement) : meter(meterElement), text(textElement) {
    // Needed here because Set(0, 0) on a new meter finds nothing changed and would show nothing.
    Show();
}

void VitalMeter::Set(uint64_t newCurrent, uint64_t newMaximum) {
    // Cut before the comparison, so 150 of 100 after 100 of 100 counts as no change.
    newCurrent = std::min(newCurrent, newMaximum);
    if (newCurrent == current && newMaximum == maximum) return;
    current = newCurrent;
    maximum = newMaximum;
    Show();
}

void VitalMeter::Show() {
    if (meter) meter->SetFloatProperty(ui_meter::GoalPosition, FillOf(*meter, current, maximum));
    if (!text) return;
    StringInfo numbers = InterfaceText("ID_Vital_DisplayText");
    numbers.SetVariableUInt64(StringHash("current"), current);
    numbers.SetVariableUInt64(StringHash("max"), maximum);
    text->SetText(numbers);
}

bool VitalMeter::ToggleText() {
    if (!text) return false;
    text->SetVisible(!text->IsVisible());
    return text->IsVisible();
}

bool VitalMeter::ShowText(bool on) {
    const bool before = IsTextShown();
    if (text) text->SetVisible(on);
    return before;
}

void VitalMeter::SetMeterState(uint32_t state) {
    if (meter) meter->SetState(state);
}

void VitalMeter::SetVisible(bool on) {
    if (meter) meter->SetVisible(on);
}
