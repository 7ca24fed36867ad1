#pragma once

// Counts down to a moment of the game's time, in a text element: from afar by months and days, at last by seconds.

#include "client/ui/UIElement.h"

class DurationText final : public UIMessageListener {
public:
    // What has more months than this is told in months and days, else what has more days in days and hours, else what
    // has more minutes in hours and minutes. The rest has minutes and seconds.
    struct Limits {
        uint32_t months = 0, days = 0, minutes = 0;
    };

    // It ends with 0. Started again, it goes on to the new moment.
    void Start(UIElement& textElement, double gameTime, const Limits& newLimits);

private:
    void OnMessage(uint32_t message, uintptr_t data) override;
    void FormatDuration(double now);

    UILink<> text;
    StringInfo shown;
    double deadline = 0;
    Limits limits;
    double nextUpdate = 0;
};
