/*
 * Makes the elements of a scene from their descriptions and moves them from place to place over
 * time. Create picks the class by kind, then gives the element its id and frame; later Update
 * moves the frame along between two ends. Changes of place go through the virtual SetFrame, by
 * which models, cameras and lights pass the frame on to what they hold. Models also take an
 * instance id from a shared pool, which must outlive them because their destructor gives it back.
 */
#include "client/render/frame/UISceneElement.h"

#include "client/data/EnumNames.h"
#include "core/GameClock.h"
#include "core/ids/Enumerations.h"

// --- ids ------------------------------------------------------------------------------------------------------------

SceneInstanceIds::SceneInstanceIds() {
    // Filled from the highest number down, since Take draws from the end: the first id handed out
    // has number 0, the last 254.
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
    // Null is what Take gives when the pool is empty, and must not enter it. An id given back
    // twice would later serve two models at once.
    if (id != InstanceID::Null) free.push_back(id);
}

// --- elements -------------------------------------------------------------------------------------------------------

std::unique_ptr<UISceneElement> UISceneElement::Create(const EntityDesc& description, SceneMakers& makers) {
    std::unique_ptr<UISceneElement> element;
    switch (description.kind) {
        case scene_element::Model:
        case scene_element::Character: {
            // The model needs its id while it is made, so the id is taken first and must go back
            // by hand on failure. Once the ModelElement exists, its destructor does that.
            const InstanceID id = makers.ids.Take();
            std::unique_ptr<SceneModel> model = makers.models.CreateModel(description.sourceId, id);
            if (!model) {
                makers.ids.GiveBack(id);
                return nullptr;
            }
            model->SetScale(description.scale);
            element = std::make_unique<ModelElement>(std::move(model), id, makers.ids);
            break;
        }
        case scene_element::Camera: {
            auto made = std::make_unique<CameraElement>();
            if (!made->camera.ReadFrom(description.properties)) return nullptr;
            element = std::move(made);
            break;
        }
        case scene_element::Light: {
            auto made = std::make_unique<LightElement>();
            if (!made->light->ReadFrom(description.properties)) return nullptr;
            element = std::move(made);
            break;
        }
        default: return nullptr;
    }
    element->SetIdFromName(description.name);
    // This comes after the properties are read, so the frame of the description replaces a
    // camera's frame or a light's position read from them.
    element->SetFrame(description.frame);
    return element;
}

void UISceneElement::SetIdFromName(const PString& name) {
    if (name.IsEmpty() || !EnumNameToValue(enumeration::SceneElements, name, id)) id = 0;
}

void UISceneElement::MoveTo(const Frame& target, double seconds) {
    // With 0 or less the element jumps, and a move under way ends. The division in Update relies
    // on a duration above 0.
    isMoving = seconds > 0;
    if (!isMoving) {
        SetFrame(target);
        return;
    }
    startTime = GameClock::GameTime();
    duration = seconds;
    // A new move begins where the element is now, even in the middle of an older one.
    startFrame = frame;
    endFrame = target;
}

void UISceneElement::Update() {
    if (!isMoving) return;
    // Half a second into a move of 2 seconds gives 0.25. From 1 on the end frame is taken as it
    // is, so the element stops exactly there, however late the update comes.
    const double passed = (GameClock::GameTime() - startTime) / duration;
    isMoving = passed < 1;
    Frame now = endFrame;
    if (isMoving) now.Interpolate(startFrame, endFrame, static_cast<float>(passed));
    SetFrame(now);
}

// The clock starts at the making, so the first Animate gets just the time since then.
ModelElement::ModelElement(std::unique_ptr<SceneModel> newModel, InstanceID newInstance, SceneInstanceIds& idPool)
    : model(std::move(newModel)), instance(newInstance), ids(idPool), updateTime(GameClock::GameTime()) {}

void ModelElement::SetFrame(const Frame& newFrame) {
    UISceneElement::SetFrame(newFrame);
    model->SetFrame(newFrame);
}

void ModelElement::Update() {
    // The move comes first, so the model is animated at its new place.
    UISceneElement::Update();
    const double now = GameClock::GameTime();
    model->Animate(now - updateTime);
    updateTime = now;
}

void CameraElement::SetFrame(const Frame& newFrame) {
    UISceneElement::SetFrame(newFrame);
    camera.current.frame = newFrame;
}

void LightElement::SetFrame(const Frame& newFrame) {
    UISceneElement::SetFrame(newFrame);
    // A light takes over just the origin, not the direction of the frame.
    light->position = newFrame.origin;
    light->MarkChanged();
}
