/*
 * Works out where a foot's joint is at a part of a movement, and how the foot is turned. At splits
 * the cycle into a stretch on the ground, for which SpotAt moves the spot against the body, and a
 * swing that joins the two ends of that stretch; then it tilts the foot by TiltAt about toes or
 * heel. A movement that does not go round has no swing, only a weight that fades.
 */
#include "tools/datamaker/kinds/anim/FootPath.h"

#include <algorithm>
#include <cmath>

#include "tools/datamaker/kinds/meshes/ShapeText.h"

namespace {

constexpr float HeelLength = 0.05f;  // behind the joint
constexpr float FadeTime = 0.1f;     // of a movement that does not go round

Quaternion Turned(const Vector& axis, float degrees) {
    Quaternion turn;
    turn.SetAxisAngle(axis, degrees * RadiansPerDegree);
    return turn;
}

float Eased(float part) {
    part = std::clamp(part, 0.0f, 1.0f);
    return part * part * (3 - 2 * part);
}

}  // namespace

// Keeps the address of the bone, so the skeleton has to outlive the path and its copies.
FootPath::FootPath(const PFileNode& node, const Skeleton::Bone& foot, const GroundMotion& motion)
    : bone(&foot), ground(motion) {
    ShapeText text(node);
    down = text.Number(0, 0);
    up = text.Number(1, down + 1);
    if (!(up > down) || up > down + 1) node.ReportError("a foot comes down before it leaves, and once in a cycle");
    lift = text.Value("lift", 0.06f);
    heel = text.Value("heel", 0);
    toes = text.Value("toes", 0);
    place = foot.joint + text.Point("at", {});
    text.TellUnknown();
}

FootPath FootPath::OnOtherSide(const Skeleton::Bone& foot, float later) const {
    FootPath other = *this;
    other.bone = &foot;
    other.down += later;
    other.up += later;
    other.place.x = -place.x;
    return other;
}

Vector FootPath::SpotAt(float seconds, Quaternion& rotation) const {
    // Seconds are negative before the body is nearest: at 1.4 ahead a second and no turning, -0.3
    // puts the spot 0.42 ahead of its place and 0.3 puts it 0.42 behind.
    const float turned = ground.clockwise * seconds;
    rotation = Turned({0, 0, 1}, turned);
    // The body goes along an arc, whose chord points halfway.
    const Vector way = Turned({0, 0, 1}, -turned / 2).Rotate(ground.speed * seconds);
    return rotation.Rotate(place - way);
}

float FootPath::TiltAt(float grounded, float swung) const {
    // With heel 20 and toes 35 the foot lands at 20, is flat from 0.2 to 0.55 of its time on the
    // ground and leaves at -35, which is where the swing begins.
    if (swung > 0) return -toes + (heel + toes) * Eased(swung);
    return heel * (1 - Eased(grounded / 0.2f)) - toes * Eased((grounded - 0.55f) / 0.45f);
}

FootPath::Step FootPath::At(float time) const {
    const float length = up - down;
    float since = time - down;
    Step step;
    if (ground.goesRound) {
        since -= std::floor(since);
    } else {
        // Negative while the foot is down, which gives the full weight; 0.05 outside gives a half,
        // and 0.1 none.
        const float outside = std::max(-since, since - length);
        step.weight = 1 - Eased(outside / FadeTime);
        since = std::clamp(since, 0.0f, length);
    }

    const float half = length * ground.seconds / 2;
    const float swung = since > length && length < 1 ? (since - length) / (1 - length) : 0;
    Quaternion turn;
    if (swung == 0) {
        step.joint = SpotAt(since * ground.seconds - half, turn);
    } else {
        // It leaves as the ground goes, and comes down so, too, but not as fast.
        Quaternion leftTurn, nextTurn;
        const Vector left = SpotAt(half, leftTurn), next = SpotAt(-half, nextTurn);
        const Vector slope = -ground.speed * (0.5f * (1 - length) * ground.seconds);
        const float back = 1 - swung;
        step.joint = left * (back * back * (1 + 2 * swung)) + next * (swung * swung * (3 - 2 * swung)) +
                     slope * (swung * back * back - swung * swung * back);
        turn = Quaternion::Slerp(leftTurn, nextTurn, Eased(swung));
        // The sine is squared below, so the lift begins and ends without a jerk; the power puts
        // its top at about 0.42 of the swing.
        const float high = std::sin(3.1415927f * std::pow(swung, 0.8f));
        step.joint.z += lift * high * high;
    }

    // About the toes or the heel, whichever is on the ground.
    const float tilt = TiltAt(since / length, swung);
    const Quaternion tilted = Turned({1, 0, 0}, tilt);
    const float ahead = tilt < 0 ? std::max(bone->end.y - bone->joint.y, 0.0f) : -HeelLength;
    // From the point on the ground to the joint. Without a tilt the correction is nothing, so
    // changing between heel and toes makes no jump.
    const Vector fromPivot{0, -ahead, bone->joint.z};
    step.joint += turn.Rotate(tilted.Rotate(fromPivot) - fromPivot);
    step.rotation = Quaternion::Multiply(turn, tilted);
    return step;
}
