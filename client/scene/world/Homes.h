#pragma once

// Where things were put that go on by themselves: the blocks of the land, and the rooms. Whoever makes such things
// hears once of each home that has come.

#include <algorithm>
#include <vector>

#include "client/scene/world/LandscapeGrid.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/scene/world/WorldCell.h"

class Homes {
public:
    static bool IsBlock(uint32_t home) { return (home & LandDefs::CellMask) == LandDefs::LandBlockIndex; }
    static bool IsThere(const LandscapeGrid& land, uint32_t home) {
        return IsBlock(home) ? land.FindBlock(home) != nullptr : GetLoadedIndoorCell(home) != nullptr;
    }

    // `learn` takes a home and the EntityDesc of everything that was put there.
    template <class Learn>
    void Update(const LandscapeGrid& land, const Learn& learn) {
        std::erase_if(known, [&land](uint32_t home) { return !IsThere(land, home); });
        const auto meet = [&](uint32_t home, const EntityGroupDesc& group) {
            if (std::ranges::find(known, home) != known.end()) return;
            known.push_back(home);
            for (const EntityDesc& each : group.entities)
                learn(home, each);
        };
        for (const LandscapeBlock* const block : land.Window()) {
            if (block && block->BlockInfo() && block->IsPrepared())
                meet(block->BlockId(), block->BlockInfo()->entities);
        }
        for (const auto& node : LoadedWorld::Get()->loadedCells)
            meet(node.key, node.value->entities);
    }
    void Clear() { known.clear(); }

private:
    std::vector<uint32_t> known;
};
