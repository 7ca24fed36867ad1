/*
 * Gives tests a driver and a device and reads back what was drawn. SetUp swaps in an answerer that
 * records each box text and says Ok, Create makes the driver before the device, and TearDown
 * releases the frame resources, drops the adapter list a test may have set and puts the earlier
 * answerer back. BackBuffer copies the picture through Target into a surface of its own, and
 * Pixels flattens that, so tests compare plain 32-bit values.
 */
#pragma once

// A render device without a window. Message boxes are answered by the test, which keeps their texts.

#include <cstring>
#include <gtest/gtest.h>
#include <string>
#include <vector>

#include "client/render/D3DRenderDevice.h"
#include "client/render/DeviceResource.h"
#include "client/render/RenderDriver.h"
#include "client/render/RenderSurface.h"
#include "platform/CodePage.h"
#include "platform/win/MessageBox.h"

class DeviceTest : public testing::Test {
protected:
    static constexpr uint32_t Width = 160, Height = 120;

    void SetUp() override {
        earlier = platform::SetBoxAnswerer([this](std::u16string_view text, std::u16string_view, uint32_t) {
            messages.push_back(platform::ToUtf8(text));
            return platform::BoxAnswer::Ok;
        });
    }
    void TearDown() override {
        RenderDevice::ReleaseFrameResources();
        platform::ForgetGraphicsAdapters();
        // The answerer in force captures this, so it has to go before the fixture does.
        platform::SetBoxAnswerer(earlier);
    }

    static WindowSettings Window() { return {.width = Width, .height = Height}; }
    static D3DRenderDevice& Create() {
        EXPECT_TRUE(RenderDriver::Create({}));
        EXPECT_TRUE(RenderDevice::Create(Window(), {}));
        return *RenderDevice::Get()->AsD3DDevice();
    }

    // What the back buffer holds, in A8R8G8B8.
    static std::vector<uint32_t> BackBuffer() {
        Surface copy;
        EXPECT_TRUE(copy.Create(Width, Height, 21, true));
        EXPECT_TRUE(copy.CopyFrom(*Target()));
        return Pixels(copy);
    }
    static RefHandle<Surface> Target() {
        // Attached afresh on each call, because a recovered or recreated device may have another
        // back buffer.
        RefHandle<RenderSurface> surface = MakeRef<RenderSurface>();
        EXPECT_TRUE(surface->Attach(RenderDevice::Get()->AsD3DDevice()->Graphics()->BackBuffer()));
        return RefHandle<Surface>::Share(surface.Get());
    }
    static std::vector<uint32_t> Pixels(Surface& surface) {
        std::vector<uint32_t> pixels;
        SurfaceRect whole(surface);
        EXPECT_TRUE(whole.Lock(true));
        // Rows are copied one by one into a packed array, so pixel (x, y) is at y * width + x.
        // Four bytes per pixel are assumed.
        for (uint32_t y = 0; y < surface.Height(); y++) {
            const size_t at = pixels.size();
            pixels.resize(at + surface.Width());
            std::memcpy(&pixels[at], whole.Row(y), surface.Width() * 4);
        }
        return pixels;
    }

    std::vector<std::string> messages;

private:
    platform::BoxAnswerer earlier;
};
