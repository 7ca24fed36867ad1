#pragma once

// Ways through the graph of a behaviour table. Its states are numbered once, and each way is looked for once: who
// cannot get to where he is wanted asks again in every frame.

#include <vector>

#include "client/anim/BehaviorTable.h"

class StateWays {
public:
    explicit StateWays(const BehaviorTable& table);

    // The first step of the shortest way; of equally short ones, that whose states stand first in the lists of the
    // graph. False when there is none.
    bool FindNext(const StateChange& change, MotionStateKey& next);

private:
    static constexpr uint32_t None = UINT32_MAX;

    struct State {
        MotionStateKey key;
        bool isClosed;  // to all ways
        std::vector<uint32_t> following;
    };

    uint32_t Search(uint32_t from, uint32_t to);

    std::vector<State> states;
    HashTable<MotionStateKey, uint32_t> numbers{32};
    HashTable<StateChange, uint32_t> firstSteps{256};
    std::vector<uint32_t> parents, queue;  // of a search
};
