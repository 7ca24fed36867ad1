/*
 * Follows the calendar through the day that the region's schedule, or a wish, has chosen. Update
 * picks a new day when the date or the region changes, takes wind and rain from it in each frame,
 * but light and fog only at intervals. Its result tells the caller how much has to be lit anew.
 * Without a schedule or a day, EndDay takes over.
 */
#include "client/scene/picture/Weather.h"

#include <algorithm>
#include <utility>

#include "client/data/FetchData.h"
#include "client/scene/land/RgnData.h"
#include "client/scene/sky/GameTime.h"
#include "client/scene/sky/SkdData.h"
#include "core/GameClock.h"
#include "core/math/Waveform.h"

void Weather::Wish(const Wishes& newWishes) {
    wishes = newWishes;
    // This makes the next Update choose again, even in the middle of a day.
    isDayKnown = false;
}

// A wish is used up by being asked for. With once 3, next 5 and days 2, the first choice is 3, the
// two after it are 5, and then always holds. A place for which the table has no day falls back to
// the schedule's own choice.
DataID Weather::ChooseDay(const SkdData& schedule) {
    int32_t wanted = std::exchange(wishes.once, -1);
    if (wanted < 0 && wishes.days > 0) {
        wishes.days--;
        wanted = wishes.next;
    }
    if (wanted < 0) wanted = wishes.always;
    const DataID chosen = wanted < 0 ? 0 : schedule.DayDescriptionAt(static_cast<uint32_t>(wanted));
    return chosen ? chosen : schedule.ChooseDayDescription();
}

// Without a sky it stays as it is.
Weather::Change Weather::EndDay() {
    // The day is looked at before it is released: losing one is a change, but later frames without
    // one report none.
    const bool isNew = !std::exchange(isDayKnown, true) || day;
    day.Release();
    scheduleId = 0;
    FollowWind({});
    return isNew ? Change::Enough : Change::None;
}

Weather::Change Weather::Update() {
    const RefHandle<GameTime>& calendar = GameTime::Current();
    const DataID id = GetRegionSkyId();
    const auto schedule = id && calendar ? FetchData<SkdData>(id) : RefHandle<SkdData>();
    if (!schedule) return EndDay();
    const uint32_t today = calendar->DayNumber();
    hour = calendar->DayFraction();
    const double length = calendar->DayLength(), now = (today + double{hour}) * length;
    const bool isNew = !isDayKnown || today != dayNumber || id != scheduleId || !day;
    if (isNew) {
        day = FetchData<DydData>(ChooseDay(*schedule));
        dayNumber = today;
        scheduleId = id;
    }
    if (!day) return EndDay();
    isDayKnown = true;
    FollowWind(day->GetValues(hour));

    // The clock may have been set, and to an earlier hour, too.
    const bool isSet = std::exchange(calendar->isTimeSet, false) || now < updated;
    // Wind and rain are already up to date here; only light and fog wait.
    if (now < updated + schedule->UpdateInterval() && !isSet && !isNew) return Change::None;
    updated = now;
    day->GetLight(hour, light, rays);
    day->GetFog(hour, fog);
    // If the clock went back, the last refresh lies in the future, and the first test makes a new
    // one due.
    if (refreshed <= now && now < refreshed + schedule->RefreshInterval() && !isNew) return Change::Some;
    refreshed = now;
    return Change::Enough;
}

// The day tells the wind to the east and to the north, and how hard it rains. A day without wind has gusts of its own.
void Weather::FollowWind(const std::array<float, 3>& values) {
    rain = std::clamp(values[2], 0.0f, 1.0f);
    wind = {values[0], values[1], 0};
    if (!wind.IsEqual(Vector::Zero)) return;
    const Waveform gusts(Waveform::Kind::Perlin, 0, 1, 0, 1);
    const double time = GameClock::GameTime() * 30;
    wind = {gusts.Evaluate(1000, time) * 4, gusts.Evaluate(2000, time) * 4, gusts.Evaluate(3000, time) * 0.5f};
}
