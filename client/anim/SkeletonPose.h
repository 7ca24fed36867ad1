#pragma once

// The bones of one figure as they stand now: each among those of its parent, and all of them in the axes of the figure.
//
//     SkeletonPose pose;
//     pose.SetSetup(setup);
//     PoseSum sum = pose.BeginBlend();
//     blender.Evaluate(object, sum);
//     pose.EndBlend(placement);
//     device.SetCurrentDrawId({frame, pose.SkinMatrices().data(), pose.Count()});

#include "client/anim/PoseSum.h"

class SkeletonPose {
public:
    // In its placement 0, or at rest when there is none. Null takes the setup out.
    void SetSetup(RefHandle<SetupData> newSetup);
    const SetupData* Setup() const { return setup.Get(); }
    uint32_t Count() const { return static_cast<uint32_t>(transforms.size()); }

    // An empty sum, to which animations are added.
    PoseSum BeginBlend();
    // Makes transforms of the sums. Parts that nobody has moved stand as the placement has them.
    void EndBlend(uint32_t placement);
    // False when the setup has no such placement.
    bool SetPlacement(uint32_t placement);

    // Where each part stands among the axes of the figure.
    const std::vector<AnimTransform>& Places() const;
    // For vertices that follow bones: from where they are at rest to where they are now.
    const std::vector<Matrix4>& SkinMatrices() const;
    // The same, but what hangs on that part shrinks to its joint.
    std::vector<Matrix4> SkinMatricesWithout(uint32_t part) const;

private:
    void Forget() { hasPlaces = hasMatrices = false; }

    RefHandle<SetupData> setup;
    std::vector<AnimTransform> transforms;
    std::vector<float> weights;
    // Worked out when somebody asks: a skin needs no places, and what is stiff no matrices.
    mutable std::vector<AnimTransform> places;
    mutable std::vector<Matrix4> skinMatrices;
    mutable bool hasPlaces = false, hasMatrices = false;
};
