#pragma once

// A pose that is being added up. Each part of a setup has the sum of the transforms that animations gave it, each by
// its weight, and the sum of these weights. Nobody divides one by the other before all have been added.

#include <algorithm>
#include <span>

#include "client/render/meshes/SetupData.h"

struct PoseSum {
    std::span<AnimTransform> transforms;
    std::span<float> weights;  // as many
    const SetupData& setup;

    uint32_t PartCount() const { return static_cast<uint32_t>(transforms.size()); }
    bool IsRoot(uint32_t part) const {
        return part >= setup.hierarchy.size() || setup.hierarchy[part].parent == SetupData::Joint::NoParent;
    }
    void Clear() {
        std::ranges::fill(transforms, AnimTransform{{{}, {}, {0, 0, 0, 0}}});
        std::ranges::fill(weights, 0.0f);
    }
    void Add(size_t part, const AnimTransform& transform, float weight) {
        transforms[part].AddScaled(transform, weight);
        weights[part] += weight;
    }
    // Of a part of another sum, by a factor; it has its own weight here.
    void AddFrom(const PoseSum& other, size_t part, float factor, float weight) {
        transforms[part].AddScaled(other.transforms[part], factor);
        weights[part] += weight;
    }
};
