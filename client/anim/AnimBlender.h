#pragma once

// One pose out of all that plays. Once a frame its owner empties the layers, adds what plays to them, and asks for the
// pose:
//
//     blender.BeginFrame();
//     blender.AddToLayer(context, layer, weight, phase, animation);
//     pose.Clear();
//     blender.Evaluate(object, pose);
//
// The highest layer comes first. One that fills gives each part only the weight that is still missing there; one that
// adds goes on top of whatever there is. What comes out are sums: who draws the pose divides by the weights
// (SkeletonPose.h).

#include "client/anim/AnimData.h"
#include "core/HashTable.h"

class AnimBlender {
public:
    enum class Mode : uint32_t { Fill = 0, Add = 1 };  // any other number adds, too

    // The modes stand in the reverse order of the layers. As many layers and parts as before keep what plays.
    void Setup(std::span<const uint32_t> reversedModes, uint32_t newPartCount);
    uint32_t BeginFrame();
    // A layer that is not there has no place for it.
    void AddToLayer(const MotionContext& context, uint32_t layer, float weight, float phase, AnimData& animation);
    // Onto an empty pose.
    void Evaluate(const AnimatedObject& object, PoseSum& pose);

    // Layers whose weights follow a motion parameter, by the parameter's id.
    HashTable<uint32_t, uint32_t> parameterLayers{32};

private:
    struct Item {
        AnimData* animation;
        float weight;
        const MotionContext* context;
        float phase;
    };
    struct Layer {
        std::vector<Item> items;
        float weight = 1;
        Mode mode = Mode::Fill;
    };
    // Poses on their way into the whole. They grow, and keep their memory.
    struct Scratch {
        std::vector<AnimTransform> transforms;
        std::vector<float> weights;

        PoseSum Take(const PoseSum& like);
    };

    void EvaluateLayer(const Layer& layer, PoseSum& pose);
    void FillWith(const Item& item, float weight, PoseSum& pose);
    static void FillRest(const PoseSum& added, PoseSum& pose);

    std::vector<Layer> layers;
    uint32_t partCount = 0;
    Scratch ofLayer, ofItem;
};
