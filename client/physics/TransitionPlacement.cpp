// Puts a body down: pushes it out of what it stands in, looks around for a place where it fits, and lets it down on the
// ground.

#include "client/physics/Transition.h"

bool Transition::Place() {
    if (!path.beginCell) return false;
    path.placementMode = PlacementMode::Placing;
    if (!CommitPlacement(TryPlacement())) return false;
    path.placementMode = PlacementMode::Placed;
    if (!FindValidPosition()) return false;

    if (stepDownHeight != 0) {
        path.SaveBackup();
        if (!StepDownInHalves(stepDownHeight, LandingLimit)) {
            path.RestoreBackup();
            info.contact.isValid = false;
        }
    }
    return CommitPlacement(TryPlacement());
}

StepResult Transition::TryPlacement() {
    StepResult result = StepResult::Collided;
    for (int attempt = 0; attempt < 3; attempt++) {
        ++*collisionStep;
        CollisionCell* const cell = path.checkCell;
        result = cell ? cell->FindObjectCollisions(*this) : StepResult::Collided;
        if (result == StepResult::Ok) result = CheckOtherCells(cell);
        if (result == StepResult::Ok || result == StepResult::Collided) break;
    }
    return result;
}

bool Transition::CommitPlacement(StepResult result) {
    if (result == StepResult::Adjusted || result == StepResult::Slid) result = TryPlacement();
    if (result != StepResult::Ok) return false;
    path.current = path.check;
    path.currentCell = path.checkCell;
    return true;
}

bool Transition::FitsAt(const Vector& offset) {
    path.SetCheckPos(path.current, path.currentCell);
    path.AddOffsetToCheckPos(offset);
    return StepLoop(3) == StepResult::Ok && CommitPlacement(StepResult::Ok);
}

// Where it is, a little higher, and then on rings around it.
bool Transition::FindValidPosition() {
    if (FitsAt({})) return true;
    if (!path.retriesPlacement) return false;
    if (FitsAt({0, 0, 0.1f})) return true;

    const bool isSmall = path.spheres[0].radius < 0.125f;
    const float radius = std::max(path.spheres[0].radius, isSmall ? 0.05f : 0.5f);
    const float farthest = isSmall ? 2 : 4;
    const float rings = std::ceil(farthest / (radius * 0.9f));
    float turns = 0;  // half of the places on a ring
    for (float ring = 1; ring <= rings; ring++) {
        const float distance = farthest / rings * ring;
        turns += farthest / rings * 3.1415927f / radius;
        const float places = 2 * std::ceil(turns);
        for (float i = 0; i < places; i++) {
            if (FitsAt(AdjustOffset(VectorFromAngles(distance, 360 / places * i, 0)))) return true;
        }
    }
    return false;
}
