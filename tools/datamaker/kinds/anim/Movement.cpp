/*
 * Turns the text of a movement into curves and foot paths for its bones, and works out poses from
 * them. The constructor reads the text once; a right bone without words of its own borrows those
 * of the left one, mirrored and shifted in time. PoseAt keeps two lists: the pose, relative to
 * parents, and the placed bones in the figure's axes, which go stale whenever the pose changes.
 * Parents have to stand before their children in the skeleton's list, as single passes rely on it.
 * TellStretched reports what earlier calls of PoseAt have noted.
 */
#include "tools/datamaker/kinds/anim/Movement.h"

#include <algorithm>
#include <cmath>

#include "tools/datamaker/kinds/meshes/ShapeText.h"

namespace {

constexpr float Straight = 0.997f;  // a leg is never quite stretched, or its knee would jump
constexpr float SoftSink = 0.008f;  // metres within which the body begins to sink
// Metres; a limb that falls short by less is not worth a warning.
constexpr float TellableGap = 0.01f;
constexpr float ShortestBone = 0.01f;  // that bends

// The same turn as seen in a mirror that swaps left and right (x). The part about x stays and
// those about y and z change sign, so 30 degrees about z become -30.
Quaternion Mirrored(const Quaternion& rotation) {
    return {rotation.w, rotation.x, -rotation.y, -rotation.z};
}

// For one who looks along a bone, and whose head points along the hinge about which the limb bends.
Quaternion LimbAxes(const Vector& along, const Vector& hinge) {
    Axes axes;
    (void)axes.SetFacing(along, hinge);
    return Quaternion::FromAxes(axes);
}

// Three angles, by the way in which the bone points at rest.
Quaternion TurnAbout(const Skeleton::Bone& bone, const Vector& degrees) {
    const Vector way = bone.end - bone.joint;
    const float x = std::fabs(way.x), y = std::fabs(way.y), z = std::fabs(way.z);
    Vector swing, twist;
    // The factor favours the vertical for slanting bones: (0.5, 0, 0.45) counts as upright, since
    // 0.45 is more than 0.8 * 0.5.
    if (z >= 0.8f * std::max(x, y)) {
        // The sign lets the same angle carry the bone's far end to the same side, whether it
        // points up or down. The other two cases do likewise for their own axes.
        const float up = way.z < 0 ? -1.0f : 1.0f;
        swing = {-degrees.x * up, degrees.y * up, 0};
        twist = {0, 0, -degrees.z};
    } else if (y >= x) {
        const float ahead = way.y < 0 ? -1.0f : 1.0f;
        swing = {degrees.x * ahead, 0, -degrees.y * ahead};
        twist = {0, degrees.z, 0};
    } else {
        const float right = way.x < 0 ? -1.0f : 1.0f;
        swing = {0, -degrees.y * right, degrees.x * right};
        twist = {degrees.z, 0, 0};
    }
    // Turns do not commute: with twist and swing exchanged, bones that have both would stand
    // differently.
    Quaternion turn;
    turn.RotateByVector(twist * RadiansPerDegree);
    turn.RotateByVector(swing * RadiansPerDegree);
    return turn;
}

}  // namespace

// --- reading --------------------------------------------------------------------------------------------------------

Movement::Movement(const Skeleton& ofFigure, PFileNode& document)
    : skeleton(ofFigure), bones(ofFigure.Bones()), words(bones.size()), weights(bones.size(), 1) {
    const auto numberOf = [&](const char* keyword, uint32_t index, float otherwise) {
        const PFileNode* const node = document.FindChild(keyword);
        return node ? ShapeText(*node).Number(index, otherwise) : otherwise;
    };
    // This and the ground's values have to be known before the loop below, because the curves and
    // foot paths take them as they are read.
    ground.goesRound = !document.FindChild("once");
    ground.seconds = numberOf("seconds", 0, 0);
    // Put as a negation, so that a value that is not a number is refused, too. Reading goes on
    // after the error.
    if (!(ground.seconds > 0 && ground.seconds < 600)) document.ReportError("a movement takes some seconds");
    // The text tells the way ahead first and the way to the side second: 1.4 0.2 30 gives a speed
    // of (0.2, 1.4, 0) and 30 clockwise.
    ground.speed = {numberOf("ground", 1, 0), numberOf("ground", 0, 0), 0};
    ground.clockwise = numberOf("ground", 2, 0);
    // Without this word the right side is half a cycle apart from the left. ReadFeet hands the
    // value on, so it is settled first.
    if (document.FindChild("together")) otherSideLater = 0;

    for (const RefHandle<PFileNode>& node : document.Children()) {
        constexpr const char* known[] = {"figure", "like", "seconds", "ground", "once", "together"};
        // These are no bones; without the skip they would end up in ReadBone.
        if (std::ranges::any_of(known, [&](const char* word) { return node->ValueIs(word); })) continue;
        if (node->ValueIs("only")) {
            ReadOnly(*node);
        } else if (node->ValueIs("feet")) {
            ReadFeet(*node);
        } else {
            ReadBone(*node);
        }
    }
}

// "RightArm Head [ 0.5 ]"
void Movement::ReadOnly(const PFileNode& node) {
    // -1 stands for untold, as 0 is a weight that may be told to leave out a bone below one that
    // takes part.
    std::vector<float> told(bones.size(), -1);
    for (const RefHandle<PFileNode>& child : node.Children()) {
        const Skeleton::Bone* const bone = skeleton.Find(*child);
        if (bone) told[skeleton.IndexOf(*bone)] = ShapeText(*child).Number(0, 1);
    }
    // A bone without a weight takes that of its parent, and a root takes 0. With Head [ 0.5 ] all
    // that hangs on the head gets 0.5, too. The parent's weight has to be final by then, or its
    // initial 1 would be handed down.
    for (uint32_t i = 0; i < bones.size(); i++) {
        const float before = bones[i].parent >= 0 ? weights[static_cast<size_t>(bones[i].parent)] : 0;
        weights[i] = told[i] >= 0 ? told[i] : before;
    }
}

void Movement::ReadFeet(const PFileNode& node) {
    for (const RefHandle<PFileNode>& child : node.Children()) {
        const Skeleton::Bone* const foot = skeleton.Find(*child);
        if (!foot) continue;
        BoneWords& own = words[skeleton.IndexOf(*foot)];
        own.foot.emplace(*child, *foot, ground);
        // Keeps the node that ReadBone may have set; ReadBone itself overwrites this one. So
        // warnings point to the bone's own entry, whichever comes first.
        own.node = own.node ? own.node : child.Get();
    }
    // Runs after all feet are read, so that a right foot with a path of its own keeps it, wherever
    // it stands in the text. Paths are not copied from right to left.
    for (uint32_t i = 0; i < bones.size(); i++) {
        const uint32_t left = bones[i].other;
        if (bones[i].isRight && !words[i].foot && words[left].foot)
            words[i].foot = words[left].foot->OnOtherSide(bones[i], otherSideLater);
    }
}

void Movement::ReadBone(PFileNode& node) {
    const Skeleton::Bone* const bone = skeleton.Find(node);
    if (!bone) return;
    BoneWords& own = words[skeleton.IndexOf(*bone)];
    own.node = &node;
    for (const RefHandle<PFileNode>& child : node.Children()) {
        if (child->ValueIs("turn")) {
            own.turn.Read(*child, GoesRound());
        } else if (child->ValueIs("move")) {
            own.move.Read(*child, GoesRound());
        } else if (child->ValueIs("reach")) {
            own.reach.Read(*child, GoesRound());
        } else if (child->ValueIs("spin")) {
            (void)own.spin.ReadFromNode(*child);
        } else if (child->ValueIs("steady")) {
            own.steady = ShapeText(*child).Number(0, 1);
        } else if (child->ValueIs("late")) {
            own.late = ShapeText(*child).Number(0, 0);
        } else {
            child->ReportError("\"%s\" has no meaning here", child->GetString());
        }
    }
}

// --- the body -------------------------------------------------------------------------------------------------------

const Movement::BoneWords* Movement::WordsOf(uint32_t bone, bool& isMirrored) const {
    // A delay or a foot path by itself does not count as told here, so such a right bone still
    // borrows the turns of the left one.
    const auto isTold = [](const BoneWords& each) {
        return each.turn.IsTold() || each.move.IsTold() || each.reach.IsTold() || each.steady > 0 ||
               each.spin != Vector::Zero;
    };
    isMirrored = !isTold(words[bone]) && bones[bone].isRight;
    const BoneWords& told = words[isMirrored ? bones[bone].other : bone];
    return isTold(told) ? &told : nullptr;
}

// Times count in cycles. With a delay of 0.1, at 0.3 the left bone shows its curve at 0.2, and a
// right one that borrows it shows 0.7 with x negated.
Vector Movement::ValueOf(uint32_t bone, Curve BoneWords::*curve, float time) const {
    bool isMirrored;
    const BoneWords* const told = WordsOf(bone, isMirrored);
    if (!told) return {};
    const Vector value = (told->*curve).At(time - told->late + (isMirrored ? otherSideLater : 0));
    return isMirrored ? Vector{-value.x, value.y, value.z} : value;
}

// For a borrowed turn the angles are applied to the left bone as it points at rest, and the
// finished turn is mirrored. Mirroring the angles instead would go wrong, as their meaning depends
// on the bone's direction.
Quaternion Movement::TurnOf(uint32_t bone, float time) const {
    bool isMirrored;
    const BoneWords* const told = WordsOf(bone, isMirrored);
    if (!told) return {};
    if (!isMirrored) return TurnAbout(bones[bone], AnglesOf(*told, time - told->late));
    const uint32_t other = bones[bone].other;
    return Mirrored(TurnAbout(bones[other], AnglesOf(*told, time - told->late + otherSideLater)));
}

// Goes from parents to children and fills in where each bone stands. It may run again and again on
// one pose: steady bones are worked out from their curves, not from their last rotation, so
// nothing adds up.
void Movement::Place(std::vector<AnimTransform>& pose, float time, std::vector<Placed>& placed) const {
    for (uint32_t i = 0; i < bones.size(); i++) {
        const int32_t parent = bones[i].parent;
        const Placed before = parent >= 0 ? placed[static_cast<size_t>(parent)] : Placed();
        bool isMirrored;
        const BoneWords* const told = WordsOf(i, isMirrored);
        // Reach decides how these turn, and steadiness would undo that.
        const bool isLed = words[i].foot || (told && told->reach.IsTold());
        if (told && told->steady > 0 && !isLed) {
            // As it would turn by itself, seen from the figure.
            const Quaternion turn = TurnOf(i, time);
            // Takes out the parent's rotation, so that the bone stands in the figure as its own
            // turn says. Steady 1 gives just that, 0 follows the parent, and 0.5 lies halfway.
            const Quaternion free = Quaternion::Multiply(before.rotation.Conjugate(), turn);
            pose[i].rotation = Quaternion::Slerp(turn, free, std::min(told->steady, 1.0f));
        }
        placed[i].joint = before.joint + before.rotation.Rotate(pose[i].origin);
        placed[i].rotation = Quaternion::Multiply(before.rotation, pose[i].rotation);
    }
}

std::vector<AnimTransform> Movement::PoseAt(float time) {
    std::vector<AnimTransform> pose(bones.size());
    std::vector<Placed> placed(bones.size());
    for (uint32_t i = 0; i < bones.size(); i++) {
        const int32_t parent = bones[i].parent;
        // At rest no bone is turned, so the difference of two joints is already the place in the
        // parent's axes.
        const Vector rest = bones[i].joint - (parent >= 0 ? bones[static_cast<size_t>(parent)].joint : Vector());
        pose[i] = {{rest + ValueOf(i, &BoneWords::move, time), {1, 1, 1}, TurnOf(i, time)}};
    }
    Place(pose, time, placed);
    // Lowering the first bone takes along all that hangs on it. The bones must be placed again
    // before Reach measures from the hips.
    pose[0].origin.z -= SinkAt(time, placed);
    Place(pose, time, placed);
    for (uint32_t i = 0; i < bones.size(); i++) {
        const std::optional<Goal> goal = GoalOf(i, time);
        if (!goal) continue;
        Reach(i, *goal, pose, placed);
        // A later goal may belong to a bone that hangs on this limb, and has to start from where
        // it is now.
        Place(pose, time, placed);
    }
    return pose;
}

// --- feet and hands -------------------------------------------------------------------------------------------------

std::optional<Movement::Goal> Movement::GoalOf(uint32_t bone, float time) const {
    // A foot path goes before a reach. While its weight is 0 there is no goal, and the foot just
    // follows the leg.
    if (words[bone].foot) {
        const FootPath::Step step = words[bone].foot->At(time);
        if (step.weight <= 0) return {};
        return Goal{step.joint, Quaternion::Multiply(step.rotation, TurnOf(bone, time)), step.weight};
    }
    bool isMirrored;
    const BoneWords* const told = WordsOf(bone, isMirrored);
    if (!told || !told->reach.IsTold()) return {};
    // The reach is an offset from the joint at rest, in the figure's axes: a joint at (0.2, 0, 1)
    // with a reach of (0, 0.3, 0) goes to (0.2, 0.3, 1).
    return Goal{bones[bone].joint + ValueOf(bone, &BoneWords::reach, time), TurnOf(bone, time), 1};
}

std::optional<uint32_t> Movement::LimbOf(uint32_t end, float& length) const {
    const int32_t middle = bones[end].parent;
    const int32_t start = middle >= 0 ? bones[static_cast<size_t>(middle)].parent : -1;
    if (start < 0) return {};
    const Vector joint = bones[static_cast<size_t>(middle)].joint;
    // Two bones of 0.45 m give 0.897 m rather than 0.9.
    length =
        ((joint - bones[static_cast<size_t>(start)].joint).Length() + (bones[end].joint - joint).Length()) * Straight;
    return static_cast<uint32_t>(start);
}

float Movement::SinkAt(float time, const std::vector<Placed>& placed) const {
    float most = 0;
    for (uint32_t i = 0; i < bones.size(); i++) {
        const std::optional<Goal> goal = words[i].foot ? GoalOf(i, time) : std::nullopt;
        float length = 0;
        const std::optional<uint32_t> start = goal ? LimbOf(i, length) : std::nullopt;
        if (!start) continue;
        const Vector way = placed[*start].joint - goal->joint;
        // The height above the foot at which the limb's start is just within reach, by Pythagoras:
        // a length of 0.9 and 0.3 to the side leave 0.85. It is 0 if the foot is farther off
        // sideways than the leg is long.
        const float high = std::sqrt(std::max(length * length - way.HorizontalLengthSquared(), 0.0f));
        // Softly, or the body would jerk.
        const float sink = SoftSink * std::log1p(std::exp(std::min((way.z - high) / SoftSink, 60.0f)));
        // Where the leg just reaches, the soft curve already gives 0.008 * ln 2, about 5.5 mm;
        // well above that it nears the full excess. The limit of 60 keeps the exponential finite.
        // The leg in greatest need decides, and a foot with little weight pulls little.
        most = std::max(most, std::min(sink, length / 2) * goal->weight);
    }
    return most;
}

// Bends two bones like a triangle whose third side runs from the limb's start to the goal. It
// changes the pose alone; the caller has to place the bones again.
void Movement::Reach(uint32_t end, const Goal& goal, std::vector<AnimTransform>& pose,
                     const std::vector<Placed>& placed) {
    float longest = 0;
    const std::optional<uint32_t> limb = LimbOf(end, longest);
    if (!limb) return;
    const uint32_t start = *limb;
    const auto middle = static_cast<uint32_t>(bones[end].parent);

    // At rest: the two bones, and the hinge between them.
    const Vector upper = bones[middle].joint - bones[start].joint, lower = bones[end].joint - bones[middle].joint;
    Vector restHinge = upper.Cross(lower);
    if (restHinge.Length() < 1e-4f) restHinge = (upper + lower).Cross({0, -1, 0});  // straight: it bends ahead
    const float upperLength = upper.Length(), lowerLength = lower.Length();
    // Lengths near 0 would spoil the division for the angle below.
    if (std::min(upperLength, lowerLength) < ShortestBone) return;

    const Vector from = placed[start].joint;
    const Vector way = goal.joint - from;
    const float wanted = way.Length();
    // Goals that are blended in partly are left out, as the limb need not get there.
    if (goal.weight == 1) words[end].tooFar = std::max(words[end].tooFar, wanted - longest);
    // Keeps the triangle possible: bones of 0.45 and 0.40 span from 0.051 to 0.847. Beyond that
    // the limb points at the goal without touching it.
    const float distance = std::clamp(wanted, std::fabs(upperLength - lowerLength) + 0.001f, longest);
    if (wanted < 0.001f) return;

    // Carried along with the upper bone as posed, so that its turn still decides to which side the
    // knee or elbow points.
    const Vector hinge = placed[start].rotation.Rotate(restHinge);
    const Quaternion wayAxes = LimbAxes(way, hinge);
    // The law of cosines, for the angle at the limb's start: two bones of 0.45 over a distance of
    // 0.6 give 0.36 / 0.54, about 48 degrees.
    const float cosine =
        (upperLength * upperLength + distance * distance - lowerLength * lowerLength) / (2 * upperLength * distance);
    const auto angle = static_cast<float>(ArcCosine(cosine));
    // About the hinge, the upper bone turns back from the way, so that the lower one can turn on.
    const Vector hingeNow = wayAxes.ToAxes().up;
    Quaternion back;
    back.RotateByVector(hingeNow * -angle);
    const Vector upperNow = back.Rotate(way.Normalized()) * upperLength;
    // What is left of the way; by the choice of the angle it has the length of the lower bone.
    const Vector lowerNow = way.Normalized() * distance - upperNow;

    // Undoes the axes at rest, then applies those of now. With the hinge in both, the bone's twist
    // is settled as well as its direction.
    const auto turnOf = [&](const Vector& rest, const Vector& now) {
        return Quaternion::Multiply(LimbAxes(now, hingeNow), LimbAxes(rest, restHinge).Conjugate());
    };
    const Quaternion startNow = turnOf(upper, upperNow), middleNow = turnOf(lower, lowerNow);
    const int32_t before = bones[start].parent;
    const Quaternion base = before >= 0 ? placed[static_cast<size_t>(before)].rotation : Quaternion();
    // From the figure's axes to those of the parent, then blended with the pose by the goal's
    // weight. The parent is taken as fully bent, so a partial weight blends each joint by itself.
    const auto lead = [&](size_t bone, const Quaternion& parent, const Quaternion& now) {
        const Quaternion own = Quaternion::Multiply(parent.Conjugate(), now);
        pose[bone].rotation = Quaternion::Slerp(pose[bone].rotation, own, goal.weight);
    };
    lead(start, base, startNow);
    lead(middle, startNow, middleNow);
    lead(end, middleNow, goal.rotation);
}

void Movement::TellStretched() const {
    for (uint32_t i = 0; i < words.size(); i++) {
        if (words[i].tooFar < TellableGap) continue;
        // A borrowed foot or reach has no node of its own; the warning then goes to the other
        // side's.
        const PFileNode* const node = words[i].node ? words[i].node : words[bones[i].other].node;
        if (!node) continue;
        node->ReportWarning("%s has to go %.0f cm farther than it can", bones[i].name, words[i].tooFar * 100);
    }
}
