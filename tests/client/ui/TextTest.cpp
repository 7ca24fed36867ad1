// Texts on the screen, and what a player writes.

#include <gmock/gmock.h>

#include "client/ui/elements/UIText.h"
#include "core/ids/Actions.h"
#include "core/ids/Fonts.h"
#include "core/ids/Maps.h"
#include "platform/win/Keys.h"
#include "tests/client/ui/Interface.h"
#include "tests/client/ui/TextFont.h"

using testing::ElementsAre;

namespace {

namespace key = platform::key;

constexpr DataID FirstFont = 0x42000001, SecondFont = 0x42000002, EastFont = 0x42000003;

// Gives the tests three fonts that their heights tell apart: 10, 20 and 15. FirstFont is the one
// for ordinary text and EastFont a fallback; SecondFont is mapped to nothing, so a test has to ask
// for it by its id.
class TextTest : public InterfaceTest {
protected:
    void SetUp() override {
        InterfaceTest::SetUp();
        database.Put(FirstFont, *MakeTextFont(10));
        database.Put(SecondFont, *MakeTextFont(20));
        database.Put(EastFont, *MakeTextFont(15, u"\u65E5\u672C"));
        database.Map(font::Text, id_map::Fonts, FirstFont);
        database.Map(font::SecondFallback, id_map::Fonts, EastFont);
    }

    // At (100, 100) on the screen.
    UIText& ShowText(int32_t width, int32_t height, std::initializer_list<const char*> properties = {}) {
        // The box holds edges, not sizes. The switches are set in the description, before Show
        // makes the element.
        UIElementDesc& description = Add("text", "text", {100, 100, 100 + width, 100 + height});
        for (const char* each : properties)
            Set(description, UIName(each), Kind::Bool);
        return *Show("text").AsText();
    }
    static void Type(UIText& text, std::u16string_view typed) {
        for (const char16_t each : typed)
            text.OnTextInput(each, 0);
    }
    // This would hide the Press of the base, which the mouse tests need, so the using below brings
    // that one back.
    static void Press(UIText& text, std::initializer_list<uint32_t> keys) {
        for (const uint32_t each : keys)
            text.OnTextInput(0, static_cast<uint16_t>(each));
    }
    using InterfaceTest::Press;
    // From the text's corner.
    uint32_t PixelAt(int32_t x, int32_t y) {
        // The picture is as old as the last drawing, so tests let time pass before they look.
        Surface& picture = *Find("text").GetRootLayer()->Picture();
        RGBAColor color;
        EXPECT_TRUE(SurfaceRect(picture).GetPixel(x, y, color));
        return color.ToARGB();
    }
};

// A text whose table is still on its way keeps later ones waiting, so the order stays.
TEST_F(TextTest, WaitsForStringTables) {
    constexpr DataID Late = 0x25000001, Never = 0x25000002;
    UIText& text = ShowText(200, 50);
    StringInfo late, never;
    late.SetRaw(7, Late);
    never.SetRaw(7, Never);
    // The answer tells whether a text must wait for its own table: late gives false, while " c"
    // gives true although it is held back behind late.
    EXPECT_TRUE(text.AppendTextString(u"a "));
    EXPECT_FALSE(text.AppendText(late));
    EXPECT_TRUE(text.AppendTextString(u" c"));
    EXPECT_EQ(text.GetText(), u"a ");
    Listen("text", {"download_done"});

    StringTable table;
    StringTableEntry entry;
    entry.pieces = {u"b"};
    table.AddEntry(7, std::move(entry));
    database.Put(Late, table);
    database.Service();
    Pass(10);
    EXPECT_EQ(text.GetText(), u"a b c");
    EXPECT_THAT(TakeLog(), ElementsAre("text download_done"));

    // One that does not come at all says so, and the next one is seen.
    text.SetText(never);
    text.AppendTextString(u" d");
    database.Service();
    Pass(10);
    // What stands in for the missing text is left open; it is enough that something comes before
    // the two characters of " d".
    EXPECT_TRUE(text.GetText().AsView().ends_with(u" d"));
    EXPECT_GT(text.GetText().Length(), 2u);

    text.SetText(never);
    text.SetTextString(u"e");
    database.Service();
    Pass(10);
    EXPECT_EQ(text.GetText(), u"e") << "what was replaced while it waited never comes";
}

// A layout tells its words in any order.
TEST_F(TextTest, HasTheColoursThatStandBehindItsFont) {
    StringTable table;
    StringTableEntry entry;
    entry.pieces = {u"b"};
    table.AddEntry(7, std::move(entry));
    layout.stringTable = 0x25000001;
    database.Put(layout.stringTable, table);
    // The entry is told before the font and the colour, and must still be written with both. A
    // float is passed as its 32 bits. The pixel at (5, 5) lies inside the first letter, a full box
    // of 10 by 10.
    UIElementDesc& description = Add("text", "text", {100, 100, 200, 150});
    Set(description, UIName("entry"), Kind::Token, 7);
    Set(description, UIName("font"), Kind::DataId, FirstFont);
    Set(description, UIName("font_color_red"), Kind::Float, std::bit_cast<uint32_t>(1.0f));
    Show("text");
    Pass(10);
    EXPECT_EQ(PixelAt(5, 5), 0xFFFF0000);
}

TEST_F(TextTest, IsMeasuredInItsFonts) {
    UIText& text = ShowText(100, 50, {"resizeheighttotext", "resizewidthtotext"});
    text.SetIntProperty(UIName("left_margin"), 3);
    text.SetIntProperty(UIName("top_margin"), 2);
    text.SetDataIdProperty(UIName("font2"), SecondFont);
    text.SetTextString(u"ab");
    text.LayOutText();
    // The margins count: 10 + 10 + 3 wide and 10 + 2 high.
    EXPECT_EQ(text.GetContentSize(), (platform::Size{23, 12}));
    StringInfo more;
    more.SetLiteral(u"\ncde");
    // The 2 chooses font2, for the line feed too. So the first line grows to 20 although "ab" is
    // in the low font, and the height is 20 + 20 + 2 = 42.
    text.AppendText(more, 2);
    text.LayOutText();
    EXPECT_EQ(text.GetContentSize(), (platform::Size{33, 42})) << "the line end is as high as its font";
    // The first font that has all characters writes them.
    more.SetLiteral(u"a\u672C");
    EXPECT_EQ(text.MeasureText(more), (platform::Size{33, 17}));
    more.SetLiteral(u"");
    EXPECT_EQ(text.MeasureText(more), platform::Size{});

    text.SetBoolProperty(UIName("one_line"), true);
    text.SetTextString(u"abcdefghijklmn");
    more.SetLiteral(u"..");
    // Seven letters, two dots and the left margin take 70 + 20 + 3 = 93 pixels of the 100; an
    // eighth letter would make it 103.
    text.TruncateToFit(more);
    EXPECT_EQ(text.GetText(), u"abcdefg..");
}

TEST_F(TextTest, IsWrittenLikeInEveryEntry) {
    UIText& text = ShowText(85, 50, {"editable", "selectable"});
    Listen("text", {"activated", "deactivated", "character_input", "key_input"});
    Click(110, 105);
    EXPECT_TRUE(text.IsActive());
    Type(text, u"one two\rthree");
    EXPECT_EQ(text.GetText(), u"one two\nthree");
    // One activation and 13 characters; the \r is one of them and is stored as a line feed.
    EXPECT_EQ(TakeLog().size(), 14u);

    // The caret starts at 13, behind "three". End stops before the line feed, at 7. Up and Down
    // look for the place nearest to where the caret is now: from 7, at 65 pixels, Down can reach
    // no further than 13, at 50 pixels. From there Up finds 5 at 45 pixels and 6 at 55, equally
    // near, and takes the left one.
    const struct {
        uint32_t key;
        uint32_t caret;
    } moves[] = {
        {key::Home, 8}, {key::Up, 0},    {key::End, 7},   {key::Right, 8},  {key::Left, 7},     {key::Down, 13},
        {key::Up, 5},   {key::Down, 12}, {key::Down, 12}, {key::PageUp, 0}, {key::PageDown, 0}, {key::Left, 0},
    };
    for (const auto& move : moves) {
        Press(text, {move.key});
        EXPECT_EQ(text.GetCaret(), move.caret) << "key " << move.key;
    }

    manager->OnActionPress(action::RIGHT, 1);
    EXPECT_TRUE(text.IsActive()) << "arrows do not lead out of a text";
    // Delete takes the o at 0, Right steps behind the n, and the backspace takes that n. Escape
    // and tab leave no character.
    Press(text, {key::Delete, key::Right});
    Type(text, u"\b\x1B\t");
    EXPECT_EQ(text.GetText(), u"e two\nthree");
    Click(700, 500);
    EXPECT_FALSE(text.IsActive());
}

// Arrow keys that an element needs for itself do not keep a player without a mouse in it.
TEST_F(TextTest, KeysLeadInAndOut) {
    UIElementDesc& window = Add("window", "field", {100, 100, 300, 200});
    for (const char* const each : {"name", "letter", "list"}) {
        // Compares the characters; two plain pointers would be compared by address.
        const bool isList = each == std::string("list");
        UIElementDesc& element = AddChild(window, each, isList ? "listbox" : "text", {0, 0, 100, 20});
        Set(element, ui_property::Activatable, Kind::Bool);
        if (!isList) Set(element, UIName("editable"), Kind::Bool);
    }
    Show("window");
    UIText& letter = *Find("letter").AsText();
    Find("name").Activate();
    Type(*Find("name").AsText(), u"\t");
    EXPECT_TRUE(letter.IsActive());
    for (const uint32_t key : {action::DOWN, action::ACCEPT}) {
        manager->OnActionPress(key, 1);
        manager->OnActionRelease(key);
        EXPECT_TRUE(letter.IsActive()) << "it has several lines";
    }
    // Tab leads on in the order in which the elements were added. The list keeps Down for itself,
    // but Left leads back out of it.
    Type(letter, u"\t");
    EXPECT_TRUE(Find("list").IsActive());
    manager->OnActionPress(action::DOWN, 1);
    EXPECT_TRUE(Find("list").IsActive());
    manager->OnActionPress(action::LEFT, 1);
    EXPECT_TRUE(letter.IsActive());
}

// He who walks with an arrow key when he is asked something has to come to a stop when he lets it go.
TEST_F(TextTest, AKeyThatNobodyTookIsLetGoForAll) {
    Walker walker;
    UIText& text = ShowText(100, 50, {"editable"});
    // The text is not active yet, so the walker gets this press and is owed its release, even
    // though the text is active by then.
    manager->OnActionPress(action::UP, 1);
    EXPECT_TRUE(walker.walks);
    text.Activate();
    manager->OnActionRelease(action::UP);
    EXPECT_FALSE(walker.walks);
    manager->OnActionPress(action::UP, 1);
    EXPECT_FALSE(walker.walks) << "now it is the text's";
}

// A text of one line has no use for Enter, so the key works the button added next after it, which
// reports it as it would a click.
TEST_F(TextTest, EnterInALineIsForTheButtonBehindIt) {
    UIElementDesc& window = Add("window", "field", {100, 100, 300, 200});
    for (const char* const each : {"amount", "good", "none"}) {
        const bool isText = each == std::string("amount");
        UIElementDesc& element = AddChild(window, each, isText ? "text" : "button", {0, 0, 100, 20});
        Set(element, ui_property::Activatable, Kind::Bool);
        for (const char* const property : {"editable", "one_line"})
            if (isText) Set(element, UIName(property), Kind::Bool);
    }
    Show("window");
    Listen("good", {"mouse_release_on"});
    Find("amount").Activate();
    manager->OnActionPress(action::ACCEPT, 1);
    manager->OnActionRelease(action::ACCEPT);
    EXPECT_THAT(TakeLog(), testing::ElementsAre("good mouse_release_on"));
}

TEST_F(TextTest, SelectsWithTheMouse) {
    UIText& text = ShowText(100, 50, {"editable", "selectable"});
    text.SetTextString(u"abcdef");
    // 12 pixels into the text is nearest to the place behind a, at 10, and 43 pixels to the one
    // behind d, at 40. So the selection runs from offset 1 to 4.
    MoveMouse(112, 105);
    Press();
    MoveMouse(143, 105);
    EXPECT_EQ(text.GetSelectedText(), u"bcd");
    Release();
    MoveMouse(190, 105);
    EXPECT_EQ(text.GetSelectedText(), u"bcd") << "the button is not held any more";
    Pass(10);
    EXPECT_EQ(PixelAt(15, 5), PixelAt(5, 5) ^ 0xFFFFFF) << "a selection is seen by turned colours";
    // Typing replaces the selection and leaves the caret behind the new character.
    Type(text, u"X");
    EXPECT_EQ(text.GetText(), u"aXef");
    EXPECT_EQ(text.GetCaret(), 2u);
    text.SelectAll();
    Type(text, u"\b");
    EXPECT_EQ(text.GetText(), u"");
}

TEST_F(TextTest, TakesOnlyWhatMayBeTyped) {
    UIText& text = ShowText(35, 20, {"editable", "one_line"});
    text.SetIntProperty(UIName("max_chars"), 5);
    text.SetCharacterFilter(UIText::DigitFilter);
    // The a and the \r are refused by kind, the 6 and the 7 because five characters are the limit.
    Type(text, u"1a2\r34567");
    EXPECT_EQ(text.GetText(), u"12345");
    EXPECT_FALSE(text.OnTextInput(u'6', 0)) << "input methods must know that there is no room";
    EXPECT_EQ(text.GetLineCount(), 1u);
    // The digits are 50 pixels wide in a box of 35, so their end shows only after scrolling.
    Pass(10);
    EXPECT_EQ(PixelAt(33, 5), 0xFFFFFFFF) << "the end is in view";
}

TEST_F(TextTest, PageKeysLeaveTheCaretOfALineWhereItIs) {
    UIText& text = ShowText(85, 20, {"editable", "one_line"});
    Type(text, u"one");
    Press(text, {key::PageUp, key::PageDown});
    EXPECT_EQ(text.GetCaret(), 3u);
}

// A log that is read is not written into where the reader clicked.
TEST_F(TextTest, ALogGrowsAtItsEnd) {
    UIText& text = ShowText(100, 30, {"selectable", "trim_from_top"});
    text.SetIntProperty(UIName("max_chars"), 9);
    text.SetTextString(u"one\ntwo");
    // The click falls into the first line, yet the append goes to the end, where \r\n becomes one
    // line feed. That makes 13 characters, 4 more than the limit, so "one\n" goes.
    Click(110, 105);
    text.AppendTextString(u"\r\nthree");
    EXPECT_EQ(text.GetText(), u"two\nthree");
}

TEST_F(TextTest, ScrollsWithItsBar) {
    UIElementDesc& window = Add("window", "field", {100, 100, 300, 200});
    UIElementDesc& log = AddChild(window, "text", "text", {0, 0, 180, 100});
    Set(log, ui_scroll::VerticalBar, Kind::Id, UIName("bar"));
    UIElementDesc& bar = AddChild(window, "bar", "scrollbar", {180, 0, 200, 100});
    Set(bar, UIName("proportional"), Kind::Bool);
    // This child is the bar's thumb. As the bar is proportional, the height of 20 gives way: 40
    // lines of 10 pixels in a view of 100 make 100 * 100 / 400 = 25.
    AddChild(bar, "widget", "field", {0, 0, 20, 20});
    Show("window");
    UIText& text = *Find("text").AsText();
    UIElement& thumb = Find("widget");
    for (int i = 0; i < 40; i++)
        text.AppendTextString(u"line\n");
    Pass(10);
    EXPECT_EQ(thumb.GetHeight(), 25);

    // The thumb has 100 - 25 = 75 pixels to move in and the text 400 - 100 = 300 to scroll, so a
    // drag by 25 scrolls by 100.
    MoveMouse(290, 110);
    Press();
    MoveMouse(290, 135);
    EXPECT_EQ(thumb.GetY(), 25);
    EXPECT_EQ(text.GetScrollY(), 100);
    Release();
    MoveMouse(110, 110);
    // The wheel scrolls by 10 pixels, the height of one line; the click below the thumb further
    // down scrolls by a whole view, 100.
    Press(action::WHEEL_DOWN);
    EXPECT_EQ(text.GetScrollY(), 110);
    Click(290, 195);
    EXPECT_EQ(text.GetScrollY(), 210);
    text.ScrollToBottom();
    EXPECT_EQ(text.GetScrollY(), 300);
    EXPECT_EQ(thumb.GetY(), 75);

    // The old position of 300 lies far behind the end of the new text and has to be drawn back to
    // 0.
    text.SetTextString(u"short");
    Pass(10);
    EXPECT_EQ(text.GetScrollY(), 0);
    EXPECT_FALSE(thumb.IsVisible()) << "there is nothing to scroll";
}

}  // namespace
