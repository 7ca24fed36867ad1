/*
 * Tests options that share their values through a central store and are kept in a text file. An
 * option is a view: SetKey joins it to the entry registered under its key, or registers one and
 * reads the file, and from then on views of that key see each other's changes. Preferences tells
 * listeners and saves, while PreferencesFile holds overrides that go before the file. Services
 * turns the numbers used in the code into the names used in the file.
 */
#include "core/Services.h"
#include "core/config/BoolOption.h"
#include "core/config/ChoiceOption.h"
#include "core/config/FloatOption.h"
#include "core/config/Preferences.h"
#include "core/config/PreferencesFile.h"
#include "core/config/StringOption.h"
#include "tests/platform/Sandbox.h"

namespace {

// Nameless and Unnamed have no entry in Names, so they stand for keys the file has no name for.
constexpr uint32_t Sound = 1, Video = 2, Nameless = 3;
constexpr uint32_t Volume = 11, Mute = 12, Device = 13, Gore = 14, Unnamed = 15;
constexpr uint32_t GoreLevels = 100;

struct Names : Services {
    bool EnumValueToName(uint32_t group, uint32_t value, PString& name) const override {
        const auto found = names.find({group, value});
        if (found != names.end()) name = found->second;
        return found != names.end();
    }
    bool EnumNameToValue(uint32_t group, const PString& name, uint32_t& value) const override {
        for (const auto& [place, known] : names) {
            if (place.first == group && name == known) return value = place.second, true;
        }
        return false;
    }

    // The first number of each pair is the enumeration: one for groups, one for keys, one for the
    // choices of gore.
    const std::map<std::pair<uint32_t, uint32_t>, const char*> names = {
        {{0x4000003D, Sound}, "Sound"},     {{0x4000003D, Video}, "Video"},     {{0x4000003E, Volume}, "Volume"},
        {{0x4000003E, Mute}, "Mute"},       {{0x4000003E, Device}, "Device"},   {{0x4000003E, Gore}, "Gore"},
        {{GoreLevels, 7}, "GoreLevel_Low"}, {{GoreLevels, 8}, "GoreLevel_Fun"},
    };
};

struct Listener final : PreferenceListener, PreferenceGroupListener {
    void OnPreferencesChanged(const OptionList& options) override {
        for (const Option* option : options)
            log += std::to_string(option->Key()) + "=" + option->GetValueText().Text() + " ";
        if (whenCalled) whenCalled();
    }
    void OnGroupChanged(uint32_t group, const OptionList& options) override {
        log += "group " + std::to_string(group) + " has " + std::to_string(options.Count()) + " ";
    }
    void OnOptionAnnounced(const Option& option) override {
        log += "new " + std::to_string(option.Key()) + "=" + option.GetValueText().Text() + " ";
    }
    // Empties the log, so that a check sees just what came since the last one.
    std::string Told() { return std::exchange(log, {}); }

    std::string log;
    std::function<void()> whenCalled;
};

class PreferencesTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        Services::Install(&names);
        Preferences::Create();
        ASSERT_TRUE(Preferences::GetInstance()->SetFilePath(Path()));
    }
    void TearDown() override {
        Preferences::Destroy();
        PreferencesFile::Destroy();
        // names dies with the fixture, so the installed pointer is taken back, but only after the
        // store that uses it is gone.
        Services::Install(nullptr);
        Sandbox::TearDown();
    }
    PString Path() const { return PString(In("Preferences.ini")); }

    Names names;
};

TEST_F(PreferencesTest, SurviveLoadChangeAndSave) {
    // One entry can be read, one is no bool and one is empty. Groups and keys are found without
    // regard to case.
    WriteFile("Preferences.ini",
              "; mine\r\n[Other]\r\nKept = as it is\r\n[sound]\r\nvolume=0.25\r\nMute=maybe\r\nDevice=\r\n");
    FloatOption volume;
    BoolOption mute;
    StringOption device, unnamed;
    ChoiceOption gore;
    volume.SetKey(Sound, Volume);
    // Comes before SetKey, which reads the file: a default given first is what remains when the
    // entry is missing or makes no sense.
    mute.SetValueAndDefault(true);
    mute.SetKey(Sound, Mute);
    device.SetValueAndDefault("default");
    device.SetKey(Sound, Device);
    gore.SetEnumMapper(GoreLevels);
    gore.AddChoice(1, {0, 0, u"low"}, 7);
    gore.AddChoice(2, {0, 0, u"fun"}, 8);
    EXPECT_TRUE(gore.SelectAndDefault(1));
    gore.SetKey(Video, Gore);
    unnamed.SetKey(Nameless, Unnamed);
    EXPECT_EQ(volume.GetFloatValue(), 0.25f);
    EXPECT_TRUE(mute.GetBoolValue()) << "a text that makes no sense changes nothing";
    // An empty text is still a value and replaces the default.
    EXPECT_EQ(device.GetValueText(), "");
    EXPECT_EQ(gore.GetChoiceValue(), 1u);
    // What comes from the file or the defaults counts as saved.
    for (const Option* option : std::initializer_list<Option*>{&volume, &mute, &device, &gore, &unnamed})
        EXPECT_FALSE(Preferences::GetInstance()->FindOption(option->Key())->IsModified());

    mute.SetValue(false);
    EXPECT_TRUE(gore.Select(2));
    EXPECT_TRUE(Preferences::GetInstance()->SaveAll());
    // Known entries are rewritten where they stand, with names spelled as the file had them; the
    // comment and the foreign group stay, and the new group goes to the end. unnamed has no name
    // and is left out.
    EXPECT_EQ(Contents("Preferences.ini"),
              "; mine\r\n[Other]\r\nKept = as it is\r\n[sound]\r\nvolume=0.250000\r\nMute=0\r\nDevice=\r\n"
              "[Video]\r\nGore=GoreLevel_Fun\r\n");

    Preferences::Destroy();
    Preferences::Create();
    ASSERT_TRUE(Preferences::GetInstance()->SetFilePath(Path()));
    EXPECT_EQ(gore.GetChoiceValue(), 2u) << "the view outlives the store with its value";
    // Back to 1, so that the 2 below can only come from the file.
    EXPECT_TRUE(gore.SelectAndDefault(1));
    gore.SetKey(Video, Gore);
    EXPECT_EQ(gore.GetChoiceValue(), 2u);
    // The path is accepted as it is; the missing directory shows only when saving.
    ASSERT_TRUE(Preferences::GetInstance()->SetFilePath(PString(In("nowhere/Preferences.ini"))));
    EXPECT_FALSE(Preferences::GetInstance()->SaveAll());
}

TEST_F(PreferencesTest, ALongTextIsReadCutAndNotDestroyed) {
    const std::string path(150, 'p');
    WriteFile("Preferences.ini", "[Sound]\nDevice=" + path + "\n");
    StringOption device;
    device.SetKey(Sound, Device);
    // The option holds 99 characters. Saving it unchanged leaves the 150 in the file; only a new
    // value replaces them.
    EXPECT_EQ(device.GetValueText(), path.substr(0, 99).c_str());
    EXPECT_TRUE(Preferences::GetInstance()->SaveAll());
    EXPECT_EQ(Contents("Preferences.ini"), "[Sound]\nDevice=" + path + "\n");
    device.SetValue("short");
    EXPECT_TRUE(Preferences::GetInstance()->SaveAll());
    EXPECT_EQ(Contents("Preferences.ini"), "[Sound]\nDevice=short\n");
}

TEST_F(PreferencesTest, ViewsShareTheRegisteredOption) {
    Preferences& preferences = *Preferences::GetInstance();
    BoolOption first;
    first.SetKey(Sound, Mute);
    {
        BoolOption second;
        second.SetValueAndDefault(true);
        second.SetKey(Sound, Mute);
        EXPECT_FALSE(second.GetValue()) << "the registered value holds";
        // Goes to the shared option and so outlives this view.
        second.SetValue(true);
    }
    EXPECT_TRUE(first.GetValue());

    Listener listener;
    EXPECT_TRUE(preferences.AddKeyListener(Mute, &listener));
    BoolOption replacing;
    replacing.SetHelp(5);
    // Puts its own option in the place of the registered one; first moves over to it and takes its
    // value, false.
    replacing.SetKeyReplacing(Sound, Mute);
    EXPECT_EQ(listener.Told(), "new 12=0 ");
    EXPECT_FALSE(first.GetValue());
    EXPECT_EQ(preferences.FindOption(Mute)->GetHelpToken(), 5u);

    StringOption otherType;
    // A text view cannot share a bool, so this one keeps a value of its own.
    otherType.SetKey(Sound, Mute);
    otherType.SetValue("x");
    EXPECT_EQ(otherType.GetValueText(), "x");
    first.SetValue(true);
    // Parts the views: both keep the last shared value, true, and no longer see each other's
    // changes.
    EXPECT_TRUE(preferences.UnregisterOption(Mute));
    EXPECT_TRUE(replacing.GetValue());
    replacing.SetValue(false);
    EXPECT_TRUE(first.GetValue());
}

TEST_F(PreferencesTest, PreviewCommitAndRevertDiffer) {
    Preferences& preferences = *Preferences::GetInstance();
    FloatOption volume, quiet;
    BoolOption mute;
    volume.SetKey(Sound, Volume);
    mute.SetKey(Sound, Mute);
    quiet.SetKey(Sound, Unnamed);  // nobody listens
    Listener listener;
    EXPECT_TRUE(preferences.AddKeyListener(Volume, &listener));
    EXPECT_TRUE(preferences.AddKeyListener(Mute, &listener));
    const auto change = [&] {
        volume.SetValue(0.75f);
        quiet.SetValue(0.75f);
    };

    change();
    preferences.PreviewGroup(Video);
    EXPECT_EQ(listener.Told(), "");
    preferences.PreviewGroup(Sound);
    // mute has not changed and is not told. A preview leaves the new value open to a revert.
    EXPECT_EQ(listener.Told(), "11=0.750000 ");
    EXPECT_TRUE(volume.IsModified());
    preferences.RevertGroup(Sound);
    // A revert tells mute as well, though it had not changed.
    EXPECT_EQ(listener.Told(), "11=0.500000 12=0 ");
    EXPECT_EQ(volume.GetValue(), 0.5f);
    // Commit and revert pass over an option that has no listener.
    EXPECT_EQ(quiet.GetValue(), 0.75f);

    change();
    // Runs during the revert below as well. The nested commits take effect without another call to
    // the listener: mute still has its 1 after the revert.
    listener.whenCalled = [&] {
        mute.SetValue(true);
        preferences.CommitGroup(Sound);
        preferences.CommitOption(mute);
    };
    preferences.CommitGroup(Sound);
    EXPECT_EQ(listener.Told(), "11=0.750000 ") << "a listener is not called from within itself";
    preferences.RevertGroup(Sound);
    EXPECT_EQ(listener.Told(), "11=0.750000 12=1 ");
    EXPECT_TRUE(preferences.FindOption(Unnamed)->IsModified());
    // Unlike a commit, this reaches options without a listener.
    preferences.MarkGroupSaved(Sound);
    EXPECT_FALSE(preferences.FindOption(Unnamed)->IsModified());
}

TEST_F(PreferencesTest, GroupsHaveListenersToo) {
    Preferences& preferences = *Preferences::GetInstance();
    Listener listener, other;
    BoolOption mute;
    // Adding tells the listener at once how things stand, which is the first "group 1 has 0" in
    // the log.
    EXPECT_TRUE(preferences.AddGroupListener(Sound, &listener));
    EXPECT_FALSE(preferences.AddGroupListener(Sound, &other));
    EXPECT_FALSE(preferences.AddGroupListener(Sound, nullptr));
    EXPECT_FALSE(preferences.AddKeyListener(0, &listener));
    mute.SetKey(Sound, Mute);
    preferences.AnnounceOption(mute);
    EXPECT_TRUE(preferences.UnregisterOption(Mute));
    EXPECT_FALSE(preferences.UnregisterOption(Mute));
    EXPECT_EQ(listener.Told(), "group 1 has 0 group 1 has 1 new 12=0 group 1 has 0 ");
}

TEST_F(PreferencesTest, OverridesGoBeforeTheFile) {
    WriteFile("Preferences.ini", "[Sound]\nVolume=12\nMute=12x\nDevice=\n");
    ASSERT_TRUE(PreferencesFile::Create(Path()));
    EXPECT_FALSE(PreferencesFile::Create(Path()));
    PreferencesFile& file = *PreferencesFile::GetInstance();
    uint32_t value = 0;
    PString text;
    EXPECT_TRUE(file.GetUInt(Sound, Volume, value));
    EXPECT_EQ(value, 12u);
    // 12x is no number but still a text, while the empty Device below counts as missing.
    EXPECT_FALSE(file.GetUInt(Sound, Mute, value));
    EXPECT_TRUE(file.GetString(Sound, Mute, text));
    EXPECT_FALSE(file.GetString(Sound, Device, text));
    EXPECT_FALSE(file.GetString(Nameless, Mute, text));
    file.SetOverrideUInt(Sound, Volume, 4294967295u);
    // Overrides work even for a group without a name, and true is read back as 1.
    file.SetOverrideBool(Nameless, Mute, true);
    EXPECT_TRUE(file.GetUInt(Sound, Volume, value));
    EXPECT_EQ(value, 4294967295u);
    EXPECT_TRUE(file.GetUInt(Nameless, Mute, value));
    EXPECT_EQ(value, 1u);
}

TEST_F(PreferencesTest, AnOverrideHoldsForThisRunOnly) {
    WriteFile("Preferences.ini", "[Sound]\nVolume=0.25\n");
    ASSERT_TRUE(PreferencesFile::Create(Path()));
    // Comes before SetKey, which is when the option picks it up.
    PreferencesFile::GetInstance()->SetOverride(Sound, Volume, "0.5");
    FloatOption volume;
    volume.SetKey(Sound, Volume);
    EXPECT_EQ(volume.GetValue(), 0.5f);
    // The value came from the override and was not changed since, so the file keeps its own.
    EXPECT_TRUE(Preferences::GetInstance()->SaveAll());
    EXPECT_EQ(Contents("Preferences.ini"), "[Sound]\nVolume=0.25\n");
    volume.SetValue(0.75f);
    EXPECT_TRUE(Preferences::GetInstance()->SaveAll());
    EXPECT_EQ(Contents("Preferences.ini"), "[Sound]\nVolume=0.750000\n") << "the player has changed it";
}

// The sizes of a picture depend on the screen, and what may be seen on the language.
TEST_F(PreferencesTest, AChoiceThatIsMissingTodayIsNotForgotten) {
    for (const std::string chosen : {"GoreLevel_Fun", "9"}) {
        // A new store, or the option registered in the first round would be found again and its
        // value would hold instead of the file's.
        Preferences::Destroy();
        Preferences::Create();
        ASSERT_TRUE(Preferences::GetInstance()->SetFilePath(Path()));
        WriteFile("Preferences.ini", "[Video]\nGore=" + chosen + "\n");
        ChoiceOption gore;
        gore.SetEnumMapper(GoreLevels);
        gore.AddChoice(1, {0, 0, u"low"}, 7);
        // This choice has no enumeration value, so it is saved as its own number, 2.
        gore.AddChoiceText(2, {0, 0, u"other"});
        EXPECT_TRUE(gore.SelectAndDefault(1));
        gore.SetKey(Video, Gore);
        // Neither text is on offer now, so the default shows while the file keeps what it had.
        EXPECT_EQ(gore.GetValue(), 1u);
        const auto save = [this] {
            EXPECT_TRUE(Preferences::GetInstance()->SaveAll());
            return Contents("Preferences.ini");
        };
        EXPECT_EQ(save(), "[Video]\nGore=" + chosen + "\n");
        EXPECT_TRUE(gore.Select(2));
        EXPECT_EQ(save(), "[Video]\nGore=2\n");
        EXPECT_TRUE(gore.Select(1));
        EXPECT_EQ(save(), "[Video]\nGore=GoreLevel_Low\n") << "the same value again, but now it was chosen";
    }
}

TEST(Option, TakesOnlyTextsOfItsKind) {
    // No store is needed: an option without a key works by itself.
    FloatOption volume;
    EXPECT_TRUE(volume.SetValueFromText("2.0")) << "the range binds nobody";
    EXPECT_FALSE(volume.SetValueFromText("loud"));
    EXPECT_EQ(volume.GetValue(), 2.0f);
    EXPECT_FALSE(volume.SetRange(1, 0));
    BoolOption mute;
    EXPECT_TRUE(mute.SetValueFromText("1"));
    EXPECT_FALSE(mute.SetValueFromText("true"));
    EXPECT_TRUE(mute.GetValue());

    ChoiceOption size;
    size.AddChoiceText(5, {0, 0, u"five"});
    EXPECT_TRUE(size.SetDefaultFromText("5"));
    EXPECT_FALSE(size.SetValueFromText("6"));
    EXPECT_FALSE(size.SetValueFromText("five")) << "without an enumeration there are only numbers";
    EXPECT_EQ(size.GetValueText(), "5");

    StringOption name;
    name.SetValue("Main.keymap");
    name.MarkSaved();
    // A text that differs only in case is no change.
    name.SetValue("main.KEYMAP");
    EXPECT_FALSE(name.IsModified());
    const auto clone = name.Clone();
    EXPECT_EQ(clone->Compare(name), 0u);
    clone->SetHelp(1);
    EXPECT_EQ(clone->Compare(name), 1u);
    EXPECT_FALSE(clone->CopyFrom(mute));
    // An option cannot be its own target.
    EXPECT_FALSE(name.BindTarget(&name));
}

}  // namespace
