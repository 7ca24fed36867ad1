/*
 * Answers questions about motions and changes of state from hash tables, with defaults for missing
 * entries. The search for ways through the state graph is built only when FindNextState is first
 * called, and is dropped whenever the contents are replaced.
 */
#include "client/anim/BehaviorTable.h"

#include "client/anim/StateWays.h"

static const DataClass behaviorTable(BehaviorTable::Type, NewDataObject<BehaviorTable>);

// The type of the default comes from the table and not from the argument, so callers can pass 0 or
// {}. An empty MotionTiming, for one, fades in 0.25 seconds.
template <class Table, class Key>
static auto FindOr(const Table& table, const Key& key, std::remove_cvref_t<decltype(*table.Find(key))> otherwise) {
    const auto* const found = table.Find(key);
    return found ? *found : otherwise;
}

// Defined here, where StateWays is complete: the header only declares it, and unique_ptr must be
// able to delete it.
BehaviorTable::BehaviorTable() = default;
BehaviorTable::~BehaviorTable() = default;

float BehaviorTable::GetTransitionTime(const StateChange& change) const {
    return FindOr(transitionTimes, change, 0);
}

MotionAnimation BehaviorTable::Lookup(const MotionKey& key) const {
    return FindOr(motionAnimations, key, {});
}

MotionTiming BehaviorTable::GetMotionTiming(uint32_t motion) const {
    return FindOr(motionTimings, motion, {});
}

const TransitionExtras* BehaviorTable::GetTransitionExtras(const StateChange& change) const {
    return transitionExtras.Find(change);
}

bool BehaviorTable::FindNextState(const StateChange& change, MotionStateKey& next) const {
    if (!ways) ways = std::make_unique<StateWays>(*this);
    return ways->FindNext(change, next);
}

bool BehaviorTable::Serialize(PackCursor& cursor) {
    // Dropped before the fields are read, as it was built for the former graph.
    ways.reset();
    return DataObject::Serialize(cursor) &&
           PackFields(cursor, transitionTimes, motionAnimations, transitionExtras, layerChannels, layerModes,
                      stateGraph, states, motionTimings, baseMotions, defaultMode);
}

bool BehaviorTable::CopyTo(DataObject& target) const {
    auto& copy = static_cast<BehaviorTable&>(target);
    // The target's ways belong to its old graph. Ours are not handed over, being made from this
    // table; the copy builds its own when asked.
    copy.ways.reset();
    copy.transitionTimes = transitionTimes;
    copy.motionAnimations = motionAnimations;
    copy.transitionExtras = transitionExtras;
    copy.layerChannels = layerChannels;
    copy.layerModes = layerModes;
    copy.stateGraph = stateGraph;
    copy.states = states;
    copy.motionTimings = motionTimings;
    copy.baseMotions = baseMotions;
    copy.defaultMode = defaultMode;
    return true;
}

void BehaviorTable::Reset() {
    (void)BehaviorTable().CopyTo(*this);
}
