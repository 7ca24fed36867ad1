#pragma once

// A thing in the world: whatever has a place there, moves, is met, carries others or is drawn. The server's objects are such
// things, and what stands in the land.
//
//     out of the world   it has a place, but no cell
//     in the world       it stands in a cell and is linked to all that it reaches into
//     attached           another object carries it, and places it with itself
//
// The register that made it owns it. Object, parent, cell, owner and register know each other by plain pointers; whoever
// goes first takes himself out.
//
// What an object is asked and told stands here together; each concern has a file of its own.

#include "client/objects/motion/IMover.h"
#include "client/objects/world/IObjectOwner.h"
#include "client/objects/world/IObjectRegister.h"
#include "client/objects/world/ObjectFlags.h"
#include "client/physics/CollisionParameters.h"
#include "client/qualities/appearance/VisualDesc.h"
#include "client/qualities/motion/LOSParameters.h"
#include "client/qualities/motion/MotionValues.h"
#include "client/qualities/motion/PhysicsDesc.h"
#include "client/qualities/motion/SetPositionStruct.h"
#include "client/scene/body/IBodyOwner.h"
#include "client/scene/world/DrawEntryList.h"
#include "client/scene/world/IWorldObject.h"
#include "core/MessageStamp.h"
#include "core/ids/MotionStates.h"

class EntityDesc;

// What a game object's properties say of its thing in the world.
struct WorldCreation {
    DataID source = 0;
    uint32_t flags = 0x20C;  // object_flag
    uint32_t value = 0;
    float scale = 1;
    float factors[3] = {0.95f, 0.005f, 1};
};

class WorldObject final : public IWorldObject, public IBodyOwner {
public:
    // --- creation ---
    // Null when nothing can be made of the source: a setup, a visual description, or an entity, which may name another one.
    // What is not `physical` never moves by itself, and shares its body with others of its kind.
    static std::unique_ptr<WorldObject> CreateFromDID(IObjectRegister* objects, DataID source, InstanceID id,
                                                      bool physical, bool simulated);
    static std::unique_ptr<WorldObject> CreateFromEntity(IObjectRegister* objects, const EntityDesc& source,
                                                         InstanceID id, bool physical, bool simulated);
    static std::unique_ptr<WorldObject> CreateFromVisualDesc(IObjectRegister* objects, const VisualDesc& look,
                                                             InstanceID id, bool physical, bool simulated);
    // Without a body, which it may get later.
    explicit WorldObject(IObjectRegister* objects) : known(objects) {}
    WorldObject(const WorldObject&) = delete;
    WorldObject& operator=(const WorldObject&) = delete;
    ~WorldObject() override;

    InstanceID GetID() const override { return id; }
    void SetID(InstanceID newId) { id = newId; }
    // It decides, and hears what happens; it outlives the object or is taken away before.
    IObjectOwner* GetOwner() const { return owner; }
    void SetOwner(IObjectOwner* newOwner) { owner = newOwner; }
    bool IsPlayer() const override { return known && id != InstanceID::Null && known->PlayerID() == id; }

    // --- what it is told to be ---
    uint32_t GetObjectFlags() const { return objectFlags; }
    // At once; where a flag has consequences, they follow.
    void SetObjectFlags(uint32_t flags);
    bool Has(uint32_t flag) const { return objectFlags & flag; }

    bool IsStatic() const { return Has(object_flag::Static); }
    bool IsNotStatic() const { return !IsStatic(); }
    bool IsSimulated() const { return Has(object_flag::Simulated); }
    bool IsHidden() const override { return Has(object_flag::Hidden); }
    bool HasNoDetection() const { return Has(object_flag::NoDetection); }
    bool HasGravity() const { return Has(object_flag::Gravity); }
    bool HasPolygons() const { return Has(object_flag::HasPolygons); }
    bool StopsOnContact() const { return Has(object_flag::StopOnContact); }
    bool FacesMovement() const { return Has(object_flag::FaceMovement); }
    bool IsFrozen() const { return Has(object_flag::Frozen); }
    bool IsAnimationPaused() const { return Has(object_flag::AnimationPaused); }
    bool HasFlag04() const { return Has(object_flag::ReportsContacts); }
    bool HasFlag08() const { return Has(object_flag::Flag08); }
    bool HasFlag40() const { return Has(object_flag::Flag40) && !IsStatic(); }
    bool HasFlag100() const { return Has(object_flag::Flag100); }
    bool HasFlag400() const { return Has(object_flag::Flag400); }
    bool HasFlag4000() const { return Has(object_flag::Flag4000); }
    bool HasFlag8000() const { return Has(object_flag::StaysOnGround); }
    bool HasFlag10000000() const { return Has(object_flag::CountsAsInWorld); }

    void SetSimulated(bool on) { SetFlag(object_flag::Simulated, on); }
    void SetHidden(bool on);
    // Who watches the cell sees it go, or come.
    void SetNoDetection(bool on);
    void SetGravity(bool on) { SetFlag(object_flag::Gravity, on); }
    void SetStopOnContact(bool on) { SetFlag(object_flag::StopOnContact, on); }
    void SetFaceMovement(bool on) { SetFlag(object_flag::FaceMovement, on); }
    void SetFrozen(bool on) { SetFlag(object_flag::Frozen, on); }
    void SetAnimationPaused(bool on) { SetFlag(object_flag::AnimationPaused, on); }
    void SetIgnoreContactPlane(bool on) { SetFlag(object_flag::IgnoreContactPlane, on); }
    void SetFlag04(bool on) { SetFlag(object_flag::ReportsContacts, on); }
    void SetFlag08(bool on) { SetFlag(object_flag::Flag08, on); }
    void SetFlag20(bool on) { SetFlag(object_flag::Flag20, on); }
    void SetFlag40(bool on) { SetFlag(object_flag::Flag40, on); }
    void SetFlag100(bool on) { SetFlag(object_flag::Flag100, on); }
    void SetFlag400(bool on) { SetFlag(object_flag::Flag400, on); }
    void SetFlag4000(bool on) { SetFlag(object_flag::Flag4000, on), SetHidden(on); }
    void SetFlag8000(bool on) { SetFlag(object_flag::StaysOnGround, on); }
    void SetFlag100000(bool on) { SetFlag(object_flag::DrawnB, on); }
    void SetFlag10000000(bool on) { SetFlag(object_flag::CountsAsInWorld, on); }

    bool TestStateFlags(uint32_t mask) const { return (stateFlags & mask) == mask; }
    void SetStateFlags(uint32_t mask, bool on) { stateFlags = on ? stateFlags | mask : stateFlags & ~mask; }

    // --- which updates it asks for; false for what is static ---
    bool SetUpdateMotion(bool on);
    bool SetUpdateAnimation(bool on) { return SetUpdate(state_bit::WantsAnimationUpdate, on); }
    bool SetUpdateContacts(bool on) { return SetUpdate(state_bit::WantsContactUpdate, on); }
    bool WantsMotionUpdate() const { return Is(state_bit::WantsMotionUpdate); }
    bool WantsAnimationUpdate() const { return Is(state_bit::WantsAnimationUpdate); }
    bool WantsContactUpdate() const { return Is(state_bit::WantsContactUpdate); }
    bool WantsAnyUpdate() const { return Is(state_bit::WantsAnyUpdate); }
    bool WantsNoUpdate() const { return !WantsAnyUpdate(); }

    // --- where it is ---
    const Position& GetPosition() const override { return position; }
    const Frame& GetFrame() const { return position.frame; }
    uint32_t GetCellID() const { return position.cellId; }
    // Where it was when the current step began.
    const Position& GetLastPosition() const { return lastPosition; }
    // Where it is drawn.
    const Position& GetWorldPosition() const { return worldPosition; }
    CellBase* GetCell() const override { return cell; }
    bool IsInWorld() const override { return cell != nullptr; }
    Heading GetHeading() const override { return position.frame.GetHeading(); }
    Vector GetForward() const override { return position.frame.GetForward(); }
    Vector GetOffsetTo(const Position& place) const { return position.GetOffset(place); }
    float DistanceTo(const Position& place, bool useCylinder = false) const;
    float GetPlayerDistance() const { return playerDistance; }

    // Its place alone: cells do not hear of it.
    void SetPosition(const Position& place) { position = lastPosition = place; }
    void SetFrame(const Frame& frame) { position.frame = frame; }
    void SetHeading(const Heading& heading) { position.frame.SetHeading(heading); }

    // False when there is no room, or no such place.
    bool EnterWorld(const SetPositionStruct& request);
    bool EnterWorldHere() { return EnterWorldAt(position, true); }
    bool EnterWorldAt(const Position& place, bool slides);
    // Wherever it is now.
    bool PlaceAt(const Position& place, bool slides);
    void LeaveWorld() override;
    // Out of the world, with a place to come back to once its cell is there.
    void MoveToPosition(const Position& place);
    void ReplaceAtCurrentPosition() { MoveToPosition(Position(position)); }

    // --- how large it is ---
    Vector GetScale() const override { return scale; }
    void SetScale(const Vector& newScale);
    void SetUniformScale(float size) { SetScale({size, size, size}); }
    // With that of its body, and of those that carry it.
    Vector GetEffectiveScale() const;

    // --- how it moves ---
    Vector GetVelocity() const override { return velocity; }
    Vector GetLocalVelocity() const override { return position.frame.GlobalToLocalVec(velocity); }
    const Vector& GetAcceleration() const { return acceleration; }
    Vector GetOmega() const override { return omega; }
    const Vector& GetAngularAccel() const { return angularAccel; }
    const Vector& GetGravity() const { return gravity; }
    bool IsMoving() const { return velocity.LengthSquared() > Tolerance; }
    bool HasContact() const override { return Is(state_bit::Contact); }
    bool IsOnWalkable() const { return Is(state_bit::OnWalkable); }
    bool IsOnGround() const { return HasContact() && IsOnWalkable(); }
    bool IsOffGround() const { return !IsOnGround(); }
    bool IsOnSlope() const override { return HasContact() && !IsOnWalkable(); }
    Plane GetContactPlane() const override { return contactPlane; }

    void SetVelocity(const Vector& newVelocity) override;
    void SetOmega(const Vector& newOmega) { omega = newOmega; }
    void AddVelocity(const Vector& change);
    void AddLocalVelocity(const Vector& change) { AddVelocity(position.LocalToGlobalVec(change)); }
    void SetJumpScale(float factor);
    float GetJumpScale() const { return jumpScale; }

    // --- what hangs on it ---
    bool IsAttached() const override { return parent != nullptr; }
    WorldObject* GetParent() const { return parent; }
    // Who carries it, or itself.
    WorldObject* GetRoot() { return parent ? parent : this; }
    // Null when nobody does.
    WorldObject* GetTopParent() const;
    uint32_t GetChildCount() const { return static_cast<uint32_t>(children.size()); }
    WorldObject* GetChild(uint32_t index) const { return index < children.size() ? children[index].child : nullptr; }
    WorldObject* FindChild(InstanceID childId) const;
    WorldObject* FindDescendant(InstanceID childId) const;

    // At one of the other's holding points. False when it has no such point, or hangs on this object.
    bool AttachTo(WorldObject* newParent, uint32_t point);
    bool AttachToID(InstanceID newParent, uint32_t point);
    // It stays out of the world.
    void Detach();
    void DetachChildren();
    bool DetachAndEnter(const Position& place) { return Detach(), EnterWorldAt(place, false); }

    // --- what its body does: 0 without one ---
    bool HasNoVisual() const { return true; }
    std::span<const Sphere> GetSpheres() const { return {}; }
    BBox GetBoundingBox() const { return {}; }
    // `request` is told of the outcome.
    bool SetStyle(uint32_t request, uint32_t style);
    bool SetStyleOnly(uint32_t style) { return SetStyle(0, style); }
    uint32_t GetMotionMode() const { return 0; }
    void SetMotionMode(uint32_t mode);
    bool SetAnimationRecord(uint32_t mode);
    bool ApplyAnimationRecord(uint32_t motion);
    bool ApplyEffectRecord(const BehaviorParams& motion);
    bool ApplyEffectRecordWithStyle(uint32_t style, const BehaviorParams& motion);
    bool IsPlaying(uint32_t motion) const;
    uint32_t VisualCommand(uint32_t motion);
    void ReportMotionStatus(uint32_t request, uint32_t status) override {
        if (owner) owner->OnMotionResult(request, status);
    }
    uint32_t StopAction(uint32_t channel);
    bool StopAllActions();
    bool ResetSequencer();
    bool AnimateParameter(uint32_t request, uint32_t parameter, float value, float seconds);
    float GetMotionParameter(uint32_t parameter) const;
    bool PlayEffect(uint32_t effect, float intensity) { return PlayEffectFrom(effect, intensity, InstanceID::Null); }
    bool PlayEffectFrom(uint32_t effect, float intensity, InstanceID source);
    bool StopEffect(uint32_t effect);
    // Of the mode that it is in, and of walking; those of nobody without a controller.
    const MotionValues& GetMotionValues() const;
    const MotionValues& GetGroundMotionValues() const;
    void SetMotionScale(float factor);

    // --- how it is told to look ---
    const VisualDesc& GetDesc() const { return desc; }
    bool SetDescID(DataID source);
    bool SetDescFrom(const VisualDesc& look);
    bool MergeIntoDesc(const VisualDesc& look);
    bool SetVisualDescID(DataID look);
    bool RebuildVisual(const VisualDesc& look);
    bool RefreshVisual(bool withEffects);
    // What the game object says of its nature.
    void ApplyPhysicsDescFlags(const WorldCreation& nature);

    // --- what the server says ---
    uint16_t GetUpdateStamp(uint32_t kind) const { return kind < updateStamps.size() ? updateStamps[kind] : 0; }
    void BumpUpdateStamp(uint32_t kind) { updateStamps[kind & 3]++; }
    // Whether what bears the stamp is news; older news are none from then on.
    bool CheckStamp(uint32_t kind, uint16_t stamp) {
        if (!IsNewerStamp(stamp, updateStamps[kind & 3])) return false;
        updateStamps[kind & 3] = stamp;
        return true;
    }
    void ApplyPhysicsDesc(const PhysicsDesc& desc);

    // --- as cells, cameras, pictures and moving bodies see it ---
    bool IsDynamic() const override { return !IsStatic(); }
    bool IsLinkedToCells() const override { return cell && links.IsWhole(); }
    void EnterWorld(CellBase& newCell, const Frame& frame) override;
    void ReEnterAtPosition() override { ReplaceAtCurrentPosition(); }
    void RelinkByBox() override;
    void RelinkToCells() override;
    void SetParked() override { isCellBusy = true; }
    void ClearParked() override { isCellBusy = false; }
    StepResult FindCollisions(Transition& transition) override;
    bool TestRay(LOSParameters& query) override;
    void SetEtherealMask(const EtherealPhysicsType& kinds) override { ethereal = kinds; }
    const EtherealPhysicsType& GetEthereal() const { return ethereal; }

    BBox GetScaledBox() const override;
    bool UpdateViewDistance(const Position& viewer) override;
    float GetViewDistance() const override { return viewerDistance; }
    void UpdateInScene(RenderFrame& frame, float fade) override;
    float GetSizeFactor() const override { return scale.z; }

    float GetStepUpHeight() const override;
    float GetStepDownHeight() const override;
    uint32_t GetStateWord() const override { return objectFlags; }
    bool IsWalkable(const Plane& ground) const override { return ground.normal.z >= GetWalkableZ(); }
    float GetWalkableZ() const override { return 0.70090926f; }  // the cosine of 45.5 degrees
    bool CountsFruitlessSteps() const override { return !IsStatic(); }

private:
    struct Child {
        WorldObject* child;
        uint32_t point;
    };

    bool Is(uint32_t bit) const { return stateBits & bit; }
    void SetState(uint32_t bit, bool on) { stateBits = on ? stateBits | bit : stateBits & ~bit; }
    void SetFlag(uint32_t flag, bool on) { objectFlags = on ? objectFlags | flag : objectFlags & ~flag; }
    bool SetUpdate(uint32_t bit, bool on);
    void SetCellID(uint32_t cellId) { position.cellId = cellId; }

    InstanceID id = InstanceID::Null;
    uint32_t objectFlags = object_flag::Initial;
    uint32_t stateBits = state_bit::Initial;
    uint32_t stateFlags = 8;
    Position position;
    Position lastPosition, worldPosition;
    Vector scale{1, 1, 1};

    Vector velocity, acceleration, impulse;
    Vector omega, angularAccel;  // degrees a second
    Vector gravity{0, 0, -9.8f};
    float jumpScale = 1;
    Plane contactPlane;
    EtherealPhysicsType ethereal;
    VisualDesc desc;

    IObjectRegister* known;
    IObjectOwner* owner = nullptr;
    CellBase* cell = nullptr;
    DrawEntryList links;
    WorldObject* parent = nullptr;
    std::vector<Child> children;

    std::array<uint16_t, 4> updateStamps{};
    float playerDistance = std::numeric_limits<float>::max();
    float viewerDistance = 1;
    bool isCellBusy = false;
};
