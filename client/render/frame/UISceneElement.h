#pragma once

// What scenes of the interface consist of. Each element has a place, and may be on its way to another.

#include <memory>
#include <vector>

#include "client/data/properties/EntityDesc.h"
#include "client/render/Light.h"
#include "client/render/frame/CameraView.h"
#include "client/render/frame/SceneModel.h"

// What the kind of a description (EntityDesc.h) makes of it.
namespace scene_element {
constexpr uint32_t Model = 0x40000001;
constexpr uint32_t Camera = 0x40000005;
constexpr uint32_t Light = 0x40000006;
constexpr uint32_t Character = 0x40000007;
}  // namespace scene_element

// The ids of the things in scenes, which are few.
class SceneInstanceIds {
public:
    static constexpr uint32_t Count = 255;

    SceneInstanceIds();
    // The null id when none is left.
    InstanceID Take();
    void GiveBack(InstanceID id);

private:
    std::vector<InstanceID> free;
};

struct SceneMakers {
    SceneModelMaker& models;
    SceneInstanceIds ids = {};
};

class UISceneElement {
public:
    virtual ~UISceneElement() = default;

    // Null for a kind that is none, and for what cannot be made.
    static std::unique_ptr<UISceneElement> Create(const EntityDesc& description, SceneMakers& makers);

    virtual void SetFrame(const Frame& newFrame) { frame = newFrame; }
    const Frame& GetFrame() const { return frame; }
    // In so many seconds; 0: at once.
    void MoveTo(const Frame& target, double seconds);
    virtual void Update();
    virtual void Draw(RenderFrame& /*frame*/) {}
    virtual bool AddShadow(RenderFrame& /*frame*/) { return false; }
    virtual RefHandle<Light> GetLight() const { return {}; }
    virtual const CameraView* Camera() const { return nullptr; }

    // By a name of the enumeration of elements; 0 when it is none.
    void SetIdFromName(const PString& name);
    void SetId(uint32_t newId) { id = newId; }
    bool IsMoving() const { return isMoving; }
    uint32_t Id() const { return id; }

private:
    Frame frame;
    uint32_t id = 0;
    Frame startFrame, endFrame;
    double startTime = 0, duration = 0;
    bool isMoving = false;
};

class ModelElement final : public UISceneElement {
public:
    ModelElement(std::unique_ptr<SceneModel> newModel, InstanceID newInstance, SceneInstanceIds& idPool);
    ~ModelElement() override { ids.GiveBack(instance); }

    void SetFrame(const Frame& newFrame) override;
    void Update() override;
    void Draw(RenderFrame& frame) override { model->Draw(frame); }
    bool AddShadow(RenderFrame& frame) override { return model->AddShadow(frame); }
    SceneModel& Model() { return *model; }

private:
    std::unique_ptr<SceneModel> model;
    const InstanceID instance;
    SceneInstanceIds& ids;
    double updateTime;
};

class CameraElement final : public UISceneElement {
public:
    void SetFrame(const Frame& newFrame) override;
    const CameraView* Camera() const override { return &camera; }

    CameraView camera;
};

class LightElement final : public UISceneElement {
public:
    void SetFrame(const Frame& newFrame) override;
    RefHandle<Light> GetLight() const override { return light; }

    RefHandle<Light> light = MakeRef<Light>();
};
