/*
 * Moves the objects on in three passes: fixed steps for the player, fixed steps for the others,
 * then one variable step that animates them all. A step can delete its object, so Step and the
 * player's pass look it up again by id before they go on.
 */
#include "client/objects/ObjectStepDriver.h"

#include "client/objects/ObjectMaintainer.h"
#include "client/objects/PlayerMovementControl.h"
#include "client/objects/world/WorldObject.h"

void ObjectStepDriver::Run(double now) {
    own.RunFixedSteps(now);
    RunFixedSteps(now);
    RunVariableStep(now);
}

// It may do away with the object.
static void Step(ObjectMaintainer& objects, WorldObject* object, float seconds) {
    // Kept for the lookups below, since the object may no longer exist after either update.
    const InstanceID id = object->GetID();
    if (object->WantsMotionUpdate()) {
        object->Update(seconds);
        object = objects.FindWorldObject(id);
        // An object at rest is left out of later motion updates. The player's stay on.
        if (object && object->IsAtRest() && !object->IsPlayer()) object->SetUpdateMotion(false);
    }
    if (object && object->WantsContactUpdate()) {
        object->UpdateContacts(seconds);
        object = objects.FindWorldObject(id);
        if (object && object->IsSettled()) object->SetUpdateContacts(false);
    }
}

void ObjectStepDriver::FixedStep(float seconds) {
    objects.ForEachEntry([&](const ObjectEntry& entry) {
        WorldObject* const object = entry.GetWorldObject();
        if (object && !object->IsPlayer()) Step(objects, object, seconds);
    });
}

void ObjectStepDriver::VariableStep(float seconds) {
    objects.ForEachEntry([&](const ObjectEntry& entry) {
        if (WorldObject* const object = entry.GetWorldObject()) object->UpdateAnimation(seconds);
    });
    objects.bodies.AnimateShared(seconds);
}

void ObjectStepDriver::PlayerSteps::FixedStep(float seconds) {
    WorldObject* object = objects.FindWorldObject(objects.PlayerID());
    if (!object) return;
    PlayerMovementControl* const keys = PlayerMovementControl::Get();
    if (keys) keys->BeginStep(*object);
    Step(objects, object, seconds);
    object = objects.FindWorldObject(objects.PlayerID());
    // The keys end their step only if the player is still there, but the follower is told in
    // either case.
    if (object && keys) keys->EndStep(*object);
    if (follower) follower->OnTargetMoved(seconds);
}
