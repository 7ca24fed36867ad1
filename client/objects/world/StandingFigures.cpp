/*
 * Keeps an object for each thing that names a movement, as long as its home is there. An update
 * first drops the figures whose home has gone, then learns new ones, and last puts each into its
 * cell and animates those that were drawn.
 */
#include "client/objects/world/StandingFigures.h"

#include <cmath>

#include "client/data/FetchData.h"
#include "client/objects/world/WorldObject.h"
#include "core/ids/Properties.h"

StandingFigures::StandingFigures(IObjectRegister& forObjects) : objects(forObjects) {}
// Defined here because the header only declares WorldObject, and destroying the figures needs the
// whole type.
StandingFigures::~StandingFigures() = default;

void StandingFigures::Clear() {
    figures.clear();
    homes.Clear();
}

// Nobody lets them take steps, so they stay where they are, however their descriptions would have them move.
void StandingFigures::Learn(uint32_t home, const EntityDesc& entity) {
    DataIDValue id{};
    auto movement = entity.GetProperty(property::Movement, id) ? FetchData<AnimData>(static_cast<DataID>(id))
                                                               : RefHandle<AnimData>();
    if (!movement) return;
    // Made as physical, so it has a body of its own unless an entity on the way says otherwise,
    // and updates are not refused.
    auto object = WorldObject::CreateFromEntity(&objects, entity, InstanceID::Null, true, false);
    if (!object || !object->GetVisual()) return;
    const float apart = entity.frame.origin.x + entity.frame.origin.y;  // neighbours do not breathe together
    // Only the fraction is passed on: 12.25 + 4.5 gives 0.75. Rounding down keeps it from 0 to
    // below 1 for negative places too, so -0.25 also gives 0.75.
    object->GetVisual()->SetMovement(std::move(movement), apart - std::floor(apart));
    figures.push_back({home, entity.frame, std::move(object)});
}

// Whatever became of the ground, he stands on it.
void StandingFigures::Stand(const Figure& figure) {
    Position there(figure.home, figure.place);
    // A home that is a block needs the outside cell found for it; any other home is used as the
    // cell itself. Whoever cannot be placed now is tried again at the next update.
    if (figure.object->IsInWorld() || (Homes::IsBlock(figure.home) && !there.AdjustToOutside())) return;
    CellBase* const cell = GetCell(there.cellId);
    if (!cell) return;
    figure.object->EnterWorld(*cell, there.frame);
    // Comes after entering, so that no request for motion made on the way in remains.
    figure.object->SetUpdateMotion(false);
}

void StandingFigures::Update(const LandscapeGrid& land) {
    std::erase_if(figures, [&land](const Figure& each) { return !Homes::IsThere(land, each.home); });
    homes.Update(land, [this](uint32_t home, const EntityDesc& entity) { Learn(home, entity); });
    for (const Figure& each : figures) {
        Stand(each);
        // TakeDrawn also clears the mark, so a second call in the same update would miss it.
        if (each.object->TakeDrawn()) each.object->UpdateAnimation(0);
    }
}
