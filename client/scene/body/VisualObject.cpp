#include "client/scene/body/VisualObject.h"

#include "client/scene/body/VisualObjectCache.h"

VisualObject::~VisualObject() {
    if (cache) cache->shared.Erase(dataId);
}

bool VisualObject::UpdateFromDescription(const VisualDesc&, bool) {
    return false;
}
const BBox& VisualObject::GetBoundingBox() const {
    static const BBox none;
    return none;
}
const BBox& VisualObject::GetSelectionBox() const {
    static const BBox none;
    return none;
}
float VisualObject::GetRadius() const {
    return 0;
}
float VisualObject::GetHeight() const {
    return 0;
}
Sphere VisualObject::GetSphere() const {
    return {};
}
bool VisualObject::HasPolygons() const {
    return false;
}
bool VisualObject::Draw(RenderFrame&, const BodyView&, float*) {
    return false;
}
void VisualObject::AddShadow(RenderFrame&, const BodyView&) {}
void VisualObject::AddOutline(const RenderFrame&, const BodyView&, std::vector<OutlineEdge>&) const {}
void VisualObject::UpdateEffects(RenderFrame&, const BodyView&) {}
bool VisualObject::HasActiveEffects() const {
    return false;
}
bool VisualObject::HasHoldingPoint(uint32_t) const {
    return false;
}
bool VisualObject::FindHoldingPoint(uint32_t, Frame&) const {
    return false;
}
bool VisualObject::FindPartPlace(uint32_t, Frame&) const {
    return false;
}
bool VisualObject::FindNearestPart(const Frame&, uint32_t&, Frame&) const {
    return false;
}
MotionSequencer* VisualObject::GetSequencer() const {
    return nullptr;
}
bool VisualObject::PlayMotion(const BehaviorParams&) {
    return false;
}
bool VisualObject::PlayMotionById(uint32_t) {
    return false;
}
bool VisualObject::ForceMode(uint32_t) {
    return false;
}
bool VisualObject::SetElement(uint32_t, uint32_t) {
    return false;
}
bool VisualObject::SetMode(uint32_t, uint32_t) {
    return false;
}
uint32_t VisualObject::FinishLoop(uint32_t, const BehaviorParams&) {
    return 0;
}
uint32_t VisualObject::StopMotion(uint32_t) {
    return 0;
}
uint32_t VisualObject::StopChannel(uint32_t) {
    return 0;
}
uint32_t VisualObject::StopRequestedMotions() {
    return 0;
}
uint32_t VisualObject::RestartIdle() {
    return 0;
}
bool VisualObject::IsPlaying(uint32_t) const {
    return false;
}
uint32_t VisualObject::GetTargetElement() const {
    return 0;
}
uint32_t VisualObject::GetTargetMode() const {
    return 0;
}
uint32_t VisualObject::GetCurrentElement() const {
    return 0;
}
MotionStateKey VisualObject::GetSequencerState() const {
    return {};
}
void VisualObject::UpdateSequencer(float, bool) {}
bool VisualObject::PlayEffectScript(DataID) {
    return false;
}
void VisualObject::UpdateEffectTracks(float) {}
float VisualObject::GetMotionParameter(uint32_t) const {
    return 0;
}
float VisualObject::GetMotionParameterTarget(uint32_t) const {
    return 0;
}
bool VisualObject::SetMotionParameter(uint32_t, uint32_t, float, float) {
    return false;
}
SliderState* VisualObject::GetSliderState(uint32_t) {
    return nullptr;
}
void VisualObject::ResetOpacity() {}
void VisualObject::UpdateParameters(float) {}
bool VisualObject::SetMotionSystem(DataID) {
    return false;
}
IMotionController* VisualObject::GetMotionSystem() const {
    return nullptr;
}
ObjectEffects* VisualObject::GetEffects() const {
    return nullptr;
}
bool VisualObject::ApplyEffect(uint32_t, float) {
    return false;
}
bool VisualObject::ApplyEffectTo(uint32_t, float, InstanceID) {
    return false;
}
bool VisualObject::RemoveEffect(uint32_t) {
    return false;
}
