/*
 * Builds a small scene of its own, with one camera and two lights, and shows it in a square on the
 * overlay. The constructor fills the scene before adding it to the cache, where the view finds it
 * and its camera by their ids. Update then fits the square to the window in each frame, as its
 * size may change.
 */
#include "client/app/start/StartScene.h"

#include <algorithm>

#include "client/render/RenderDevice.h"

namespace {

constexpr DataID SceneId = 0x21000001;
constexpr uint32_t Eye = 1;
constexpr float Depth = 100;  // behind all others

RefHandle<Light> MakeLight(const Vector& direction, const RGBAColor& color, float intensity) {
    const RefHandle<Light> light = MakeRef<Light>();
    light->kind = LightKind::Directional;
    light->direction = direction.Normalized();
    light->diffuse = light->specular = color;
    light->intensity = Waveform(intensity);
    return light;
}

}  // namespace

// Members are made in the order of their declaration: the cache needs the models, and the view
// needs the cache.
StartScene::StartScene(OverlayList& overlay) : view(scenes, overlay, Depth) {
    const RefHandle<UIScene> scene = MakeRef<UIScene>();
    scene->SetID(SceneId);
    scene->descriptions.emplace_back();
    (void)scene->CreateElements(scenes.Makers());

    auto eye = std::make_unique<CameraElement>();
    eye->SetId(Eye);
    eye->camera.fieldOfView = 40;
    eye->SetFrame({{0, -3.7f, 0.5f}, {}});
    Frame looking = eye->GetFrame();
    // The eye's place with its signs turned round, so the camera looks at the origin.
    looking.SetFacing({0, 3.7f, -0.5f});
    eye->SetFrame(looking);
    scene->AddElement(std::move(eye));
    // The evening sun, and the sky on the other side.
    const std::pair<Vector, RGBAColor> lights[] = {{{0.9f, 0.5f, -0.45f}, {1, 0.79f, 0.54f, 1}},
                                                   {{-0.7f, 0.6f, -0.5f}, {0.42f, 0.47f, 0.59f, 1}}};
    for (const auto& [direction, color] : lights) {
        auto element = std::make_unique<LightElement>();
        element->light = MakeLight(direction, color, 1);
        scene->AddElement(std::move(element));
    }
    scenes.Add(scene);
    view.sceneId = SceneId;
    view.cameraId = Eye;
}

void StartScene::Update() {
    const RenderDevice* const device = RenderDevice::Get();
    if (!device) return;
    // Three quarters of the height, unless the window is narrower than that. At 1920 by 1080 the
    // side is 810 and the left edge 555.
    const uint32_t side = std::min(device->GetBackBufferHeight() * 3 / 4, device->GetBackBufferWidth());
    view.SetRect(static_cast<int32_t>((device->GetBackBufferWidth() - side) / 2), 0, side, side);
    scenes.RestoreAll();
}
