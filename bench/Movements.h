/*
 * Makes random movements in two forms from the same numbers: an animator built from bone keys for
 * the game's blender, and arrays laid end to end that a plain loop can walk. Both are filled in
 * one pass, so entry i of `animations` and entry i of `flat` are the same movement, and a figure
 * posed either way can be compared. The flat form only adds weighted transforms to sums, and
 * leaves clearing them beforehand and dividing by the weight afterwards to its caller.
 */
#pragma once

// Movements for figures whose bones hang on one another in a row: as the game has them, and as flat arrays for a peer.
// Bones turn by a dozen keys at uneven times, and stay where they are.

#include <vector>

#include "client/anim/AnimData.h"
#include "client/anim/KeyframeAnimator.h"
#include "core/Random.h"

namespace bench {

// The keys of one animation, bone after bone.
struct FlatAnimation {
    struct Track {
        uint32_t first, count;
    };
    std::vector<float> times;
    std::vector<Quaternion> rotations;
    std::vector<Track> tracks;
    std::vector<Vector> offsets;

    void AddTo(AnimTransform* transforms, float* weights, float time, float weight) const {
        for (uint32_t bone = 0; bone < tracks.size(); bone++) {
            const Track track = tracks[bone];
            const float* const own = &times[track.first];
            // The first key of a bone lies at time 0, so for a time of 0 or more `next` is at
            // least 1 and `next - 1` is a key.
            const auto next = static_cast<uint32_t>(std::upper_bound(own, own + track.count, time) - own);
            const Quaternion* const turns = &rotations[track.first];
            AnimTransform moved{{offsets[bone], {1, 1, 1}, turns[next - 1]}};
            // Past the last key its turn is held, with no way back to the first.
            if (next < track.count) {
                moved.rotation = Quaternion::Slerp(turns[next - 1], turns[next],
                                                   (time - own[next - 1]) / (own[next] - own[next - 1]));
            }
            transforms[bone].AddScaled(moved, weight);
            weights[bone] += weight;
        }
    }
};

struct Movements {
    Movements(uint32_t count, uint32_t bones, float duration, const Vector& step = {1, 0, 0.3f}) {
        for (uint32_t i = 0; i < count; i++)
            Add(bones, duration, step);
    }

    std::vector<RefHandle<AnimData>> animations;
    std::vector<FlatAnimation> flat;

private:
    void Add(uint32_t boneCount, float duration, const Vector& step) {
        FlatAnimation& made = flat.emplace_back();
        auto animator = std::make_unique<KeyframeAnimator>();
        animator->duration = duration;
        std::vector<BoneKeys> bones(boneCount);
        for (BoneKeys& bone : bones) {
            const auto count = static_cast<uint32_t>(RandomInt(8, 16));
            AnimAssetKey key;
            key.transform.origin = {RandomFloat(-step.x, step.x), step.y, step.z};
            key.weight = 1;
            bone.Add(key);
            // The key above gives the bone its fixed place. The turn it brought along is taken
            // out, as the turns follow key by key.
            bone.rotation.clear();
            made.tracks.push_back({static_cast<uint32_t>(made.times.size()), count});
            made.offsets.push_back(key.transform.origin);
            for (uint32_t i = 0; i < count; i++) {
                // Neighbours stay at least 0.4 of a step apart, so times rise strictly, which the
                // search and the division in AddTo need. With 8 keys in 1.1 seconds, key 1 falls
                // between 0.096 and 0.179.
                const float place = static_cast<float>(i) + (i ? RandomFloat(-0.3f, 0.3f) : 0);
                key.time = duration * place / static_cast<float>(count);
                key.transform.rotation = {};
                key.transform.rotation.RotateByVector({RandomFloat(-0.4f, 0.4f), RandomFloat(-0.2f, 0.2f), 0.1f});
                bone.rotation.emplace_back(key);
                made.times.push_back(key.time);
                made.rotations.push_back(key.transform.rotation);
            }
        }
        animator->SetBones(bones);
        animations.push_back(MakeRef<AnimData>());
        animations.back()->animator = std::move(animator);
    }
};

}  // namespace bench
