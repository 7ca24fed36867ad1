#pragma once

// Which kind of day it is, and what that makes of light, fog, wind and rain at this hour. A region has its kinds of
// days, and everybody has the same one, because the number of the day chooses it.

#include "client/scene/sky/DydData.h"

class Weather {
public:
    // Kinds of days by their places in the region's table, instead of the one that is due; -1: none.
    struct Wishes {
        int32_t once = -1;
        int32_t next = -1;  // for so many days after that
        int32_t days = 0;
        int32_t always = -1;
    };
    enum class Change {
        None,
        Some,    // light and fog have moved on a little
        Enough,  // what is slow to light is due as well
    };

    // Once a frame.
    Change Update();
    // From now on.
    void Wish(const Wishes& newWishes);

    // Null where there is no sky, and so neither light nor fog of its own.
    const RefHandle<DydData>& Day() const { return day; }
    float Hour() const { return hour; }  // a part of the day
    LightRecord light;
    FogRecord fog;
    Vector rays{0, 0, -1};                       // the way of the sun's
    const Vector& Wind() const { return wind; }  // metres a second
    float Rain() const { return rain; }          // from 0 to 1

private:
    DataID ChooseDay(const class SkdData& schedule);
    Change EndDay();
    void FollowWind(const std::array<float, 3>& values);

    RefHandle<DydData> day;
    Wishes wishes;
    DataID scheduleId = 0;
    uint32_t dayNumber = 0;
    bool isDayKnown = false;
    float hour = 0;
    double updated = 0, refreshed = 0;  // when, in seconds of the calendar
    Vector wind;
    float rain = 0;
};
