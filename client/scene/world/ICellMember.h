#pragma once

// An object, as cells and the blocks of the land see it. It stands in one cell and reaches into others: it is linked to
// each that its shape touches (DrawEntryList), and these ask it when somebody moves or looks through them.

#include "client/physics/StepResult.h"
#include "client/qualities/motion/DetectionEntry.h"
#include "core/InstanceID.h"

class CellBase;
class LOSParameters;
class Transition;

using DetectionProfiles = PackableHashTable<InstanceID, DetectionProfile>;

// What a cell tells those who watch it of an object.
enum class CellChange : uint32_t { IsThere = 1, IsGone = 2 };

class ICellMember {
public:
    virtual InstanceID GetID() const = 0;
    // It may move by itself.
    virtual bool IsDynamic() const = 0;
    virtual bool IsHidden() const = 0;
    // Another object carries it.
    virtual bool IsAttached() const = 0;

    // --- where it is ---
    virtual bool IsInWorld() const = 0;
    // To every cell that it touches.
    virtual bool IsLinkedToCells() const = 0;
    // For an object that is nowhere yet. The frame is seen from the cell's block.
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

protected:
    ~ICellMember() = default;
};
