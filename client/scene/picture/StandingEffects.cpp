/*
 * Keeps a particle system for each emitter among the things of the land and its rooms. Every
 * update drops those whose home is gone, takes in what the homes report, and then places the rest
 * for this frame.
 */
#include "client/scene/picture/StandingEffects.h"

void StandingEffects::Update(uint32_t frameNumber, const LandscapeGrid& land,
                             const std::vector<RoomView::SeenRoom>& rooms) {
    std::erase_if(effects, [&land](const Effect& each) { return !Homes::IsThere(land, each.home); });
    homes.Update(land, [this](uint32_t home, const EntityDesc& entity) {
        if (TypeOfDataID(entity.sourceId) != ParticleEmitterDesc::Type) return;
        if (auto system = ParticleSystem::Acquire(entity.sourceId, !Homes::IsBlock(home)))
            effects.push_back({home, Position(home, entity.frame), std::move(system)});
    });
    // An effect in a room is placed only while that room is seen, others in every frame.
    for (const Effect& each : effects) {
        const auto isHome = [&each](const RoomView::SeenRoom& seen) { return seen.room->GetCellId() == each.home; };
        if (Homes::IsBlock(each.home) || std::ranges::any_of(rooms, isHome))
            each.system->Place(frameNumber, each.place);
    }
}

void StandingEffects::Clear() {
    effects.clear();
    homes.Clear();
}
