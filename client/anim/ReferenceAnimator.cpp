/*
 * Hands weight, phase and pose on to another animation, after writing the object's movement into
 * its motion parameters, so that the animation can read them in the same evaluation. Speeds to the
 * side and ahead are stored divided by the figure's scale, and compared with the old ones in
 * metres. The animation is looked up again at every use; when there is none, the pose gets
 * nothing, though the parameters are still written. In text it stands as a name, which reading
 * turns into an id.
 */
#include "client/anim/ReferenceAnimator.h"

#include "client/anim/MotionParamTable.h"
#include "client/data/DataNames.h"
#include "core/document/PFileNode.h"

namespace {

// A speed in metres, in those of the figure. One without any extent does not move.
float InFigure(float speed, float scale) {
    return scale == 0 ? 0 : speed / scale;
}

// Just off standing, and going on the same way.
bool HasJustBegun(float old, float speed) {
    // An old speed of exactly 0 does not count: 0.02 going to 1.5 has just begun, 0 going to 1.5
    // has not.
    return (old > 0 && old < 0.05f && speed > 0) || (old < 0 && old > -0.05f && speed < 0);
}

}  // namespace

void UpdateMotionParameters(AnimatedObject& object) {
    using namespace motion_parameter;
    const auto set = [&](uint32_t id, float value, float seconds) {
        (void)object.SetMotionParameter(0, id, value, seconds);
    };
    const Vector scale = object.GetReferenceVector().ScaledBy(object.GetObjectScale());
    Vector speed = object.GetReportedVelocity();
    for (int axis = 0; axis < 3; axis++) {
        if (std::fabs(speed[axis]) < 0.001f) speed[axis] = 0;
    }
    // Who turns quickly does not step aside.
    const float turn = object.GetOmega().z;
    // The side speed shrinks in proportion to the turn, either way round: a turn of 30 leaves
    // about 0.48 of it. The maximum keeps a faster turn from reversing its sign.
    speed.x *= std::max(0.0f, 1 - std::fabs(turn * 0.017455053f));

    const float oldRight = object.GetMotionParameter(Right) * scale.x;
    const float rightTime = HasJustBegun(oldRight, speed.x)         ? 0.05f
                            : std::fabs(oldRight - speed.x) > 0.75f ? 0.3f
                                                                    : 0.1f;
    set(Right, InFigure(speed.x, scale.x), rightTime);

    const float oldAhead = object.GetMotionParameter(Ahead) * scale.y;
    // The large change is tested first here, but last for the side speed. From 0.02 to 2, this one
    // takes 0.3 seconds and that one 0.05.
    const float aheadTime = std::fabs(oldAhead - speed.y) > 0.75f ? 0.3f
                            : HasJustBegun(oldAhead, speed.y)     ? 0.05f
                                                                  : 0.1f;
    set(Ahead, InFigure(speed.y, scale.y), aheadTime);

    // Rise is not divided by the scale. Only a fall that slows or ends, such as -6 to -2, is eased
    // over 0.4 seconds.
    const float rise = std::max(speed.z, -10.0f), oldRise = object.GetMotionParameter(Rise);
    set(Rise, rise, oldRise < 0 && rise > oldRise ? 0.4f : 0.01f);

    const float pace = speed.HorizontalLength();
    // At a pace of 0.5 the divisor is 1, so both formulas meet without a jump. A turn of 20 at a
    // pace of 2 gives 5.
    const float turnPart = pace > 0.5f ? turn / (2 * pace) : turn;
    set(Turn, turnPart, std::fabs(object.GetMotionParameter(Turn) - turnPart) > 16 ? 0.1f : 0.01f);
}

void ReferenceAnimator::Evaluate(const MotionContext& context, float weight, float phase, PoseSum& pose) {
    UpdateMotionParameters(context.visualObject);
    if (AnimData* const played = animation.Get()) played->Evaluate(context, weight, phase, pose);
}

float ReferenceAnimator::GetDuration(const MotionContext& context) {
    AnimData* const played = animation.Get();
    return played ? played->GetDuration(context) : 0;
}

bool ReferenceAnimator::CollectHooks(const MotionContext& context, float phase, EffectTrack& track, bool) {
    AnimData* const played = animation.Get();
    if (played) played->CollectHooks(context, phase, track, true);
    return played != nullptr;
}

bool ReferenceAnimator::UsesAnimation(DataID id) {
    AnimData* const played = animation.Get();
    return played && played->UsesAnimation(id);
}

bool ReadAnimatorName(const PFileNode& node, PFileNode* value, DataID& id) {
    const PString name = value ? value->GetString() : PString();
    id = FindDataIDByName(name);
    if (!id) node.ReportError("couldn't find DBAnimator named \"%s\"\n", name);
    return id != 0;
}

bool ReferenceAnimator::ParseText(PFileNode& node) {
    const PFileNode* const first = node.GetChild(0);
    if (!first || !first->ValueIs("Animator")) {
        (first ? *first : node).ReportError("expected Animator");
        return false;
    }
    DataID id = 0;
    // The member is set only after the name was found, so a failed read keeps the former
    // animation.
    if (!ReadAnimatorName(*first, first->GetSingleChild(), id)) return false;
    animation = AnimReference(id);
    return true;
}

bool ReferenceAnimator::WriteText(PFileNode& node) const {
    const PString name = GetDataIDName(animation.ID());
    return !name.IsEmpty() && node.AddStringChild("Animator")->AddStringChild(name) != nullptr;
}
