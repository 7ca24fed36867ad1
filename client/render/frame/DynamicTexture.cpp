/*
 * Pairs a surface that the processor draws on with a device texture of the same size and format,
 * and copies changed rectangles from the one to the other. Create makes both and marks everything
 * as changed; Update takes the collected rectangles and sends them. The used width and height may
 * be smaller than the surface, and then a quad of its own shows just that part.
 */
#include "client/render/frame/DynamicTexture.h"

#include <utility>

#include "client/render/RenderDevice.h"
#include "client/render/frame/ScreenPainter.h"

namespace {

// Devices that want powers of two get the smallest one that holds the side.
uint32_t TextureSide(uint32_t wanted, bool takesAny) {
    uint32_t side = DynamicTexture::LargestSide;
    if (takesAny) return wanted;
    // A wanted 200 halves 1024 to 512 and 256 and stops there, as 128 would be too small. The
    // result never falls below 2.
    while (side / 2 >= wanted && side > 3)
        side /= 2;
    return side;
}

bool IsGoodSide(uint32_t side) {
    return side != 0 && side <= DynamicTexture::LargestSide;
}

// Texels count from 0, so 200 used of 256 give 199 / 255, about 0.78. A whole of 1 is kept from
// dividing by zero.
float LastTexel(uint32_t used, uint32_t whole) {
    return whole > 1 ? static_cast<float>(used - 1) / static_cast<float>(whole - 1) : 1;
}

}  // namespace

bool DynamicTexture::Create(uint32_t newWidth, uint32_t newHeight, bool wantsAlpha) {
    RenderDevice* const device = RenderDevice::Get();
    if (!device || !IsGoodSide(newWidth) || !IsGoodSide(newHeight)) return false;
    const bool takesAny = device->Capabilities().anyTextureSize;
    const uint32_t textureWidth = TextureSide(newWidth, takesAny), textureHeight = TextureSide(newHeight, takesAny);
    const DeviceFormats& formats = device->Formats();
    const auto code = static_cast<uint32_t>(wantsAlpha ? formats.alpha : formats.opaque);
    RefHandle<Surface> newPicture = device->CreateRenderSurface();
    RefHandle<Texture> newTexture = device->CreateTexture();
    // The members change only after both exist, so a failure here leaves the former picture and
    // texture in place.
    if (!newPicture->Create(textureWidth, textureHeight, code, true) ||
        !newTexture->Create2D(textureWidth, textureHeight, 1, code, 0)) {
        return false;
    }
    newPicture->CollectDirt();
    newPicture->AddDirt({0, 0, static_cast<int32_t>(textureWidth), static_cast<int32_t>(textureHeight)});
    picture = std::move(newPicture);
    texture = std::move(newTexture);
    width = newWidth;
    height = newHeight;
    hasAlpha = wantsAlpha;
    return FillOwnQuad();
}

bool DynamicTexture::FillOwnQuad() {
    quad.Clear();
    if (width == picture->Width() && height == picture->Height()) return true;
    return FillQuad(quad, {-0.5f, 0.5f}, {0.5f, -0.5f}, LastTexel(width, picture->Width()),
                    LastTexel(height, picture->Height()));
}

bool DynamicTexture::Resize(uint32_t newWidth, uint32_t newHeight) {
    if (!IsGoodSide(newWidth) || !IsGoodSide(newHeight)) return false;
    if (newWidth == width && newHeight == height) return true;
    if (!picture || newWidth > picture->Width() || newHeight > picture->Height())
        return Create(newWidth, newHeight, hasAlpha);
    // The surface has room enough, so only the used size and the quad change, and nothing is
    // marked for upload.
    width = newWidth;
    height = newHeight;
    return FillOwnQuad();
}

void DynamicTexture::Release() {
    quad.Clear();
    texture = {};
    picture = {};
    width = height = 0;
}

bool DynamicTexture::Update() {
    RenderDevice* const device = RenderDevice::Get();
    if (!device || !picture) return false;
    // A released texture needs the whole picture again, not just the latest changes.
    if (texture->IsReleased()) {
        picture->AddDirt({0, 0, static_cast<int32_t>(picture->Width()), static_cast<int32_t>(picture->Height())});
    }
    const platform::Region dirt = picture->TakeDirt();
    if (dirt.IsEmpty()) return texture->GetImage() != nullptr;
    const RefHandle<Surface> target = texture->GetLevelSurface(0);
    const std::vector<platform::PixelRect>& parts = dirt.Parts();
    if (!target || !device->CopyRects(*picture, parts.data(), static_cast<uint32_t>(parts.size()), *target, nullptr)) {
        // The parts were taken out above; putting them back lets the next Update try them again.
        for (const platform::PixelRect& part : parts)
            picture->AddDirt(part);
        return false;
    }
    for (const platform::PixelRect& part : parts)
        uploadedPixels += static_cast<uint64_t>(part.Width()) * static_cast<uint64_t>(part.Height());
    return true;
}
