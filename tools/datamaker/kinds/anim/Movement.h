#pragma once

// A movement as its text tells it (tools/datamaker/ANIMATIONS.md): what the feet do, how some bones turn, and from that
// where every bone stands at any moment.
//
// A pose is made in three steps. First each bone turns with the one that it hangs on, and by itself. Then the body
// sinks until the legs reach their feet. Last, the bones that have a place to be, feet on the ground and hands that
// reach for something, go there, and the two above bend for it.

#include <optional>

#include "tools/datamaker/kinds/anim/Curve.h"
#include "tools/datamaker/kinds/anim/FootPath.h"

class Movement {
public:
    // What is wrong is told at the document's nodes.
    Movement(const Skeleton& ofFigure, PFileNode& document);

    float Seconds() const { return ground.seconds; }
    const std::vector<float>& Weights() const { return weights; }  // of the bones
    // Each bone among those of its parent.
    std::vector<AnimTransform> PoseAt(float time);
    // Legs that were too short for a pose.
    void TellStretched() const;

private:
    struct BoneWords {
        const PFileNode* node = nullptr;  // null when nothing is told of it
        Curve turn, move, reach;
        Vector spin;  // degrees in a cycle, beside its turns
        float steady = 0;
        float late = 0;
        std::optional<FootPath> foot;
        float tooFar = 0;  // metres that its limb was too short
    };
    // A bone in the figure's axes.
    struct Placed {
        Vector joint;
        Quaternion rotation;
    };
    struct Goal {
        Vector joint;
        Quaternion rotation;
        float weight;
    };

    void ReadOnly(const PFileNode& node);
    void ReadFeet(const PFileNode& node);
    void ReadBone(PFileNode& node);
    bool GoesRound() const { return ground.goesRound; }

    // What is told of the bone, or of the one on the other side.
    const BoneWords* WordsOf(uint32_t bone, bool& isMirrored) const;
    Vector ValueOf(uint32_t bone, Curve BoneWords::*curve, float time) const;
    static Vector AnglesOf(const BoneWords& told, float time) { return told.turn.At(time) + told.spin * time; }
    Quaternion TurnOf(uint32_t bone, float time) const;
    std::optional<Goal> GoalOf(uint32_t bone, float time) const;

    void Place(std::vector<AnimTransform>& pose, float time, std::vector<Placed>& placed) const;
    // The bone at which the limb of a foot or hand begins; none for one that hangs on too few others.
    std::optional<uint32_t> LimbOf(uint32_t end, float& length) const;
    // How far the body is too high for its feet.
    float SinkAt(float time, const std::vector<Placed>& placed) const;
    void Reach(uint32_t bone, const Goal& goal, std::vector<AnimTransform>& pose, const std::vector<Placed>& placed);

    const Skeleton& skeleton;
    const std::vector<Skeleton::Bone>& bones;
    GroundMotion ground;
    float otherSideLater = 0.5f;
    std::vector<BoneWords> words;
    std::vector<float> weights;
};
