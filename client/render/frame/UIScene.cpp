/*
 * Draws small scenes of models, lights and cameras over what the screen already shows, and keeps
 * the scenes that were loaded. SceneFor fetches a scene and has its elements made from the
 * descriptions; afterwards UpdateElements moves them and Draw shows them through the camera of one
 * element. Draw sets fog, lights and reach for the scene, and ends by turning the fog off,
 * clearing the lights and setting the reach to Own. A pick is asked for beforehand and answered by
 * the next drawing that finds its camera.
 */
#include "client/render/frame/UIScene.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/render/frame/RenderFrame.h"
#include "core/PackFields.h"

namespace {

const DataClass uiScene(UIScene::Type, NewDataObject<UIScene>);

// The light of scenes that bring none, and what fills the shadows of all.
constexpr RGBAColor Dim{0.1f, 0.1f, 0.1f, 1}, Soft{0.75f, 0.75f, 0.75f, 1};

}  // namespace

bool UIScene::Serialize(PackCursor& cursor) {
    // The order of the fields is the order in which they are stored, so it must not change.
    return DataObject::Serialize(cursor) && PackFields(cursor, descriptions, fogColor, fogEnabled, fogStart, fogEnd);
}

void UIScene::CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const {
    for (const EntityDesc& each : descriptions)
        each.CollectDependencies(requestKind, out);
}

void UIScene::Reset() {
    // The fog keeps its values; elements and descriptions go.
    DestroyElements();
    descriptions.clear();
}

bool UIScene::CreateElements(SceneMakers& makers) {
    for (const EntityDesc& each : descriptions) {
        std::unique_ptr<UISceneElement> element = UISceneElement::Create(each, makers);
        // Elements made before the failing one stay in the scene. A second call would add them all
        // once more, so it needs DestroyElements first.
        if (!element) return false;
        AddElement(std::move(element));
    }
    return true;
}

UISceneElement* UIScene::FindById(uint32_t id) const {
    // Elements without a name have the id 0, so 0 must match none of them. Of several with the
    // same id the first is found.
    const auto found = std::ranges::find_if(elements, [id](const auto& each) { return id && each->Id() == id; });
    return found == elements.end() ? nullptr : found->get();
}

void UIScene::UpdateElements() {
    for (const std::unique_ptr<UISceneElement>& each : elements)
        each->Update();
}

void UIScene::RequestPick(const platform::PixelRect& rect, uint32_t value) {
    // A request that still waits is replaced, and old results go at once, so that they are not
    // taken for the new answer.
    isPickRequested = true;
    pickRect = rect;
    pickValue = value;
    pickResults.clear();
}

void UIScene::SetLights(RenderFrame& frame) const {
    RenderDevice& device = *RenderDevice::Get();
    frame.lights.ClearLights();
    bool hasAny = false;
    for (const std::unique_ptr<UISceneElement>& each : elements) {
        const RefHandle<Light> light = each->GetLight();
        if (light) frame.lights.AddLight(light, true);
        hasAny |= light.Get() != nullptr;
    }
    // One light among the elements is enough to do without the sun set below.
    if (hasAny) {
        frame.lights.ResetSunLight(device);
    } else {
        device.SetAmbientColor(Dim);
        frame.lights.SetSunLight({0.3f, -0.9f, -1}, {1, 1, 1, 1}, 0.5f, {1, 1, 1, 1}, Soft);
    }
    frame.lights.SetDaylight(Soft);
}

void UIScene::Draw(RenderFrame& frame, uint32_t cameraId) {
    RenderDevice* const device = RenderDevice::Get();
    const UISceneElement* const viewer = FindById(cameraId);
    // Leaving here keeps a requested pick waiting for a later drawing.
    if (!device || !viewer || !viewer->Camera()) return;
    // Colours are not cleared, so what was drawn before stays visible behind the scene. The depth
    // has to go, or older things would hide the elements.
    device->Clear(RenderDevice::ClearDepth | RenderDevice::ClearStencil, {}, 1);
    device->SetFog(fogEnabled != 0, fogColor, fogStart, fogEnd);
    SetLights(frame);
    frame.SetCamera(*viewer->Camera());
    if (isPickRequested) frame.pick.SetPickRect(frame, pickRect, pickValue, &device->Viewport());
    frame.thingReach = ThingReach::Unlimited;
    DrawElements(frame);
    frame.thingReach = ThingReach::Own;
    // The request ends with this drawing even if it gives no answer; the results are then the
    // empty list that RequestPick left.
    if (isPickRequested && frame.pick.FinishPickRect()) pickResults = frame.pick.Results();
    isPickRequested = false;
    frame.DrawParticles();
    frame.lights.ClearLights();  // far woods would shine in them
    device->SetFog(false, fogColor, fogStart, fogEnd);
}

// Those that throw shadows come behind the shadows, which so fall on all others.
void UIScene::DrawElements(RenderFrame& frame) const {
    std::vector<UISceneElement*> casters;
    frame.shadows.Clear();
    for (const std::unique_ptr<UISceneElement>& each : elements) {
        // The call both adds the shadow and tells whether there is one, so it must be made once
        // for each element and before the shadows are drawn.
        if (each->AddShadow(frame)) {
            casters.push_back(each.get());
        } else {
            each->Draw(frame);
        }
    }
    frame.shadows.DrawStencilShadows(frame, Soft);
    for (UISceneElement* const each : casters)
        each->Draw(frame);
}

// --- the cache ------------------------------------------------------------------------------------------------------

UIScene* UISceneCache::SceneFor(DataID id) {
    if (id == 0) return nullptr;
    const auto found = std::ranges::find_if(scenes, [id](const auto& each) { return each->GetID() == id; });
    // The pointer belongs to the cache's handle; do not keep it beyond Remove or ReleaseAll.
    if (found != scenes.end()) return found->Get();
    RefHandle<UIScene> scene = FetchData<UIScene>(id);
    // Nothing is stored for a failure, so the next call fetches again.
    if (!scene) return nullptr;
    (void)scene->CreateElements(makers);  // shows what there is
    return scenes.emplace_back(std::move(scene)).Get();
}

void UISceneCache::RestoreAll() {
    for (const RefHandle<UIScene>& each : scenes)
        each->UpdateElements();
}

bool UISceneCache::Remove(DataID id) {
    const auto found = std::ranges::find_if(scenes, [id](const auto& each) { return each->GetID() == id; });
    // The elements go even if others still hold the scene, since a model gives its id back to the
    // pool in makers when it is destroyed, and that pool ends with the cache.
    if (found == scenes.end()) return false;
    (*found)->DestroyElements();
    scenes.erase(found);
    return true;
}

// A scene may stay among the data objects for longer than its elements' makers are there.
void UISceneCache::ReleaseAll() {
    for (const RefHandle<UIScene>& each : scenes)
        each->DestroyElements();
    scenes.clear();
}
