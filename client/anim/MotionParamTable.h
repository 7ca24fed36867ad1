#pragma once

// The named numbers of a visual object that animations read: how fast it goes, where it looks, how visible it is. Each
// goes to a new value in a straight line, over a time of its own. Slider states tell which of several variants of an
// animation plays, and which one follows.
//
// While nothing moves and nobody asks for a slider, an update does nothing at all.

#include "client/anim/MotionContext.h"
#include "core/HashTable.h"
#include "core/ids/MotionParameters.h"

struct ParamValue {
    float current = 0;
    float rate = 0;  // a second
    float target = 0;
    uint32_t callbackId = 0;

    // False for what is no finite number: it would never end.
    bool Serialize(PackCursor& cursor) {
        return PackFields(cursor, current, rate, target, callbackId) && std::isfinite(current) && std::isfinite(rate) &&
               std::isfinite(target);
    }
};

struct SliderState {
    float elapsed = 0;  // since the last change, or since this one began
    bool ramping = false;
    float currentIndex = 0;
    float targetIndex = 0;
    float fraction = 0;  // of the way to the target
    float rampTime = 1;
    uint32_t word28 = 0;  // nothing heeds it

    void StartRamp(float from, float to, float seconds);
    void Advance(float seconds);

    bool Serialize(PackCursor& cursor) {
        return PackFields(cursor, elapsed) && PackBool32(cursor, ramping) &&
               PackFields(cursor, currentIndex, targetIndex, rampTime, word28) && std::isfinite(elapsed + rampTime);
    }
};

// Told when a parameter that was set with a callback's number has been taken over.
class MotionParamListener {
public:
    virtual ~MotionParamListener() = default;
    virtual void OnMotionParameterSet(uint32_t callbackId, uint32_t result) = 0;
};

class MotionParamTable final : public PackObj {
public:
    MotionParamTable();

    // Some parameters begin with 1, all others with 0.
    static float FirstValue(uint32_t id);

    void SetListener(MotionParamListener* newListener) { listener = newListener; }

    float GetValue(uint32_t id) const { return Find(id).current; }
    float GetTarget(uint32_t id) const { return Find(id).target; }
    float GetRate(uint32_t id) const { return Find(id).rate; }
    // False for what is no finite number, and when nobody listens for the callback of a value that is there already.
    bool SetValue(uint32_t callbackId, uint32_t id, float value, float seconds);
    // Made when it is asked for the first time. Its time goes on as long as somebody asks for it.
    SliderState& GetSliderState(uint32_t id);
    void Update(float seconds);

    // `kindOf` answers a parameter's kind as the table of the animation system has it, and anything else for one that
    // is not there.
    template <class KindOf>
    void CollectKindOneParameters(std::vector<uint32_t>& out, const KindOf& kindOf) const {
        for (const auto& node : values) {
            if (kindOf(node.key) == 1) out.push_back(node.key);
        }
    }

    bool Serialize(PackCursor& cursor) override { return values.Serialize(cursor) && sliders.Serialize(cursor); }

private:
    const ParamValue& Find(uint32_t id) const {
        static constexpr ParamValue None;
        const ParamValue* const found = values.Find(id);
        return found ? *found : None;
    }
    bool Tell(uint32_t callbackId) const;

    MotionParamListener* listener = nullptr;
    PackableHashTable<uint32_t, ParamValue> values{32};
    PackableHashTable<uint32_t, SliderState> sliders{32};
    bool dirty = true;
};
