/*
 * Follows key maps from text to key press: the table of input names and codes, the parsing and
 * saving of a map, its packed form, and the layers that decide what a key does. The KeyMapTest
 * cases share one document and one map. Parse fills both and sets isChanged, while Written prints
 * the document, not the map, so WriteDocument has to run first for a change in the map to show.
 * The InputStage case loads maps from the data and from the player's files and tells by simulated
 * presses which one answers.
 */
#include "client/input/KeyMap.h"
#include "client/input/KeyMapLayers.h"
#include "client/input/PlayerKeyMaps.h"
#include "core/config/Preferences.h"
#include "core/document/PFileParser.h"
#include "tests/client/input/InputStage.h"

namespace {

using testing::ElementsAre;

TEST(InputCodes, NamesAndNumbersAreThePublishedOnes) {
    const struct {
        const char* name;
        uint32_t code;
    } names[] = {{"DIKEYBOARD_ESCAPE", 0x81000401},
                 {"DIKEYBOARD_R", 0x81000413},
                 {"DIKEYBOARD_YEN", 0x8100047D},
                 {"DIKEYBOARD_RCONTROL", 0x8100049D},
                 {"DIKEYBOARD_END", 0x810004CF},
                 {"DIKEYBOARD_MEDIASELECT", 0x810004ED},
                 {"DIMOUSE_WHEEL", 0x82000308},
                 {"DIMOUSE_BUTTON7", 0x82000413},
                 {"DIMOUSE_SCROLL_DOWN", 0xFF004705},
                 {"DIAXIS_ANY_C_1", 0xFF04C201},
                 {"DIBUTTON_TPS_DEVICE", 0x0A0044FE},
                 {"DIHATSWITCH_TPS_GLANCE", 0x0A004601},
                 {"dikeyboard_r", 0},
                 {"DIKEYBOARD_BACK", 0},
                 {"DIKEYBOARD_", 0}};
    // One row checks both directions. The last three show that an unknown name gives 0, that case
    // matters, and that 0 in turn has no name.
    for (const auto& [name, code] : names) {
        EXPECT_EQ(InputCodeByName(name), code) << name;
        EXPECT_EQ(InputNameByCode(code), code ? name : "");
    }
    int count = 0;
    for (uint32_t code = 0x81000400; code < 0x81000500; code++)
        count += !InputNameByCode(code).IsEmpty();
    EXPECT_EQ(count, 138);
    EXPECT_EQ(InputNameByCode(0x8100040E), "") << "backspace has none";
    EXPECT_EQ(InputCodeOf(platform::DeviceKind::Mouse, 12, true), input_code::MouseButton + 1);
    EXPECT_EQ(InputCodeOf(platform::DeviceKind::Mouse, 15, false), 15u);
}

class KeyMapTest : public DataStage {
protected:
    bool Parse(const char* text, std::span<const KeyMapDefault> defaults = {}) {
        EXPECT_TRUE(PFileParser().ParseString(document, text));
        return keyMap.Parse(document, *FetchActionNames(), isChanged, defaults);
    }
    PString Written() {
        PString text;
        PFileParser().WriteToString(document, text);
        return text;
    }

    PFileNode document;
    KeyMap keyMap;
    bool isChanged = false;
};

TEST_F(KeyMapTest, SaysWhatIsWrongWithADocument) {
    const struct {
        const char* text;
        const char* message;
    } cases[] = {{"name [ Mine ]", "ERROR - must have at least 2 parts"},
                 {"preproc_header [ 3 ] VERSION [ 1 ]", "ERROR - must have at least 2 parts"},
                 {"VERSION [ new ] [ Mine ] [ 1 ]", "ERROR - invalid version info \"new\""},
                 {"[ Mine ] [ 1 2 3 4 5 6 7 8 9 10 ]", "ERROR - GUID must have 11 parts"},
                 {"[ Mine ] [ 1 2 3 4 5 6 7 8 9 10 x ]", "ERROR - invalid GUID part \"x\""}};
    for (const auto& [text, message] : cases) {
        EXPECT_FALSE(Parse(text)) << text;
        ASSERT_TRUE(document.Diagnostics());
        EXPECT_THAT(document.Diagnostics()->messages.back().Text(), testing::HasSubstr(message));
    }
}

TEST_F(KeyMapTest, SavingKeepsWhatItDoesNotKnow) {
    // One of these defaults finds a free key. 0x81000413 is R, which the text does not use, so
    // REPLY_KEY becomes the second mapping. 0x81000411 is W, which FORWARD already holds, so WAVE
    // is left out.
    constexpr KeyMapDefault defaults[] = {{1, 0x81000413, "REPLY_KEY"}, {1, 0x81000411, "WAVE"}};
    ASSERT_TRUE(
        Parse("PREPROC_HEADER [ 3 ]\n[ Mine ] [ 0x10 2 010 4 5 6 7 8 9 10 11 ]\n"
              "# runs\n[ FORWARD DIKEYBOARD_W ]\n"
              "[ JUMP DIKEYBOARD_W ]\n"
              "# of a later version\n[ FLY DIKEYBOARD_F ]\n[ BOW DIKEYBOARD_WHATEVER ]\n",
              defaults));
    EXPECT_TRUE(isChanged);
    // The parts are read with the prefixes of C numbers: 0x10 is 16, and 010 is octal, hence 8.
    EXPECT_EQ(keyMap.GetGuid(), (KeyMap::Guid{16, 2, 8, {4, 5, 6, 7, 8, 9, 10, 11}}));
    // FORWARD on W and the default on R remain. JUMP repeats a key, FLY is no known action and BOW
    // names no known key, so they give no mapping.
    ASSERT_EQ(keyMap.Mappings().Count(), 2u);
    EXPECT_EQ(keyMap.Mappings()[0].action, action::Forward) << "the first binding of a key counts";
    EXPECT_EQ(keyMap.Mappings()[1].action, action::Talk) << "W is taken";

    keyMap.SetName("Ours");
    keyMap.WriteDocument(document, *FetchActionNames());
    const PString written = Written();
    for (const char* kept :
         {"PREPROC_HEADER", "VERSION [ 1 ]", "Ours", "# runs", "DIKEYBOARD_W", "# of a later version",
          "FLY DIKEYBOARD_F", "BOW DIKEYBOARD_WHATEVER", "REPLY_KEY DIKEYBOARD_R"}) {
        EXPECT_THAT(written.Text(), testing::HasSubstr(kept));
    }
    EXPECT_THAT(written.Text(), testing::Not(testing::HasSubstr("JUMP")));
    // isChanged is still true from the first Parse and nothing here clears it, so the second Parse
    // has to set it to false.
    ASSERT_TRUE(Parse(written.Text(), defaults));
    EXPECT_FALSE(isChanged) << "defaults are added once";
    EXPECT_EQ(keyMap.Mappings().Count(), 2u);
}

TEST_F(KeyMapTest, PacksAndCopies) {
    ASSERT_TRUE(Parse("[ Mine ] [ 1 2 3 4 5 6 7 8 9 10 11 ] [ FORWARD DIKEYBOARD_W ]"));
    std::vector<uint8_t> bytes(keyMap.GetPackSize());
    keyMap.Pack(bytes);
    KeyMap read, copy;
    ASSERT_TRUE(read.UnPack(bytes));
    ASSERT_TRUE(read.CopyTo(copy));
    EXPECT_EQ(copy.GetName(), "Mine");
    EXPECT_EQ(copy.GetGuid(), keyMap.GetGuid());
    ASSERT_EQ(copy.Mappings().Count(), 1u);
    EXPECT_EQ(copy.Mappings()[0].actionName, "FORWARD");
    // Prefixes up to five bytes short of the whole must be refused. Written as a sum, the
    // condition cannot wrap below zero as a subtraction from the size could.
    for (size_t length = 0; length + 4 < bytes.size(); length++)
        EXPECT_FALSE(read.UnPack(std::span(bytes).first(length)));
}

TEST_F(KeyMapTest, AnActionsKeysAreListedInItsOrder) {
    // W, G, A is neither alphabetical nor the order of the key codes, so a sorted list would be
    // noticed.
    ASSERT_TRUE(
        Parse("[ Mine ] [ 1 2 3 4 5 6 7 8 9 10 11 ]\n"
              "[ FORWARD DIKEYBOARD_W ] [ FORWARD DIKEYBOARD_G ] [ FORWARD DIKEYBOARD_A ]"));
    KeyMapLayers layers;
    layers.InstallKeyMap(keyMap, 0);
    DynArray<KeyBinding> keys;
    ASSERT_EQ(layers.GetBindings(action::Forward, keys), 3u);
    for (uint32_t i = 0; i < keys.Count(); i++)
        EXPECT_EQ(keys[i].inputCode, keyMap.Mappings()[i].inputCode) << i;
}

TEST_F(InputStage, ThePlayersFilesGoBeforeTheData) {
    PutKeyMap(MainKeys, {{"DIKEYBOARD_A", action::Forward}});
    PutKeyMap(ShiftKeys, {{"DIKEYBOARD_A", action::Wave}});
    PutKeyMap(ControlKeys, {{"DIKEYBOARD_A", action::Bow}});
    // Gives the first action heard, or 0 if there is none. The modifier is already released when
    // Frame runs, so its state at the moment A goes down is what counts.
    const auto press = [this](const char* modifier) {
        heard = {};
        if (modifier) Key(modifier, true);
        Key("DIKEYBOARD_A", true);
        Key("DIKEYBOARD_A", false);
        if (modifier) Key(modifier, false);
        Frame();
        return heard.actions.empty() ? 0 : heard.actions[0].first;
    };
    ASSERT_TRUE(LoadKeyMaps());
    EXPECT_EQ(press(nullptr), action::Forward);
    EXPECT_EQ(press("DIKEYBOARD_RSHIFT"), action::Wave);
    EXPECT_EQ(press("DIKEYBOARD_RCONTROL"), action::Bow);

    Preferences::Create();
    ASSERT_TRUE(platform::SetCurrentFolder(In("run")));
    WriteFile("run/Main.keymap", "# mine\n[ Mine ] [ 1 2 3 4 5 6 7 8 9 10 11 ] [ JUMP DIKEYBOARD_A ]");
    WriteFile("run/Shift.keymap", "nothing");
    ASSERT_TRUE(LoadKeyMaps());
    EXPECT_EQ(press(nullptr), action::Jump);
    EXPECT_EQ(press("DIKEYBOARD_RSHIFT"), action::Wave) << "the data stand in for a bad file";
    // The player's map lacked the default for REPLY_KEY, so loading has written the file again
    // with it, and his comment is still there.
    EXPECT_THAT(Contents("run/Main.keymap"),
                testing::AllOf(testing::HasSubstr("# mine"), testing::HasSubstr("REPLY_KEY")));
    // The second load has put its three layers in place of the first three. Popping them uncovers
    // one more layer, which does not bind A; the fourth pop takes that one, and the fifth finds
    // nothing.
    for (int i = 0; i < 3; i++)
        EXPECT_TRUE(manager.PopKeyMapLayer());
    EXPECT_EQ(press(nullptr), 0u) << "the earlier maps are gone";
    EXPECT_TRUE(manager.PopKeyMapLayer());
    EXPECT_FALSE(manager.PopKeyMapLayer());
    ASSERT_TRUE(platform::SetCurrentFolder("/"));
    Preferences::Destroy();
}

}  // namespace
