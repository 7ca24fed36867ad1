#pragma once

// The body of something in the world: a tree of parts, what moves them, and how the whole is seen. Where it stands, it is
// told by whoever draws it.
//
//     VisualObjectCache bodies;
//     RefHandle<VisualObject> tree = bodies.GetVisualObject(nullptr, setup, true);
//     tree->Draw(frame, {.position = place, .distance = 12});
//
// A body has one owner, who outlives it or lets it go (SetOwner). One without an owner may be shared: whoever asks for the
// same data has the same body, and it never changes.

#include <functional>

#include "client/anim/MotionParamTable.h"
#include "client/qualities/appearance/VisualDesc.h"
#include "client/qualities/motion/BehaviorParams.h"
#include "client/qualities/motion/MIDesc.h"
#include "client/scene/body/IBodyOwner.h"
#include "client/scene/body/VisualObjectHolder.h"

class FxScriptTrackList;
class IMotionController;
class MotionSequencer;
class ObjectEffects;
class RenderFrame;
class VisualObject;
class VisualObjectCache;
struct OutlineEdge;

// From where a body is seen, and in which light.
struct BodyView {
    Position position = {};
    Vector scale{1, 1, 1};  // with those of whom it hangs on, but without the body's own
    RGBAColor color = {};   // multiplies its materials; the alpha is how much of it is seen
    float distance = 0;     // from the viewer
    bool isDynamic = false;
    InstanceID id = InstanceID::Null;  // by which it is picked
};

// Makes the motion controller that a `.midesc` asks for; null when there is none.
using MotionControllerMaker = std::function<std::unique_ptr<IMotionController>(DataID description, VisualObject& body)>;

class VisualObject final : public RefCounted, public AnimatedObject {
public:
    ~VisualObject() override;

    DataID GetDataID() const { return dataId; }
    bool IsShared() const { return isShared; }
    IBodyOwner* GetOwner() const { return owner; }
    // Null when the owner goes before its body.
    void SetOwner(IBodyOwner* newOwner) { owner = newOwner; }
    VisualObjectHolder& Root() { return root; }
    const VisualObjectHolder& Root() const { return root; }
    // Null without a setup.
    const SetupData* Setup() const { return root.Setup(); }

    // Only what differs is made anew. False on a shared body, and when something cannot be had.
    bool UpdateFromDescription(const VisualDesc& description, bool withEffects);

    // --- its size, without the owner's scale ---
    const Vector& GetScale() const { return scale; }
    const BBox& GetBoundingBox() const;   // of its meshes
    const BBox& GetSelectionBox() const;  // of what stops bodies, or else the same
    float GetRadius() const;
    float GetHeight() const;
    Sphere GetSphere() const;
    bool HasPolygons() const;

    // --- the picture ---
    // False when it is too far away, or cannot be seen. `drawDistance` comes down to where it ends.
    bool Draw(RenderFrame& frame, const BodyView& view, float* drawDistance = nullptr);
    void AddShadow(RenderFrame& frame, const BodyView& view);
    void AddOutline(const RenderFrame& frame, const BodyView& view, std::vector<OutlineEdge>& out) const;
    // Lights and particles that hang on it. Once a frame, whether it is seen or not.
    void UpdateEffects(RenderFrame& frame, const BodyView& view);
    // There are such that may be seen although it is not.
    bool HasActiveEffects() const;

    // --- holding places ---
    bool HasHoldingPoint(uint32_t id) const;
    // Where something is held or worn, or a part stands, among the body's axes. False when there is none.
    bool FindHoldingPoint(uint32_t id, Frame& out) const;
    bool FindPartPlace(uint32_t index, Frame& out) const;
    // The part that is nearest to a place among the body's axes, and the place seen from there. False without parts.
    bool FindNearestPart(const Frame& place, uint32_t& part, Frame& relative) const;

    // --- how it moves: the sequencer ---
    // Who has none answers 0, or 11 where something is to stop.
    MotionSequencer* GetSequencer() const;
    bool PlayMotion(const BehaviorParams& request);
    bool PlayMotionById(uint32_t motion);
    bool ForceMode(uint32_t mode);
    bool SetElement(uint32_t unused, uint32_t element);
    bool SetMode(uint32_t request, uint32_t mode);
    uint32_t FinishLoop(uint32_t motion, const BehaviorParams& next);
    uint32_t StopMotion(uint32_t motion);
    uint32_t StopChannel(uint32_t channel);
    uint32_t StopRequestedMotions();
    uint32_t RestartIdle();
    bool IsPlaying(uint32_t motion) const;
    uint32_t GetTargetElement() const;
    uint32_t GetTargetMode() const;
    uint32_t GetCurrentElement() const;
    // The element and mode that it is in, or changing from.
    MotionStateKey GetSequencerState() const;
    void UpdateSequencer(float seconds, bool advances);

    // --- how it moves: effect scripts ---
    bool PlayEffectScript(DataID script);
    void UpdateEffectTracks(float seconds);

    // --- how it moves: named numbers ---
    float GetMotionParameter(uint32_t id) const override;
    float GetMotionParameterTarget(uint32_t id) const;
    bool SetMotionParameter(uint32_t callbackId, uint32_t id, float value, float seconds) override;
    SliderState* GetSliderState(uint32_t id) override;
    // Its opacity comes back in half a second.
    void ResetOpacity();
    void UpdateParameters(float seconds);

    // --- who moves it ---
    // 0 takes it away. False when there is no such one.
    bool SetMotionSystem(DataID description);
    // Null without one.
    IMotionController* GetMotionSystem() const;

    // --- effects ---
    ObjectEffects* GetEffects() const;
    bool ApplyEffect(uint32_t effect, float intensity);
    bool ApplyEffectTo(uint32_t effect, float intensity, InstanceID source);
    bool RemoveEffect(uint32_t effect);

private:
    friend class VisualObjectCache;
    VisualObject() = default;

    VisualObjectHolder root;
    DataID dataId = 0;
    Vector scale{1, 1, 1};
    IBodyOwner* owner = nullptr;
    VisualObjectCache* cache = nullptr;
    bool isShared = false;
};
