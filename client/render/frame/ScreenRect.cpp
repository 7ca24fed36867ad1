/*
 * Converts between pixels and clip space: a clip point becomes a pixel for hits, pixel corners
 * become clip points for outlines, and a rectangle becomes a viewport with aspect and cut for a
 * scene. Drawing an outline or a scene changes state of the frame or the device, which is put back
 * before the method returns.
 */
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
        // The y is turned over, and the middle value is the distance: on a screen 800 wide, x 400
        // gives 0.
        return Vector{2 * static_cast<float>(x) / width - 1, 1, 1 - 2 * static_cast<float>(y) / height};
    };
    const platform::PixelRect& rect = Rect();
    // Right and bottom lie just outside the rectangle, so the last line runs one pixel before
    // them.
    const Vector corners[] = {place(rect.left, rect.top), place(rect.right - 1, rect.top),
                              place(rect.right - 1, rect.bottom - 1), place(rect.left, rect.bottom - 1)};
    frame.SaveTransforms();
    frame.ResetTransforms();
    for (int i = 0; i < 4; i++)
        frame.DrawLine(corners[i], corners[(i + 1) % 4], color, false);
    frame.RestoreTransforms();
}

// What leaves the screen is cut off; the rest stays as it was.
void SceneView::Draw(RenderFrame& frame) {
    RenderDevice* const device = RenderDevice::Get();
    UIScene* const scene = scenes.SceneFor(sceneId);
    if (!device || !scene) return;
    const platform::PixelRect &whole = Rect(),
                              seen = Intersect(whole, {0, 0, static_cast<int32_t>(device->GetBackBufferWidth()),
                                                       static_cast<int32_t>(device->GetBackBufferHeight())});
    if (seen.IsEmpty()) return;
    const ViewportRect kept = device->Viewport();
    device->SetViewport(static_cast<uint32_t>(seen.left), static_cast<uint32_t>(seen.top),
                        static_cast<uint32_t>(seen.Width()), static_cast<uint32_t>(seen.Height()));
    // Taken from the whole rectangle, not the seen part: one from -100 to 300 has a viewport 300
    // wide but the aspect of 400, so the scene is not squeezed.
    frame.SetAspect(static_cast<float>(whole.Width()) / static_cast<float>(whole.Height()));
    frame.SetCut(CutOut(whole, seen));
    scene->Draw(frame, cameraId);
    frame.SetCut({});
    frame.SetAspect({});
    device->SetViewport(kept.x, kept.y, kept.width, kept.height);
}
