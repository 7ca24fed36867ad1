/*
 * Computes a texture of small signed offsets that look like ripples, and keeps it until the device
 * releases it. Get works out the largest level with Compute, averages it down with Halved for the
 * smaller ones, fills a copy in memory and hands that to the device's texture.
 */
#include "client/render/frame/RippleTexture.h"

#include <cmath>

#include "client/render/RenderDevice.h"

// Two plane waves, and a ring that dies away from the middle.
RippleTexture::Bend RippleTexture::Compute(uint32_t row, uint32_t column) {
    // Both run from -0.5 to just under 0.5, so the ring has its middle in the middle of the
    // texture.
    const float d = static_cast<float>(row) / Side - 0.5f, e = static_cast<float>(column) / Side - 0.5f;
    const float distance = std::sqrt(d * d + e * e), fading = std::exp(-5 * distance);
    const float first = 150 * (d + e), second = 140 * (0.85f * e - d), ring = 300 * distance;
    const auto sum = [&](float (*wave)(float)) {
        // The weights add up to 112, so the sum fits into a signed byte. Where d and e are 0, the
        // cosines give 112 and the sines 0.
        return static_cast<int8_t>(static_cast<int>(16 * wave(second)) + static_cast<int>(64 * fading * wave(ring)) +
                                   static_cast<int>(32 * wave(first)));
    };
    return {sum([](float angle) { return std::cos(angle); }), sum([](float angle) { return std::sin(angle); })};
}

// Far waves are too small to be seen one by one, and together they bend nothing.
std::vector<RippleTexture::Bend> RippleTexture::Halved(const std::vector<Bend>& bends, uint32_t side) {
    std::vector<Bend> half;
    for (size_t y = 0; y < side; y += 2) {
        for (size_t x = 0; x < side; x += 2) {
            const Bend* const first = &bends[y * side + x];
            // Needs an even side, as it reads one to the right and one row down. The sums are int,
            // since four bytes can exceed the range of one; the division cuts towards 0, so -7
            // becomes -1.
            const Bend four[] = {first[0], first[1], first[side], first[side + 1]};
            int du = 0, dv = 0;
            for (const Bend& each : four) {
                du += each.u;
                dv += each.v;
            }
            half.push_back({static_cast<int8_t>(du / 4), static_cast<int8_t>(dv / 4)});
        }
    }
    return half;
}

const RefHandle<Texture>& RippleTexture::Get() {
    if (texture && !texture->IsReleased()) return texture;
    // Emptied first, so a failure further down returns null, and the next call tries again.
    texture = {};
    const RenderDevice* const device = RenderDevice::Get();
    constexpr auto code = static_cast<uint32_t>(platform::PixelCode::V8U8);
    if (!device) return texture;
    const RefHandle<Texture> staging = device->CreateTexture(), made = device->CreateTexture();
    if (!staging->Create2D(Side, Side, Levels, code, Texture::InMemory) || !made->Create2D(Side, Side, Levels, code, 0))
        return texture;
    std::vector<Bend> bends;
    for (uint32_t row = 0; row < Side; row++) {
        for (uint32_t column = 0; column < Side; column++)
            bends.push_back(Compute(row, column));
    }
    for (uint32_t level = 0, side = Side; level < Levels; level++, side /= 2) {
        const RefHandle<Surface> picture = staging->GetLevelSurface(level);
        SurfaceRect whole(*picture);
        if (!whole.Lock(false)) return texture;
        // Row by row, because rows of the locked surface may lie further apart than they are long.
        for (uint32_t y = 0; y < side; y++)
            std::memcpy(whole.Row(y), &bends[size_t{y} * side], side * sizeof(Bend));
        whole.Unlock();
        bends = Halved(bends, side);
    }
    // Kept only once the device's texture is filled.
    if (made->UpdateFrom(*staging)) texture = made;
    return texture;
}
