#pragma once

// The plainest object: a setup that stands somewhere. It draws its parts, and stops bodies and looks by the trees of
// its meshes, or else by its cylinders or spheres.

#include <span>

#include "client/data/properties/EntityDesc.h"
#include "client/render/frame/SceneLights.h"
#include "client/render/meshes/Mesh.h"
#include "client/render/meshes/SetupData.h"
#include "client/scene/world/DrawEntryList.h"
#include "client/scene/world/IWorldObject.h"

class SetupObject : public IWorldObject {
public:
    // Null when the source, or the entity that it is made from, is no setup that can be had.
    static std::unique_ptr<SetupObject> Create(const EntityDesc& desc) { return Create(SetupOf(desc), desc.scale); }
    static std::unique_ptr<SetupObject> Create(DataID setup, const Vector& scale);
    ~SetupObject() override { SetupObject::LeaveWorld(); }

    const SetupData& Setup() const { return *setup; }
    void SetDynamic(bool on) { isDynamic = on; }
    // Of one that is in no cell, like the things in the sky.
    void SetPosition(const Position& newPosition) { position = newPosition; }
    // Multiplies its materials; the alpha is how much of it is seen.
    void SetColor(const RGBAColor& newColor) { color = newColor; }
    // What a skin follows: from where each bone is at rest to where it is now. Who moves them keeps them. Without any, the
    // figure stands at rest.
    void SetBones(std::span<const Matrix4> newBones) { bones = newBones; }
    void SetHidden(bool on);
    // What its materials are multiplied with in this light.
    RGBAColor ColorIn(const RenderFrame& frame) const;

    InstanceID GetID() const override { return id; }
    void SetID(InstanceID newId) { id = newId; }
    const Position& GetPosition() const override { return position; }
    BBox GetScaledBox() const override;
    bool IsDynamic() const override { return isDynamic; }
    bool IsHidden() const override { return isHidden; }
    bool IsAttached() const override { return false; }

    bool IsInWorld() const override { return cell != nullptr; }
    bool IsLinkedToCells() const override { return cell && links.IsWhole(); }
    void EnterWorld(CellBase& newCell, const Frame& frame) override;
    void LeaveWorld() override;
    void ReEnterAtPosition() override;
    void RelinkByBox() override;
    void RelinkToCells() override { RelinkByBox(); }
    void SetParked() override { isParked = true; }
    void ClearParked() override { isParked = false; }

    StepResult FindCollisions(Transition& transition) override;
    bool TestRay(LOSParameters& query) override;
    void SetEtherealMask(const EtherealPhysicsType& kinds) override { ethereal = kinds; }

    bool UpdateViewDistance(const Position& viewer) override;
    float GetViewDistance() const override { return viewDistance; }
    void AddShadow(RenderFrame& frame) override;
    void AddOutline(const RenderFrame& frame, std::vector<OutlineEdge>& out) const override;
    void UpdateInScene(RenderFrame& frame, float fade) override;

    // It never moves by itself, but may be carried through the world by tests and tools.
    float GetStepUpHeight() const override { return 0; }
    float GetStepDownHeight() const override { return 0; }
    uint32_t GetStateWord() const override { return 0; }
    bool IsWalkable(const Plane& ground) const override { return ground.normal.z >= GetWalkableZ(); }
    float GetWalkableZ() const override { return 0.70090926f; }  // the cosine of 45.5 degrees
    bool CountsFruitlessSteps() const override { return false; }
    void SetVelocity(const Vector&) override {}

    float GetSizeFactor() const override { return scale.z; }

protected:
    SetupObject() = default;
    // Once. False when the setup cannot be had.
    [[nodiscard]] bool Load(DataID setupId, const Vector& newScale);

private:
    static DataID SetupOf(const EntityDesc& desc);

    // A mesh, and where it stands among the object's axes.
    struct Part {
        RefHandle<Mesh> mesh;
        AnimTransform place;
    };
    Position PlaceOf(const Part& part) const;
    Matrix4 MatrixOf(const Part& part) const;
    float DetailFromHere() const;
    void SetUpLights(RenderFrame& frame, float share);
    // Skins follow the object's bones, or no longer.
    void BeginBones(const RenderFrame& frame) const;
    void EndBones() const;
    float FindSunlight(const RenderFrame& frame) const;
    float SunlightIn(const RenderFrame& frame) const;
    StepResult CollideMeshes(Transition& transition) const;
    template <class Shape>
    StepResult CollideShapes(Transition& transition, const std::vector<Shape>& shapes) const;
    Vector ScaleOf(const Part& part) const { return part.place.scale.ScaledBy(scale); }

    RefHandle<SetupData> setup;
    std::vector<Part> parts;
    Vector scale{1, 1, 1};
    BBox box;         // unscaled
    float reach = 0;  // from its origin
    InstanceID id = InstanceID::Null;
    EtherealPhysicsType ethereal;

    Position position;
    CellBase* cell = nullptr;
    DrawEntryList links;
    uint32_t askedInStep = 0;
    float viewDistance = 0;
    RGBAColor color;
    std::span<const Matrix4> bones;
    ObjectLights lights;
    mutable float sunlight = 1;  // which comes here
    mutable uint32_t lightStamp = 0;
    bool isDynamic = false, isHidden = false, isParked = false;
};
