#include "client/render/frame/RippleTexture.h"

#include <cmath>

#include "client/render/RenderDevice.h"

// Two plane waves, and a ring that dies away from the middle.
void RippleTexture::Compute(uint32_t x, uint32_t y, int8_t& du, int8_t& dv) {
    const float d = static_cast<float>(x) / Side - 0.5f, e = static_cast<float>(y) / Side - 0.5f;
    const float distance = std::sqrt(d * d + e * e), fading = std::exp(-5 * distance);
    const float first = 150 * (d + e), second = 140 * (0.85f * e - d), ring = 300 * distance;
    const auto sum = [&](float (*wave)(float)) {
        return static_cast<int8_t>(static_cast<int>(16 * wave(second)) + static_cast<int>(64 * fading * wave(ring)) +
                                   static_cast<int>(32 * wave(first)));
    };
    du = sum([](float angle) { return std::cos(angle); });
    dv = sum([](float angle) { return std::sin(angle); });
}

const RefHandle<Texture>& RippleTexture::Get() {
    if (texture && !texture->IsReleased()) return texture;
    texture = {};
    const RenderDevice* const device = RenderDevice::Get();
    constexpr auto code = static_cast<uint32_t>(platform::PixelCode::V8U8);
    if (!device) return texture;
    const RefHandle<Texture> staging = device->CreateTexture(), made = device->CreateTexture();
    if (!staging->Create2D(Side, Side, 1, code, Texture::InMemory) || !made->Create2D(Side, Side, 1, code, 0))
        return texture;
    const RefHandle<Surface> picture = staging->GetLevelSurface(0);
    {
        SurfaceRect whole(*picture);
        if (!whole.Lock(false)) return texture;
        for (uint32_t y = 0; y < Side; y++) {
            auto* const row = reinterpret_cast<int8_t*>(whole.Row(y));
            for (uint32_t x = 0; x < Side; x++)
                Compute(x, y, row[2 * x], row[2 * x + 1]);
        }
    }
    if (made->UpdateFrom(*staging)) texture = made;
    return texture;
}
