#pragma once

// What happens at certain times of an animation: effects begin and end, the game hears of blows, bodies are pushed.
//
// Times are parts of one cycle. The three lists are in ascending order of their times.

#include <vector>

#include "core/PackFields.h"
#include "core/PackObj.h"
#include "core/ids/Enumerations.h"
#include "core/math/Vector.h"

class PFileNode;
class EffectTrack;

struct EffectHook {
    uint32_t effect = 0;
    uint32_t stop = 0;
    float time = 0;
    float intensity = 1;
    float intensityVar = 0;
    float probability = 1;
    uint32_t last = 1;

    // It tells the same thing, however strong.
    bool IsSame(const EffectHook& other) const {
        return effect == other.effect && time == other.time && probability == other.probability;
    }
    bool Serialize(PackCursor& cursor) {
        return PackFields(cursor, effect, time, stop, probability, intensity, intensityVar, last);
    }
};

struct WeenieHook {
    uint32_t type = 0;
    uint32_t index = 0;  // in its text
    uint32_t data = 0;
    uint32_t isTold = 0;  // to the game
    float time = 0;

    bool IsSame(const WeenieHook& other) const {
        return type == other.type && data == other.data && time == other.time;
    }
    bool Serialize(PackCursor& cursor) { return PackFields(cursor, type, index, data, isTold, time); }
};

struct Impulse {
    Vector vector = {};
    uint32_t jump = 0;  // in place of a vector
    uint32_t index = 0;
    uint32_t isTold = 0;  // to the body
    float time = 1;

    bool IsSame(const Impulse& other) const {
        return jump == other.jump && vector.IsEqual(other.vector) && time == other.time;
    }
    bool Serialize(PackCursor& cursor) {
        return PackUInt32(cursor, jump) && (jump || vector.Serialize(cursor)) && PackFields(cursor, index, time);
    }
};

class AnimHooks final : public PackObj {
public:
    // The enumerations of what texts name.
    static constexpr uint32_t HookTypes = enumeration::HookTypes;
    static constexpr uint32_t AttackTypes = enumeration::AttackTypes;
    static constexpr uint32_t InteractionTypes = enumeration::InteractionTypes;
    static constexpr uint32_t Effects = enumeration::Effects;

    std::vector<EffectHook> effects;
    std::vector<WeenieHook> weenies;
    std::vector<Impulse> impulses;
    uint32_t hasLoop = 0;
    float loopStart = 0;
    float loopEnd = 0;

    // A document's root. What is wrong is told at its nodes, and most of it spoils nothing else.
    [[nodiscard]] bool ParseText(PFileNode& root);
    // False when an enumeration or a name cannot be had; what was written until then stays.
    [[nodiscard]] bool WriteText(PFileNode& root) const;

    // Adds what has its time at the phase or before, unless it is there.
    void CollectUpTo(float phase, EffectTrack& track) const;
    bool GetLoop(float& start, float& end) const;

    bool Serialize(PackCursor& cursor) override {
        return PackFields(cursor, effects, weenies, impulses, hasLoop, loopStart, loopEnd);
    }
};
