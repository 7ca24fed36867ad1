/*
 * Turns the upper body of a pose toward where its object looks. Evaluate() scales the look in the
 * object's motion parameters by the weight, then turns each part whose bone stands in Turns.
 */
#include "client/anim/AimAnimator.h"

#include "client/anim/MotionParamTable.h"
#include "core/ids/Bones.h"

namespace {

// How far the parts turn for a look of length 1, in radians about each axis.
constexpr struct {
    uint32_t bones[2];
    Vector reach;
} Turns[] = {{{bone::Head, bone::Neck}, {0.35f, 0.25f * 1.4f, 0.25f * 1.4f}},
             {{bone::Chest, bone::Waist}, {0.15345001f, 0.25f * 0.93f, 0.25f * 0.93f}}};

}  // namespace

void AimAnimator::Evaluate(const MotionContext& context, float weight, float, PoseSum& pose) {
    using namespace motion_parameter;
    const AnimatedObject& object = context.visualObject;
    Vector look = Vector{object.GetMotionParameter(LookPitch), object.GetMotionParameter(LookRoll),
                         object.GetMotionParameter(LookHeading)} *
                  weight;
    // A broken look leaves the pose untouched.
    if (look.HasNaN()) return;
    // Keeps each turn within its reach: (3, 0, 4) becomes (0.6, 0, 0.8).
    if (look.LengthSquared() > 1) look = look.Normalized();
    for (uint32_t part = 0; part < pose.PartCount(); part++) {
        const uint32_t bone = pose.setup.GetPartID(part);
        const auto turn = std::ranges::find_if(
            Turns, [bone](const auto& each) { return each.bones[0] == bone || each.bones[1] == bone; });
        if (turn == std::end(Turns)) continue;
        AnimTransform& transform = pose.transforms[part];
        transform.RepairRotation();
        Quaternion turned = transform.rotation;
        turned.RotateByVector(look.ScaledBy(turn->reach));
        // An invalid result is dropped, and the part keeps its repaired rotation.
        if (turned.IsValid()) transform.rotation = turned;
    }
}
