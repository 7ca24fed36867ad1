#include "client/objects/world/ObjectFlight.h"

#include "client/objects/world/WorldObject.h"
#include "client/scene/world/LoadedWorld.h"

void ObjectFlight::GoOn(const Position& place, const Vector& velocity, const MissileTarget& target) {
    hasEnded = object.IsInWorld() ? !object.PlaceAt(place, true) : !object.EnterWorldAt(place, true);
    if (!hasEnded) controller.SetLaunchState(velocity, target);
}

// What nobody decides for does not try again.
void ObjectFlight::Step(float seconds, Frame& way) {
    const MissileResult result = controller.Update();
    if (result != MissileResult::Ok && result != MissileResult::TargetLost) {
        object.GetOwner() ? object.GetOwner()->OnRemoteResult(static_cast<uint32_t>(result))
                          : controller.Reset(InstanceID::Null);
    }
    controller.Integrate(object.GetVelocity(), seconds, way);
}

IMover& ObjectFlight::AsMover() {
    return object;
}

bool ObjectFlight::IsInWorld() const {
    return object.IsInWorld();
}

const Vector& ObjectFlight::GetGravity() const {
    return object.GetGravity();
}

Vector ObjectFlight::GetWind() const {
    return LoadedWorld::Get() ? LoadedWorld::Get()->wind : Vector();
}

// So far up, as a part of the other's height; what he is carried by moves him.
bool ObjectFlight::FindPoint(const MissileTargetingParameters::ObjectPoint& point, Position& place,
                             Vector& velocity) const {
    WorldObject* const other = object.FindOther(point.object);
    WorldObject* const root = other ? other->GetRoot() : nullptr;
    if (!root || !root->IsInWorld()) return false;
    place = root->GetPosition();
    if (!other->TestMove(point.height, point.isScaled, point.offset, place)) place = root->GetPosition();
    velocity = root->GetVelocity();
    return true;
}

// Nobody else would end it.
void ObjectFlight::OnMissileEvent(MissileEvent event) {
    object.GetOwner() ? object.GetOwner()->OnMissileEvent(event) : controller.Reset(InstanceID::Null);
}

// Who has sent it out has it again; without one it fades.
void ObjectFlight::OnFlightEnd(InstanceID launcher) {
    constexpr double Fading = 0.5;  // seconds
    hasEnded = true;
    IObjectRegister* const known = object.Register();
    if (!known) return;
    if (launcher == InstanceID::Null) return known->FadeAndRemove(object.GetID(), Fading, 0);
    object.LeaveWorld();
    known->ScheduleExpiry(object.GetID());
}
