// Pictures of the screen, as players save them.

#include "client/app/ScreenCapture.h"
#include "client/render/RenderDevice.h"
#include "client/render/RenderDriver.h"
#include "platform/ImageFile.h"
#include "tests/platform/Sandbox.h"

namespace {

class ScreenTest : public Sandbox {};

TEST_F(ScreenTest, CapturesTakeTheFirstFreeName) {
    EXPECT_FALSE(ScreenCapture({}, root.c_str())) << "nothing is shown";
    ASSERT_TRUE(RenderDriver::Create({}));
    ASSERT_TRUE(RenderDevice::Create({.width = 64, .height = 48}, {}));
    RenderDevice::Get()->Clear(RenderDevice::ClearTarget, {0.5f, 0.2f, 0, 0}, 1);
    RenderDevice::Get()->Present();
    const RefHandle<Surface> shown = RenderDevice::Get()->CaptureFrontBuffer();
    WriteFile("cap1.jpg", "somebody's");
    EXPECT_TRUE(ScreenCapture(shown, root.c_str()));
    EXPECT_TRUE(ScreenCapture(shown, root.c_str()));
    EXPECT_EQ(Contents("cap1.jpg"), "somebody's");
    const std::string picture = Contents("cap0.jpg");
    EXPECT_TRUE(Contents("cap2.jpg") == picture);
    platform::JpegHeader header;
    ASSERT_TRUE(platform::ReadJpegHeader(std::as_bytes(std::span(picture)), header));
    EXPECT_EQ(header.width, 64u);
    EXPECT_EQ(header.height, 48u);
    EXPECT_FALSE(ScreenCapture(shown, "/nowhere"));
    EXPECT_FALSE(ScreenCapture(shown, {})) << "the user has no folder";
    RenderDevice::ReleaseFrameResources();
}

}  // namespace
