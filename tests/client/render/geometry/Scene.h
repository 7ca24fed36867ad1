/*
 * Fills a sphere and a chequered texture and places the eye, so that tests can draw the same thing
 * in several ways and compare the pixels. A device has to exist before a texture is made or a
 * scene begun; the caller then draws and ends the scene itself. Switching to fixed functions works
 * through the list of adapters, so it concerns devices made afterwards and lasts until that list
 * is forgotten.
 */
#pragma once

// A sphere before the eye, and what it takes to look at it.

#include <cmath>

#include "client/render/geometry/VertexBuffer.h"
#include "platform/graphics/GraphicsAdapter.h"
#include "tests/client/render/Device.h"

class SceneTest : public DeviceTest {
public:
    static constexpr uint32_t Format =
        platform::VertexPosition | platform::VertexNormal | platform::VertexDiffuse | 0x100;
    // Locked bytes are read and written as these, so this must match the layout of Format byte for
    // byte.
    struct Vertex {
        Vector position, normal;
        uint32_t color;
        float u, v;
    };

    // As a device without shaders has it.
    static void UseFixedFunctions() {
        platform::ForgetGraphicsAdapters();
        platform::GraphicsAdapter adapter = platform::GraphicsAdapters().at(0);
        adapter.caps.pixelShaderVersion = 0;
        platform::SetGraphicsAdapters({adapter});
    }

    static void FillSphere(VertexBuffer& vertices, IndexBuffer& indices, bool isStatic = true) {
        // 12 squares a side need 13 vertices, 169 in all. The last column repeats the places of
        // the first, so that u can run on to its end at the seam.
        constexpr uint32_t rings = 12, row = rings + 1;
        ASSERT_TRUE(vertices.Init(row * row, Format, isStatic));
        indices.Init(rings * rings * 6);
        auto* const vertex = reinterpret_cast<Vertex*>(vertices.LockVertices(0, row * row));
        auto* const index = indices.LockIndices<uint16_t>();
        uint32_t count = 0;
        for (uint32_t i = 0; i < row * row; i++) {
            const float u = static_cast<float>(i % row) / rings, v = static_cast<float>(i / row) / rings;
            // The ring's radius: 0 at the poles, 1 at v = 0.5. As the whole sphere has radius 1, a
            // place is also its own normal.
            const float out = std::sin(v * 3.14159f);
            const Vector place{std::sin(u * 6.28318f) * out, -std::cos(u * 6.28318f) * out, std::cos(v * 3.14159f)};
            vertex[i] = {place, place, 0xFF000000 | static_cast<uint32_t>(v * 255) << 8 | 0x800080, u * 4, v * 2};
            // The last column and the last row start no square. Vertex 0 gives the triangles 0,
            // 13, 1 and 1, 13, 14.
            if (i % row == rings || i / row == rings) continue;
            for (const uint32_t step : {0u, row, 1u, 1u, row, row + 1})
                index[count++] = static_cast<uint16_t>(i + step);
        }
        vertices.UnlockVertices(true);
        indices.UnlockIndices();
    }

    static RefHandle<Texture> Checks(uint32_t first, uint32_t second) {
        RefHandle<Texture> texture = RenderDevice::Get()->CreateTexture();
        EXPECT_TRUE(texture->Create2D(32, 32, 1, 21, 0));
        const RefHandle<Surface> surface = texture->GetLevelSurface(0);
        SurfaceRect whole(*surface);
        EXPECT_TRUE(whole.Lock(false));
        for (uint32_t i = 0; i < 32 * 32; i++) {
            // Squares are 8 texels wide: i = 0 takes the second colour, while i = 8 and i = 256,
            // eight rows down, take the first.
            const uint32_t color = (i / 8 + i / 256) % 2 ? first : second;
            std::memcpy(whole.Row(i / 32) + i % 32 * 4, &color, 4);
        }
        return texture;
    }

    // Matrices that reach the device have y and z exchanged already: it looks along z, with y up.
    static void BeginScene(D3DRenderDevice& device) {
        device.Clear(RenderDevice::ClearTarget | RenderDevice::ClearDepth, {0.1f, 0.1f, 0.2f, 1}, 1);
        device.BeginScene();
        Matrix4 view, projection;
        view.SetTranslation(0, 0, 3);
        projection.m[0] = 1.2f;
        projection.m[5] = 1.6f;
        // Depth comes out as (z - 1) / z: 0 at z = 1, 0.5 at 2 and 0.75 at 4, with no far end.
        projection.m[10] = projection.m[11] = 1;
        projection.m[14] = -1;
        projection.m[15] = 0;
        device.SetViewMatrix(view);
        device.SetProjectionMatrix(projection);
        device.SetWorldMatrix({});
    }

    // Of all channels of all pixels.
    static size_t CountDifferences(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b, int tolerance) {
        size_t count = 0;
        for (size_t i = 0; i < a.size(); i++) {
            // Stops before the top byte, so alpha is not compared. The second list must be no
            // shorter than the first.
            for (int shift = 0; shift < 24; shift += 8)
                count +=
                    std::abs(static_cast<int>(a[i] >> shift & 255) - static_cast<int>(b[i] >> shift & 255)) > tolerance;
        }
        return count;
    }
};
