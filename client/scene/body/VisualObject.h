#pragma once

// The body of something in the world: a tree of parts, what moves them, and how the whole is seen. Where it stands, it
// is told by whoever draws it.
//
//     VisualObjectCache bodies;
//     RefHandle<VisualObject> tree = bodies.GetVisualObject(nullptr, setup, true);
//     tree->Draw(frame, {.position = place, .distance = 12});
//
// A body has one owner, who outlives it or lets it go (SetOwner). One without an owner may be shared: whoever asks for
// the same data has the same body, and it never changes.
//
// Only what a description tells has parameters, movements and effects of its own. Everything that asks a body for what
// it lacks is answered as by somebody who does nothing.

#include <functional>

#include "client/anim/FxScriptTrackList.h"
#include "client/anim/IMotionHost.h"
#include "client/anim/MotionParamTable.h"
#include "client/anim/MotionSequencer.h"
#include "client/qualities/appearance/VisualDesc.h"
#include "client/scene/body/BodyView.h"
#include "client/scene/body/IBodyOwner.h"
#include "client/scene/body/IMotionController.h"
#include "client/scene/body/ObjectEffects.h"
#include "client/scene/body/VisualObjectHolder.h"
#include "client/scene/world/SceneObjects.h"

class DecalManager;
class VisualObject;
class VisualObjectCache;

// Makes the motion controller that a `.midesc` asks for; null when there is none.
using MotionControllerMaker = std::function<std::unique_ptr<IMotionController>(DataID description, VisualObject& body)>;

// What bodies need from those above them; all of it outlives them.
struct BodySurroundings {
    MotionControllerMaker makeController;
    DecalManager* marks = nullptr;  // on the ground
    StreakSet* streaks = nullptr;
    CameraTargetSink* camera = nullptr;
};

class VisualObject final : public RefCounted, public IMotionHost, private IEffectHost, private MotionParamListener {
public:
    ~VisualObject() override;

    DataID GetDataID() const { return dataId; }  // 0 for one that was made of a description in memory
    PString GetName() const;
    bool IsShared() const { return isShared; }
    IBodyOwner* GetOwner() const { return owner; }
    // Null when the owner goes before its body.
    void SetOwner(IBodyOwner* newOwner) { owner = newOwner; }
    VisualObjectHolder& Root() { return root; }
    const VisualObjectHolder& Root() const { return root; }
    // Null without a setup.
    const SetupData* Setup() const { return root.Setup(); }

    // Only what differs is made anew; with `full`, the effects are, too. False on a shared body, and when something
    // cannot be had.
    [[nodiscard]] bool UpdateFromDescription(const VisualDesc& description, bool full);

    // --- its size, with its own scale, but without its owner's ---
    const Vector& GetScale() const { return scale; }
    const BBox& GetBoundingBox() const;  // of its meshes and of what stops bodies, without any scale
    BBox GetPosedBox() const;            // of its meshes as its movements have them: who sits is lower
    float GetRadius() const;
    float GetHeight() const;
    // How high and how deep a step it takes.
    float GetStepUpHeight() const { return StepHeight(Setup() ? Setup()->stepUpHeight : 0); }
    float GetStepDownHeight() const { return StepHeight(Setup() ? Setup()->stepDownHeight : 0); }
    // Its meshes stop bodies, not its cylinders or spheres.
    bool HasPolygons() const { return Setup() && Setup()->hasMeshes; }

    // --- who comes by, while it stands there ---
    StepResult FindCollisions(Transition& transition, const BodyView& at) const;
    // Takes the query's `scale` back to where its working ray meets the body, and tells the normal. False when it does
    // not, or only behind what was met already.
    bool TestRay(LOSParameters& query, const BodyView& at) const;

    // --- the picture ---
    // Where it ends to be seen.
    float GetDrawDistance(const BodyView& view, double framesPerSecond = 0) const;
    // False when it is too far away, or has faded. `drawDistance` comes down to where it ends.
    bool Draw(RenderFrame& frame, const BodyView& view, float* drawDistance = nullptr);
    void AddShadow(RenderFrame& frame, const BodyView& view);
    // For the frame's viewer, measured from the block that it stands in.
    void AddOutline(const RenderFrame& frame, const BodyView& view, std::vector<OutlineEdge>& out) const;
    // Lights and particles that hang on it. Once a frame, whether it is seen or not, before anything is drawn.
    void UpdateEffects(RenderFrame& frame, const BodyView& view);
    // There are such that may be seen although it is not.
    bool HasActiveEffects() const { return root.HasActiveAttachments(); }
    // From 0 to 1, as its parameters say.
    float GetOpacity() const { return opacity; }
    float OpacityIn(const RenderFrame& frame, const BodyView& view) const;
    const RGBAColor& GetColor() const { return color; }

    // --- places on it, in its own axes ---
    bool HasHoldingPoint(uint32_t id) const;
    // Where something is held or worn, or a part stands. False when there is none.
    bool FindHoldingPoint(uint32_t id, Frame& out) const;
    bool FindPartPlace(uint32_t index, Frame& out) const;
    // Where a bone is in the world while the body stands there; `beside` is in the bone's axes.
    bool FindHook(uint32_t bone, const Vector& beside, const BodyView& at, Position& out) const;

    // --- how it moves ---
    // Once a frame. With `isSeen`, its parts follow.
    void Animate(float seconds, bool isSeen);
    // For those without a table of behaviour: they go on with it, from that part of it.
    void SetMovement(RefHandle<AnimData> newMovement, float start);
    // By these at once, and by nothing else.
    void PlayPose(std::span<const PlayedAnimation> playing) { root.PlayPose({*this, 1, 0, true}, playing); }

    // --- its sequencer. Without one these answer 0, and 11 where something is to stop ---
    MotionSequencer* GetSequencer() const { return sequencer.get(); }
    bool PlayMotion(const BehaviorParams& request) {
        if (owner && request.subject != InstanceID::Null) owner->SetSourceID(request.subject);
        return sequencer && sequencer->PlayRequest(request);
    }
    bool PlayMotionById(uint32_t motion) { return sequencer && sequencer->PlayMotionById(motion); }
    void ForceMode(uint32_t mode) {
        if (sequencer) sequencer->ForceMode(mode);
    }
    bool SetElement(uint32_t element) { return sequencer && sequencer->SetElement(element); }
    bool SetMode(uint32_t request, uint32_t mode) { return sequencer && sequencer->SetMode(request, mode); }
    uint32_t FinishLoop(uint32_t motion, const BehaviorParams& next) {
        return sequencer ? sequencer->FinishLoop(motion, next), 1 : NothingStopped;
    }
    uint32_t StopMotion(uint32_t motion) { return sequencer ? sequencer->StopMotion(motion) : NothingStopped; }
    uint32_t StopChannel(uint32_t channel) { return sequencer ? sequencer->StopChannel(channel) : NothingStopped; }
    uint32_t StopRequestedMotions() { return sequencer ? sequencer->StopRequestedMotions() : 0; }
    void RestartIdle() {
        if (sequencer) sequencer->RestartIdle();
    }
    // All that it does by itself, too.
    void StopMotions();
    bool IsPlaying(uint32_t motion) const { return sequencer && sequencer->IsPlaying(motion); }
    uint32_t GetTargetElement() const { return sequencer ? sequencer->GetTargetState().element : 0; }
    uint32_t GetTargetMode() const { return sequencer ? sequencer->GetTargetState().mode : 0; }
    uint32_t GetCurrentElement() const { return sequencer ? sequencer->GetElement() : 0; }
    MotionStateKey GetSequencerState() const { return sequencer ? sequencer->GetCurrentState() : MotionStateKey(); }
    void UpdateSequencer(float seconds, bool isSeen);

    // --- scripts of effects ---
    bool PlayEffectScript(DataID script) { return effectTracks && effectTracks->Play(script); }
    void UpdateEffectTracks(float seconds) {
        if (effectTracks) effectTracks->Update(seconds);
    }

    // --- named numbers: 0 without any ---
    float GetMotionParameter(uint32_t id) const override { return parameters ? parameters->GetValue(id) : 0; }
    float GetMotionParameterTarget(uint32_t id) const { return parameters ? parameters->GetTarget(id) : 0; }
    bool SetMotionParameter(uint32_t callbackId, uint32_t id, float value, float seconds) override;
    SliderState* GetSliderState(uint32_t id) override { return parameters ? &parameters->GetSliderState(id) : nullptr; }
    // It is seen again, within half a second.
    void ResetOpacity();
    void UpdateParameters(float seconds);
    // Null without any.
    const MotionParamTable* GetParameters() const { return parameters.get(); }
    // A body that was made of a setup has none until somebody wants them.
    void MakeParameterTable();

    // --- who moves it ---
    // 0 takes it away. False when there is no such one.
    bool SetMotionSystem(DataID description);
    // Null without one.
    IMotionController* GetMotionSystem() const { return motionSystem.get(); }

    // --- effects ---
    // Null for one that has none.
    ObjectEffects* GetEffects() const { return effects.get(); }
    void ApplyEffect(uint32_t effect, float intensity) override { ApplyEffectTo(effect, intensity, InstanceID::Null); }
    void ApplyEffectTo(uint32_t effect, float intensity, InstanceID source) {
        if (effects) effects->Apply(effect, intensity, source);
    }
    void RemoveEffect(uint32_t effect) override {
        if (effects) effects->Remove(effect);
    }

    // --- what movements and effects ask of it ---
    bool GetCycleRate(const MotionContext& layer, uint32_t animationKey, float& rate) override {
        return (rate = root.FindAnimationRate(layer, animationKey)) != 0;
    }
    bool GetLoopRange(const MotionContext& layer, uint32_t animationKey, float& start, float& end) override {
        return root.FindLoop(layer, animationKey, start, end);
    }
    void UpdatePose(bool apply) override;
    Position GetPosition() const override { return owner ? owner->GetPosition() : Position(); }
    InstanceID GetOwnerID() const override { return owner ? owner->GetID() : InstanceID::Null; }
    uint32_t AttachParticlesAtLocation(DataID particles, uint32_t location, bool positionOnly) override;
    uint32_t AttachParticlesAtKey(DataID particles, uint32_t bone, const Vector& offset, bool positionOnly) override;
    uint32_t AttachParticlesAtOffset(DataID particles, const Vector& offset, bool positionOnly) override;
    uint32_t AttachLight(const Light& light, const Vector& offset, float fadeTime) override {
        constexpr float Long = 1e9f;  // until it is removed; one without an end would not come by degrees
        return root.attachments.AttachLight(light, offset, Long, fadeTime);
    }
    uint32_t AttachStreak(const StreakDesc& streak) override {
        return surroundings.streaks ? root.attachments.AttachStreak(*surroundings.streaks, streak) : 0;
    }
    uint32_t HoldThing(DataID setup, uint32_t place) override { return root.HoldThing(setup, place); }
    bool RemoveAttachment(uint32_t id) override { return root.RemoveAttachmentAll(id) || root.DropThing(id); }

private:
    friend class VisualObjectCache;
    static constexpr uint32_t NothingStopped = 11;

    VisualObject(IBodyOwner* ofOwner, const BodySurroundings& newSurroundings)
        : owner(ofOwner), surroundings(newSurroundings) {}
    [[nodiscard]] bool LoadFromDID(DataID id);
    [[nodiscard]] bool ApplyDescription(const VisualDesc& description);
    void MakeMovable();
    void RebuildEffects(const VisualDesc& description);
    void ReapplyAppearance();
    bool ApplyBehaviorTable();

    // 0 without a holder.
    uint32_t AttachParticles(DataID particles, const VisualObjectHolder* holder, const BodyAttachments::Place& place);
    static float StepHeight(float told);
    struct Standing;
    template <class Visit>
    void VisitTrees(const Standing& at, const Visit& visit) const;
    float ReachOf(const Vector& whole) const;
    RGBAColor ColorFor(const BodyView& view) const;
    void GoOn(float seconds);
    float ParameterPart(uint32_t id) const { return std::clamp(GetMotionParameter(id), 0.0f, 1.0f); }
    void FollowParameters();

    // --- IMotionHost, by its owner ---
    Vector GetObjectScale() const override { return owner ? owner->GetScale() : Vector{1, 1, 1}; }
    Vector GetReferenceVector() const override { return scale; }
    Vector GetReportedVelocity() const override { return owner ? owner->GetReportedVelocity() : Vector(); }
    Vector GetOmega() const override { return owner ? owner->GetOmega() : Vector(); }
    bool HasContact() const override { return owner && owner->HasContact(); }
    bool IsOnSlope() const override { return owner && owner->IsOnSlope(); }
    Plane GetContactPlane() const override { return owner ? owner->GetContactPlane() : Plane(); }
    uint32_t GetTerrainKind() const override { return owner ? GroundUnder(owner->GetPosition()) : 0; }
    AnimationEffectQueue* GetEffectQueue() override { return owner ? owner->GetHookQueue() : nullptr; }
    void ReportMotionStatus(uint32_t request, uint32_t status) override;
    void ResetMovement(double a, double b) override;
    void ClearTarget() override;
    void FadeParts(float value, float seconds) override;
    bool IsPlayer() const override { return owner && owner->IsPlayer(); }
    void HoldStart() override;
    void HoldEnd() override;
    void CameraReset() override;
    void CameraMove1(float seconds, float fadeTime) override;
    void CameraMove2(float seconds, float fadeTime) override;
    bool IsFocusTargetValid(InstanceID target, uint32_t part) const override;
    void CameraFocus(InstanceID target, uint32_t fromHook, uint32_t atHook, float seconds, float transition) override;
    void OnMotionParameterSet(uint32_t callbackId, uint32_t result) override { ReportMotionStatus(callbackId, result); }

    // --- IEffectHost ---
    Vector GetVelocity() const override { return owner ? owner->GetVelocity() : Vector(); }
    bool IsHeard() const override { return !owner || owner->IsHeard(); }
    bool FindPlace(uint32_t place, Position& out) const override;
    bool LeaveMark(const Position& there, const DecalRequest& mark) override;
    void ChangeMaterials(uint32_t kind, DataID modifier, DataID material) override;
    void RestoreMaterials() override { root.RestoreMaterialsAll(); }
    bool ActivateParts(uint32_t place) override { return owner && owner->ActivateParts(place); }
    bool DeactivateParts(uint32_t place) override { return owner && owner->DeactivateParts(place); }
    void AddAppliedLayer(DataID table, const AppliedAppearanceKey& setting) override {
        if (owner) owner->AddAppliedLayer(table, setting);
    }
    void RemoveAppliedLayer(DataID table, const AppliedAppearanceKey& setting) override {
        if (owner) owner->RemoveAppliedLayer(table, setting);
    }
    void AnimateChildrenParameter(uint32_t id, float value, float seconds) override {
        if (owner) owner->AnimateChildrenParameter(id, value, seconds);
    }
    void MoveCamera(DataID settings, float scale) override {
        if (surroundings.camera) surroundings.camera->ShowEvent(settings, scale, GetOwnerID());
    }

    // --- what it is ---
    DataID dataId = 0;
    bool isShared = false;
    IBodyOwner* owner;
    VisualObjectCache* cache = nullptr;  // of a shared one, while that lives
    const BodySurroundings surroundings;
    VisualObjectHolder root;
    Vector scale{1, 1, 1};
    mutable BBox box;         // empty until somebody asks
    mutable float reach = 0;  // of the box, from the origin
    DataID behaviorTable = 0;
    RefHandle<AnimData> movement;
    float movementPart = 0;
    DataID motionDescription = 0;
    AppearanceValueTable appearance;  // settings that may be seen and heard

    // --- how it is seen ---
    RGBAColor color;
    float opacity = 1;

    // --- what moves and adorns it. These go first, the last one before all others ---
    std::unique_ptr<FxScriptTrackList> effectTracks;
    std::unique_ptr<MotionParamTable> parameters;
    std::unique_ptr<MotionSequencer> sequencer;
    std::unique_ptr<IMotionController> motionSystem;
    std::vector<std::unique_ptr<IMotionController>> formerSystems;  // until the next frame: one may have them changed
    std::unique_ptr<ObjectEffects> effects;
    std::vector<std::unique_ptr<ObjectEffects>> formerEffects;  // the same
};
