/*
 * Shows the time left until a deadline in two units, and sets the text only when it differs from
 * the last one. Start formats once and then follows the frames; FormatDuration sets nextUpdate, so
 * that frames before it cost just a comparison, and ends the listening at zero.
 */
#include "client/gameui/common/DurationText.h"

#include <algorithm>
#include <cstdio>

#include "client/ui/UITexts.h"
#include "core/GameClock.h"

namespace {

constexpr int64_t Second = 1, Minute = 60, Hour = 60 * Minute, Day = 24 * Hour, Month = 31 * Day;

// How a duration is told: by two units, the smaller one with two digits where a clock has them.
struct Wording {
    int64_t counted;  // of which there must be more than the limit
    const char* token;
    const char* larger;
    int64_t largerUnit;
    const char* smaller;
    int64_t smallerUnit;
    bool isClock;
};
constexpr Wording Wordings[] = {
    {Month, "ID_Time_Months", "months", Month, "days", Day, false},
    {Day, "ID_Time_Days", "days", Day, "hours", Hour, false},
    {Minute, "ID_Time_Hours", "hours", Hour, "minutes", Minute, true},
    {Second, "ID_Time_Minutes", "minutes", Minute, "seconds", Second, true},
};

}  // namespace

void DurationText::Start(UIElement& textElement, double gameTime, const Limits& newLimits) {
    text = &textElement;
    shown.Clear();
    deadline = gameTime;
    limits = newLimits;
    StopListeningToMessages();
    // Before FormatDuration, which stops it again when the deadline has passed already.
    ListenToMessage(ui_notice::Frame);
    FormatDuration(GameClock::GameTime());
}

void DurationText::OnMessage(uint32_t, uintptr_t) {
    const double now = GameClock::GameTime();
    if (now >= nextUpdate) FormatDuration(now);
}

void DurationText::FormatDuration(double now) {
    constexpr double Longest = 1000.0 * 12 * Month;  // of what never ends
    // Limited before the cast, since a double too large for int64_t has no defined result there.
    const auto seconds = static_cast<int64_t>(std::min(std::max(0.0, deadline - now), Longest));

    const uint32_t most[] = {limits.months, limits.days, limits.minutes};
    size_t chosen = 0;
    // With 5430 seconds and a limit of 60 minutes, 90 is more, so hours are chosen: 1 hour and 30
    // minutes, with the next update in 30 seconds. The last wording has no limit and takes what is
    // left.
    while (chosen < std::size(most) && seconds / Wordings[chosen].counted <= most[chosen])
        chosen++;
    const Wording& wording = Wordings[chosen];

    StringInfo told = InterfaceText(wording.token);
    told.SetVariableUInt(StringHash(wording.larger), static_cast<uint32_t>(seconds / wording.largerUnit));
    const auto rest = static_cast<uint32_t>(seconds % wording.largerUnit / wording.smallerUnit);
    if (wording.isClock) {
        char digits[12];
        (void)std::snprintf(digits, sizeof digits, "%02u", rest);
        told.SetVariableLiteralNarrow(StringHash(wording.smaller), digits);
    } else {
        told.SetVariableUInt(StringHash(wording.smaller), rest);
    }
    if (told != shown && text) text->SetText(shown = told);

    // Until the smaller number changes.
    nextUpdate = now + static_cast<double>(wording.smallerUnit == Second ? Second : seconds % wording.smallerUnit);
    // The zero is written by now and will not change.
    if (seconds == 0) StopListeningToMessages();
}
