#pragma once

// A thing in the world, as cells, the land and the picture see it. The game's objects implement it; SetupObject is the
// plainest one.
//
// An object stands in one cell and reaches into others. It is linked to each that its shape touches (DrawEntryList),
// and these ask it when somebody moves or looks through them. One that is static never moves by itself.

#include "client/physics/CollisionObject.h"
#include "client/physics/StepResult.h"
#include "client/qualities/motion/DetectionEntry.h"
#include "core/InstanceID.h"

class CellBase;
class LOSParameters;
class RenderFrame;
class Transition;
struct OutlineEdge;

using DetectionProfiles = PackableHashTable<InstanceID, DetectionProfile>;

// What a cell tells those who watch it of an object.
enum class CellChange : uint32_t { IsThere = 1, IsGone = 2 };

// Where somebody looks, as his player wishes.
struct Gaze {
    bool wanders = true;
    bool followsCamera = true;
    bool followsSelection = true;
};

class WorldObject : public CollisionObject {
public:
    virtual InstanceID GetID() const = 0;
    virtual const Position& GetPosition() const = 0;
    // In its own axes, with its scale.
    virtual BBox GetScaledBox() const = 0;

    virtual bool IsStatic() const = 0;
    bool IsDynamic() const { return !IsStatic(); }
    virtual bool IsHidden() const = 0;
    // Another object carries it.
    virtual bool IsAttached() const = 0;

    // --- in the world ---
    virtual bool IsInWorld() const = 0;
    // To every cell that it touches.
    virtual bool IsLinkedToCells() const = 0;
    // For a static object that is nowhere yet. The frame is seen from the cell's block.
    virtual void EnterWorld(CellBase& cell, const Frame& frame) = 0;
    virtual void LeaveWorld() = 0;
    // Leaves, and enters again where it was as soon as there is a cell.
    virtual void ReEnterAtPosition() = 0;
    // Links it anew: to the cells that its box touches, or, more exactly, its shapes.
    virtual void RelinkByBox() = 0;
    virtual void RelinkToCells() = 0;
    // Its surroundings are out of the world for a while.
    virtual void SetParked() = 0;
    virtual void ClearParked() = 0;

    // --- who comes by ---
    // What a body meets that moves through the object's place.
    virtual StepResult FindCollisions(Transition& transition) = 0;
    // Takes the query's `scale` back to where its working ray meets the object, and tells the normal. False when it
    // does not, or only behind what was met already.
    virtual bool TestRay(LOSParameters& query) = 0;
    // The kinds of things by which others pass through it, or look.
    virtual void SetEtherealMask(const EtherealPhysicsType& kinds) = 0;
    // Somebody looks for objects; one that is noticed tells of itself.
    virtual void VisitFromQuery(const DetectionParameters& /*query*/, DetectionProfiles& /*profiles*/,
                                DetectionReportGroup* /*group*/) {}
    // In a cell that this object watches (CellBase::AddWatcher).
    virtual void OnCellMemberChange(InstanceID /*member*/, CellChange /*change*/) {}

    // --- for a camera that follows it, looks at it or looks out of it ---
    virtual float GetHeight() const { return std::max(GetScaledBox().max.z, 0.0f); }
    virtual float GetRadius() const {
        const Vector half = GetScaledBox().GetHalfSize();
        return std::min(half.x, half.y);
    }
    virtual float GetScale() const { return 1; }
    virtual Vector GetVelocity() const { return {}; }
    // Where a certain part of it is now, like its head; `beside` is in that part's axes. False when it has none.
    virtual bool FindHook(uint32_t /*kind*/, const Vector& /*beside*/, Position& /*out*/) const { return false; }
    // How much of it is drawn, from 0 to 1: a camera that comes too near would see it from inside.
    virtual void SetPresence(float /*share*/) {}
    virtual void SetGaze(const Gaze& /*gaze*/) {}

    // --- the picture ---
    // How far it is from the viewer. False when it is not to be drawn from there.
    virtual bool UpdateViewDistance(const Position& viewer) = 0;
    virtual float GetViewDistance() const = 0;  // as of the last update
    // Lights or particles of it may be seen although it is not.
    virtual bool HasActiveEffects() const { return false; }
    virtual bool IsAlwaysDrawn() const { return false; }
    // Adds the shadow that it throws on others to the frame's, in the light that it stands in.
    virtual void AddShadow(RenderFrame& /*frame*/) {}
    // Adds its outline for the frame's viewer, measured from the block that it stands in.
    virtual void AddOutline(const RenderFrame& /*frame*/, std::vector<OutlineEdge>& /*out*/) const {}
    // `fade` grows from 0 to 1 while it appears.
    virtual void UpdateInScene(RenderFrame& frame, float fade) = 0;
};
