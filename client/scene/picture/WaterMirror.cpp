#include "client/scene/picture/WaterMirror.h"

#include "client/render/D3DRenderDevice.h"

bool WaterMirror::Take(RenderFrame& frame, const CameraView& camera, const Plane& water, const RGBAColor& horizon,
                       const Draw& drawAbove, const Draw& drawBelow) {
    Forget();
    CameraView below = camera;
    Vector& eye = below.current.frame.origin;
    eye.z -= 2 * water.Distance(eye);
    const Vector ahead = camera.current.frame.GetForward();
    below.current.frame.SetFacing({ahead.x, ahead.y, -ahead.z});
    const FrameTile tile = frame.Tile();
    hasReflection = TakePicture(frame, tile.UpsideDown(), reflection, below, horizon, drawAbove);
    if (drawBelow) hasGround = TakePicture(frame, tile, ground, camera, horizon, drawBelow);
    return hasReflection;
}

// It has the shape of the screen, squeezed into a square. Of a picture in tiles it is the same part.
bool WaterMirror::TakePicture(RenderFrame& frame, const FrameTile& tile, RefHandle<Texture>& picture,
                              const CameraView& camera, const RGBAColor& horizon, const Draw& draw) {
    RenderDevice& device = *RenderDevice::Get();
    D3DRenderDevice* const drawing = device.AsD3DDevice();
    if (!drawing || !device.Capabilities().renderTextures || device.GetBackBufferHeight() == 0) return false;
    if (!depth || depth->IsReleased()) depth = drawing->CreateDepthSurface(Side, Side);
    if (!picture) {
        picture = device.CreateTexture();
        const auto code = static_cast<uint32_t>(device.Formats().renderTexture);
        if (!picture->Create2D(Side, Side, 1, code, Texture::RenderTarget)) picture = {};
    }
    if (!picture || !depth || !frame.BeginTexture(*picture, depth.Get(), &horizon)) return false;
    frame.SetTile(tile);
    frame.SetAspect(static_cast<float>(device.GetBackBufferWidth()) / static_cast<float>(device.GetBackBufferHeight()));
    frame.SetCamera(camera);
    draw(camera);
    frame.EndTexture();
    return true;
}
