#pragma once

// An animation: given a phase, it adds the transforms of a figure's parts to a pose, tells how long a cycle takes, and
// which hooks the phase has reached. Some kinds have keys, others play animations that lie in data objects of their own
// (AnimData.h), and some bend what others have given.
//
// Phases count cycles: 1.25 is a quarter through the second one.

#include <memory>

#include "client/anim/EffectTrack.h"
#include "client/anim/MotionContext.h"
#include "client/anim/PoseSum.h"
#include "client/data/DataID.h"
#include "core/PackObj.h"

class DBAnimator : public PackObj {
public:
    virtual uint32_t GetTypeId() const = 0;
    // With the contents, but for what was fetched.
    virtual std::unique_ptr<DBAnimator> Clone() const = 0;
    virtual void Clear() = 0;

    // A weight of 0 leaves the pose alone.
    virtual void Evaluate(const MotionContext& context, float weight, float phase, PoseSum& pose) = 0;
    virtual float GetDuration(const MotionContext& context) = 0;  // seconds
    // With `wrap`, a phase beyond the first cycle counts from the beginning of its own.
    virtual bool CollectHooks(const MotionContext& context, float phase, EffectTrack& track, bool wrap) = 0;
    virtual bool GetLoop(const MotionContext& /*context*/, float& /*start*/, float& /*end*/) { return false; }

    virtual void CollectDependencies(QualifiedDataIDSet& /*out*/) const {}
    // The animations that this one uses, and theirs.
    virtual void CollectAnimations(std::vector<DataID>& /*out*/) {}
    virtual bool UsesAnimation(DataID /*id*/) { return false; }
    // Whether it fits a figure with so many parts. What does not is told.
    virtual bool Validate(uint32_t /*partCount*/, DataID /*ownId*/, std::vector<PString>& /*reports*/) { return true; }
    // Beside the source, with who made it. False when there is nothing to write.
    [[nodiscard]] virtual bool SaveSource(const PFileNode& /*header*/, const PString& /*path*/) const { return false; }
};

// The kinds that are told by a node of a text. What is wrong is reported there.
class TextDBAnimator : public DBAnimator {
public:
    [[nodiscard]] virtual bool ParseText(PFileNode& node) = 0;
    [[nodiscard]] virtual bool WriteText(PFileNode& node) const = 0;
};

// An empty one; null for a type id that no kind has.
std::unique_ptr<DBAnimator> CreateDBAnimator(uint32_t typeId);

// The part of its cycle, for phases beyond the first.
inline float WrappedPhase(float phase) {
    return phase > 1 ? phase - std::floor(phase) : phase;
}
