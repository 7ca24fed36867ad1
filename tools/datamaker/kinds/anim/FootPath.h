#pragma once

// Where a foot goes: on the ground it stays on its spot, which the body leaves behind; then it swings to the next one.
// It comes down on its heel and leaves by its toes, which stay where they are meanwhile.
//
//     LeftFoot [ 0 0.62  lift [ 0.07 ]  heel [ 20 ]  toes [ 35 ]  at [ 0 0 0 ] ]

#include "core/math/Quaternion.h"
#include "tools/datamaker/kinds/meshes/Skeleton.h"

// How a body goes over the ground.
struct GroundMotion {
    Vector speed;         // to the right and ahead
    float clockwise = 0;  // degrees a second
    float seconds = 1;    // that the movement takes
    bool goesRound = true;
};

class FootPath {
public:
    FootPath(const PFileNode& node, const Skeleton::Bone& foot, const GroundMotion& motion);
    // The other foot's, which does the same at another time.
    FootPath OnOtherSide(const Skeleton::Bone& foot, float later) const;

    struct Step {
        Vector joint;
        Quaternion rotation;  // in the figure's axes
        float weight = 1;     // how much the foot is led at all
    };
    Step At(float time) const;

private:
    // A spot on the ground, so many seconds after the body was nearest, and how the foot is turned there.
    Vector SpotAt(float seconds, Quaternion& rotation) const;
    // Degrees by which its toes are up.
    float TiltAt(float grounded, float swung) const;

    const Skeleton::Bone* bone;
    GroundMotion ground;
    float down, up;
    float lift, heel, toes;
    Vector place;
};
