// What an object answers that has no body.

#include "client/objects/world/WorldObject.h"

// Gives the answers of an object without a body: requests to move, animate or play effects do
// nothing and return false, 0 or nothing. What such an object still keeps is its description of
// how to look, which can be replaced or merged here, and its distance to the viewer. A caller can
// therefore ask without checking for a body first, and reads false or 0 as not done.
bool WorldObject::SetStyle(uint32_t, uint32_t) {
    return false;
}
void WorldObject::SetMotionMode(uint32_t) {}
bool WorldObject::SetAnimationRecord(uint32_t) {
    return false;
}
bool WorldObject::ApplyAnimationRecord(uint32_t) {
    return false;
}
bool WorldObject::ApplyEffectRecord(const BehaviorParams&) {
    return false;
}
bool WorldObject::ApplyEffectRecordWithStyle(uint32_t, const BehaviorParams&) {
    return false;
}
bool WorldObject::IsPlaying(uint32_t) const {
    return false;
}
uint32_t WorldObject::VisualCommand(uint32_t) {
    return 0;
}
uint32_t WorldObject::StopAction(uint32_t) {
    return 0;
}
bool WorldObject::StopAllActions() {
    return false;
}
bool WorldObject::ResetSequencer() {
    return false;
}
bool WorldObject::AnimateParameter(uint32_t, uint32_t, float, float) {
    return false;
}
float WorldObject::GetMotionParameter(uint32_t) const {
    return 0;
}
bool WorldObject::PlayEffectFrom(uint32_t, float, InstanceID) {
    return false;
}
bool WorldObject::StopEffect(uint32_t) {
    return false;
}
void WorldObject::SetMotionScale(float) {}

const MotionValues& WorldObject::GetMotionValues() const {
    // One constant object serves every caller, so the returned reference stays valid after the
    // call.
    static const MotionValues nobodys;
    return nobodys;
}
const MotionValues& WorldObject::GetGroundMotionValues() const {
    return GetMotionValues();
}

// --- how it is told to look -----------------------------------------------------------------------------------------

bool WorldObject::SetDescID(DataID source) {
    // An id of another type is refused before anything is cleared, so the old description survives
    // a failed call.
    if (TypeOfDataID(source) != VisualDesc::Type) return false;
    desc.Clear();
    // After the clearing only the parent id is left; earlier merged changes are gone.
    desc.parent = source;
    return true;
}
bool WorldObject::SetDescFrom(const VisualDesc& look) {
    desc = look;
    // The owner hears of it only once the new description is in place. SetDescID and MergeIntoDesc
    // do not tell him.
    if (owner) owner->OnVisualDescChange();
    return true;
}
bool WorldObject::MergeIntoDesc(const VisualDesc& look) {
    return desc.MergeFrom(look);
}
bool WorldObject::SetVisualDescID(DataID look) {
    return SetDescID(look);
}
bool WorldObject::RebuildVisual(const VisualDesc& look) {
    return SetDescFrom(look);
}
bool WorldObject::RefreshVisual(bool) {
    return false;
}

BBox WorldObject::GetScaledBox() const {
    return {};
}
bool WorldObject::UpdateViewDistance(const Position& viewer) {
    // The distance is still kept up to date, though the answer is false.
    viewerDistance = position.Distance(viewer);
    return false;
}
void WorldObject::UpdateInScene(RenderFrame&, float) {}
