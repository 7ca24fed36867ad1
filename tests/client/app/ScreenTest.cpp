// The first screen, with the sample's layout, texts and fonts, on devices without a window; and pictures of it as players
// save them.

#include "client/app/ScreenCapture.h"
#include "client/app/start/StandInModels.h"
#include "client/app/start/StartScreen.h"
#include "client/data/ClientDatabase.h"
#include "client/data/file/DatFile.h"
#include "client/data/text/StringTableInfo.h"
#include "client/gameui/GameScreenManager.h"
#include "client/render/D3DRenderDevice.h"
#include "client/render/RenderDriver.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/WorldView.h"
#include "core/ids/Languages.h"
#include "tests/core/FakeTime.h"
#include "tests/platform/Sandbox.h"

namespace {

class ScreenTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", PrepareData());
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true));
        ASSERT_TRUE(database.OpenLocalDat(language::English));
        ASSERT_TRUE(LoadStringTableInfo());
        ASSERT_TRUE(RenderDriver::Create({}));
    }
    void TearDown() override {
        screen.reset();
        screens.reset();
        frame.reset();
        UnloadStringTableInfo();
        RenderDevice::ReleaseFrameResources();
        Sandbox::TearDown();
    }

    virtual std::string PrepareData() { return SAMPLE_DATA; }

    void Open(WindowSettings window) {
        ASSERT_TRUE(RenderDevice::Create(window, {}));
        frame = std::make_unique<RenderFrame>();
        ASSERT_TRUE(frame->Init());
        screens = std::make_unique<GameScreenManager>(world, UIStage{frame->overlay, frame->cursor, models});
        screen = std::make_unique<StartScreen>(account, host, [] {});
        frame->SetInterface([&] { screen->DrawMissing(*RenderDevice::Get()); });
    }
    static RefHandle<Surface> Shown() { return RenderDevice::Get()->CaptureFrontBuffer(); }
    // A frame, a while later, as the file that a capture makes of it.
    std::string Frame(bool hasScreen = true) {
        time.Pass(2000);
        GameClock::Update();
        if (hasScreen) {
            screen->Update(true);
            UIManager::Get()->Update();
            frame->BeginFrame(RenderFrame::ClearAll);
            EXPECT_TRUE(frame->EndFrame());
        } else {
            RenderDevice::Get()->Clear(RenderDevice::ClearTarget, {0, 0, 0, 0}, 1);
            RenderDevice::Get()->Present();
        }
        EXPECT_TRUE(ScreenCapture(Shown(), root.c_str()));
        return Contents("cap" + std::to_string(captures++) + ".jpg");
    }

    FakeTime time;
    ClientDatabase database;
    StandInModels models;
    WorldView world;
    std::unique_ptr<RenderFrame> frame;
    std::unique_ptr<GameScreenManager> screens;
    PString account = "traveller";
    wpstring host = u"localhost";
    std::unique_ptr<StartScreen> screen;
    int captures = 0;
};

TEST_F(ScreenTest, SaysWhatIsRunningOnEveryDevice) {
    Open({.width = 1024, .height = 768});
    Frame();
    const std::string first = Frame();
    EXPECT_TRUE(first != Frame(false));
    EXPECT_TRUE(first == Frame());
    host = u"elsewhere";
    EXPECT_TRUE(first != Frame());
    host = u"localhost";
    screen->SetLine("script", u"It burns.");
    EXPECT_TRUE(first != Frame());
    screen->SetLine("script", {});
    EXPECT_TRUE(first == Frame());

    RenderDevice::Get()->AsD3DDevice()->Graphics()->SimulateLoss(platform::GraphicsResult::NotReset);
    ASSERT_TRUE(RenderDevice::RecoverLostDevice());
    EXPECT_TRUE(first == Frame());
}

class ScreenlessTest : public ScreenTest {
    std::string PrepareData() override {
        std::filesystem::copy(SAMPLE_DATA, In("data"));
        DatFile file;
        DatFileOpenDesc desc;
        desc.name = In("data/local_English.dat").c_str();
        EXPECT_TRUE(file.Open(desc));
        for (const uint32_t id : file.GetFileIds()) {
            EXPECT_TRUE(TypeOfDataID(id) != UILayout::Type || file.RemoveFile(id));
        }
        EXPECT_TRUE(file.Close());
        return In("data");
    }
};

TEST_F(ScreenlessTest, StillSaysSomething) {
    Open({.width = 400, .height = 300});
    EXPECT_TRUE(Frame() != Frame(false));
}

TEST_F(ScreenTest, CapturesTakeTheFirstFreeName) {
    EXPECT_FALSE(ScreenCapture({}, root.c_str())) << "nothing is shown";
    ASSERT_TRUE(RenderDevice::Create({.width = 64, .height = 48}, {}));
    WriteFile("cap1.jpg", "somebody's");
    const std::string picture = Frame(false);
    EXPECT_TRUE(ScreenCapture(Shown(), root.c_str()));
    EXPECT_EQ(Contents("cap1.jpg"), "somebody's");
    EXPECT_TRUE(Contents("cap2.jpg") == picture);
    platform::JpegHeader header;
    ASSERT_TRUE(platform::ReadJpegHeader(std::as_bytes(std::span(picture)), header));
    EXPECT_EQ(header.width, 64u);
    EXPECT_EQ(header.height, 48u);
    EXPECT_FALSE(ScreenCapture(Shown(), "/nowhere"));
    EXPECT_FALSE(ScreenCapture(Shown(), {})) << "the user has no folder";
}

}  // namespace
