#pragma once

// A thing in the world: whatever has a place there, moves, is met, carries others or is drawn. The server's objects are
// such things, and what stands in the land.
//
//     out of the world   it has a place, but no cell
//     in the world       it stands in a cell and is linked to all that it reaches into
//     attached           another object carries it, and places it with itself
//
// It moves in steps (Update), as its motion controller wishes and as far as it gets, and is drawn between the last two.
//
// What concerns only some objects, or only one matter, is a part of its own, which comes when somebody asks for it:
//
//     ObjectNature       what it is told to be, by its flags
//     ObjectLook         how it is told to look
//     ObjectGaze         where it looks
//     ObjectFlight       how it flies as a missile
//     ObjectStory        the stories that it plays
//     CollisionTracker   whom it touches, and passes through
//     DetectionManager   whom it looks out for
//
// The register that made it owns it. Object, parent, cell, owner and register know each other by plain pointers;
// whoever goes first takes himself out.

#include <deque>
#include <functional>
#include <optional>

#include "client/anim/AnimationEffectQueue.h"
#include "client/objects/motion/ApproachTracker.h"
#include "client/objects/world/CollisionTracker.h"
#include "client/objects/world/DetectionManager.h"
#include "client/objects/world/IObjectOwner.h"
#include "client/objects/world/IObjectRegister.h"
#include "client/objects/world/ObjectFlight.h"
#include "client/objects/world/ObjectGaze.h"
#include "client/objects/world/ObjectLook.h"
#include "client/objects/world/ObjectNature.h"
#include "client/objects/world/ObjectStory.h"
#include "client/physics/TransitionPool.h"
#include "client/qualities/motion/LOSParameters.h"
#include "client/qualities/motion/PhysicsDesc.h"
#include "client/qualities/motion/SetPositionStruct.h"
#include "client/scene/body/BodyLight.h"
#include "client/scene/body/VisualObjectCache.h"
#include "client/scene/world/DrawEntryList.h"
#include "client/scene/world/IWorldObject.h"
#include "core/MessageStamp.h"
#include "core/ids/MotionStates.h"

class EntityDesc;
class PositionUpdate;

class WorldObject final : public ObjectNature, public IWorldObject, public IBodyOwner, public IMover {
public:
    // --- creation ---
    // Null when nothing can be made of the source: a setup, a visual description, or an entity, which may name another
    // one. What is not `physical` never moves by itself, and shares its body with others of its kind.
    static std::unique_ptr<WorldObject> CreateFromDID(IObjectRegister* objects, DataID source, InstanceID id,
                                                      bool physical, bool simulated);
    static std::unique_ptr<WorldObject> CreateFromEntity(IObjectRegister* objects, const EntityDesc& source,
                                                         InstanceID id, bool physical, bool simulated);
    static std::unique_ptr<WorldObject> CreateFromVisualDesc(IObjectRegister* objects, const VisualDesc& look,
                                                             InstanceID id, bool physical, bool simulated);
    // What moves the bodies of such objects; for the maker of bodies (BodySurroundings).
    static std::unique_ptr<IMotionController> MakeController(DataID description, VisualObject& body);
    // Without a body.
    explicit WorldObject(IObjectRegister* objects) : known(objects) {}
    WorldObject(const WorldObject&) = delete;
    WorldObject& operator=(const WorldObject&) = delete;
    ~WorldObject() override;

    InstanceID GetID() const override { return id; }
    void SetID(InstanceID newId) { id = newId; }
    // Of all objects that there were since the program's start, also those without an id.
    uint32_t GetNumber() const { return number; }
    // It decides, and hears what happens.
    IObjectOwner* GetOwner() const { return owner; }
    void SetOwner(IObjectOwner* newOwner) { owner = newOwner; }
    bool IsPlayer() const override { return known && id != InstanceID::Null && known->PlayerID() == id; }

    // --- its parts ---
    ObjectLook& Look();
    const VisualDesc& GetDesc() const;
    ObjectGaze& Gaze();
    // At whom it looks.
    InstanceID GetTargetID() const { return gaze ? gaze->GetTargetID() : InstanceID::Null; }
    // Nothing else moves it until its flight has ended.
    ObjectFlight& Flight();
    bool IsRemotelyDriven() const override { return flight && !flight->HasEnded(); }
    // Null for who does not fly.
    MissileController* GetFlight() const { return IsRemotelyDriven() ? &flight->Controller() : nullptr; }
    ObjectStory& Story();
    // Null for what stands in the land, and touches nobody.
    CollisionTracker* Contacts() const { return tracker.get(); }
    DetectionManager& Detection();

    // --- what it is told to be, and others hear of ---
    void SetObjectFlags(uint32_t flags);
    bool IsHidden() const override { return Has(object_flag::Hidden); }
    // Who watches the cell sees it go, or come.
    void SetHidden(bool on) { SetSeen(object_flag::Hidden, on); }
    void SetNoDetection(bool on);
    void SetFlag4000(bool on) { SetFlag(object_flag::Flag4000, on), SetHidden(on); }
    bool SetUpdateMotion(bool on);

    // --- its steps ---
    // While it wants to move. A step may end in this object's death: whoever walks a list asks for it again.
    void Update(float seconds);
    // Nothing will happen to it by itself.
    bool IsAtRest() const;
    void UpdateContacts(float seconds);
    // It touches nobody, and looks out for nobody.
    bool IsSettled() const;
    // Once a frame.
    void UpdateAnimation(float seconds);
    void UpdateAnimationTree(float seconds);

    // --- where it is ---
    // Where the last step ended, and where that one began.
    const Position& GetPosition() const override { return position; }
    const Position& GetLastPosition() const { return lastPosition; }
    // Where it is drawn: between the two, or where its carrier holds it.
    const Position& GetWorldPosition() const override { return view.position; }
    const Frame& GetFrame() const { return position.frame; }
    uint32_t GetCellID() const { return position.cellId; }
    CellBase* GetCell() const override { return cell; }
    bool IsInWorld() const override { return cell != nullptr; }
    bool IsOutOfWorld() const { return HasNoVisual() || !IsInWorld(); }
    // It is there, or who carries it, and the player is not too far away for it to go on.
    bool IsHeard() const override;
    Heading GetHeading() const override { return position.frame.GetHeading(); }
    Vector GetForward() const override { return position.frame.GetForward(); }
    Vector GetOffsetTo(const Position& place) const { return position.GetOffset(place); }
    float DistanceTo(const Position& place, bool useCylinder = false) const;
    // From whoever carries it, if somebody does.
    float CylinderDistanceTo(const Position& place, float radius, float height);
    Position GetGroundedPosition() const;
    // Of its lower sphere.
    Position GetCenterPosition() const;
    // A place among its own axes; false when no cell holds it that is loaded.
    bool PositionFromFrame(const Frame& frame, Position& out) const;
    // Takes the position to the cell that holds the object there.
    bool NormalizePosition(Position& place) const;
    float GetPlayerDistance() const { return playerDistance; }

    // Its place alone: cells do not hear of it.
    void SetPosition(const Position& place) {
        position = lastPosition = place;
        lift = lastLift = 0;
        isShownInPlace = false;
    }
    void SetFrame(const Frame& frame) { position.frame = frame; }
    void SetHeading(const Heading& heading) { position.frame.SetHeading(heading); }
    // It is seen so in the next picture, and not from one step to the next.
    void FaceAtOnce(const Heading& heading) {
        SetHeading(heading);
        lastPosition.frame.SetHeading(heading);
        isShownInPlace = false;
    }

    // --- into the world, and out of it ---
    // False when there is no room, or no such place.
    bool EnterWorld(const SetPositionStruct& request);
    bool EnterWorldHere() { return EnterWorldAt(position, true); }
    bool EnterWorldAt(const Position& place, bool slides);
    // Wherever it is now. Its moves end.
    bool PlaceAt(const Position& place, bool allowSlide) override;
    void CarryTo(const Position& place) override;
    void LeaveWorld() override;
    // Out of the world, to that place; it enters as soon as there is a cell.
    void MoveToPosition(const Position& place);
    void ReplaceAtCurrentPosition() { MoveToPosition(position); }
    // Near there, if there is room; else, and for what never moves, right there.
    void EnterWorld(CellBase& newCell, const Frame& frame) override;

    // --- how large it is ---
    Vector GetScale() const override { return scale; }
    void SetScale(const Vector& newScale);
    void SetUniformScale(float size) { SetScale({size, size, size}); }
    // With that of its body, and of those that carry it.
    Vector GetEffectiveScale() const { return visual ? GetOuterScale().ScaledBy(visual->GetScale()) : GetOuterScale(); }
    float GetRadius() const override { return visual ? visual->GetRadius() * scale.z : 0; }
    bool IsFighting() const override;
    float GetHeight() const override { return visual ? visual->GetHeight() * scale.z : 0; }
    // Those that it moves with; none for what has no shape of its own.
    std::span<const Sphere> GetSpheres() const {
        return visual && visual->Setup() ? std::span<const Sphere>(visual->Setup()->spheres)
                                         : std::span<const Sphere>();
    }
    BBox GetBoundingBox() const { return visual ? visual->GetBoundingBox() : BBox(); }
    BBox GetScaledBox() const override;
    // As it moves, and scaled.
    BBox GetPosedBox() const { return visual ? visual->GetPosedBox().ScaledBy(GetEffectiveScale()) : BBox(); }

    // --- how it moves ---
    Vector GetVelocity() const override { return velocity; }
    Vector GetLocalVelocity() const override { return position.frame.GlobalToLocalVec(velocity); }
    // At which the last step has really brought it on.
    Vector GetReportedVelocity() const override { return reportedVelocity; }
    const Vector& GetAcceleration() const { return acceleration; }
    Vector GetOmega() const override { return omega; }
    const Vector& GetAngularAccel() const { return angularAccel; }
    const Vector& GetGravity() const { return gravity; }
    bool IsMoving() const { return velocity.LengthSquared() > Tolerance; }

    void SetVelocity(const Vector& newVelocity) override;
    void SetVelocityReported(const Vector& newVelocity) { SetVelocity(newVelocity), reportedVelocity = newVelocity; }
    // Nothing turns much faster than one can see.
    void SetOmega(const Vector& newOmega);
    void SetLocalOmega(const Vector& newOmega) { SetOmega(position.LocalToGlobalVec(newOmega)); }
    // These take it off the ground.
    void LaunchWithVelocity(const Vector& newVelocity) override;
    void AddVelocity(const Vector& change) { LaunchWithVelocity(velocity + change); }
    void AddLocalVelocity(const Vector& change) { AddVelocity(position.LocalToGlobalVec(change)); }
    void PushFrom(InstanceID target, float speed, bool scaleByDistance, float lift);
    // Off the ground, or out of the water. False for who is busy, or has only just landed.
    bool Jump() override;
    void SetJumpScale(float factor);
    float GetJumpScale() const { return jumpScale; }
    uint32_t GetJumpCount() const { return jumpCount; }
    void StopMovement();

    void SetHeadingTarget(const Heading& heading) override { headingTarget = heading; }
    void ClearHeadingTarget() override { headingTarget.reset(); }
    void SetOmegaZLimit(float limit) override { omegaZLimit = limit; }
    void ClearOmegaZLimit() { omegaZLimit.reset(); }
    void SetMoveDirection(const Vector& direction) override { moveDirection = direction; }
    void ClearMoveDirection() override { moveDirection.reset(); }
    void SetMoveBudget(float distance) override { moveBudget = distance; }

    // --- what it stands on, or in ---
    bool HasContact() const override { return Is(state_bit::Contact); }
    bool IsOnWalkable() const { return Is(state_bit::OnWalkable); }
    bool IsOnGround() const { return HasContact() && IsOnWalkable(); }
    bool IsOffGround() const { return !IsOnGround(); }
    bool IsOnSlope() const override { return HasContact() && !IsOnWalkable(); }
    Plane GetContactPlane() const override { return contact.plane; }
    uint32_t GetContactCell() const { return contact.cellId; }
    // False, and 0, when there is no ground. It may also lie above.
    bool GetGroundDistance(float& out) const override;
    bool HasWater() const override { return hasWater; }
    // Of the line by which it swims.
    float GetSubmergeDepth() const override { return submergeDepth; }

    // --- what hangs on it ---
    bool IsAttached() const override { return parent != nullptr; }
    WorldObject* GetParent() const { return parent; }
    // Who carries it, or itself.
    WorldObject* GetRoot() { return parent ? parent : this; }
    // Null when nobody does.
    WorldObject* GetTopParent() const;
    uint32_t GetChildCount() const { return static_cast<uint32_t>(children.size()); }
    WorldObject* GetChild(uint32_t index) const { return index < children.size() ? children[index].object : nullptr; }
    WorldObject* FindChild(InstanceID childId) const;
    WorldObject* FindDescendant(InstanceID childId) const;
    bool HasHoldingPoint(uint32_t point) const { return visual && visual->HasHoldingPoint(point); }
    bool GetHoldingPointPosition(uint32_t point, const Frame& frame, Position& out) const;

    // At the other's origin.
    static constexpr uint32_t NoPoint = 0x40000003;
    // These answer false, and change nothing, when the other has no such place, or hangs on this object itself.
    bool AttachTo(WorldObject* newParent, uint32_t point);
    bool AttachToID(InstanceID newParent, uint32_t point);
    // To a part, where there is no point; `offsetOnly` when it does not turn with it.
    bool AttachWith(WorldObject* newParent, uint32_t point, uint32_t part, const Vector& offset, bool offsetOnly);
    // Where it is now, to the part that is nearest.
    bool AttachToNearestPoint(WorldObject* newParent);
    // It stays out of the world.
    void Detach();
    void DetachChildren();
    bool DetachAndEnter(const Position& place) { return Detach(), EnterWorldAt(place, false); }

    // --- what its body does: 0 without one ---
    bool HasNoVisual() const { return !visual; }
    VisualObject* GetVisual() const { return visual.Get(); }
    bool SetMotionSystem(DataID description);
    IMotionController* GetMovementController() const override { return visual ? visual->GetMotionSystem() : nullptr; }
    // Of the mode that it is in, and of walking; those of nobody without a controller.
    const MotionValues& GetMotionValues() const;
    const MotionValues& GetGroundMotionValues() const;
    void SetMotionScale(float factor);
    // How it moves on (core/ids/MotionStates.h): now, and as soon as it has changed over.
    uint32_t GetCurrentMode() const override { return visual ? visual->GetSequencerState().mode : 0; }
    uint32_t GetMotionMode() const override { return visual ? visual->GetTargetMode() : 0; }
    void SetMotionMode(uint32_t mode) override;
    // What it is at, and all that it carries.
    uint32_t GetCurrentElement() const override { return visual ? visual->GetCurrentElement() : 0; }
    // `request` is told when it has got there.
    bool SetStyle(uint32_t request, uint32_t style);
    bool SetStyleOnly(uint32_t style) { return SetStyle(0, style); }

    bool IsPlaying(uint32_t motion) const override { return visual && visual->IsPlaying(motion); }
    bool ApplyAnimationRecord(uint32_t motion) override;
    bool SetAnimationRecord(uint32_t mode);
    bool ApplyEffectRecord(const BehaviorParams& motion);
    bool ApplyEffectRecordWithStyle(uint32_t style, const BehaviorParams& motion);
    // These end a motion, or all of a channel, and answer a motion_status.
    uint32_t VisualCommand(uint32_t motion) override;
    uint32_t StopAction(uint32_t channel);
    bool StopAllActions();
    bool ResetSequencer() override;

    // `request` is told of the outcome.
    bool AnimateParameter(uint32_t request, uint32_t parameter, float value, float seconds);
    float GetMotionParameter(uint32_t parameter) const { return visual ? visual->GetMotionParameter(parameter) : 0; }
    bool PlayEffect(uint32_t effect, float intensity) override {
        return PlayEffectFrom(effect, intensity, InstanceID::Null);
    }
    bool PlayEffectFrom(uint32_t effect, float intensity, InstanceID source);
    bool StopEffect(uint32_t effect);

    // These give it another look. The second one changes the body that it has.
    bool RebuildVisual(const VisualDesc& look);
    bool UpdateBody(const VisualDesc& whole, bool withEffects);

    // --- its properties ---
    // Properties of its kind. Those that are no matter of an object in the world are kept for whoever asks.
    bool ApplyDescGroups(const PropertyCollection& properties);
    const PropertyCollection* GetGroupProperties() const { return groupProperties.get(); }
    // What the place where it stands is told to be.
    const PropertyCollection* GetCellProperties() const { return cellProperties.get(); }
    // Both.
    PropertyCollection CollectProperties() const;

    // --- what the server says ---
    // Newer ones win over older ones: of positions, of places where it was put, of journeys, of the player's movements.
    uint16_t GetUpdateStamp(uint32_t kind) const { return kind < updateStamps.size() ? updateStamps[kind] : 0; }
    // Whether what bears the stamp is news; older news are none from then on.
    bool CheckStamp(uint32_t kind, uint16_t stamp) {
        if (!IsNewerStamp(stamp, updateStamps[kind & 3])) return false;
        updateStamps[kind & 3] = stamp;
        return true;
    }
    void SetUpdateStamps(const std::array<uint16_t, 4>& stamps) { updateStamps = stamps; }
    void ApplyPhysicsDesc(const PhysicsDesc& desc);
    void ApplyPhysicsDescFlags(const WorldCreation& nature);
    // Where it is now. False when that is nowhere; what comes late changes nothing.
    bool ApplyServerPosition(const PositionUpdate& told);
    // The player goes there by himself. False for anybody else, and when he cannot.
    bool HandlePlayerMotion(const MovementParameters& movement, uint16_t stamp);
    // Leaves a mark wherever the server tells that it is, or no longer.
    void SetMarkerTrail();
    bool GetMarkerValue() const { return hasMarkerTrail; }
    void AddTrailMarker(const Position& place);

    // --- whom it follows, and who follows it ---
    void Watch(InstanceID target, float threshold, double lookAhead) override;
    void StopWatching() override;
    void WatchAdd(InstanceID follower, float threshold, double lookAhead) override;
    void WatchRemove(InstanceID follower) override;
    void WatchNotify(const ApproachUpdate& update) override;
    void OnMovementReturn(const MovementReturn& outcome) override;
    IMover* FindMover(InstanceID other) const override;
    // Null when there is none.
    WorldObject* FindOther(InstanceID other) const {
        return known && other != InstanceID::Null ? known->FindWorldObject(other) : nullptr;
    }
    IObjectRegister* Register() const { return known; }

    // --- whom it passes through ---
    // The mover's or the looker's kinds are met by these.
    void SetEtherealMask(const EtherealPhysicsType& kinds) override { ethereal = kinds; }
    const EtherealPhysicsType& GetEthereal() const { return ethereal; }
    // One of them lets the other through. `isListed` when that is by name.
    bool ArePairBlocked(const WorldObject& other, bool& isListed) const;
    // As long as they touch, whatever either is told to be.
    void PassThrough(InstanceID other) {
        if (tracker) tracker->AddObject(other);
    }

    // --- whom it notices ---
    void OnCellMemberChange(InstanceID member, CellChange change) override;
    void VisitFromQuery(const DetectionParameters& wanted, DetectionProfiles& profiles,
                        DetectionReportGroup* group) override;
    void ReportDetection(const DetectionParameters& wanted, DetectionProfiles& profiles);
    // Takes `place` so far up, as a part of its height, and aside. False when something is in the way, and it ends
    // there.
    bool TestMove(float height, bool isScaled, const Vector& offset, Position& place) const;

    // --- as cells, cameras, pictures and moving bodies see it ---
    bool IsDynamic() const override { return !IsStatic(); }
    bool IsLinkedToCells() const override { return cell && links.IsWhole(); }
    void ReEnterAtPosition() override { ReplaceAtCurrentPosition(); }
    void RelinkByBox() override;
    void RelinkToCells() override;
    void SetParked() override { isCellBusy = true; }
    void ClearParked() override { isCellBusy = false; }
    StepResult FindCollisions(Transition& transition) override;
    bool TestRay(LOSParameters& query) override;
    bool FindHook(uint32_t kind, const Vector& beside, Position& out) const override {
        return visual && visual->FindHook(kind, beside, view, out);
    }

    bool UpdateViewDistance(const Position& viewer) override;
    float GetViewDistance() const override { return view.distance; }
    // Whether somebody has seen it, or its shadow, since he was asked last.
    bool TakeDrawn() { return std::exchange(wasDrawn, false); }
    Likeness GetLikeness() const override;
    RGBAColor ColorIn(const RenderFrame& frame) const override { return light.ColorIn(frame, LightPlace()); }
    float OpacityIn(const RenderFrame& frame) const override {
        return visual ? presence * visual->OpacityIn(frame, view) : 1;
    }
    bool HasActiveEffects() const override;
    void AddShadow(RenderFrame& frame) override;
    void AddOutline(const RenderFrame& frame, std::vector<OutlineEdge>& out) const override;
    void UpdateEffects(RenderFrame& frame) override;
    void UpdateInScene(RenderFrame& frame, float fade) override;
    float GetSizeFactor() const override { return scale.z; }
    void SetPresence(float share, bool isSeenByItself) override {
        presence = share;
        view.isOwn = isSeenByItself;
    }
    void SetGaze(const ::Gaze& told) override { Gaze().SetGaze(told); }

    float GetStepUpHeight() const override;
    float GetStepDownHeight() const override;
    uint32_t GetStateWord() const override { return objectFlags; }
    bool IsWalkable(const Plane& ground) const override { return ground.normal.z >= GetWalkableZ(); }
    float GetWalkableZ() const override { return 0.70090926f; }  // the cosine of 45.5 degrees
    bool CountsFruitlessSteps() const override { return true; }

    // --- as its body sees it ---
    void ReportMotionStatus(uint32_t request, uint32_t status) override;
    AnimationEffectQueue* GetHookQueue() override;
    void SetSourceID(InstanceID source) override { sourceId = source; }
    void ClearSource() override { sourceId = InstanceID::Null; }
    // Its parts are drawn, or not, and so is what hangs on that holding point; 0 for all.
    bool ActivateParts(uint32_t holdingPoint) override { return SwitchParts(holdingPoint, true); }
    bool DeactivateParts(uint32_t holdingPoint) override { return SwitchParts(holdingPoint, false); }
    void ResetMovement(double delay, double fade) override;
    void AddAppliedLayer(uint32_t table, const AppliedAppearanceKey& layer) override {
        Look().AddAppliedLayer(table, layer);
    }
    void RemoveAppliedLayer(uint32_t table, const AppliedAppearanceKey& layer) override {
        Look().RemoveAppliedLayer(table, layer);
    }
    void AnimateChildren(float value, float seconds) override;
    void AnimateChildrenParameter(uint32_t parameter, float value, float seconds) override;
    void BeginPlayerControl() override;
    void EndPlayerControl() override;
    // His keys do not move him.
    bool IsHeld() const { return isHeld; }
    void CameraReset() override;
    void CameraMove1(float seconds, float fadeTime) override;
    void CameraMove2(float seconds, float fadeTime) override;
    bool IsFocusTargetValid(InstanceID other, uint32_t part) const override;
    void CameraFocus(InstanceID other, uint32_t fromHook, uint32_t atHook, float seconds, float transition) override;

private:
    // Where a child hangs.
    enum class Hold { AtPoint = 1, AtPart = 2 };
    struct Child {
        WorldObject* object;
        Hold hold;
        uint32_t place;  // a holding point, or a part
        Frame frame;     // seen from there
        bool offsetOnly;
    };

    void SetSeen(uint32_t flag, bool on);

    // --- creation ---
    using Sources = std::vector<DataID>;
    static std::unique_ptr<WorldObject> Create(IObjectRegister* objects, const EntityDesc& source, InstanceID id,
                                               bool physical, bool shareVisual, bool simulated, Sources& path);
    void InitIdentity(InstanceID newId, bool physical, bool simulated);
    bool InitVisual(DataID source, bool shareVisual);
    bool InitFromVisualDesc(const VisualDesc& look, InstanceID newId, bool physical, bool simulated);
    bool FinishSetup();
    void TellOwnSpeeds();
    VisualObjectCache* Bodies() const { return known ? known->Bodies() : nullptr; }
    bool ApplyPropertyGroup(uint32_t kind, const BaseProperty& property);
    void TellProperties();

    // --- motion ---
    static constexpr float PlayersReach = 96;  // nothing goes on, or is heard, farther away from him
    // None while one of them is nowhere.
    std::optional<float> MeasurePlayerDistance() const;
    bool IsNearPlayer();
    void Move(float seconds);
    void EvenOutStairs(float seconds, bool stoodSafely);
    void StepMotion(float seconds, Frame& way);
    void TestWater();
    void Accelerate(const IMotionController& controller);
    void FollowTracker(float seconds);
    Vector LimitWay(Vector way);
    void Turn(float seconds, Frame& way);
    void Damp(float seconds, const IMotionController& controller);
    void LeaveGround();
    bool MayJump() const;
    bool LaunchJump();
    float GetJumpSpeed() const;
    Vector ClampVelocity(const Vector& wanted) const;

    // --- contact ---
    uint32_t TransitionFlags() const;
    void Outfit(Transition& move, uint32_t flags);
    void ApplyTransition(const Transition& move);
    void SetOnWalkable(bool on);
    void CollisionResponse(const CollisionInfo& met, bool stoodSafely);
    void ResetMotionState();
    void NoteContacts(const CollisionInfo& met);
    void Touch(WorldObject& other);
    void NoteImpact(const CollisionInfo& met, const Vector& normal);
    void TellContacts(bool isLeaving);
    bool Touches(const DetectionVolume& space) const;
    void ReportShape(const Position& from, DetectionReportGroup& group) const;
    bool TestEtherealRecord(const EtherealWeenieType& names, const EtherealPhysicsType& kinds) const;
    bool Meets(const CollisionParameters& looker, bool& isListed) const;

    // --- placement ---
    enum class Placed { Ok = 0, NoMove = 1, Blocked = 2, NotThere = 3 };
    Placed PlaceWithTransition(const SetPositionStruct& request);
    Placed FindPlacement(const SetPositionStruct& request, Transition& move);
    Placed TryPlace(const Position& wanted, const SetPositionStruct& request, Transition& move);
    void EnterCell(CellBase& newCell);
    void LeaveCell();
    void ChangeCell(CellBase& newCell);
    void LoadCellProperties(const CellBase& from);
    void OnEnterWorld();
    void OnLeaveWorld();

    // --- children ---
    bool Hang(WorldObject* newParent, Hold hold, uint32_t place, const Frame& frame, bool offsetOnly);
    bool FindHold(const Child& child, Frame& out) const;
    void PlaceChildren();
    uint32_t CountLevels() const;
    bool MayHangOn(const WorldObject* newParent) const;
    bool SwitchParts(uint32_t holdingPoint, bool on);
    void TellStyle();
    void TellMotionStatus(uint32_t request, uint32_t status) {
        if (request) ReportMotionStatus(request, status);
    }
    Vector GetOuterScale() const;

    // --- the server's word ---
    ApproachTracker& Watcher();
    void FollowOrder(const PositionUpdate& told, const Position& place);
    void FollowReport(const PositionUpdate& told, const Position& place);

    // --- picture ---
    void PlaceInPicture();
    void DispatchHooks();
    void ShowChildren(const std::function<void(WorldObject&)>& show);
    BodyLight::Place LightPlace() const;
    BodyView Standing() const { return {.position = position, .scale = GetOuterScale()}; }

    // --- what every step needs ---
    Position position, lastPosition;
    Vector velocity, acceleration;
    Vector impulse;              // of velocity, held back until it lands
    Vector pendingDisplacement;  // of this step, beside its velocity
    Vector omega, angularAccel;  // degrees a second
    Vector gravity{0, 0, -9.8f};
    ContactPlane contact;  // it counts while there is contact
    Vector slideNormal;    // the same
    uint32_t fruitlessSteps = 0;
    double landedAt = 0, hitHeadAt = -1;  // game time
    float moveBudget = -1;
    std::optional<Vector> moveDirection;
    std::optional<Heading> headingTarget;
    std::optional<float> omegaZLimit;
    float submergeDepth = 0;
    float flungFor = 0;  // seconds for which no water holds it
    bool hasWater = false, isLevitating = false;
    bool isCarriedOn = false;   // in this step
    bool tellsLeaving = false;  // it goes out of the world
    uint32_t askedInStep = 0;
    CellBase* cell = nullptr;
    DrawEntryList links;
    RefHandle<VisualObject> visual;  // shared, or its own
    EtherealPhysicsType ethereal;
    std::unique_ptr<CollisionTracker> tracker;  // of what is physical

    // --- who it is, and who knows it ---
    InstanceID id = InstanceID::Null;
    static inline uint32_t lastNumber = 0;
    const uint32_t number = ++lastNumber;
    IObjectRegister* known;
    IObjectOwner* owner = nullptr;
    WorldObject* parent = nullptr;
    std::vector<Child> children;
    std::array<uint16_t, 4> updateStamps{};
    bool isCellBusy = false;

    // --- how it is seen ---
    BodyView view;
    BodyLight light;
    Vector scale{1, 1, 1};
    float reach = 0;  // from its origin
    Vector reportedVelocity;
    float drawDistance = std::numeric_limits<float>::max();
    float playerDistance = std::numeric_limits<float>::max();
    float presence = 1;
    double animTime = 0;
    bool wasDrawn = false;
    // How far it is seen above its place, now and a step ago: stairs are climbed evenly.
    float lift = 0, lastLift = 0;
    // Far away it is put down at each report, and is seen to go there.
    struct {
        Vector from;
        double begin = -1;  // game time
    } glide;
    bool isShownInPlace = false;  // it has not moved since it was placed for the picture
    bool placesChildren = true;   // its mode has changed: they may go under water, or come out

    // --- what only some have ---
    std::unique_ptr<ApproachTracker> watcher;
    std::unique_ptr<DetectionManager> detection;
    std::unique_ptr<ObjectLook> look;
    std::unique_ptr<ObjectGaze> gaze;
    std::shared_ptr<ObjectFlight> flight;  // shared with its own step, in which another may begin
    std::unique_ptr<ObjectStory> story;
    std::unique_ptr<AnimationEffectQueue> hookQueue;
    std::unique_ptr<PropertyCollection> groupProperties, cellProperties;
    std::deque<std::unique_ptr<WorldObject>> trailMarkers;  // the oldest first
    float jumpScale = 1;
    uint32_t jumpCount = 0;
    uint32_t styleRequest = 0;               // for a style that is not reached yet
    InstanceID sourceId = InstanceID::Null;  // of its effects
    bool hasMarkerTrail = false;
    bool isHeld = false;
};
