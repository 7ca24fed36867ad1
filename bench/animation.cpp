// 200 figures of 60 bones that walk, run and look around at once, a frame each. The peer is a straight loop over flat
// arrays that does the same sums: it finds the keys, goes between them, and adds what they give by its weight.

#include "bench/Allocations.h"
#include "bench/Bench.h"
#include "bench/Movements.h"
#include "client/anim/AnimBlender.h"

namespace {

constexpr uint32_t Figures = 200, Bones = 60, Animations = 12, Playing = 3, Frames = 20;
// They add up to 1.
constexpr float Weights[Playing] = {0.5f, 0.3f, 0.2f};
constexpr float Duration = 1.1f;

// Reports 0 for each motion parameter and has no sliders, so the poses vary by weight and phase
// alone.
struct Object final : AnimatedObject {
    float GetMotionParameter(uint32_t) const override { return 0; }
    bool SetMotionParameter(uint32_t, uint32_t, float, float) override { return true; }
    SliderState* GetSliderState(uint32_t) override { return nullptr; }
};

struct Crowd {
    SetupData setup;
    const bench::Movements movements{Animations, Bones, Duration};
    std::vector<AnimTransform> transforms, flatTransforms;
    std::vector<float> weights, flatWeights;
    std::vector<AnimBlender> blenders;
    Object object;
    MotionContext context{object};

    // Members are made in the order of their declaration, so `transforms` and `weights` exist
    // before the flat ones copy them for their size.
    Crowd() : transforms(Figures * Bones), flatTransforms(transforms), weights(Figures * Bones), flatWeights(weights) {
        // Each bone hangs on the one before it, and bone 0 has -1 for no parent.
        for (uint32_t i = 0; i < Bones; i++)
            setup.hierarchy.push_back({static_cast<int32_t>(i) - 1, i});
        blenders.resize(Figures);
        for (AnimBlender& each : blenders)
            each.Setup(std::vector<uint32_t>{0}, Bones);
    }

    // Counts in rounds of an animation, of which only the fraction matters. Figure 3 in frame 10
    // has 0.15 + 1.11 = 1.26, so it is 0.26 of the way through, or at 0.286 of 1.1 seconds.
    static float PhaseOf(uint32_t frame, uint32_t figure) {
        return static_cast<float>(frame) * 0.015f + static_cast<float>(figure) * 0.37f;
    }

    void Blend(uint32_t frame) {
        for (uint32_t i = 0; i < Figures; i++) {
            AnimBlender& blender = blenders[i];
            blender.BeginFrame();
            for (uint32_t k = 0; k < Playing; k++)
                blender.AddToLayer(context, 0, Weights[k], PhaseOf(frame, i),
                                   *movements.animations[(i + k) % Animations]);
            // The pose is a view of this figure's stretch of the shared arrays, which still hold
            // the last frame until they are cleared.
            PoseSum pose{{&transforms[i * Bones], Bones}, {&weights[i * Bones], Bones}, setup};
            pose.Clear();
            blender.Evaluate(object, pose);
        }
    }

    void BlendFlat(uint32_t frame) {
        // Turns are summed, so they start from all zeros. The identity would add its own w of 1 to
        // the sum.
        std::fill(flatTransforms.begin(), flatTransforms.end(), AnimTransform{{{}, {}, {0, 0, 0, 0}}});
        std::fill(flatWeights.begin(), flatWeights.end(), 0.0f);
        for (uint32_t i = 0; i < Figures; i++) {
            const float phase = PhaseOf(frame, i);
            const float time = (phase - std::floor(phase)) * Duration;
            for (uint32_t k = 0; k < Playing; k++) {
                // Neighbouring figures share animations but at other phases and weights. Figure 11
                // plays 11, 0 and 1.
                movements.flat[(i + k) % Animations].AddTo(&flatTransforms[i * Bones], &flatWeights[i * Bones], time,
                                                           Weights[k]);
            }
        }
    }

    bool IsSame() const {
        for (size_t i = 0; i < transforms.size(); i++) {
            // Numbers are compared, not rotations: a turn and its negative mean the same but would
            // count as different, so both sides must sum with the same signs.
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
    // The speeds only mean something if both sides give the same pose, so one frame is checked
    // before the clock starts.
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
            // Each run overwrites the count, so the one that remains is from the last round, after
            // earlier rounds have let buffers grow to their size.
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
    // The exit code tells of memory taken, not of speed.
    return taken == 0 ? 0 : 1;
}
