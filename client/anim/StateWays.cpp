/*
 * Finds the first step from one movement state towards another by a breadth-first search. The
 * constructor turns the table's keys into indices of states, so that Search can work on plain
 * arrays. FindNext turns the two keys it gets into indices, leaves the rest to Search, and keeps
 * the answer, also when there is no way.
 */
#include "client/anim/StateWays.h"

StateWays::StateWays(const BehaviorTable& table) {
    const auto number = [this](const MotionStateKey& key, bool isClosed) {
        if (const uint32_t* const known = numbers.Find(key)) return *known;
        const auto added = static_cast<uint32_t>(states.size());
        numbers.Insert(key, added);
        states.push_back({key, isClosed, {}});
        return added;
    };
    // These come before the graph: the first naming of a key settles isClosed, and later ones find
    // it numbered already.
    for (const auto& [next, key, mark] : table.states)
        number(key, mark != 0);
    // What the graph names, and the table does not list, can be left but never entered.
    for (const auto& [next, key, following] : table.stateGraph) {
        const uint32_t from = number(key, true);
        for (const MotionStateKey& each : following) {
            const uint32_t to = number(each, true);
            // Indexed afresh, as number may have grown states and moved its elements.
            states[from].following.push_back(to);
        }
    }
}

bool StateWays::FindNext(const StateChange& change, MotionStateKey& next) {
    const uint32_t* const from = numbers.Find(change.from);
    const uint32_t* const to = numbers.Find(change.to);
    if (!from || !to) return false;
    uint32_t first = None;
    if (!firstSteps.Lookup(change, first)) {
        first = Search(*from, *to);
        firstSteps.Insert(change, first);
    }
    if (first == None) return false;
    next = states[first].key;
    return true;
}

uint32_t StateWays::Search(uint32_t from, uint32_t to) {
    const uint32_t fromElement = states[from].key.element, toElement = states[to].key.element;
    parents.assign(states.size(), None);
    // The start counts as visited, so asked for a way to itself, the search finds none.
    parents[from] = from;
    queue.assign(1, from);
    for (size_t i = 0; i < queue.size(); i++) {
        for (const uint32_t each : states[queue[i]].following) {
            const State& state = states[each];
            const bool isOfEither = state.key.element == fromElement || state.key.element == toElement;
            if (parents[each] != None || state.isClosed || !isOfEither) continue;
            parents[each] = queue[i];
            if (each != to) {
                queue.push_back(each);
                continue;
            }
            // Back from the goal to the state whose parent is the start: on a way from A over B to
            // C, C leads to B, and B is returned.
            uint32_t first = to;
            while (parents[first] != from)
                first = parents[first];
            return first;
        }
    }
    return None;
}
