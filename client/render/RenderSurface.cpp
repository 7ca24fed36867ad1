/*
 * Keeps a surface whose pixels lie in a graphics image instead of in the base class's own memory.
 * Create() and AttachDeviceSurface() both end in Attach(), which takes over size, format and byte
 * count from the device surface. ReleaseDeviceObject() lets go of the image but leaves size and
 * format, because Restore() makes the new one from them. Lock() and Unlock() pass through to the
 * device surface and keep the base's lock flag.
 */
#include "client/render/RenderSurface.h"

#include "client/render/D3DRenderDevice.h"

using platform::GraphicsResult;

platform::GraphicsDevice* CurrentGraphics() {
    RenderDevice* device = RenderDevice::Get();
    D3DRenderDevice* drawing = device ? device->AsD3DDevice() : nullptr;
    return drawing ? drawing->Graphics() : nullptr;
}

void RenderSurface::CountBytes(uint64_t bytes) {
    // The difference may wrap below zero, and unsigned addition sets it right: from 1000 bytes to
    // 400 the total falls by 600.
    totalBytes += bytes - countedBytes;
    countedBytes = bytes;
}

bool RenderSurface::Create(uint32_t newWidth, uint32_t newHeight, uint32_t formatCode, bool) {
    // The base checks size and format but allocates no pixels, since the image below holds them.
    if (!Surface::Create(newWidth, newHeight, formatCode, false)) return false;
    platform::GraphicsDevice* graphics = CurrentGraphics();
    const platform::ImageDescription what{
        .code = format.Code(), .width = width, .height = height, .place = platform::ImageDescription::Place::Memory};
    std::shared_ptr<platform::GraphicsImage> image;
    if (!graphics || graphics->CreateImage(what, image) != GraphicsResult::Ok) return false;
    return Attach(platform::GraphicsSurface(image));
}

bool RenderSurface::Attach(const platform::GraphicsSurface& surface, DeviceResource* owner) {
    if (!surface) return false;
    SetSize(surface.Width(), surface.Height(), PixelFormat(surface.Code()));
    deviceSurface = surface;
    // A plain pointer without ownership: the owner must live as long as Restore() may call it.
    texture = owner;
    CountBytes(ByteSize());
    MarkLive(static_cast<uint32_t>(ByteSize()));
    return true;
}

bool RenderSurface::AttachDeviceSurface(uint32_t newWidth, uint32_t newHeight) {
    RenderDevice* device = RenderDevice::Get();
    if (newWidth == 0 || newHeight == 0 || !device) return false;
    const RefHandle<Surface> made = device->CreateDepthSurface(newWidth, newHeight);
    return made && Attach(made->AsRenderSurface()->deviceSurface);
}

const platform::GraphicsSurface& RenderSurface::GetDeviceSurface() {
    static const platform::GraphicsSurface none;
    return Use() && deviceSurface ? deviceSurface : none;
}

bool RenderSurface::ReleaseDeviceObject() {
    if (deviceSurface && deviceSurface.Image()->IsInMemory()) return false;
    const platform::GraphicsDevice* const graphics = CurrentGraphics();
    // The device's own back and depth buffers stay attached; false says that nothing was released.
    if (deviceSurface && graphics &&
        (deviceSurface == graphics->BackBuffer() || deviceSurface == graphics->DepthBuffer()))
        return false;
    deviceSurface = {};
    CountBytes(0);
    return true;
}

bool RenderSurface::Restore() {
    if (!IsReleased()) return false;
    // A texture level is brought back by its owner. Depth buffers need the device's own call, and
    // other surfaces become pictures in memory.
    if (texture) return texture->Restore();
    const platform::PixelLayout* layout = platform::FindPixelLayout(format.Code());
    if (layout && layout->IsDepth()) return AttachDeviceSurface(width, height);
    return Create(width, height, format.code, true);
}

void RenderSurface::Reset() {
    Surface::Reset();
    deviceSurface = {};
    texture = nullptr;
    CountBytes(0);
}

bool RenderSurface::Lock(const platform::PixelRect& rect, uint32_t flags, size_t& pitch, uint8_t*& bits) {
    const bool readOnly = flags & LockReadOnly;
    platform::LockedPixels locked;
    if (isLocked || !GetDeviceSurface() ||
        deviceSurface.Lock(locked, &rect, readOnly ? platform::LockReadOnly : 0) != GraphicsResult::Ok) {
        return false;
    }
    isLocked = true;
    isWriting = !readOnly;
    pitch = locked.pitch;
    bits = reinterpret_cast<uint8_t*>(locked.bits);
    return true;
}

void RenderSurface::Unlock(bool markDirty) {
    if (!isLocked) return;
    (void)deviceSurface.Unlock();
    // A lock for reading leaves no dirt, whatever the caller asks.
    Surface::Unlock(markDirty && isWriting);
}
