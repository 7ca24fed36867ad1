#pragma once

// How rooms are lit. Which corners of a room each lamp reaches, and which the sun, was worked out when the land was made;
// here these corners get their colours. Lamps are added once, when a room has come, the sun and the sky whenever they have
// changed, and lamps that flicker all the time, in the rooms that are seen.
//
// Rooms may share a mesh. Each has vertices of its own, because no two lie in the same light.

#include <map>
#include <vector>

#include "client/render/frame/SceneLights.h"
#include "client/scene/land/LightInfo.h"
#include "client/scene/picture/RoomView.h"

// What comes in from outside.
struct Daylight {
    Vector rays{0, 0, -1};  // their way
    RGBAColor sun{0, 0, 0, 1};
    RGBAColor sky{0, 0, 0, 1};
    // The sun stands between two of the places for which the corners are known (SunPlaces.h): this much at the first.
    uint32_t place = 0, otherPlace = 0;
    float share = 1;
};

class RoomLight {
public:
    void SetDaylight(const Daylight& light);
    // Once a frame: all that are seen get the light that they stand in.
    void Update(const std::vector<RoomView::SeenRoom>& seen);
    // Lamps and openings, for the things in the rooms.
    static void AddLights(const std::vector<RoomView::SeenRoom>& seen, SceneLights& lights);

private:
    using Colors = std::vector<Vector>;
    struct Lit {
        WorldCell* room = nullptr;
        Colors lamps;     // with those that are steady
        Colors daylight;  // and with what comes from outside
        uint32_t stamp = 0;
        bool flickers = false;
    };

    static RefHandle<LightInfo> InfoOf(const WorldCell& room);
    void Bake(WorldCell& room, Lit& lit) const;
    void AddDaylight(const WorldCell& room, Lit& lit) const;
    static void AddFlickering(const WorldCell& room, Colors& colors);
    static void Write(WorldCell& room, const Colors& colors);

    std::map<uint32_t, Lit> rooms;
    Daylight daylight;
    uint32_t stamp = 1;  // of the daylight
};
