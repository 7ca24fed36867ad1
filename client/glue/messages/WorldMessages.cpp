// What the server has objects in the world do: how they move, look and sound, and who carries whom.

#include "client/anim/AnimSystemTable.h"
#include "client/glue/messages/GlueTargets.h"
#include "client/objects/WeenieObject.h"
#include "client/objects/world/WorldObject.h"
#include "client/qualities/motion/MissileTarget.h"
#include "client/qualities/motion/MovementParameters.h"
#include "client/qualities/motion/PhysicsStory.h"
#include "client/qualities/motion/PositionUpdate.h"

namespace {

using Object = Addressee<WorldObject>;
// All handlers that attach an object or take it out pass this same number to CheckStamp, whether
// the stamp is a field of its own or comes from a header.
constexpr uint32_t CarriedStamp = 0;  // of a message about who carries it

// The server hears how it went.
BehaviorParams Requested(const BehaviorParams& motion) {
    // The fields arrive as const, so the request is a copy. Whatever requestId the message brought
    // is replaced by 1; all else stays as the server sent it.
    BehaviorParams request = motion;
    request.requestId = 1;
    return request;
}

// Serves 0x1007F. False turns into NoEffect, which the log shows once for the id.
bool Play(Object object, const BehaviorParams& motion) {
    // The owner is asked only if the motion has a refusal and there is an owner. With refusal 0,
    // or without an owner, the motion is applied unasked.
    const bool mayBeRefused = motion.refusal != 0 && object->GetOwner();
    if (mayBeRefused && !object->GetOwner()->AllowsMotion(motion)) return false;
    object->ApplyEffectRecord(Requested(motion));
    return true;
}

// Two ids share this, as their fields are the same. The object's own answer decides between
// Handled and NoEffect.
bool Report(Object object, const PositionUpdate& told) {
    return object->ApplyServerPosition(told);
}

// Whoever shows the player's target hears of it; he may choose another one.
void Propose(GlueMessageRouter& router, Object object, InstanceID target) {
    // The target is set before the event is fired. The other way round, this line would overwrite
    // the choice of a listener that picks another target.
    object->Gaze().SetTarget(target);
    // Null for any object but the player's, and also when the player's entry has no weenie half.
    // Then the gaze still turns, but no event is fired.
    WeenieObject* const player =
        object->IsPlayer() ? HalfOf<WeenieObject>(router.Objects()->GetPlayerEntry()) : nullptr;
    if (player) player->Events().Fire(game_event::TargetProposed, *player, target);
}

// Checks no stamp itself; both callers have done so before.
void TakeOut(WorldObject& object) {
    object.Detach();
    object.LeaveWorld();
}
// The stamp is the one in the other object's own header, not a separate field as in 0x100BF. If it
// is refused, nothing happens, yet the message counts as handled, as nothing is returned. For
// 0x100C3 the first object must be found too, although only the second is used.
void TakeOther(const Object& other) {
    if (other.object->CheckStamp(CarriedStamp, other.header.updateSequence)) TakeOut(*other.object);
}

// One field for an operation of what moves the object; false when it does not move by itself.
template <auto operation, class Field>
constexpr GlueCall Controls = GlueHandler<[](Object object, Field value) {
    // The operation is a template argument, so each setter gets a handler of its own. Field must
    // be the type on the wire, since it decides how the bytes are read. Without a controller the
    // value is dropped and the outcome is NoEffect.
    IMotionController* const controller = object->GetMovementController();
    if (controller) (controller->*operation)(value);
    return controller != nullptr;
}>;

// Every Object parameter reads a header and is resolved before the handler's body runs. A handler
// without a result is Handled from then on; one with a bool may still end as NoEffect. Parameters
// without a name, such as the last one of 0x10098, must stay, because they still take their field
// from the message.
constexpr GlueMessage WorldRows[] = {
    // --- motions and what goes with them ---
    {0x1007F, GlueHandler<Play>, "header motion"},
    {0x1009B, GlueHandler<[](Object object, uint32_t style, const BehaviorParams& motion) {
         // Unlike Play, this asks no owner, whatever the motion's refusal says.
         object->ApplyEffectRecordWithStyle(style, Requested(motion));
     }>,
     "header style motion"},
    {0x10080, GlueHandler<[](Object object, uint32_t motion) { object->VisualCommand(motion); }>, "header motion"},
    {0x10095, GlueHandler<[](Object object, uint32_t channel) { object->StopAction(channel); }>, "header channel"},
    {0x100C5, GlueHandler<[](Object object) { return object->StopAllActions(); }>, "header"},
    {0x100CF, GlueHandler<[](Object object) { return object->ResetSequencer(); }>, "header"},
    {0x100A9, GlueHandler<[](Object object, uint32_t mode) { return object->SetAnimationRecord(mode); }>,
     "header mode"},
    {0x10082, GlueHandler<[](Object object, uint32_t style) { return object->SetStyleOnly(style); }>, "header style"},
    {0x10081, GlueHandler<[](Object object, uint32_t parameter, float value, float seconds) {
         // The client knows better where the player looks.
         const bool isOwn = object->IsPlayer() && IsClientParameter(parameter);
         // Only both together hold it back: the player's object and a client parameter. The same
         // parameter on another object is animated, and so is any other parameter on the player. A
         // message held back ends as NoEffect.
         return !isOwn && object->AnimateParameter(0, parameter, value, seconds);
     }>,
     "header parameter value seconds"},
    {0x100BE, GlueHandler<[](Object object, uint32_t motion) {
         // This is switched on even if there turns out to be no visual to play the motion, in
         // which case the answer is false.
         object->SetUpdateAnimation(true);
         return object->GetVisual() && object->GetVisual()->PlayMotionById(motion);
     }>,
     "header motion"},
    {0x100A8, GlueHandler<[](Object object, const PhysicsStory& story) { object->Story().Play(story); }>,
     "header story"},

    // --- effects and looks ---
    {0x100A0,
     GlueHandler<[](Object object, uint32_t effect, float intensity) { return object->PlayEffect(effect, intensity); }>,
     "header effect intensity"},
    {0x100A2, GlueHandler<[](Object object, uint32_t effect, float intensity, InstanceID source) {
         // The source is a plain id and not an Object, so this handler runs even if the source is
         // not there. As an Object it would bring a second header and have to be found first.
         return object->PlayEffectFrom(effect, intensity, source);
     }>,
     "header effect intensity source"},
    {0x100A1, GlueHandler<[](Object object, uint32_t effect) { return object->StopEffect(effect); }>, "header effect"},
    {0x100D2, GlueHandler<[](PlayersOwn<WorldObject> player, const std::vector<uint32_t>& effects) {
         // Each effect gets the intensity 1, as the message carries none. The single answers are
         // not looked at, and an empty list still counts as handled.
         for (const uint32_t effect : effects)
             player->PlayEffect(effect, 1);
     }>,
     "effects"},
    {0x1009F, GlueHandler<[](Object object, const VisualDesc& look) {
         // The visual is refreshed only if SetDescFrom answers true; otherwise the second call is
         // skipped and the outcome is NoEffect.
         return object->Look().SetDescFrom(look) && object->Look().RefreshVisual(true);
     }>,
     "header look"},

    // --- places and speeds ---
    {0x10086, GlueHandler<Report>, "header update"},
    {0x100C1, GlueHandler<Report>, "header update"},
    {0x10098, GlueHandler<[](Object object, const Vector& change, uint32_t) { object->AddVelocity(change); }>,
     "header change word"},
    {0x10099, GlueHandler<[](Object object, InstanceID from, float speed, bool isScaled, float lift) {
         // On the wire is_scaled fills a whole word. A speed or lift that is infinite or not a
         // number makes the message damaged before this is reached.
         object->PushFrom(from, speed, isScaled, lift);
     }>,
     "header from speed is_scaled lift"},
    {0x10092, GlueHandler<[](Object object, float factor) { object->SetMotionScale(factor); }>, "header factor"},
    {0x100BA, GlueHandler<[](Object object, float factor) { object->SetJumpScale(factor); }>, "header factor"},
    {0x10093, Controls<&IMotionController::SetAccelerationScale, float>, "header factor"},
    {0x10091, Controls<&IMotionController::SetHoverHeight, float>, "header height"},
    {0x10094, GlueHandler<[](Object object, uint32_t description) {
         // Not one of the Controls, because here the answer of SetDescription counts as well, not
         // just whether there is a controller.
         IMotionController* const controller = object->GetMovementController();
         return controller && controller->SetDescription(description);
     }>,
     "header description"},
    {0x100A7, Controls<&IMotionController::SetControllerValue, uint32_t>, "header value"},
    {0x100A5, GlueHandler<[](Object object, uint32_t key, uint32_t value) {
         // Controls takes exactly one field, so this one with two, and the next with none, are
         // written out. They keep its rule: false only without a controller.
         IMotionController* const controller = object->GetMovementController();
         if (controller) controller->SetControllerEntry(key, value);
         return controller != nullptr;
     }>,
     "header key value"},
    {0x100A6, GlueHandler<[](Object object) {
         IMotionController* const controller = object->GetMovementController();
         if (controller) controller->ClearControllerEntries();
         return controller != nullptr;
     }>,
     "header"},
    {0x10083, GlueHandler<[](Object object, const MovementParameters& movement, uint16_t stamp) {
         return object->HandlePlayerMotion(movement, stamp);
     }>,
     "header movement stamp"},
    {0x100B5,
     GlueHandler<[](Object object, const Position& place, const Vector& velocity, const MissileTarget& target) {
         object->Flight().GoOn(place, velocity, target);
     }>,
     "header place velocity target"},

    // --- whom it looks at ---
    {0x10096, GlueHandler<Propose>, "header target"},
    {0x100C9,
     GlueHandler<[](Object object, float pitch, float heading) { object->Gaze().SetControlValues(pitch, heading); }>,
     "header pitch heading"},

    // --- who carries it ---
    {0x10087, GlueHandler<[](Object object, Object parent, uint32_t point, uint32_t style) {
         // Two headers are read, the object's first, but the parent is looked for first, since
         // parameters are asked from last to first. Without the parent, the object is not even
         // asked for. The stamp that counts is the one in the parent's header.
         if (!object->CheckStamp(CarriedStamp, parent.header.updateSequence)) return;
         // The style changes only after the object was attached; a failed attachment leaves it as
         // it was.
         if (!object->AttachTo(parent.object, point)) return;
         object->SetStyleOnly(style);
     }>,
     "header parent point style"},
    {0x100BF, GlueHandler<[](Object object, uint16_t stamp) {
         // The stamp is asked before the player is ruled out, so CheckStamp runs for the player's
         // object too, though it is never taken out here.
         if (object->CheckStamp(CarriedStamp, stamp) && !object->IsPlayer()) TakeOut(*object.object);
     }>,
     "header stamp"},
    {0x100C3, GlueHandler<[](Object, Object other) { TakeOther(other); }>, "header other"},
    // It goes, unless the server tells of it again.
    {0x100CB, GlueHandler<[](Object other, PlayersOwn<WorldObject>) {
         // The player's object is not used, but it must be found, and as the last parameter it is
         // asked for first. Without it the message has no effect and the other object is not
         // resolved.
         TakeOther(other);
         // Asks for the state after TakeOther, not for its success. An object that stays in the
         // world, for instance because its stamp was refused, gets no expiry. One that was already
         // outside gets it even then.
         if (!other->IsInWorld() && other->Register()) other->Register()->ScheduleExpiry(other->GetID());
     }>,
     "other"},
};
// Keeps only a span over the rows, so they have to live as long as the program, as they do at
// namespace scope.
const GlueMessageRows worldMessages(WorldRows);

}  // namespace
