#pragma once

// A setup as a body wears it: its meshes, and where each of them stands now. A body is a tree of these: each hangs at a
// holding place of the one above it, and goes with the joint that the place belongs to.
//
// All places are told in the axes of the body as a whole. They follow the joints when somebody asks for them, and a
// body that nobody moves works them out once.

#include <memory>
#include <optional>
#include <vector>

#include "client/anim/AnimBlender.h"
#include "client/anim/AnimMap.h"
#include "client/anim/BehaviorTable.h"
#include "client/anim/SkeletonPose.h"
#include "client/scene/body/BodyAttachments.h"
#include "client/scene/body/VisualPart.h"
#include "core/math/Ray.h"

class AppearanceSet;
class AppliedAppearanceList;
class MotionState;
class VisualDesc;
struct BodyDetail;
struct BodyDraw;
struct OutlineEdge;
enum class ThingReach;

// An animation that a body plays by itself, without a table of behaviour.
struct PlayedAnimation {
    AnimData& animation;
    float weight = 1;
    float phase = 0;    // in cycles
    bool adds = false;  // it bends what the others give
};

class VisualObjectHolder {
public:
    using Parts = std::vector<std::unique_ptr<VisualPart>>;
    using Children = std::vector<std::unique_ptr<VisualObjectHolder>>;

    VisualObjectHolder() = default;
    VisualObjectHolder(const VisualObjectHolder&) = delete;
    VisualObjectHolder& operator=(const VisualObjectHolder&) = delete;

    // --- what it is made of. All answer false when something cannot be had ---
    // What was there before stays then.
    [[nodiscard]] bool LoadSetupDID(DataID id);
    // 0 takes the map away.
    [[nodiscard]] bool LoadAnimMap(DataID id);
    // The whole tree, as the parts of a description hang together.
    [[nodiscard]] bool BuildRoot(const VisualDesc& description);
    // The same for a tree that stands already: only what differs is made anew.
    [[nodiscard]] bool Update(const VisualDesc& description);

    const SetupData* Setup() const { return pose.Setup(); }
    const Parts& GetParts() const { return parts; }  // null for a part without a mesh
    uint32_t PartId() const { return partId; }
    bool HasSkin() const { return hasSkin; }

    // --- the tree ---
    VisualObjectHolder* Parent() const { return parent; }
    const Children& GetChildren() const { return children; }
    // This one, or the first below it; null when there is none.
    VisualObjectHolder* FindById(uint32_t id);
    // False when there is no such holding place, or the child hangs somewhere already.
    [[nodiscard]] bool AttachChild(std::unique_ptr<VisualObjectHolder> child, uint32_t locationId);
    // What an effect has somebody hold. 0 when there is no such place, or no such setup; else the part's id.
    uint32_t HoldThing(DataID setup, uint32_t locationId);
    bool DropThing(uint32_t id);
    // Null when it does not hang here.
    std::unique_ptr<VisualObjectHolder> DetachChild(const VisualObjectHolder& child);
    template <class Visit>
    void ForEach(const Visit& visit) {
        visit(*this);
        for (const auto& child : children)
            child->ForEach(visit);
    }
    template <class Visit>
    void ForEach(const Visit& visit) const {
        const_cast<VisualObjectHolder*>(this)->ForEach([&](const VisualObjectHolder& each) { visit(each); });
    }

    // --- where its joints and parts are ---
    // Of a placement that it has not, it takes the first one. False when some of the tree has not even that.
    bool SetPlacementAll(uint32_t id);
    const std::vector<AnimTransform>& JointPlaces() const;
    // Where something is held or worn, and named places: of this one, or the first below it. False when there is none.
    bool FindHoldingPlace(uint32_t id, AnimTransform& out) const { return FindPlace(id, true, out); }
    bool FindLocation(uint32_t id, AnimTransform& out) const { return FindPlace(id, false, out); }
    // Who has the joint of that id, or the named place: this one, or the first below it. Null when nobody does.
    const VisualObjectHolder* FindHolderByKey(uint32_t key, uint32_t& index) const;
    const VisualObjectHolder* FindHolderByLocation(uint32_t id, const SetupData::Location*& found) const {
        return FindHolder(id, false, found);
    }
    // Of this one alone. The place that is answered has no origin: what is put there stands in the middle of the part.
    // False without parts.
    bool FindNearestPart(const Frame& place, uint32_t& part, Frame& relative) const;

    // --- how it moves ---
    // Layers of movements, and whether each adds to those above it (BehaviorTable).
    void ApplyBehaviorAll(std::span<const uint32_t> reversedModes);
    // From one state to the next, or without it. When nobody sees it, only the times of the movements count.
    void BlendPoseAll(const AnimatedObject& object, MotionState& state, MotionState* next, float weight, bool apply);
    // The same for who plays something by himself.
    void PlayPose(const MotionContext& context, std::span<const PlayedAnimation> playing);
    // Cycles a second of what an animation key means here, or to the first below that knows it. 0 when none does.
    float FindAnimationRate(const MotionContext& context, uint32_t animationKey);
    // In cycles.
    bool FindLoop(const MotionContext& context, uint32_t animationKey, float& start, float& end);
    // All that its movements may need is in memory from now on.
    void PrefetchAnimationsAll();
    uint32_t CachedAnimations() const { return static_cast<uint32_t>(animations.size()); }

    // --- the picture ---
    // For something of that size.
    float DrawDistance(const BodyDetail& detail, float size) const;
    // Of something that is seen up to that distance. Beyond, it is not above 0.
    static float OpacityAt(float distance, float end, ThingReach reach);
    // With all below it. Nothing vanishes before what it hangs on does. False when none of it was drawn.
    bool DrawAll(const BodyDraw& draw, float leastDistance = 0);
    // One that is not shown is there all the same.
    void SetShownAll(bool on) {
        ForEach([on](VisualObjectHolder& each) { each.isShown = on; });
    }
    void AddShadowAll(const BodyDraw& draw);
    void AddOutlineAll(const Matrix4& toBlock, uint32_t frameNumber, const Vector& eye,
                       std::vector<OutlineEdge>& out) const;
    // What hangs on its parts.
    bool HasAttachments() const;
    bool HasActiveAttachments() const;
    bool RemoveAttachmentAll(uint32_t id);
    void UpdateAttachmentsAll(const BodyDraw& draw, float intensity);
    void ChangeMaterialsAll(uint32_t kind, const RefHandle<MaterialModifier>& modifier,
                            const RefHandle<Material>& material);
    void RestoreMaterialsAll();

    // --- its shape ---
    // Of the meshes, where they are now.
    void AccumulateBounds(BBox& box) const;
    // Also of skins, which follow their bones. That takes longer.
    void AccumulatePosedBounds(BBox& box) const;
    // How far the ray goes before it meets a triangle of this one or of any below. False, and 1, when it meets none.
    bool PickNearest(const Ray& ray, float& distance, DataID& mesh) const;

    BodyAttachments attachments;

private:
    [[nodiscard]] bool BuildSubtree(const AppearanceSet& record, const VisualDesc& description);
    [[nodiscard]] bool BuildChild(const AppearanceSet& record, const VisualDesc& description);
    [[nodiscard]] bool UpdateChildren(const AppearanceSet& record, const VisualDesc& description);
    static constexpr uint32_t FirstHeldThing = 0x80000000;  // no description has parts of such ids
    [[nodiscard]] bool SetHoldingLocation(uint32_t id);
    [[nodiscard]] bool ApplyAppearance(const VisualDesc& description);
    [[nodiscard]] bool ApplyAppearanceList(const AppliedAppearanceList& list);
    [[nodiscard]] bool Wear(const AppliedAppearanceList& list);
    [[nodiscard]] static bool LoadParts(const SetupData& setup, Parts& out);
    void TakeParts(Parts made);

    struct CachedAnimation {
        DataID id;
        RefHandle<AnimData> animation;
        bool isUsed;
    };
    // Null when it cannot be had.
    AnimData* GetAnimation(DataID id);
    void AccumulateMotion(MotionState& state, float weight, bool apply);
    void EvaluatePose(const AnimatedObject& object);
    // What the key means here, or to the first below that can answer.
    template <class Ask>
    bool AskAnimation(uint32_t animationKey, const Ask& ask);

    // Something has moved: the places of all that hang on it are to be worked out again.
    void Forget();
    void PlaceParts() const;
    AnimTransform PlaceOf(const SetupData::Location& at) const;
    const VisualObjectHolder* FindHolder(uint32_t id, bool isHolding, const SetupData::Location*& found) const;
    bool FindPlace(uint32_t id, bool isHolding, AnimTransform& out) const;

    static constexpr uint32_t None = 0xFFFFFFFF;
    class Bones;
    // Its mesh, and where it stands in its block. Without what hangs on the joint `hidden`.
    template <class Draw>
    void ForEachPart(const Matrix4& toBlock, uint32_t frameNumber, const Draw& drawPart, uint32_t hidden = None) const;
    // The joint that who looks out of its eyes does not see.
    uint32_t HiddenJoint(const BodyDraw& draw) const;
    float DetailAt(const BodyDraw& draw) const;
    bool PickParts(const Ray& ray, float& distance, DataID& mesh) const;

    // --- what it is made of ---
    Parts parts;
    bool hasSkin = false;
    uint32_t partId = 0;
    std::vector<uint8_t> wornLook;  // the appearance that was applied last, packed
    float alpha = 1;
    bool isShown = true;

    // --- the tree ---
    VisualObjectHolder* parent = nullptr;
    uint32_t locationId = 0;
    const SetupData::Location* location = nullptr;  // of the parent's setup
    Children children;

    // --- where it is ---
    SkeletonPose pose;
    uint32_t placement = 0;
    mutable AnimTransform place;                // of its own axes
    mutable std::vector<AnimTransform> joints;  // in the axes of the body
    mutable bool isPlaced = false;

    // --- how it moves ---
    RefHandle<AnimMap> animationMap;
    std::vector<CachedAnimation> animations;  // what plays now
    AnimBlender blender;
};
