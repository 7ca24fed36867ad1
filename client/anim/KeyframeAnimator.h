#pragma once

// An animation with keys: for every part of a figure its scale, its offset, its rotation, and how much of it counts.

#include <optional>

#include "client/anim/DBAnimator.h"
#include "client/anim/KeyTrack.h"

class KeyframeAnimator final : public DBAnimator {
public:
    static constexpr uint32_t TypeId = 0x40000001;

    uint32_t GetTypeId() const override { return TypeId; }
    std::unique_ptr<DBAnimator> Clone() const override { return std::make_unique<KeyframeAnimator>(*this); }
    void Clear() override { *this = {}; }

    void Evaluate(const MotionContext& context, float weight, float phase, PoseSum& pose) override;
    // The same for a layer that gives each bone its own share (AnimBlender): unless the keys' weights count, a bone
    // that has any counts in full.
    void Fill(float weight, float phase, bool countsByKeys, PoseSum& pose) const;
    float GetDuration(const MotionContext&) override { return duration; }
    bool CollectHooks(const MotionContext& context, float phase, EffectTrack& track, bool wrap) override;
    bool GetLoop(const MotionContext&, float& start, float& end) override {
        return hooks && hooks->GetLoop(start, end);
    }
    bool Validate(uint32_t partCount, DataID ownId, std::vector<PString>& reports) override;

    uint32_t BoneCount() const { return static_cast<uint32_t>(bones.size()); }
    BoneKeys KeysOf(uint32_t bone) const;
    void SetBones(const std::vector<BoneKeys>& keys);

    // A text with keys, and one with hooks beside it, "walk.anminfo" for "walk.anm", which may be missing. What is
    // wrong is told in the reports.
    [[nodiscard]] bool LoadSource(const PString& path, std::vector<PString>& reports);
    [[nodiscard]] bool ReadSourceDocument(const PFileNode& root);
    void LoadHooks(const PString& path, std::vector<PString>& reports);
    // The hooks.
    [[nodiscard]] bool SaveSource(const PFileNode& header, const PString& path) const override;

    bool Serialize(PackCursor& cursor) override;

    float duration = 0;
    std::optional<AnimHooks> hooks;

private:
    // What does not move is read from here alone. A bone whose keys are not in order has no weight.
    struct Bone {
        AnimTransform start;
        float startWeight = 0;
        bool hasMovingWeight = false;
        KeyTrack scale, offset, rotation, weight;
    };

    void AddBone(const BoneKeys& keys);
    template <class Visit>
    void ForEachBone(float phase, uint32_t partCount, const Visit& visit) const;

    std::vector<Bone> bones;
    KeyTracks<ScaleKey, Vector, &ScaleKey::scale> scales;
    KeyTracks<OffsetKey, Vector, &OffsetKey::offset> offsets;
    KeyTracks<RotationKey, Quaternion, &RotationKey::rotation> rotations;
    KeyTracks<WeightKey, float, &WeightKey::weight> weights;
};
