// The presets of the picture's quality, from what the player chooses to the file that the next start reads.

#include "client/data/ClientDatabase.h"
#include "client/render/GraphicsOptions.h"
#include "client/render/RenderDevice.h"
#include "client/render/RenderDriver.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "core/config/PreferencesFile.h"
#include "tests/platform/Sandbox.h"

namespace {

using namespace graphics_options;

// Applies the presets of picture quality and checks that they are recognised, stored and found
// again by the next start. Start and End set up and take down the preferences and the device
// around one file in the sandbox, so calling End and then Start plays a restart. The host counts
// how often the landscape is rebuilt, and a callback counts device changes. Preset 0 stands for
// none.
struct Host final : RenderHost {
    void RebuildLandscape() override { landscapes++; }
    int landscapes = 0;
};

class QualityTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", SAMPLE_DATA);
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true));
        Start();
    }
    void TearDown() override {
        End();
        Sandbox::TearDown();
    }

    void Start() {
        Preferences::Create();
        ASSERT_TRUE(Preferences::GetInstance()->SetFilePath(In("Preferences.ini").c_str()));
        ASSERT_TRUE(PreferencesFile::Create(In("Preferences.ini").c_str()));
        ASSERT_TRUE(RenderDriver::Create({}));
        RenderDriver::Get()->SetHost(&host);
        ASSERT_TRUE(RenderDevice::Create({.width = 64, .height = 48}, {}));
        // Making the device may already touch the counters. They start from zero here, so that
        // only the test's own changes count.
        host.landscapes = 0;
        released = 0;
        RenderDevice::AddDeviceChangeCallback(Count);
    }
    static void End() {
        RenderDevice::RemoveDeviceChangeCallback(Count);
        RenderDevice::ReleaseFrameResources();
        PreferencesFile::Destroy();
        Preferences::Destroy();
    }
    static void Count() { released++; }

    static Option& Get(const OptionRow& row) { return *Preferences::GetInstance()->FindOption(row.key); }
    static uint32_t Stored() { return PreferencesFile::GetInstance()->ReadUInt(OptionNamed("OverallGraphicsQuality")); }

    ClientDatabase database;
    Host host;
    // Static because the device takes a plain function as callback, which knows no fixture.
    static inline int released = 0;
};

TEST_F(QualityTest, PresetsRebuildWhatTheyTouchAndAreRecognised) {
    EXPECT_EQ(FindPreset(), 0u) << "the defaults are none";
    for (uint32_t preset = 1; preset <= Presets; preset++) {
        ApplyPreset(preset);
        EXPECT_EQ(FindPreset(), preset);
        EXPECT_EQ(Stored(), preset);
        // The count runs on through the loop: after preset 3 it is 3, so each preset rebuilds the
        // landscape exactly once.
        EXPECT_EQ(host.landscapes, static_cast<int>(preset));
    }
    EXPECT_GT(released, 0) << "textures of another detail are loaded anew";

    ApplyPreset(3);
    // This option is no part of a preset, so the third is still recognised. The filtering below is
    // part of one, and changing it stores 0.
    ASSERT_TRUE(Get(OptionNamed("AdaptiveDegradeBias")).SetValueFromText("0.25"));
    EXPECT_EQ(FindPreset(), 3u);
    ASSERT_TRUE(Get(OptionNamed("AnisotropicFiltering")).SetValueFromText("1"));
    Preferences::GetInstance()->PreviewGroup(static_cast<uint32_t>(OptionGroup::Graphics));
    EXPECT_EQ(Stored(), 0u);
}

TEST_F(QualityTest, QualitySurvivesARestart) {
    ApplyPreset(5);
    // Only the preset's number is in the file then, and the next start must derive the single
    // options from it.
    End();  // without saving the options themselves
    Start();
    EXPECT_EQ(FindPreset(), 5u);
    // What the preset brought back counts as settled, not as a change waiting to be committed.
    EXPECT_FALSE(Get(OptionNamed("TextureDetail")).IsModified());

    ASSERT_TRUE(Get(OptionNamed("LightCoronas")).SetValueFromText("0"));
    Preferences::GetInstance()->CommitGroup(static_cast<uint32_t>(OptionGroup::Graphics));
    ASSERT_TRUE(Preferences::GetInstance()->SaveAll());
    End();
    Start();
    // One option differs now, so no preset fits, while the texture detail is still that of the
    // fifth.
    EXPECT_EQ(FindPreset(), 0u);
    EXPECT_FALSE(Get(OptionNamed("LightCoronas")).GetBoolValue());
    EXPECT_EQ(Get(OptionNamed("TextureDetail")).GetChoiceValue(), 4u);
}

}  // namespace
