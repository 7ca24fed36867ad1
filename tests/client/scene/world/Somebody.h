/*
 * Fills in IWorldObject with fixed, neutral answers, so that a test overrides just the calls it
 * wants to observe. A place and a box are the whole state, and their getters hand them back as
 * given. The calls that enter, leave, link or park do nothing and remember nothing, so IsInWorld
 * and IsLinkedToCells still answer no after EnterWorld. Collision and ray tests find nothing.
 */
#pragma once

// Somebody whom cells and cameras know by what they ask of him; nobody runs into him. Tests derive from him what they
// watch.

#include "client/scene/world/CellBase.h"
#include "client/scene/world/IWorldObject.h"

class Somebody : public IWorldObject {
public:
    Somebody() = default;
    Somebody(const Position& place, const BBox& shape) : position(place), box(shape) {}

    InstanceID GetID() const override { return InstanceID::Null; }
    const Position& GetPosition() const override { return position; }
    // Belongs to this class and not to the interface. It just stores the place: no cell is told,
    // and the box does not move along.
    void SetPosition(const Position& place) { position = place; }
    BBox GetScaledBox() const override { return box; }
    bool IsDynamic() const override { return true; }
    bool IsHidden() const override { return false; }
    bool IsAttached() const override { return false; }

    bool IsInWorld() const override { return false; }
    bool IsLinkedToCells() const override { return false; }
    void EnterWorld(CellBase&, const Frame&) override {}
    void LeaveWorld() override {}
    void ReEnterAtPosition() override {}
    void RelinkByBox() override {}
    void RelinkToCells() override {}
    void SetParked() override {}
    void ClearParked() override {}
    StepResult FindCollisions(Transition&) override { return StepResult::Ok; }
    bool TestRay(LOSParameters&) override { return false; }
    void SetEtherealMask(const EtherealPhysicsType&) override {}

    bool UpdateViewDistance(const Position&) override { return false; }
    float GetViewDistance() const override { return 0; }
    void UpdateInScene(RenderFrame&, float) override {}

    float GetStepUpHeight() const override { return 0; }
    float GetStepDownHeight() const override { return 0; }
    uint32_t GetStateWord() const override { return 0; }
    bool IsWalkable(const Plane&) const override { return true; }
    float GetWalkableZ() const override { return 0; }
    bool CountsFruitlessSteps() const override { return false; }
    void SetVelocity(const Vector&) override {}

private:
    Position position;
    BBox box;
};
