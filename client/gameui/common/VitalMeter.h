#pragma once

// A bar and a text that show how much there is of something: health, vigor, experience.

#include "client/ui/UIElement.h"

class VitalMeter {
public:
    // How far a meter goes to show a part of the whole; nothing of nothing is empty. Those that are filled from the
    // right go the other way.
    static float FillOf(const UIElement& meter, uint64_t current, uint64_t maximum);

    VitalMeter() = default;
    // Either may be null.
    VitalMeter(UIElement* meterElement, UIElement* textElement);

    // There is never more than the maximum.
    void Set(uint64_t newCurrent, uint64_t newMaximum);
    void SetCurrent(uint64_t newCurrent) { Set(newCurrent, maximum); }
    void SetMax(uint64_t newMaximum) { Set(current, newMaximum); }

    bool IsTextShown() const { return text && text->IsVisible(); }
    // Answers whether it is shown now.
    bool ToggleText();
    // Answers whether it was shown before.
    bool ShowText(bool on);
    void SetMeterState(uint32_t state);
    void SetVisible(bool on);

private:
    void Show();

    UILink<> meter, text;
    uint64_t current = 0, maximum = 0;
};
