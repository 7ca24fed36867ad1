/*
 * Keeps an object's wish of where to look and feeds it to the look-at controller. The setters
 * store the wish and wake the animation. Update then gathers the state of the looker, the target
 * and, for the player, the camera, and hands it all over in one go. It reads the target from the
 * controller, not from targetId, and it needs a visual.
 */
#include "client/objects/world/ObjectGaze.h"

#include "client/objects/world/WorldObject.h"
#include "client/scene/camera/CameraManager.h"

void ObjectGaze::SetTarget(InstanceID target) {
    constexpr float Soon = 0.5f;
    object.SetUpdateAnimation(true);
    targetId = target == object.GetID() || object.FindChild(target) ? InstanceID::Null : target;
    if (object.HasNoVisual()) return;
    targetId == InstanceID::Null ? controller.Clear(Soon) : controller.SetTarget(targetId, Soon, *object.GetVisual());
}

void ObjectGaze::SetControlValues(float newPitch, float newHeading) {
    if (object.IsPlayer()) return;
    pitch = newPitch;
    heading = newHeading;
    object.SetUpdateAnimation(true);
    controller.Activate();
}

void ObjectGaze::Begin(InstanceID target, float newPitch, float newHeading) {
    targetId = target;
    pitch = newPitch;
    heading = newHeading;
}

// The player looks where his camera does, unless he has a target; it is none any more when he has lost sight of it.
void ObjectGaze::Update(float seconds) {
    LookAtController::Looker looker{.position = object.GetPosition(),
                                    .height = object.GetHeight(),
                                    .scale = object.GetScale(),
                                    .isPlayer = object.IsPlayer()};
    looker.controlPitch = pitch;
    looker.controlHeading = heading;
    const WorldObject* const other = object.FindOther(controller.GetTarget());
    if (other) looker.target = {other->GetWorldPosition(), other->GetHeight(), other->IsSimulated()};
    if (const CameraManager* const camera = looker.isPlayer ? CameraManager::Get() : nullptr) {
        // The camera's way as the object sees it: with equal headings and pitch 0 it is (0, 1, 0),
        // straight ahead. A positive pitch makes z negative.
        const float away = camera->GetViewHeading().GetRadians() - object.GetHeading().GetRadians();
        const float level = Cosine(camera->Pitch());
        looker.cameraWay = Vector{Sine(away) * level, Cosine(away) * level, -Sine(camera->Pitch())};
    }
    // When the controller gives up, the id goes too, so GetTargetID names nobody.
    if (!controller.Update(seconds, *object.GetVisual(), looker)) targetId = InstanceID::Null;
}
