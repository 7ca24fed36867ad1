#pragma once

// The plainest object: a body that stands somewhere. It stops others and looks by the trees of its meshes, or else by its
// cylinders or spheres.

#include "client/data/properties/EntityDesc.h"
#include "client/scene/body/BodyLight.h"
#include "client/scene/body/VisualObjectCache.h"
#include "client/scene/world/DrawEntryList.h"
#include "client/scene/world/IWorldObject.h"

class SetupObject : public IWorldObject {
public:
    // Null when the source, or the entity that it is made from, has no body that can be had. With `bodies`, it shares that
    // with others of its kind.
    static std::unique_ptr<SetupObject> Create(const EntityDesc& desc, VisualObjectCache* bodies = nullptr) {
        return Create(SourceOf(desc), desc.scale, bodies);
    }
    static std::unique_ptr<SetupObject> Create(DataID source, const Vector& scale, VisualObjectCache* bodies = nullptr);
    ~SetupObject() override { SetupObject::LeaveWorld(); }

    VisualObject& Body() const { return *body; }
    const SetupData& Setup() const { return *body->Setup(); }
    void SetDynamic(bool on) { view.isDynamic = on; }
    // Of one that is in no cell, like the things in the sky.
    void SetPosition(const Position& newPosition) { view.position = newPosition; }
    // Multiplies its materials; the alpha is how much of it is seen.
    void SetColor(const RGBAColor& newColor) { color = newColor; }
    void SetHidden(bool on);
    // What its materials are multiplied with in this light.
    RGBAColor ColorIn(const RenderFrame& frame) const;

    InstanceID GetID() const override { return view.id; }
    void SetID(InstanceID newId) { view.id = newId; }
    const Position& GetPosition() const override { return view.position; }
    BBox GetScaledBox() const override { return box; }
    bool IsDynamic() const override { return view.isDynamic; }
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
    float GetViewDistance() const override { return view.distance; }
    bool HasActiveEffects() const override { return body->HasActiveEffects(); }
    void AddShadow(RenderFrame& frame) override;
    void AddOutline(const RenderFrame& frame, std::vector<OutlineEdge>& out) const override;
    void UpdateEffects(RenderFrame& frame) override { body->UpdateEffects(frame, view); }
    void UpdateInScene(RenderFrame& frame, float fade) override;

    // It never moves by itself, but may be carried through the world by tests and tools.
    float GetStepUpHeight() const override { return 0; }
    float GetStepDownHeight() const override { return 0; }
    uint32_t GetStateWord() const override { return 0; }
    bool IsWalkable(const Plane& ground) const override { return ground.normal.z >= GetWalkableZ(); }
    float GetWalkableZ() const override { return 0.70090926f; }  // the cosine of 45.5 degrees
    bool CountsFruitlessSteps() const override { return false; }
    void SetVelocity(const Vector&) override {}

    float GetSizeFactor() const override { return view.scale.z; }
    bool FindHook(uint32_t kind, const Vector& beside, Position& out) const override {
        return body->FindHook(kind, beside, view, out);
    }

protected:
    SetupObject() = default;
    // Once. False when the body cannot be had. With an owner it is his alone, and he goes before it.
    [[nodiscard]] bool Load(DataID source, const Vector& scale, VisualObjectCache* bodies = nullptr,
                            IBodyOwner* owner = nullptr);
    void Disown() {
        if (body) body->SetOwner(nullptr);
    }
    static DataID SourceOf(const EntityDesc& desc);
    float GetReach() const { return reach; }

private:
    Vector WholeScale() const { return view.scale.ScaledBy(body->GetScale()); }
    BodyLight::Place LightPlace() const { return {view.position, reach, box.max.z, view.isDynamic, cell != nullptr}; }

    RefHandle<VisualObject> body;
    BodyView view;
    RGBAColor color;
    BodyLight light;
    BBox box;         // with its scale
    float reach = 0;  // from its origin
    EtherealPhysicsType ethereal;

    CellBase* cell = nullptr;
    DrawEntryList links;
    uint32_t askedInStep = 0;
    bool isHidden = false, isParked = false;
};
