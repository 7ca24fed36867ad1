/*
 * Tilts chosen bones by the slope of the ground under an object. Evaluate brings the contact
 * normal into the object's own space, limits it and hands it to Follow, which asks for the new
 * lean but answers the present one, so the pose trails the ground. The bones, their multipliers
 * and the limits come from ParseText.
 */
#include "client/anim/LeanAnimator.h"

#include "client/anim/MotionParamTable.h"
#include "client/data/EnumNames.h"
#include "core/document/PFileNode.h"

namespace {

// Answers the value so far; the new one is reached in a moment, or at once when it is near.
float Follow(AnimatedObject& object, const Position& position, uint32_t parameter, float target) {
    const float now = object.GetMotionParameter(parameter);
    // Without a valid position the parameter is only read. Otherwise a gap of 0.4 is closed over
    // 0.25, while a gap of 0.1, or a present value that is no number, gets a time of 0.
    if (position.IsValid())
        (void)object.SetMotionParameter(0, parameter, target, std::fabs(now - target) > 0.15f ? 0.25f : 0);
    return now;
}

}  // namespace

void LeanAnimator::Evaluate(const MotionContext& context, float weight, float, PoseSum& pose) {
    AnimatedObject& object = context.visualObject;
    const Position position = object.GetPosition();
    Vector slope;
    if (object.HasContact() && !object.IsOnSlope()) slope = position.GlobalToLocalVec(object.GetContactPlane().normal);
    // What is no number goes to a limit.
    const float ahead = std::fmin(std::fmax(slope.y, yMin), yMax), right = std::fmin(std::fmax(slope.x, xMin), xMax);
    const float aboutX = Follow(object, position, motion_parameter::SlopeAhead, -ahead);
    const float aboutY = Follow(object, position, motion_parameter::SlopeRight, right);
    // Stands after both calls of Follow, so both targets have been requested even when no bone is
    // turned.
    if (std::isnan(aboutX) || std::isnan(aboutY)) return;

    for (uint32_t part = 0; part < pose.PartCount(); part++) {
        for (const LeanBone& each : bones) {
            // Entries are matched by part id, not by index, and each entry with that id turns the
            // part in list order.
            if (each.bone != pose.setup.GetPartID(part)) continue;
            // At weight 0.5, a lean of 0.2 with a multiplier of 2 turns the bone by 0.2.
            const Vector turn{weight * aboutX * each.xMultiplier, weight * aboutY * each.yMultiplier, 0};
            if (!turn.HasNaN()) pose.transforms[part].rotation.RotateByVector(turn);
        }
    }
}

// Answers true whatever the text holds: a bad entry is reported and left out, and reading goes on.
bool LeanAnimator::ParseText(PFileNode& node) {
    const auto readBone = [this](PFileNode& entry) {
        LeanBone bone;
        if (!EnumNameToValue(SetupData::Joint::Names, entry.GetString(), bone.bone)) {
            entry.ReportError("bad bone name list");
        } else if (entry.ChildCount() != 2 || !entry.GetChild(0)->GetFloat(bone.xMultiplier) ||
                   !entry.GetChild(1)->GetFloat(bone.yMultiplier)) {
            entry.ReportError("no bone multipliers ");
        } else {
            // Inserted at the front, so the list runs in the reverse order of the text.
            bones.insert(bones.begin(), bone);
        }
    };
    // The table refers to the members themselves, so GetFloat below writes straight into the limit
    // whose name matched.
    const struct {
        const char* name;
        float& value;
    } limits[] = {{"xMax", xMax}, {"xMin", xMin}, {"yMax", yMax}, {"yMin", yMin}};
    for (const RefHandle<PFileNode>& child : node.Children()) {
        const auto limit = std::ranges::find_if(limits, [&](const auto& each) { return child->ValueIs(each.name); });
        if (child->ValueIs("bones")) {
            for (const RefHandle<PFileNode>& entry : child->Children())
                readBone(*entry);
        } else if (limit == std::end(limits)) {
            child->ReportError("unknown keyword %s", child->GetString());
        } else if (!child->GetChild(0) || !child->GetChild(0)->GetFloat(limit->value)) {
            child->ReportError("a limit is a number");
        }
    }
    return true;
}
