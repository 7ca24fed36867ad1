#pragma once

// Transitions for all moves. An answer to one may begin another, so there are several, and a move that would be the
// eleventh inside of others is not made.

#include <array>

#include "client/physics/Transition.h"

class TransitionPool {
public:
    static constexpr size_t MostNested = 10;

    explicit TransitionPool(CollisionCells& cells);

    struct Return {
        void operator()(Transition* transition) const { TransitionPool::CleanupTransition(*transition); }
    };
    // Goes back to the pool by itself; until then, what the move found can be read.
    using Handle = std::unique_ptr<Transition, Return>;

    // Null when all are in use.
    Handle MakeTransition();
    // Objects that are to be asked once more, by somebody else, need a new number.
    uint32_t NextCollisionStep() { return ++collisionStep; }

private:
    static void CleanupTransition(Transition& transition) { transition.isInUse = false; }

    std::array<Transition, MostNested> transitions;
    uint32_t collisionStep = 0;
};
