#include "client/render/frame/ScreenRect.h"

#include "client/render/frame/RenderFrame.h"

bool ScreenRect::HitTest(const ClipPoint& point) const {
    const RenderDevice* const device = RenderDevice::Get();
    if (!device) return false;
    int32_t x, y;
    ClipToPixel(point, device->GetBackBufferWidth(), device->GetBackBufferHeight(), x, y);
    return ContainsPixel(x, y);
}

void OutlineRect::Draw(RenderFrame& frame) {
    const RenderDevice* const device = RenderDevice::Get();
    if (!device || Rect().IsEmpty()) return;
    // Through the centres of the pixels, as lines are drawn.
    const auto place = [device](int32_t x, int32_t y) {
        const auto width = static_cast<float>(device->GetBackBufferWidth()),
                   height = static_cast<float>(device->GetBackBufferHeight());
        return Vector{2 * static_cast<float>(x) / width - 1, 1, 1 - 2 * static_cast<float>(y) / height};
    };
    const platform::PixelRect& rect = Rect();
    const Vector corners[] = {place(rect.left, rect.top), place(rect.right - 1, rect.top),
                              place(rect.right - 1, rect.bottom - 1), place(rect.left, rect.bottom - 1)};
    frame.SaveTransforms();
    frame.ResetTransforms();
    for (int i = 0; i < 4; i++)
        frame.DrawLine(corners[i], corners[(i + 1) % 4], color, false);
    frame.RestoreTransforms();
}

void SceneView::Draw(RenderFrame& frame) {
    RenderDevice* const device = RenderDevice::Get();
    UIScene* const scene = scenes.SceneFor(sceneId);
    if (!device || !scene || Rect().IsEmpty() || Rect().left < 0 || Rect().top < 0) return;
    const ViewportRect kept = device->Viewport();
    device->SetViewport(static_cast<uint32_t>(Rect().left), static_cast<uint32_t>(Rect().top),
                        static_cast<uint32_t>(Rect().Width()), static_cast<uint32_t>(Rect().Height()));
    scene->Draw(frame, cameraId);
    device->SetViewport(kept.x, kept.y, kept.width, kept.height);
}
