// Pictures of the screen, as players save them.

#include <gmock/gmock.h>

#include "client/app/ScreenCapture.h"
#include "client/render/RenderDevice.h"
#include "client/render/RenderDriver.h"
#include "client/services/ReportFile.h"
#include "platform/ImageFile.h"
#include "tests/platform/Sandbox.h"

namespace {

class ScreenTest : public Sandbox {};

TEST_F(ScreenTest, CapturesTakeTheFirstFreeName) {
    ScreenCapture capture;
    // An empty capture is refused before the folder matters; no device exists yet at this point.
    EXPECT_FALSE(capture.Save({}, root.c_str())) << "nothing is shown";
    ASSERT_TRUE(RenderDriver::Create({}));
    ASSERT_TRUE(RenderDevice::Create({.width = 64, .height = 48}, {}));
    RenderDevice::Get()->Clear(RenderDevice::ClearTarget, {0.5f, 0.2f, 0, 0}, 1);
    RenderDevice::Get()->Present();
    const auto shown = [] { return RenderDevice::Get()->CaptureFrontBuffer(); };
    WriteFile("cap1.jpg", "somebody's");
    EXPECT_TRUE(capture.Save(shown(), root.c_str()));
    // The first picture took cap0.jpg and cap1.jpg belongs to somebody, so this one becomes
    // cap2.jpg. The name cap0.jpg has to count as taken even if its file is not complete yet.
    EXPECT_TRUE(capture.Save(shown(), root.c_str())) << "while the other one may still be written";
    // Save can return before the file is written, so the contents may be read only after Finish.
    capture.Finish();
    EXPECT_EQ(Contents("cap1.jpg"), "somebody's");
    const std::string picture = Contents("cap0.jpg");
    EXPECT_TRUE(Contents("cap2.jpg") == picture);
    platform::JpegHeader header;
    ASSERT_TRUE(platform::ReadJpegHeader(std::as_bytes(std::span(picture)), header));
    EXPECT_EQ(header.width, 64u);
    EXPECT_EQ(header.height, 48u);
    EXPECT_FALSE(capture.Save(shown(), {})) << "the user has no folder";

    ASSERT_TRUE(ReportFile::SetPath(In("log").c_str()));
    // Save still answers true for a folder that does not exist. The failure comes up during the
    // writing, and after Finish it stands in the log.
    EXPECT_TRUE(capture.Save(shown(), "/nowhere"));
    capture.Finish();
    ReportFile::SetPath("");
    EXPECT_THAT(Contents("log"), testing::HasSubstr("The picture could not be saved as \"/nowhere/cap0.jpg\""));
    RenderDevice::ReleaseFrameResources();
}

}  // namespace
