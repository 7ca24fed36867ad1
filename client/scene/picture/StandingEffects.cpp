#include "client/scene/picture/StandingEffects.h"

#include <algorithm>

void StandingEffects::Update(uint32_t frameNumber, const LandscapeGrid& land) {
    const auto isThere = [&land](DataID block) { return land.FindBlock(block) != nullptr; };
    std::erase_if(blocks, [&](DataID each) { return !isThere(each); });
    std::erase_if(effects, [&](const Effect& each) { return !isThere(each.block); });
    for (const LandscapeBlock* const block : land.Window()) {
        if (!block || !block->BlockInfo() || std::ranges::find(blocks, block->BlockId()) != blocks.end()) continue;
        blocks.push_back(block->BlockId());
        for (const EntityDesc& entity : block->BlockInfo()->entities.entities) {
            if (TypeOfDataID(entity.sourceId) != ParticleEmitterDesc::Type) continue;
            if (auto system = ParticleSystem::Acquire(entity.sourceId, false))
                effects.push_back({block->BlockId(), Position(block->BlockId(), entity.frame), std::move(system)});
        }
    }
    for (const Effect& each : effects)
        each.system->Place(frameNumber, each.place);
}
