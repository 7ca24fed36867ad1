#pragma once

// The rooms inside a thing, in the thing's own axes. A thing with rooms has an opening wherever one of their doors or
// windows leads outside:
//
//     hall [
//         floor [ -4.2 -2.7  4.2 -2.7  4.2 2.7  -4.2 2.7 ]   # its corners, against the clock as seen from above; convex
//         from [ 0.1 ] to [ 2.4 ]                           # the heights of floor and ceiling
//         door [ 0.8 2.7  1.1 2.1  cellar ]   # where it stands, its width, the height of its lintel, and what is behind:
//                                             # another room, whose wall gets the same door; or nothing, for outside
//         window [ -2.6 2.7  0.84  0.95 1.75 ]  # the same, from one height to another; nobody passes
//         below [ shaft ]                     # there is no floor: that room, of the same outline, goes on below
//         walls [ thing-lime.mi ] ground [ thing-grey.mi ] ceiling [ thing-tarred.mi ]
//         frame [ thing-tarred.mi ]           # wood around doors and windows
//         leaf [ thing-door.mi ]              # outside doors have one, which stands open
//         rough [ 0.2 ] tile [ 3 ]            # as for shapes
//         lamp [ FFC98A 7  0 0 1.9 ]          # its colour, how far it shines, where it hangs
//         fire [ FF9A52 8  1 -2 0.9 ]         # the same, and it flickers
//         put [ pot.set  1 2 0.8  45 ]        # a thing, an effect or a sound, its place and heading
//         put [ miller.set  0 1 0.1  90  idle.amod ]   # somebody, and how he stands there
//         of [ ... ]                          # shapes that belong to the room
//     ]
//
// Light is in the colours of a room's vertices, so its materials are those that take it from there: room-oak.mi and
// others of that name. What stands in many rooms has its shapes in room_things.shapes.

#include <span>
#include <string>
#include <vector>

#include "client/scene/sky/PackedColor.h"
#include "core/document/PFileNode.h"
#include "core/math/Vector.h"

class DataMaker;

struct Room {
    struct Opening {
        enum Side : uint32_t { Floor = 0xFFFE, Ceiling = 0xFFFF };
        static constexpr uint32_t Outside = 0xFFFF;

        uint32_t wall = 0;         // the corner of the floor where it begins; or a side
        float begin = 0, end = 0;  // along the wall
        float low = 0, high = 0;
        uint32_t room = Outside;  // behind it
        uint32_t twin = 0;        // the same opening, as that room counts it
        bool isPane = false;

        bool LeadsOut() const { return room == Outside; }
    };
    struct Lamp {
        PackedColor color;
        float range = 0;
        Vector place;
        bool flickers = false;
    };
    struct Thing {
        PString source;
        Vector place;
        float heading = 0;
        PString plays = {};
    };

    std::string name;
    std::vector<float> outline;
    float from = 0, to = 2.4f;
    std::vector<Opening> openings;
    std::vector<Lamp> lamps;
    std::vector<Thing> things;
    uint32_t walls = 0, ground = 0, ceiling = 0, frame = 0, leaf = 0;  // materials
    float rough = 0, tile = 1.6f;
    PFileNode* shapes = nullptr;

    uint32_t CornerCount() const { return static_cast<uint32_t>(outline.size() / 2); }
    Vector Corner(uint32_t index, float height) const {
        const size_t at = index % CornerCount() * 2;
        return {outline[at], outline[at + 1], height};
    }
    // From the corner at which it begins.
    Vector OnWall(uint32_t wall, float along, float height) const {
        const Vector from0 = Corner(wall, height);
        return from0 + (Corner(wall + 1, height) - from0).Normalized() * along;
    }
    float WallLength(uint32_t wall) const { return (Corner(wall + 1, 0) - Corner(wall, 0)).Length(); }
    bool HasSide(uint32_t side) const;
    // They face into the room.
    std::vector<Vector> CornersOf(const Opening& opening) const;
    std::vector<Vector> FloorCorners() const;
    std::vector<Vector> CeilingCorners() const;
    std::vector<Vector> WallCorners(uint32_t wall, float begin, float end, float low, float high) const;
};

struct RoomPlan {
    PFileNode document;  // which the rooms' shapes are read from
    std::vector<Room> rooms;

    // False when something makes no sense, which is told.
    [[nodiscard]] bool Read(DataMaker& maker);
    // Of a source of that name.
    [[nodiscard]] bool ReadFrom(DataMaker& maker, const std::string& source);
};
