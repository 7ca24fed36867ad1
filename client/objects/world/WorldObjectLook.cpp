// What an object's body is told to do and to be, and by which properties.

#include <algorithm>

#include "client/objects/world/WorldObject.h"
#include "core/ids/MotionParameters.h"
#include "core/ids/Properties.h"
#include "core/ids/PropertyGroups.h"

// --- its movements --------------------------------------------------------------------------------------------------

static const MotionValues Nobodys;

const MotionValues& WorldObject::GetMotionValues() const {
    // Without a controller the static default stands in, so that callers such as Damp and
    // ClampVelocity need no test of their own.
    return GetMovementController() ? GetMovementController()->GetMotionValues() : Nobodys;
}

const MotionValues& WorldObject::GetGroundMotionValues() const {
    return GetMovementController() ? GetMovementController()->GetGroundMotionValues() : Nobodys;
}

bool WorldObject::SetMotionSystem(DataID description) {
    if (!visual || !visual->SetMotionSystem(description)) return false;
    TellOwnSpeeds();
    SetUpdateMotion(true);
    return true;
}

void WorldObject::SetMotionScale(float factor) {
    if (IMotionController* const controller = GetMovementController()) controller->SetSpeedScale(factor);
    TellOwnSpeeds();
}

bool WorldObject::ApplyAnimationRecord(uint32_t motion) {
    // SetUpdateAnimation is asked first and may refuse; then nothing is played. It has been called
    // even when there is no visual.
    return SetUpdateAnimation(true) && visual && visual->PlayMotionById(motion);
}

bool WorldObject::SetAnimationRecord(uint32_t mode) {
    if (!SetUpdateAnimation(true) || !visual) return false;
    visual->ForceMode(mode);
    return true;
}

// Whoever asked under a number hears of it, also that it cannot be played.
bool WorldObject::ApplyEffectRecord(const BehaviorParams& motion) {
    // True although nothing plays: the asker has had his answer through the status, and must not
    // take it for a failure.
    if (IsAnimationPaused()) return TellMotionStatus(motion.requestId, motion_status::Paused), true;
    if (!SetUpdateAnimation(true) || !visual) return false;
    // The style comes before the motion, so that the motion is played in it. Whether either
    // succeeds does not show in the result, which only says that the motion was passed on.
    if (motion.style) (void)SetStyle(0, motion.style);
    (void)visual->PlayMotion(motion);
    // The size is read anew each time, so the index stays in range if playing a motion removes a
    // child. The children get the bare motion, without the number of the request.
    for (size_t i = 0; motion.movesCarried && i < children.size(); i++)
        (void)children[i].object->ApplyAnimationRecord(motion.motion);
    return true;
}

// It was its last movement. The player's own object stays.
void WorldObject::ResetMovement(double delay, double fade) {
    if (known) known->FadeAndRemove(id, fade, delay);
}

bool WorldObject::ApplyEffectRecordWithStyle(uint32_t style, const BehaviorParams& motion) {
    // Set even while the animation is paused, unlike the style inside the motion, which
    // ApplyEffectRecord does not reach then.
    if (style) (void)SetStyle(0, style);
    return ApplyEffectRecord(motion);
}

uint32_t WorldObject::VisualCommand(uint32_t motion) {
    return SetUpdateAnimation(true) && visual ? visual->StopMotion(motion) : 0;
}

uint32_t WorldObject::StopAction(uint32_t channel) {
    return SetUpdateAnimation(true) && visual ? visual->StopChannel(channel) : 0;
}

bool WorldObject::StopAllActions() {
    if (visual) (void)visual->StopRequestedMotions();
    // Says whether there is a visual, not whether anything was playing.
    return !HasNoVisual();
}

bool WorldObject::ResetSequencer() {
    if (visual) visual->RestartIdle();
    return !HasNoVisual();
}

// --- its parameters and effects -------------------------------------------------------------------------------------

// Nothing is seen more than whole: it would begin to fade too late.
bool WorldObject::AnimateParameter(uint32_t request, uint32_t parameter, float value, float seconds) {
    const float goal = parameter == motion_parameter::Opacity ? std::clamp(value, 0.0f, 1.0f) : value;
    return visual && SetUpdateAnimation(true) && visual->SetMotionParameter(request, parameter, goal, seconds);
}

bool WorldObject::PlayEffectFrom(uint32_t effect, float intensity, InstanceID source) {
    // An effect that is refused does not switch the animation updates on.
    if (!visual || !visual->GetEffects() || !visual->GetEffects()->Apply(effect, intensity, source)) return false;
    SetUpdateAnimation(true);
    return true;
}

bool WorldObject::StopEffect(uint32_t effect) {
    return visual && visual->GetEffects() && visual->GetEffects()->Remove(effect);
}

// --- its look (ObjectLook) ------------------------------------------------------------------------------------------

// Its own body stays, and goes on with what it does: it may be a movement of it that asks for another look.
bool WorldObject::RebuildVisual(const VisualDesc& told) {
    // A shared visual belongs to others, too, so it cannot be changed in place: it is made anew,
    // as for an object that has none.
    if (!visual || visual->IsShared()) return InitFromVisualDesc(told, id, true, true);
    (void)Look().SetDescFrom(told);
    InitIdentity(id, true, true);
    return Look().RefreshVisual(true);
}

bool WorldObject::UpdateBody(const VisualDesc& whole, bool withEffects) {
    // The visual has to exist already. FinishSetup comes first in the result, so it also runs when
    // the update failed.
    const bool isRebuilt = visual->UpdateFromDescription(whole, withEffects);
    return FinishSetup() && isRebuilt;
}

// --- properties -----------------------------------------------------------------------------------------------------

bool WorldObject::ApplyDescGroups(const PropertyCollection& properties) {
    // What the new description no longer tells is gone with the old collection; cellProperties
    // stay. One property that is refused makes the result false, but the others are still applied,
    // as &= does not stop early.
    groupProperties.reset();
    bool isWhole = true;
    for (const PropertyGroup& group : properties.Groups()) {
        for (const BaseProperty& property : group.properties)
            isWhole &= ApplyPropertyGroup(group.id, property);
    }
    TellProperties();
    return isWhole;
}

void WorldObject::TellProperties() {
    if (!tracker) return;
    tracker->RefreshObjectProperties();
    SetUpdateContacts(true);
}

PropertyCollection WorldObject::CollectProperties() const {
    PropertyCollection all;
    if (groupProperties) all.Merge(*groupProperties);
    if (cellProperties) all.Merge(*cellProperties);
    return all;
}

bool WorldObject::ApplyPropertyGroup(uint32_t kind, const BaseProperty& told) {
    using namespace property_group;
    constexpr uint32_t D = 0x4000000D;
    // How it is seen, by a truth value.
    struct Switch {
        uint32_t property, bit;
    };
    constexpr Switch Switches[] = {{property::IsSeenFromAfar, seen_flag::FromAfar},
                                   {property::IsNotMirrored, seen_flag::NotMirrored},
                                   {property::IsNotShaded, seen_flag::NotShaded}};

    bool on = false;
    const bool isTruth = told.Value().Get(on);
    // Kinds go straight into the ethereal bits and are not kept in groupProperties.
    if (kind == Kinds) return isTruth && ethereal.SetBit(told.GetName(), on);
    if (kind != Things && kind != Sights && kind != Cameras && kind != D) return false;
    if (!groupProperties) groupProperties = std::make_unique<PropertyCollection>();
    groupProperties->Set(told);
    // By now the property is stored, whatever is returned. For D the result is false all the same,
    // so ApplyDescGroups then does not report the whole as applied.
    if (kind != Sights) return kind != D;
    if (isTruth && told.GetName() == property::IsNotSeen) {
        // The property says not seen, the flag says drawn, so true clears the flag.
        SetFlag(object_flag::DrawnA, !on);
        return true;
    }
    const auto found = std::ranges::find(Switches, told.GetName(), &Switch::property);
    if (!isTruth || found == std::end(Switches)) return false;
    SetStateFlags(found->bit, on);
    return true;
}
