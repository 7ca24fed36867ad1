#pragma once

// How rooms are lit. Which corners of a room each lamp reaches, and which the sun and the sky, was worked out when the
// land was made; here these corners get their colours, and the way from which most of their light comes: by it, a wall
// shows its relief. Lamps are added once, when a room has come, the sun and the sky whenever they have changed, and
// flames all the time, in the rooms that are seen. So is what somebody carries or has just lit: it reaches all corners
// of its own room and, through the doors, of those beside it.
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
    // Once a frame: all that are seen get the light that they stand in. The scene's lights have been told.
    void Update(const std::vector<RoomView::SeenRoom>& seen, const SceneLights& lights);
    // For what of the room's mesh is lit as things are.
    void SetUpLamps(RenderFrame& frame, const WorldCell& room);
    // What comes from all sides to a thing that stands in one of them; `otherwise` where that is unknown.
    RGBAColor LightAround(const Position& place, const RGBAColor& otherwise) const;
    // Lamps and openings, for the things in the rooms.
    void AddLights(const std::vector<RoomView::SeenRoom>& seen, SceneLights& lights);
    const std::vector<const Light*>& Fixed() const { return fixed; }

private:
    struct Corner {
        Vector color;
        Vector way;  // towards the light, in the room's axes, and as long as it is strong
    };
    using Corners = std::vector<Corner>;
    // A lamp that does not burn evenly, and what it adds to the corners where it has the strength 1.
    struct Flame {
        RefHandle<Light> lamp;
        std::vector<std::pair<uint16_t, Vector>> added;
    };
    struct Lit {
        RefHandle<VertexBuffer> vertices;  // of this room alone
        Vector everywhere;                 // what each corner has at least
        Corners lamps;                     // the ways of flames are in it, but not their colours
        std::vector<Flame> flames;
        std::vector<const Light*> carried;  // in this frame
        bool showsCarried = false;
        float lamplight = 1;         // how much of it one sees by day
        std::vector<Vector> colors;  // with what comes from outside
        std::vector<Vector> shown;   // and with the flames, as they burn now
        ObjectLights nearby;
        uint32_t stamp = 0;
        double written = 0;  // when the colours last were, in game time
    };

    static RefHandle<LightInfo> InfoOf(const WorldCell& room);
    static void Bake(const WorldCell& room, Lit& lit);
    Corners FromOutside(const WorldCell& room, const VertexBuffer& vertices) const;
    void AddDaylight(const WorldCell& room, Lit& lit) const;
    std::vector<const Light*> FindCarried(const WorldCell& room, const SceneLights& lights) const;
    static void AddCarried(const WorldCell& room, Lit& lit);
    static void WriteColors(const WorldCell& room, Lit& lit);
    static void WriteWays(const Corners& corners, float everywhere, VertexBuffer& vertices);

    std::map<uint32_t, Lit> rooms;
    std::vector<const Light*> fixed;  // lamps and openings of the rooms that are seen
    Daylight daylight;
    uint32_t stamp = 1;  // of the daylight
};
