/*
 * Holds the fixture that the device tests share. SetUp makes a fresh device for each test and
 * brings it to a plain state in which the colour of a vertex arrives unchanged. From there a test
 * fills the target, builds a Quad, sends it through Draw and looks at the outcome with Pixel or
 * Read. The helpers act on the current device, so a test may call Create again for other settings.
 * Difference compares two colours where rounding is allowed.
 */
#pragma once

// A device without a window, and short words to draw with it and to look at the result.

#include <cstring>
#include <functional>
#include <gtest/gtest.h>
#include <string>
#include <vector>

#include "platform/graphics/GraphicsDevice.h"

namespace platform {

// The order of the fields must match VertexWord, as Draw copies the vertices into the buffer byte
// by byte and uses the size of the type as stride.
struct Vertex {
    float position[3];
    float normal[3];
    uint32_t color;
    float set[2];
};
constexpr uint32_t VertexWord = VertexPosition | VertexNormal | VertexDiffuse | 1 << VertexSetShift;

class Scene : public testing::Test {
protected:
    static constexpr uint32_t Width = 200, Height = 150;

    void SetUp() override { Create({.width = Width, .height = Height}); }

    void Create(const PresentSettings& settings) {
        // The old device goes first, so two never exist at once. Images and buffers a test still
        // holds may outlive it.
        device.reset();
        // A failed ASSERT leaves only this function. In SetUp that keeps the test from starting,
        // but a test that calls Create itself goes on.
        ASSERT_EQ(CreateGraphicsDevice(0, VertexProcessing::Hardware, settings, device), GraphicsResult::Ok);
        // Lighting would replace the vertex colours, and culling would make the result depend on
        // the winding of the corners.
        device->SetRenderState(RenderState::Lighting, 0u);
        device->SetRenderState(RenderState::CullMode, Word(CullMode::None));
        device->SetStageState(0, StageState::AlphaArgument1, Word(TextureArgument::Diffuse));
        device->SetVertexShader(VertexWord);
        Fill(0xFF000000);
    }

    template <class Enum>
    static uint32_t Word(Enum value) {
        return static_cast<uint32_t>(value);
    }

    // A rectangle of whole pixels of the current target, as callers place it: corners on pixel centres.
    std::vector<Vertex> Quad(const PixelRect& rect, uint32_t color, float depth = 0.5f) const {
        // Each corner moves half a pixel to the left and up, so that edges fall between pixels:
        // with a width of 200, x = 100 becomes 199 / 200 - 1 = -0.005, half of a pixel's 0.01. y
        // is turned round, as it grows upwards in clip space.
        const auto width = static_cast<float>(targetSize.width), height = static_cast<float>(targetSize.height);
        const auto at = [&](int32_t x, int32_t y, float u, float v) {
            return Vertex{
                {(2 * static_cast<float>(x) - 1) / width - 1, 1 - (2 * static_cast<float>(y) - 1) / height, depth},
                {0, 0, -1},
                color,
                {u, v}};
        };
        // The order of a triangle strip, which is the default of Draw.
        return {at(rect.left, rect.top, 0, 0), at(rect.right, rect.top, 1, 0), at(rect.left, rect.bottom, 0, 1),
                at(rect.right, rect.bottom, 1, 1)};
    }

    template <class AnyVertex>
    void Draw(const std::vector<AnyVertex>& vertices, Primitive type = Primitive::TriangleStrip) {
        // Lives only for this call; the next Draw sets a buffer of its own.
        std::unique_ptr<GraphicsBuffer> buffer;
        const size_t bytes = vertices.size() * sizeof(AnyVertex);
        ASSERT_EQ(device->CreateBuffer(GraphicsBuffer::Kind::Vertices, bytes, buffer), GraphicsResult::Ok);
        void* room;
        // A size of 0 stands for the whole buffer, which is then filled completely.
        ASSERT_EQ(buffer->Lock(0, 0, LockDiscard, room), GraphicsResult::Ok);
        std::memcpy(room, vertices.data(), bytes);
        ASSERT_EQ(buffer->Unlock(), GraphicsResult::Ok);
        device->SetVertices(buffer.get(), sizeof(AnyVertex));
        const auto count = static_cast<uint32_t>(vertices.size());
        // A strip of 4 vertices has 2 triangles. Pass at least 3, since the count is unsigned and
        // would wrap below 2.
        const uint32_t primitives = type == Primitive::TriangleList ? count / 3
                                    : type == Primitive::LineList   ? count / 2
                                    : type == Primitive::PointList  ? count
                                                                    : count - 2;
        ASSERT_EQ(device->Draw(type, 0, primitives), GraphicsResult::Ok);
    }

    void Fill(uint32_t color) { ASSERT_EQ(device->Clear(7, color, 1, 0), GraphicsResult::Ok); }

    // For surfaces with 4 bytes per pixel that are not locked at the moment. Rows are copied one
    // at a time because the pitch may be larger than a row; the result has no gaps.
    std::vector<uint32_t> Read(const GraphicsSurface& surface) const {
        LockedPixels pixels;
        std::vector<uint32_t> result(size_t{surface.Width()} * surface.Height());
        EXPECT_EQ(surface.Lock(pixels, nullptr, LockReadOnly), GraphicsResult::Ok);
        for (uint32_t y = 0; y < surface.Height(); y++) {
            std::memcpy(&result[size_t{y} * surface.Width()], pixels.bits + y * pixels.pitch, surface.Width() * 4);
        }
        EXPECT_EQ(surface.Unlock(), GraphicsResult::Ok);
        return result;
    }
    uint32_t Pixel(int32_t x, int32_t y) const {
        // Each call reads the whole back buffer, and the index assumes that it is Width wide.
        return Read(device->BackBuffer())[static_cast<size_t>(y) * Width + static_cast<size_t>(x)];
    }

    // A texture of A8R8G8B8 texels.
    std::shared_ptr<GraphicsImage> Texture(uint32_t width, uint32_t height, const std::vector<uint32_t>& texels) {
        return Texture({.width = width, .height = height}, texels.data(), texels.size() * 4);
    }
    std::shared_ptr<GraphicsImage> Texture(const ImageDescription& what, const void* texels, size_t bytes) {
        std::shared_ptr<GraphicsImage> image;
        EXPECT_EQ(device->CreateImage(what, image), GraphicsResult::Ok);
        LockedPixels pixels;
        const GraphicsSurface surface(image);
        EXPECT_EQ(surface.Lock(pixels, nullptr, LockDiscard), GraphicsResult::Ok);
        // A compressed format has one row per line of blocks, so the bytes of a row come from the
        // total: 8 by 8 texels of 4 bytes are 256 / 8 = 32. The data must therefore be packed and
        // complete.
        const size_t rows = PixelRowCount(*FindPixelLayout(what.code), what.height), row = bytes / rows;
        for (size_t y = 0; y < rows; y++) {
            std::memcpy(pixels.bits + y * pixels.pitch, static_cast<const std::byte*>(texels) + y * row, row);
        }
        EXPECT_EQ(surface.Unlock(), GraphicsResult::Ok);
        return image;
    }

    std::unique_ptr<GraphicsDevice> device;
    // Quad scales by this size. Create leaves it alone, so a test that draws to a target of
    // another size has to set it.
    Size targetSize{Width, Height};
};

// The largest difference of any channel.
inline int Difference(uint32_t a, uint32_t b) {
    int most = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        // Taken as signed numbers, so that the difference may be negative before abs: 0x3F against
        // 0x40 is 1.
        most = std::max(most, std::abs(static_cast<int>(a >> shift & 0xFF) - static_cast<int>(b >> shift & 0xFF)));
    }
    return most;
}

}  // namespace platform
