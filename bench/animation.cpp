// 200 figures of 60 bones that walk, run and look around at once, a frame each. The peer is a straight loop over flat
// arrays that does the same sums: it finds the keys, goes between them, and adds what they give by its weight.

#include "bench/Allocations.h"
#include "bench/Bench.h"
#include "client/anim/AnimBlender.h"
#include "client/anim/KeyframeAnimator.h"
#include "core/Random.h"

namespace {

constexpr uint32_t Figures = 200, Bones = 60, Animations = 12, Playing = 3, Frames = 20;
constexpr float Weights[Playing] = {0.5f, 0.3f, 0.2f};
constexpr float Duration = 1.1f;

// The keys of one animation, bone after bone.
struct FlatAnimation {
    struct Track {
        uint32_t first, count;
    };
    std::vector<float> times;
    std::vector<Quaternion> rotations;
    std::vector<Track> tracks;
    std::vector<Vector> offsets;
};

struct Object final : AnimatedObject {
    float GetMotionParameter(uint32_t) const override { return 0; }
    bool SetMotionParameter(uint32_t, uint32_t, float, float) override { return true; }
    SliderState* GetSliderState(uint32_t) override { return nullptr; }
};

struct Crowd {
    SetupData setup;
    std::vector<RefHandle<AnimData>> animations;
    std::vector<FlatAnimation> flat;
    std::vector<AnimTransform> transforms, flatTransforms;
    std::vector<float> weights, flatWeights;
    std::vector<AnimBlender> blenders;
    Object object;
    MotionContext context{object};

    Crowd() : transforms(Figures * Bones), flatTransforms(transforms), weights(Figures * Bones), flatWeights(weights) {
        for (uint32_t i = 0; i < Bones; i++)
            setup.hierarchy.push_back({static_cast<int32_t>(i) - 1, i});
        for (uint32_t i = 0; i < Animations; i++)
            AddAnimation();
        blenders.resize(Figures);
        for (AnimBlender& each : blenders)
            each.Setup(std::vector<uint32_t>{0}, Bones);
    }

    // Bones turn by a dozen keys at uneven times, and stay where they are.
    void AddAnimation() {
        FlatAnimation& made = flat.emplace_back();
        auto animator = std::make_unique<KeyframeAnimator>();
        animator->duration = Duration;
        std::vector<BoneKeys> bones(Bones);
        for (BoneKeys& bone : bones) {
            const auto count = static_cast<uint32_t>(RandomInt(8, 16));
            AnimAssetKey key;
            key.transform.origin = {RandomFloat(-1, 1), 0, 0.3f};
            key.weight = 1;
            bone.Add(key);
            bone.rotation.clear();
            made.tracks.push_back({static_cast<uint32_t>(made.times.size()), count});
            made.offsets.push_back(key.transform.origin);
            for (uint32_t i = 0; i < count; i++) {
                const float place = static_cast<float>(i) + (i ? RandomFloat(-0.3f, 0.3f) : 0);
                key.time = Duration * place / static_cast<float>(count);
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

    static float PhaseOf(uint32_t frame, uint32_t figure) {
        return static_cast<float>(frame) * 0.015f + static_cast<float>(figure) * 0.37f;
    }

    void Blend(uint32_t frame) {
        for (uint32_t i = 0; i < Figures; i++) {
            AnimBlender& blender = blenders[i];
            blender.BeginFrame();
            for (uint32_t k = 0; k < Playing; k++)
                blender.AddToLayer(context, 0, Weights[k], PhaseOf(frame, i), *animations[(i + k) % Animations]);
            PoseSum pose{{&transforms[i * Bones], Bones}, {&weights[i * Bones], Bones}, setup};
            pose.Clear();
            blender.Evaluate(object, pose);
        }
    }

    void BlendFlat(uint32_t frame) {
        std::fill(flatTransforms.begin(), flatTransforms.end(), AnimTransform{{{}, {}, {0, 0, 0, 0}}});
        std::fill(flatWeights.begin(), flatWeights.end(), 0.0f);
        for (uint32_t i = 0; i < Figures; i++) {
            const float phase = PhaseOf(frame, i);
            const float time = (phase - std::floor(phase)) * Duration;
            for (uint32_t k = 0; k < Playing; k++) {
                const FlatAnimation& animation = flat[(i + k) % Animations];
                for (uint32_t bone = 0; bone < Bones; bone++) {
                    const FlatAnimation::Track track = animation.tracks[bone];
                    const float* const times = &animation.times[track.first];
                    const auto next = static_cast<uint32_t>(std::upper_bound(times, times + track.count, time) - times);
                    const Quaternion* const rotations = &animation.rotations[track.first];
                    AnimTransform moved{{animation.offsets[bone], {1, 1, 1}, rotations[next - 1]}};
                    if (next < track.count) {
                        moved.rotation = Quaternion::Slerp(rotations[next - 1], rotations[next],
                                                           (time - times[next - 1]) / (times[next] - times[next - 1]));
                    }
                    flatTransforms[i * Bones + bone].AddScaled(moved, Weights[k]);
                    flatWeights[i * Bones + bone] += Weights[k];
                }
            }
        }
    }

    bool IsSame() const {
        for (size_t i = 0; i < transforms.size(); i++) {
            const Quaternion &a = transforms[i].rotation, &b = flatTransforms[i].rotation;
            if (std::fabs(a.w - b.w) > 0.001f || std::fabs(a.x - b.x) > 0.001f ||
                (transforms[i].origin - flatTransforms[i].origin).Length() > 0.001f ||
                std::fabs(weights[i] - flatWeights[i]) > 0.001f) {
                return false;
            }
        }
        return true;
    }
};

}  // namespace

int main() {
    Crowd crowd;
    crowd.Blend(0);
    crowd.BlendFlat(0);
    if (!crowd.IsSame()) {
        std::printf("the poses differ\n");
        return 1;
    }
    size_t taken = 0;
    bench::Compare(
        "200 figures, 3 animations, 20 frames",
        [&] {
            const size_t before = bench::allocations;
            for (uint32_t frame = 0; frame < Frames; frame++)
                crowd.Blend(frame);
            taken = bench::allocations - before;
        },
        [&] {
            for (uint32_t frame = 0; frame < Frames; frame++)
                crowd.BlendFlat(frame);
        },
        15);
    std::printf("pieces of memory taken in %u frames: %zu\n", Frames, taken);
    return taken == 0 ? 0 : 1;
}
