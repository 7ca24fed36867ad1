// The first screen, with the sample's texts and fonts, on devices without a window; and pictures of it as players save
// them.

#include "client/app/ScreenCapture.h"
#include "client/app/StartScreen.h"
#include "client/data/ClientDatabase.h"
#include "client/data/file/DatFile.h"
#include "client/render/D3DRenderDevice.h"
#include "client/render/RenderDriver.h"
#include "tests/platform/Sandbox.h"

namespace {

class ScreenTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", PrepareData());
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true));
        ASSERT_TRUE(database.OpenLocalDat(0x80000001));
        ASSERT_TRUE(RenderDriver::Create({}));
    }
    void TearDown() override {
        RenderDevice::ReleaseFrameResources();
        Sandbox::TearDown();
    }

    virtual std::string PrepareData() { return SAMPLE_DATA; }

    // A frame as the file that a capture makes of it.
    std::string Frame(bool hasScreen = true) {
        RenderDevice& device = *RenderDevice::Get();
        device.Clear(RenderDevice::ClearTarget, {0, 0, 0, 0}, 1);
        device.BeginScene();
        if (hasScreen) screen.Draw(device);
        device.EndScene();
        device.Present();
        EXPECT_TRUE(ScreenCapture(root.c_str()));
        return Contents("cap" + std::to_string(captures++) + ".jpg");
    }

    ClientDatabase database;
    PString account = "traveller";
    wpstring host = u"localhost";
    StartScreen screen{account, host};
    int captures = 0;
};

TEST_F(ScreenTest, SaysWhatIsRunningOnEveryDevice) {
    WindowSettings window{.width = 400, .height = 320};
    DeviceSettings settings;
    ASSERT_TRUE(RenderDevice::Create(window, settings));
    const std::string first = Frame();
    EXPECT_TRUE(first != Frame(false));
    EXPECT_TRUE(first == Frame());
    host = u"elsewhere";
    EXPECT_TRUE(first != Frame());
    host = u"localhost";
    screen.SetLine("script", u"It burns.");
    EXPECT_TRUE(first != Frame());
    screen.SetLine("script", {});

    RenderDevice::Get()->AsD3DDevice()->Graphics()->SimulateLoss(platform::GraphicsResult::NotReset);
    screen.Draw(*RenderDevice::Get());
    ASSERT_TRUE(RenderDevice::RecoverLostDevice());
    EXPECT_TRUE(first == Frame());

    window.isMultisampled = true;
    ASSERT_TRUE(RenderDevice::Recreate(window, settings));
    EXPECT_TRUE(first == Frame());
    window = {.width = 100, .height = 50};  // less than the picture takes
    ASSERT_TRUE(RenderDevice::Recreate(window, settings));
    EXPECT_TRUE(Frame() != Frame(false));
}

class FontlessScreenTest : public ScreenTest {
    std::string PrepareData() override {
        std::filesystem::copy(SAMPLE_DATA, In("data"));
        DatFile file;
        DatFileOpenDesc desc;
        desc.name = In("data/vantor.dat").c_str();
        constexpr uint8_t noFont[] = {2, 0, 0, 0x42, 1, 2, 3};
        EXPECT_TRUE(file.Open(desc) && file.RemoveFile(0x42000001) && file.WriteFile(0x42000002, noFont) &&
                    file.Close());
        return In("data");
    }
};

TEST_F(FontlessScreenTest, StillSaysSomething) {
    ASSERT_TRUE(RenderDevice::Create({.width = 800, .height = 600}, {}));
    EXPECT_TRUE(Frame() != Frame(false));
}

TEST_F(ScreenTest, CapturesTakeTheFirstFreeName) {
    EXPECT_FALSE(ScreenCapture(root.c_str())) << "nothing is shown";
    ASSERT_TRUE(RenderDevice::Create({.width = 64, .height = 48}, {}));
    WriteFile("cap1.jpg", "somebody's");
    const std::string picture = Frame(false);
    EXPECT_TRUE(ScreenCapture(root.c_str()));
    EXPECT_EQ(Contents("cap1.jpg"), "somebody's");
    EXPECT_TRUE(Contents("cap2.jpg") == picture);
    platform::JpegHeader header;
    ASSERT_TRUE(platform::ReadJpegHeader(std::as_bytes(std::span(picture)), header));
    EXPECT_EQ(header.width, 64u);
    EXPECT_EQ(header.height, 48u);
    EXPECT_FALSE(ScreenCapture("/nowhere"));
    EXPECT_FALSE(ScreenCapture({})) << "the user has no folder";
}

}  // namespace
