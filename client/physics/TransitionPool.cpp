/*
 * Gives all transitions one shared step counter and the same cells, then lends out the first free
 * one, cleared when taken, not when returned.
 */
#include "client/physics/TransitionPool.h"

TransitionPool::TransitionPool(CollisionCells& cells) {
    for (Transition& transition : transitions) {
        transition.collisionStep = &collisionStep;
        transition.world = &cells;
    }
}

TransitionPool::Handle TransitionPool::MakeTransition() {
    for (Transition& transition : transitions) {
        if (transition.isInUse) continue;
        transition.Reset();
        transition.isInUse = true;
        return Handle(&transition);
    }
    return nullptr;
}
