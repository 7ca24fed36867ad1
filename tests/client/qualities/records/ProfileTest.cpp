// How a character is played, as bytes of all ages and as a text.

#include <gmock/gmock.h>

#include "client/qualities/records/GameplayOptionsProfile.h"
#include "tests/platform/Sandbox.h"
#include "tests/support/Records.h"

namespace {

// Takes a gameplay profile through its two outer forms, packed bytes and an options document on
// disk. Add and AddTable put together by hand the bytes of earlier layouts, which Read must bring
// up to format 6; Presence picks out the leading word that tells which parts the bytes hold.
// Changed profiles are packed or saved and taken into a second profile, and equal bytes then stand
// for equal profiles. Sandbox provides the place for the files.
class ProfileTest : public Sandbox {
protected:
    // Appends the value as it lies in memory, so its type decides the width. A plain 0x1C0 would
    // be an int of 4 bytes, which is why callers name uint64_t for the presence word.
    template <class Value>
    static void Add(Bytes& bytes, Value value) {
        const auto* const start = reinterpret_cast<const uint8_t*>(&value);
        bytes.insert(bytes.end(), start, start + sizeof(value));
    }
    // A table of one entry in 47 buckets.
    static void AddTable(Bytes& bytes, uint32_t key, uint32_t value) {
        for (const uint32_t word : {0x02000001u, key, value})
            Add(bytes, word);
    }
    static uint64_t Presence(const Bytes& bytes) {
        uint64_t word = 0;
        std::memcpy(&word, bytes.data(), sizeof(word));
        return word;
    }

    GameplayOptionsProfile profile;
};

TEST_F(ProfileTest, LosesNothingOnItsWay) {
    EXPECT_EQ(Presence(Packed(profile)), 0x27C0u);
    EXPECT_EQ(profile.FormatVersion(), 6u);
    ExpectSound(profile, "a fresh profile");

    // What an upgrade of older profiles sets is the player's to change.
    profile.SetChannelColor(0x100, 3);
    profile.SetChannelPopup(0x100, false);
    profile.ClearFilterBits(1, 0x100);
    profile.SetWindowOpacity(2, 0.5f);
    profile.SetWindowChannel(1, 0x20);
    profile.SetAlias(u"/l", u"say the Lantern is dark");
    profile.SetAlias(u"/L", u"another one");
    profile.SetOptionWord(7);
    profile.shortcutPage = profile.radarKinds = 5;
    profile.damageTextRange = 20;
    UISaveLocations places;
    places.Set(1, 2, {});
    profile.SetSaveLocations(places);
    EXPECT_TRUE(profile.ResetShortcuts(2));
    // The argument is a count: too large a one is refused, and after the reset to 3 the index 2
    // exists while 3 does not.
    EXPECT_FALSE(profile.ResetShortcuts(0xFFFFFFFF));
    EXPECT_TRUE(profile.ResetShortcuts(3));
    const Bytes bytes = Packed(profile);
    // The changes above add the bits 0x183F to the fresh 0x27C0, so all 14 low bits are set and
    // each of these parts is in the bytes read back below.
    EXPECT_EQ(Presence(bytes), 0x3FFFu);
    ExpectSound(profile, "a changed profile");

    GameplayOptionsProfile read;
    EXPECT_TRUE(Read(read, bytes));
    EXPECT_EQ(read.GetChannelColor(0x100), 3u);
    EXPECT_FALSE(read.GetChannelPopup(0x100));
    EXPECT_EQ(read.GetFilterMask(1), 0x0060007Fu);
    wpstring text;
    EXPECT_TRUE(read.GetAlias(u"/L", text));
    EXPECT_EQ(text, u"another one");
    ShortcutInfo shortcut;
    EXPECT_TRUE(read.GetShortcut(2, shortcut));
    EXPECT_FALSE(read.GetShortcut(3, shortcut));
    EXPECT_EQ(Packed(GameplayOptionsProfile(read)), bytes);
}

TEST_F(ProfileTest, ReadsOldOnes) {
    // The first layout ends with the flags.
    Bytes bytes;
    Add<uint64_t>(bytes, 0x1C0);
    AddTable(bytes, 1, 0x3);
    Add<uint32_t>(bytes, 0x4);
    EXPECT_TRUE(Read(profile, bytes));
    EXPECT_EQ(profile.FormatVersion(), 6u);
    EXPECT_TRUE(profile.HasFlag(GameplayOptionsProfile::VersionMarker));
    EXPECT_TRUE(profile.HasFlag(0x4));
    // The bytes gave 0x3 for key 1 and nothing for key 2: the upgrade adds 0x100 to the first and
    // makes the second 0x80000.
    EXPECT_EQ(profile.GetFilterMask(1), 0x103u);
    EXPECT_EQ(profile.GetFilterMask(2), 0x80000u);
    EXPECT_EQ(profile.GetChannelColor(0x100), 9u);
    EXPECT_TRUE(profile.GetChannelPopup(0x100));

    // Version 1 knows colours and sizes, whatever else its word tells of.
    for (const uint32_t version : {1u, 2u, 3u, 5u}) {
        bytes.clear();
        Add<uint64_t>(bytes, 0x27C0);
        AddTable(bytes, 1, 0x3);
        Add(bytes, 0x80000000u);
        Add(bytes, version);
        AddTable(bytes, 0x100, 2);
        AddTable(bytes, 0x100, 1);
        if (version >= 2) AddTable(bytes, 0x100, 0);
        EXPECT_TRUE(Read(profile, bytes));
        // Version 1 gives 0x80103, versions 2 and 3 give 0x103, and version 5 keeps the plain 0x3.
        EXPECT_EQ(profile.GetFilterMask(1), (version < 2 ? 0x80000u : 0) | (version < 4 ? 0x100u : 0) | 0x3u)
            << version;
        EXPECT_EQ(profile.GetChannelColor(0x100), version < 3 ? 9u : 2u) << version;
        EXPECT_EQ(profile.GetChannelFontSize(0x100), 1u);
        EXPECT_EQ(profile.GetChannelPopup(0x100), version < 4) << version;
        EXPECT_EQ(profile.GetKeyedValue16(2), 0x80000u);
        EXPECT_FALSE(Read(profile, Bytes(bytes.begin(), bytes.end() - 1)));
    }
}

TEST_F(ProfileTest, AnswersForWhatIsMissing) {
    EXPECT_EQ(profile.GetKeyedValue16(9), 16u);
    // Clearing bits for an unknown key must not create an entry; the packed bytes below would show
    // one.
    profile.ClearFilterBits(9, 1);
    EXPECT_EQ(Packed(profile), Packed(GameplayOptionsProfile()));
    EXPECT_FALSE(profile.SetFlag(false, 0x80000000));
    EXPECT_TRUE(profile.HasFlag(0x80000000));
    EXPECT_TRUE(profile.SetFlag(false, 0x80000001));
    EXPECT_FALSE(profile.HasFlag(0x80000001));
    EXPECT_FALSE(profile.HasFlag(0));
    EXPECT_FALSE(profile.RemoveAlias(u"/l"));
    profile.SetAlias(u"/l", u"look");
    EXPECT_EQ(profile.ListAliases(), u"alias [/l] == [look]\n");
    EXPECT_TRUE(profile.RemoveAlias(u"/l"));
}

TEST_F(ProfileTest, CanBeEdited) {
    const wpstring path = PString(In("options.txt")).ToWide();
    // Quotes and brackets belong to the syntax of the document itself, yet have to come back as
    // part of the text.
    profile.SetAlias(u"/l", u"say \"dark\" [again]");
    profile.SetAlias(u"/\u00FC", u"");
    // The written-out <0142> names the same code as the letter in the key, but must come back as
    // these six characters.
    profile.SetAlias(u"/\u0142", u"/say <0142> \uCE74");  // letters that the code page lacks
    profile.SetFlag(true, GameplayOptionsProfile::OtherDamageTexts);
    profile.damageTextRange = 12.5f;
    EXPECT_EQ(profile.Save(path), ProfileResult::Success);
    EXPECT_THAT(Contents("options.txt"), testing::HasSubstr("GAMEPLAY OPTIONS"));

    GameplayOptionsProfile read;
    read.SetFlag(true, GameplayOptionsProfile::AllDamageTexts);
    EXPECT_EQ(read.Load(path), ProfileResult::Success);
    EXPECT_EQ(Packed(read), Packed(profile));
    profile.damageTextRange = std::numeric_limits<float>::infinity();  // which documents cannot tell
    EXPECT_EQ(profile.Save(path), ProfileResult::Success);
    EXPECT_EQ(read.Load(path), ProfileResult::Success);
    EXPECT_EQ(read.damageTextRange, -1);

    // Empty text is told apart as NoNode, while a text with another root is a BadDocument. The
    // root name also matches in small letters, and AutoTarget may stand without a value.
    const struct {
        const char* text;
        ProfileResult result;
    } cases[] = {
        {"", ProfileResult::NoNode},
        {"OTHER", ProfileResult::BadDocument},
        {"\"gameplay options\" [ ConfirmationSettings [ 1 ] AutoTarget ]", ProfileResult::Success},
        {"\"GAMEPLAY OPTIONS\" [ Colours ]", ProfileResult::BadDocument},
        {"\"GAMEPLAY OPTIONS\" [ Aliases [ \"/l\" ] ]", ProfileResult::BadDocument},
        {"\"GAMEPLAY OPTIONS\" [ DamageText [ Range [ far ] ] ]", ProfileResult::BadDocument},
        {"\"GAMEPLAY OPTIONS\" [ DamageText [ Some [ true ] ] ]", ProfileResult::BadDocument},
        {"\"GAMEPLAY OPTIONS\" [", ProfileResult::BadDocument},
    };
    for (const auto& each : cases) {
        WriteFile("options.txt", each.text);
        EXPECT_EQ(read.Load(path), each.result) << each.text;
    }
    EXPECT_EQ(read.Load({}), ProfileResult::NoPath);
    EXPECT_EQ(read.Save({}), ProfileResult::NoPath);
    // A file that is not there is reported like an unreadable document, and Save does not create
    // folders on its way.
    EXPECT_EQ(read.Load(PString(In("nowhere")).ToWide()), ProfileResult::BadDocument);
    EXPECT_EQ(read.Save(PString(In("nowhere/options.txt")).ToWide()), ProfileResult::NotWritten);
}

}  // namespace
