/*
 * Checks how an adapter, its formats and a driver are chosen, what the player is told when that
 * fails, and how changed options reach the host. The tests copy the real adapter description,
 * alter the copy and install it through SetGraphicsAdapters, so a lack of any kind can be staged
 * on one machine. RenderDriver::Create picks the adapter, RenderDevice::Create then judges formats
 * and capabilities, and a refusal shows up as a numbered resource text in the fixture's messages.
 * A driver must be gone before the next one is created.
 */
#include "client/render/D3DRenderDriver.h"
#include "client/render/FormatChoice.h"
#include "client/services/ResourceStrings.h"
#include "core/config/BoolOption.h"
#include "core/config/PreferencesFile.h"
#include "platform/Clock.h"
#include "tests/client/render/Device.h"

namespace {

using platform::GraphicsAdapter;
using platform::GraphicsResult;
using platform::PixelCode;

// Whoever sleeps finds the time passed.
struct Dream final : platform::TimeSource {
    Dream() { platform::SetTimeSource(this); }
    ~Dream() override { platform::SetTimeSource(nullptr); }
    uint32_t Ticks() override { return now; }
    uint64_t Counter() override { return 0; }
    uint64_t CounterFrequency() override { return 0; }
    // Returns at once and only moves the clock, so code that waits between attempts sees its time
    // run out without the test waiting for it.
    void Sleep(uint32_t milliseconds) override { now += milliseconds; }
    int64_t CalendarSeconds() override { return now / 1000; }
    uint32_t now = 0;
};

// Builds the expected text from the same resource strings as the client, so the tests depend on
// message numbers and arguments and not on wording.
std::string Message(uint16_t id, const char* first = "", const char* second = "") {
    return platform::ToUtf8(FormatResourceString(id, PString(first).ToWide(), PString(second).ToWide()).AsView());
}

TEST_F(DeviceTest, WhatTheMachineLacksIsToldByNumber) {
    const Dream time;
    const GraphicsAdapter real = platform::GraphicsAdapters().at(0);
    // Erases from the code lists of the altered copy, while real keeps them for the next case.
    const auto drop = [](std::vector<PixelCode>& codes, std::initializer_list<PixelCode> dropped) {
        for (const PixelCode code : dropped)
            std::erase(codes, code);
    };
    // Each case changes one thing about a working adapter. An empty message means that the device
    // must come up; otherwise exactly that one text must have been shown.
    const struct {
        const char* name;
        std::function<void(GraphicsAdapter&)> change;
        std::string message;
    } cases[] = {
        {"nothing is missing", [](GraphicsAdapter&) {}, ""},
        {"small desktop", [](GraphicsAdapter& a) { a.desktop.width = 100; }, Message(108, "160", "120")},
        {"palette desktop", [](GraphicsAdapter& a) { a.desktop.code = PixelCode::P8; }, Message(124)},
        {"no back buffer", [](GraphicsAdapter& a) { a.targetCodes.clear(); }, Message(128)},
        {"no depth", [](GraphicsAdapter& a) { a.depthCodes.clear(); }, Message(128)},
        {"one compressed format missing", [&](GraphicsAdapter& a) { drop(a.textureCodes, {PixelCode::Dxt4}); },
         Message(129)},
        {"no alpha textures",
         [&](GraphicsAdapter& a) {
             drop(a.textureCodes, {PixelCode::A8, PixelCode::A8R8G8B8, PixelCode::A4R4G4B4, PixelCode::A1R5G5B5});
         },
         Message(128)},
        {"no memory", [](GraphicsAdapter& a) { std::fill_n(a.refusals, 3, GraphicsResult::OutOfVideoMemory); },
         Message(121)},
        {"another program has the display",
         [](GraphicsAdapter& a) { std::fill_n(a.refusals, 3, GraphicsResult::DeviceLost); }, Message(105)},
        {"only square textures", [](GraphicsAdapter& a) { a.caps.hasSquareTexturesOnly = true; }, Message(122)},
    };
    for (const auto& [name, change, message] : cases) {
        // A fresh copy for each case keeps one change from adding to the next.
        GraphicsAdapter adapter = real;
        change(adapter);
        platform::SetGraphicsAdapters({adapter});
        messages.clear();
        // The driver itself accepts each of these adapters. The refusal comes from creating the
        // device.
        ASSERT_TRUE(RenderDriver::Create({})) << name;
        EXPECT_EQ(RenderDevice::Create(Window(), {}), message.empty()) << name;
        EXPECT_EQ(messages, message.empty() ? std::vector<std::string>() : std::vector{message}) << name;
        // A device that can't be made takes the driver with it, so nothing half made stays behind.
        EXPECT_EQ(RenderDriver::Get() == nullptr, !message.empty()) << name;
        // After the case that succeeds there is still a driver, and the next Create would be
        // refused because of it.
        RenderDevice::ReleaseFrameResources();
    }
}

TEST_F(DeviceTest, TheDriverTakesAnAdapterThatWillDo) {
    const GraphicsAdapter real = platform::GraphicsAdapters().at(0);
    GraphicsAdapter weak = real;
    // Three blend stages are too few for the driver, which makes this adapter one to pass over.
    weak.caps.maxBlendStages = 3;
    const auto adapterOf = [] { return static_cast<D3DRenderDriver*>(RenderDriver::Get())->Adapter(); };

    platform::SetGraphicsAdapters({weak, real, real});
    ASSERT_TRUE(RenderDriver::Create({}));
    EXPECT_FALSE(RenderDriver::Create({}));  // there is one
    // Adapter 0 is the weak one, so the first that will do is 1.
    EXPECT_EQ(adapterOf(), 1u);
    RenderDriver::Destroy();

    ASSERT_TRUE(PreferencesFile::Create("none.ini"));
    // A usable preference is followed, as 2 is. A preference for the weak adapter 0, or for 7,
    // which is past the end of the list, falls back to the first that will do, 1.
    for (const auto& [preferred, taken] : {std::pair{2u, 2u}, {0u, 1u}, {7u, 1u}}) {
        PreferencesFile::GetInstance()->SetOverrideUInt(0x4000000B, 0x4000006E, preferred);
        ASSERT_TRUE(RenderDriver::Create({}));
        EXPECT_EQ(adapterOf(), taken);
        RenderDriver::Destroy();
    }
    PreferencesFile::Destroy();

    // An adapter that is too weak is refused without a box, while an empty list brings up message
    // 105. The comparison below finds just that one text after both attempts.
    platform::SetGraphicsAdapters({weak});
    EXPECT_FALSE(RenderDriver::Create({}));
    EXPECT_TRUE(messages.empty());
    platform::SetGraphicsAdapters({});
    EXPECT_FALSE(RenderDriver::Create({}));
    EXPECT_EQ(messages, std::vector{Message(105)});
    // The null driver needs no adapter: the list is still empty here.
    EXPECT_TRUE(RenderDriver::Create({DriverKind::Null}));
    EXPECT_TRUE(RenderDevice::Create(Window(), {}));
    EXPECT_NE(RenderDevice::Get()->AsNullDevice(), nullptr);
}

TEST(FormatChoice, TakesTheFirstThatWillDo) {
    GraphicsAdapter adapter = platform::GraphicsAdapters().at(0);
    adapter.desktop = {1024, 768, PixelCode::X8R8G8B8, 60};
    // The 800 x 600 modes differ in one respect at a time: two share a format and differ in
    // refresh rate, the third has 16 bits. Each request below is thus met by known entries.
    adapter.modes = {
        {800, 600, PixelCode::X8R8G8B8, 60}, {800, 600, PixelCode::X8R8G8B8, 75}, {800, 600, PixelCode::R5G6B5, 60}};
    Refusal refusal;
    FormatChoice window;
    // Default settings mean a window with no wish for a colour depth, so the choice starts from
    // the desktop's format.
    ASSERT_TRUE(window.Make(adapter, {}, {}, refusal));
    EXPECT_EQ(window.formats.backBuffer, PixelCode::A8R8G8B8);
    EXPECT_EQ(window.formats.depth, PixelCode::D24S8);
    EXPECT_TRUE(window.hasStencil);
    EXPECT_EQ(window.formats.opaque, PixelCode::A8R8G8B8);  // X8R8G8B8 gives way to its twin with alpha
    EXPECT_EQ(window.formats.alphaOnly, PixelCode::A8);
    EXPECT_EQ(window.formats.opaque16, PixelCode::R5G6B5);
    EXPECT_EQ(window.formats.alpha16, PixelCode::A4R4G4B4);

    FormatChoice full;
    const WindowSettings small{
        .width = 800, .height = 600, .isFullScreen = true, .colorDepth = 16, .waitsForDisplay = true};
    // With 16 bits asked for, only the R5G6B5 mode fits. Giving up the stencil lets the depth
    // format drop to D16, and waiting for the display becomes a present interval of 1.
    ASSERT_TRUE(full.Make(adapter, small, {.wantsStencil = false}, refusal));
    EXPECT_EQ(full.formats.backBuffer, PixelCode::R5G6B5);
    EXPECT_EQ(full.formats.depth, PixelCode::D16);
    EXPECT_FALSE(full.hasStencil);
    EXPECT_EQ(full.present.interval, 1u);

    FormatChoice deep;
    ASSERT_TRUE(deep.Make(adapter, {.width = 800, .height = 600, .isFullScreen = true}, {}, refusal));
    // Of the two modes with 32 bits at this size, 60 and 75, the higher rate is reported.
    EXPECT_EQ(deep.highestRefresh, 75u);
    FormatChoice odd;
    // Full screen needs a listed mode of exactly this size. One column more matches none, and the
    // refusal carries the number of the text to show.
    EXPECT_FALSE(odd.Make(adapter, {.width = 801, .height = 600, .isFullScreen = true}, {}, refusal));
    EXPECT_EQ(refusal.message, 128);
}

struct Host final : RenderHost {
    // Each callback appends a word and a space, so one string comparison checks which were called,
    // how often and in what order.
    void ApplyDisplayMode() override { log += "display "; }
    void RebuildLandscape() override { log += "landscape "; }
    void OnDeviceMade() override { log += "made "; }
    void OnDeviceGoing() override { log += "going "; }
    std::string log;
};

TEST_F(DeviceTest, ChangedOptionsTakeEffectOnce) {
    constexpr uint32_t resolution = 0x40000047, optimalRefreshRate = 0x40000007, textureDetail = 0x4000004F,
                       frills = 0x40000044;
    Preferences::Create();
    Create();
    Host host;
    RenderDriver::Get()->SetHost(&host);
    // Static so that a callback without captures can reach it. It is set to zero by hand because a
    // static keeps its value when the test is repeated in one process.
    static int changes;
    changes = 0;
    RenderDevice::AddDeviceChangeCallback([] { changes++; });
    const auto change = [&](std::initializer_list<uint32_t> keys) {
        host.log.clear();
        // Sized before the loop because the list is given pointers to the elements, which would
        // dangle if the vector grew.
        std::vector<BoolOption> options(keys.size());
        OptionList list;
        size_t i = 0;
        for (const uint32_t key : keys) {
            options[i].SetKey(0x40000004, key);
            list.Add(&options[i++]);
        }
        RenderDriver::Get()->OnPreferencesChanged(list);
        return host.log;
    };
    // A change of the display mode stands alone: the texture option in the same list brings no
    // rebuild of the landscape and no device change callback.
    EXPECT_EQ(change({resolution, textureDetail}), "display ");
    EXPECT_EQ(changes, 0);
    EXPECT_EQ(change({optimalRefreshRate}), "");  // in a window it changes nothing
    // Two options changed together lead to one rebuild and one callback, not two.
    EXPECT_EQ(change({textureDetail, frills}), "landscape ");
    EXPECT_EQ(changes, 1);
    // The host is a local, so the driver must let go of it before this test returns.
    RenderDriver::Get()->SetHost(nullptr);
    // Done here and not left to TearDown, so that the device goes while Preferences still exists.
    RenderDevice::ReleaseFrameResources();
    Preferences::Destroy();
}

}  // namespace
