#include "client/render/frame/UISceneElement.h"

#include "client/data/EnumNames.h"
#include "core/GameClock.h"
#include "core/PackFields.h"
#include "core/ids/Enumerations.h"

bool UISceneElementDesc::Serialize(PackCursor& cursor) {
    return PackFields(cursor, kind, name, frame, target, duration, model, animate, properties);
}

// --- ids ------------------------------------------------------------------------------------------------------------

SceneInstanceIds::SceneInstanceIds() {
    for (uint32_t number = Count; number > 0; number--)
        free.push_back(MakeInstanceId(InstanceKind::Render, number - 1));
}

InstanceID SceneInstanceIds::Take() {
    if (free.empty()) return InstanceID::Null;
    const InstanceID id = free.back();
    free.pop_back();
    return id;
}

void SceneInstanceIds::GiveBack(InstanceID id) {
    if (id != InstanceID::Null) free.push_back(id);
}

// --- elements -------------------------------------------------------------------------------------------------------

std::unique_ptr<UISceneElement> UISceneElement::Create(const UISceneElementDesc& description, SceneMakers& makers) {
    std::unique_ptr<UISceneElement> element;
    switch (description.kind) {
        case UISceneElementKind::Model:
        case UISceneElementKind::Character: {
            const InstanceID id = makers.ids.Take();
            std::unique_ptr<SceneModel> model = makers.models.CreateModel(description.model, id);
            if (!model) {
                makers.ids.GiveBack(id);
                return nullptr;
            }
            auto made = std::make_unique<ModelElement>(std::move(model), id, makers.ids);
            made->SetAnimated(description.animate != 0);
            element = std::move(made);
            break;
        }
        case UISceneElementKind::Camera: {
            auto made = std::make_unique<CameraElement>();
            if (!made->camera.ReadFrom(description.properties)) return nullptr;
            element = std::move(made);
            break;
        }
        case UISceneElementKind::Light: {
            auto made = std::make_unique<LightElement>();
            if (!made->light->ReadFrom(description.properties)) return nullptr;
            element = std::move(made);
            break;
        }
        default: return nullptr;
    }
    element->SetIdFromName(description.name);
    element->SetFrame(description.frame);
    if (description.duration > 0) element->MoveTo(description.target, description.duration);
    return element;
}

void UISceneElement::SetIdFromName(const PString& name) {
    if (name.IsEmpty() || !EnumNameToValue(enumeration::SceneElements, name, id)) id = 0;
}

void UISceneElement::MoveTo(const Frame& target, double seconds) {
    isMoving = seconds > 0;
    if (!isMoving) {
        SetFrame(target);
        return;
    }
    startTime = GameClock::GameTime();
    duration = seconds;
    startFrame = frame;
    endFrame = target;
}

void UISceneElement::Update() {
    if (!isMoving) return;
    const double passed = (GameClock::GameTime() - startTime) / duration;
    isMoving = passed < 1;
    Frame now = endFrame;
    if (isMoving) now.Interpolate(startFrame, endFrame, static_cast<float>(passed));
    SetFrame(now);
}

ModelElement::ModelElement(std::unique_ptr<SceneModel> newModel, InstanceID newInstance, SceneInstanceIds& idPool)
    : model(std::move(newModel)), instance(newInstance), ids(idPool), updateTime(GameClock::GameTime()) {}

void ModelElement::SetFrame(const Frame& newFrame) {
    UISceneElement::SetFrame(newFrame);
    model->SetFrame(newFrame);
}

void ModelElement::Update() {
    UISceneElement::Update();
    const double now = GameClock::GameTime();
    if (isAnimated) model->Animate(now - updateTime);
    updateTime = now;
}

void CameraElement::SetFrame(const Frame& newFrame) {
    UISceneElement::SetFrame(newFrame);
    camera.current.frame = newFrame;
}

void LightElement::SetFrame(const Frame& newFrame) {
    UISceneElement::SetFrame(newFrame);
    light->position = newFrame.origin;
    light->MarkChanged();
}
