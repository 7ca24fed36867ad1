#pragma once

// What somebody's motions look like, and how he may go from one state to another: which animation a motion plays in
// each state and which channel it takes, which states may follow one another, and what a change takes and plays.

#include <cmath>
#include <memory>
#include <vector>

#include "client/data/DataObject.h"
#include "client/qualities/motion/MotionStateKey.h"
#include "core/HashTable.h"

class StateWays;

struct MotionKey {
    MotionStateKey state;
    uint32_t motion = 0;

    bool operator==(const MotionKey&) const = default;
    bool Serialize(PackCursor& cursor) { return PackFields(cursor, state, motion); }
};
inline uint32_t HashOf(const MotionKey& key) {
    return HashOf(key.state) * key.motion;
}

struct StateChange {
    MotionStateKey from, to;

    bool operator==(const StateChange&) const = default;
    bool Serialize(PackCursor& cursor) { return PackFields(cursor, from, to); }
};
inline uint32_t HashOf(const StateChange& change) {
    return HashOf(change.from) * HashOf(change.to);
}

// What a motion plays, by the animation maps of the object's parts, and the channel that it takes for itself.
struct MotionAnimation {
    static constexpr uint32_t NoChannel = 0xFFFFFFFF;

    uint32_t animationKey = 0;
    uint32_t channel = NoChannel;

    bool IsSet() const { return channel != NoChannel; }
    bool Serialize(PackCursor& cursor) { return PackFields(cursor, animationKey, channel); }
};

// What happens during a change of state; 0 for nothing.
struct TransitionExtras {
    uint32_t motion = 0;  // the change takes one cycle of it
    uint32_t startKey1 = 0;
    uint32_t startKey2 = 0;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, motion, startKey1, startKey2); }
};

struct MotionTiming {
    float fadeTime = 0.25f;  // seconds, in and out
    uint32_t word = 0;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, fadeTime, word) && std::isfinite(fadeTime); }
};

class BehaviorTable final : public DataObject {
public:
    static constexpr uint32_t Type = data_type::BehaviorTable;

    BehaviorTable();
    ~BehaviorTable() override;

    PackableHashTable<StateChange, float> transitionTimes{256};  // seconds
    PackableHashTable<MotionKey, MotionAnimation> motionAnimations{1024};
    PackableHashTable<StateChange, TransitionExtras> transitionExtras{256};
    // Of the blender's layers: the channels, from 0 on, and the modes (AnimBlender::Setup). There are as many layers as
    // channels.
    std::vector<uint32_t> layerChannels, layerModes;
    PackableHashTable<MotionStateKey, std::vector<MotionStateKey>> stateGraph{32};  // what may follow directly
    PackableHashTable<MotionStateKey, uint32_t> states{32};                         // not 0: nobody enters it
    PackableHashTable<uint32_t, MotionTiming> motionTimings{32};
    std::vector<uint32_t> baseMotions;  // they play in every state
    uint32_t defaultMode = 0;

    // These answer defaults for what is not there.
    float GetTransitionTime(const StateChange& change) const;
    MotionAnimation Lookup(const MotionKey& key) const;
    float GetFadeTime(uint32_t motion) const { return GetMotionTiming(motion).fadeTime; }
    MotionTiming GetMotionTiming(uint32_t motion) const;
    const TransitionExtras* GetTransitionExtras(const StateChange& change) const;

    // The first step of the shortest way. False when there is none. The graph does not change afterwards.
    bool FindNextState(const StateChange& change, MotionStateKey& next) const;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    bool CopyTo(DataObject& target) const override;
    void Reset() override;

private:
    mutable std::unique_ptr<StateWays> ways;  // since somebody asked
};
