#pragma once

// Everything that stands on a land, in one list: what its scenes grow, and what was put somewhere. A thing is named
// after the setup that it will be made from.
//
//     birch_tall.set [ high [ 13 ] wide [ 6 ] trunk [ 0.3 ] looks [ "a white stem, light leaves" ] ]
//     smithy.set     [ high [ 6 ] long [ 14 ] wide [ 7 ] looks [ "..." ] at [ 1630 1310 200 ] at [ ... ] ]
//     green          [ high [ 0 ] wide [ 0 ] looks [ "grass" ] at [ 1657 1280 ] ]   # a place with a name, and nothing there
//
//     high, wide, long    metres; what is round has no length
//     trunk               the radius that others keep clear of
//     looks               for whoever makes its shape
//     at                  where it stands in metres, its heading in degrees, and how far above the ground
//     rooms               what is inside: a source of rooms. Rooms alone, below the ground, are named after that source
//     paint               how its rooms look apart from others of their plan: a key of room_looks.apr, and how much
//     gives               an effect that goes on for ever, and where it begins: gives [ chimney_smoke.psdesc 4.5 0 6.6 ];
//                         or a sound, which is repeated: gives [ hammer.sif 2 0.6 1 ]
//     plays               somebody with bones, who lives there: what he goes on with: plays [ idle.amod ]
//     lifts               metres a second by which whoever touches it is moved, east, north and up: lifts [ 0 0 1.5 ]
//     echo                how its rooms answer to sound, and all others of their block: a number of sound_environments.emp
//     light               the colour and the reach of its lamp, and where it hangs: light [ FFC98A 12 0 0 2.1 ]

#include <string>
#include <vector>

#include "client/scene/sky/PackedColor.h"
#include "core/math/Vector.h"

class DataMaker;

struct Thing {
    struct Spot {
        float x = 0, y = 0;
        float heading = 0;
        float above = 0;
    };

    std::string name;
    float high = 0;
    float wide = 0;
    float length = 0;
    float trunk = 0.1f;
    PString looks;
    PString rooms;
    PString plays;
    Vector lifts;
    uint32_t paint = 0;
    float paintShare = 0;
    uint32_t echo = 0;
    std::vector<Spot> spots;
    bool IsPlaceAlone() const { return name.find('.') == name.npos; }
    bool HasOnlyRooms() const { return name == rooms.AsView(); }

    PackedColor lightColor;
    float lightRange = 0;
    Vector lightPlace;

    struct Effect {
        std::string name;
        Vector place;
    };
    std::vector<Effect> effects;
};

[[nodiscard]] bool ReadThings(DataMaker& maker, const std::string& source, std::vector<Thing>& things);
