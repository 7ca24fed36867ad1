#pragma once

// An animation as it is stored, and how others find it.
//
// Animations may use one another, and damaged data may close a ring. So each object knows that it is being asked, from
// the first question to its answer; within, it contributes nothing. It may be used several times side by side.

#include "client/anim/DBAnimator.h"
#include "client/data/DataObject.h"

class AnimData final : public DataObject {
public:
    static constexpr uint32_t Type = data_type::AnimData;

    uint32_t GetType() const override { return Type; }
    // An object without an animator cannot be packed.
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    bool CopyTo(DataObject& target) const override;
    void Reset() override { animator.reset(); }

    void Evaluate(const MotionContext& context, float weight, float phase, PoseSum& pose) {
        Ask([&] { animator->Evaluate(context, weight, phase, pose); });
    }
    float GetDuration(const MotionContext& context) {
        return Ask([&] { return animator->GetDuration(context); });
    }
    bool CollectHooks(const MotionContext& context, float phase, EffectTrack& track, bool wrap) {
        return Ask([&] { return animator->CollectHooks(context, phase, track, wrap); });
    }
    bool GetLoop(const MotionContext& context, float& start, float& end) {
        return Ask([&] { return animator->GetLoop(context, start, end); });
    }
    void CollectAnimations(std::vector<DataID>& out) {
        Ask([&] { animator->CollectAnimations(out); });
    }
    bool UsesAnimation(DataID id) {
        return Ask([&] { return animator->UsesAnimation(id); });
    }
    bool Validate(uint32_t partCount, std::vector<PString>& reports) {
        return Ask([&] { return animator->Validate(partCount, GetID(), reports); });
    }
    bool IsBeingAsked() const { return isBeingAsked; }

    std::unique_ptr<DBAnimator> animator;

private:
    static constexpr int MostLevels = 32;

    // What the question answers; nothing without an animator, within a ring, and below too many others.
    template <class Question>
    auto Ask(const Question& question) -> decltype(question()) {
        using Answer = decltype(question());
        if (!animator || isBeingAsked || level == MostLevels) return Answer();
        struct Asking {
            explicit Asking(bool& isAsked) : flag(isAsked) { flag = true, level++; }
            ~Asking() { flag = false, level--; }
            bool& flag;
        } const asking(isBeingAsked);
        return question();
    }

    bool isBeingAsked = false;
    static inline int level = 0;
};

// An animation that another one uses. It is fetched when it is needed for the first time, and kept.
class AnimReference {
public:
    AnimReference() = default;
    explicit AnimReference(DataID animation) : id(animation) {}
    AnimReference(const AnimReference& other) : id(other.id) {}
    AnimReference& operator=(const AnimReference& other) {
        loaded.Release();
        id = other.id;
        return *this;
    }

    DataID ID() const { return id; }
    // Null when it cannot be had. One that leads back to itself is not kept, or nobody would ever let go of it.
    AnimData* Get();

    // These are what most kinds answer for what they use; nothing without the animation.
    void CollectAnimations(std::vector<DataID>& out);
    // It is this one, or uses it.
    bool Uses(DataID animation);
    bool Validate(uint32_t partCount, std::vector<PString>& reports, bool whenMissing);

    bool Serialize(PackCursor& cursor);

private:
    DataID id = 0;
    RefHandle<AnimData> loaded;
};
