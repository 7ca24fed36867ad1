#pragma once

// Where things of the current region stand, by the names that its texts give them (lanthorp.things): "hall", "well",
// and "green", a place without a thing. Tests, tools and benches ask here, and go on from there in metres:
//
//     PlaceNamed("hall") + Vector{0, -12, 2}     # east, north, and up from the ground

#include <cstdio>
#include <cstdlib>
#include <map>
#include <string>

#include "client/data/FetchData.h"
#include "client/scene/land/LandBlock.h"
#include "client/scene/land/LandBlockInfo.h"
#include "client/scene/land/RgnData.h"

namespace land_places {

constexpr uint32_t Corner = 0x09090001;  // of the land that one can enter: places are metres from there

// Of several with one name the first.
inline std::map<std::string, Frame> ReadAll() {
    std::map<std::string, Frame> places;
    const RefHandle<RgnData>& region = RgnData::CurrentRegion();
    for (int32_t x = 0; region && x < region->blocksX; x++) {
        for (int32_t y = 0; y < region->blocksY; y++) {
            const auto block = static_cast<DataID>(x << LandDefs::BlockXShift | y) << LandDefs::BlockShift;
            const auto land = FetchData<LandBlock>(block | LandDefs::LandBlockIndex);
            const auto info =
                land && land->blockInfoId ? FetchData<LandBlockInfo>(land->blockInfoId) : RefHandle<LandBlockInfo>();
            if (!info) continue;
            for (const EntityDesc& entity : info->entities.entities) {
                const std::string_view name = entity.name.AsView();
                Frame frame = entity.frame;
                frame.origin += LandDefs::BlockOffset(Corner, block);
                places.try_emplace(std::string(name.substr(0, name.find('.'))), frame);
            }
        }
    }
    return places;
}

}  // namespace land_places

// Null when nothing is called so.
inline const Frame* FindPlace(const std::string& name) {
    static std::map<std::string, Frame> places;
    if (places.empty()) places = land_places::ReadAll();
    const auto found = places.find(name);
    return found == places.end() ? nullptr : &found->second;
}

// Nobody can go on without it: the program ends, and says why.
inline Vector PlaceNamed(const char* name) {
    if (const Frame* const place = FindPlace(name)) return place->origin;
    std::fprintf(stderr, "nothing in the land is called \"%s\"\n", name);
    std::exit(1);
}
