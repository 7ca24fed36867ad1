/*
 * Mixes what plays in each layer into one pose of weighted sums. Layers are taken from the highest
 * index down, and each item counts by its own weight times its layer's. The first layer with items
 * writes straight into the pose; a filling one after it goes through a scratch pose, so that it
 * only tops up what parts still lack. Items hold bare pointers, so contexts and animations must
 * live from AddToLayer until Evaluate is done.
 */
#include "client/anim/AnimBlender.h"

#include "client/anim/KeyframeAnimator.h"

// The pose returned points into this scratch, so the next Take overwrites it. FillWith needs a
// scratch of its own because the pose it adds to may be the one that Evaluate took from ofLayer.
PoseSum AnimBlender::Scratch::Take(const PoseSum& like) {
    const uint32_t count = like.PartCount();
    if (transforms.size() < count) {
        transforms.resize(count);
        weights.resize(count);
    }
    PoseSum pose{{transforms.data(), count}, {weights.data(), count}, like.setup};
    pose.Clear();
    return pose;
}

void AnimBlender::Setup(std::span<const uint32_t> reversedModes, uint32_t newPartCount) {
    if (layers.size() != reversedModes.size() || partCount != newPartCount) layers.assign(reversedModes.size(), {});
    // With three layers, reversedModes[0] goes to layers[2].
    for (size_t i = 0; i < layers.size(); i++)
        layers[layers.size() - 1 - i].mode = reversedModes[i] ? Mode::Add : Mode::Fill;
    partCount = newPartCount;
}

uint32_t AnimBlender::BeginFrame() {
    for (Layer& layer : layers) {
        layer.items.clear();
        // Evaluate sets only the weights of layers that follow a parameter; the others count on
        // this 1.
        layer.weight = 1;
    }
    return static_cast<uint32_t>(layers.size());
}

void AnimBlender::AddToLayer(const MotionContext& context, uint32_t layer, float weight, float phase,
                             AnimData& animation) {
    if (layer < layers.size()) layers[layer].items.push_back({&animation, weight, &context, phase});
}

void AnimBlender::Evaluate(const AnimatedObject& object, PoseSum& pose) {
    for (const auto& [next, parameter, layer] : parameterLayers) {
        if (layer < layers.size()) layers[layer].weight = object.GetMotionParameter(parameter);
    }
    bool isEmpty = true;
    for (size_t i = layers.size(); i-- > 0;) {
        const Layer& layer = layers[i];
        if (layer.items.empty()) continue;
        // The exchange runs only for a filling layer. An adding one clears isEmpty in the branch,
        // so a filling layer below it tops up rather than writes over.
        if (layer.mode != Mode::Fill || std::exchange(isEmpty, false)) {
            EvaluateLayer(layer, pose);
            isEmpty = false;
        } else {
            PoseSum own = ofLayer.Take(pose);
            EvaluateLayer(layer, own);
            FillRest(own, pose);
        }
    }
}

// Each part takes what its weight still lacks.
void AnimBlender::FillRest(const PoseSum& added, PoseSum& pose) {
    for (uint32_t part = 0; part < pose.PartCount(); part++) {
        const float has = pose.weights[part], offered = added.weights[part];
        if (has >= 1 || offered == 0) continue;
        if (has == 0) {
            pose.transforms[part] = added.transforms[part];
            pose.weights[part] = offered;
        } else if (const float rest = 1 - has; rest > offered) {
            pose.AddFrom(added, part, 1, offered);
        } else {
            // A part that has 0.75 and is offered 0.5 lacks 0.25: it takes the transform at 0.25 /
            // 0.5, that is by half, and ends at a weight of 1.
            pose.AddFrom(added, part, rest / offered, rest);
        }
    }
}

void AnimBlender::EvaluateLayer(const Layer& layer, PoseSum& pose) {
    float sum = 0;
    for (const Item& item : layer.items) {
        const float weight = layer.weight * item.weight;
        if (layer.mode == Mode::Fill) {
            FillWith(item, weight, pose);
        } else {
            item.animation->Evaluate(*item.context, weight, item.phase, pose);
        }
        sum += weight;
    }
    // Two filling items at 1 and 0.5 sum to 1.5, so a part that both give in full is brought back
    // from 1.5 to 1. A sum below 1 stays, and leaves room for lower layers.
    if (sum <= 1) return;
    for (uint32_t part = 0; part < pose.PartCount(); part++) {
        pose.transforms[part].Scale(1 / sum);
        pose.weights[part] *= 1 / sum;
    }
}

// While the standing motion plays, a part that an animation gives by half counts by half. Else it counts in full.
void AnimBlender::FillWith(const Item& item, float weight, PoseSum& pose) {
    if (weight == 0) return;
    // Most animations are nothing but keys, and need no pose on the way.
    const DBAnimator* const animator = item.animation->animator.get();
    if (animator && animator->GetTypeId() == KeyframeAnimator::TypeId) {
        static_cast<const KeyframeAnimator*>(animator)->Fill(weight, item.phase, item.context->hasMotion1, pose);
        return;
    }
    PoseSum own = ofItem.Take(pose);
    // Asked at full weight, so that own.weights tell how far the animation itself gives each part.
    item.animation->Evaluate(*item.context, 1, item.phase, own);
    for (uint32_t part = 0; part < pose.PartCount(); part++) {
        const float has = own.weights[part];
        if (has == 0) continue;
        // For a weight of 0.5 and a part given by 0.25, the first way adds the transform by 0.5
        // and a weight of 0.125, the second the transform by 2 and a weight of 0.5.
        if (item.context->hasMotion1) {
            pose.AddFrom(own, part, weight, weight * has);
        } else {
            pose.AddFrom(own, part, weight / has, weight);
        }
    }
}
