/*
 * Plays scripts of keys and clicks against a dialog with one control of each common kind and
 * checks texts, focus, notices and pixels. Each fixture test gets a fresh form, whose procedure
 * records the commands it receives. Message boxes run a loop of their own until they are answered,
 * so their script has to be started before the box is shown. State outside the form, such as the
 * monitors or the box answerer, has to be put back by the test that changes it.
 */
#include <algorithm>
#include <cstring>

#include "platform/File.h"
#include "platform/Format.h"
#include "platform/win/Clipboard.h"
#include "platform/win/Input.h"
#include "platform/win/Keys.h"
#include "platform/win/MessageBox.h"
#include "platform/win/Screen.h"
#include "tests/platform/win/Stage.h"

namespace platform {
namespace {

constexpr uint32_t Shown = style::Visible;
constexpr uint32_t Stop = style::Visible | style::TabStop;

// 100 one line, 101 password, 102 several lines, 103 list, 104 check box, 105 to 107 radio buttons, 1 and 2 buttons
const DialogTemplate Form{
    .style = style::Popup | style::Visible | style::Caption,
    .place = {0, 0, 220, 160},
    .title = u"Form",
    .controls = {{static_text::Class, 90, Shown, {5, 5, 50, 15}, u"&Name:"},
                 {edit::Class, 100, Stop | style::Border | edit::AutoHScroll, {50, 5, 150, 18}, u"old"},
                 {edit::Class, 101, Stop | style::Border | edit::Password, {50, 20, 150, 33}},
                 {edit::Class, 102, Stop | style::VScroll | edit::MultiLine | edit::WantReturn, {50, 35, 150, 65}},
                 {combo_box::Class, 103, Stop | combo_box::DropDownList, {50, 70, 150, 130}},
                 {button::Class, 104, Stop | button::AutoCheckBox, {5, 90, 100, 100}, u"&Check"},
                 {button::Class, 105, Stop | style::Group | button::AutoRadio, {5, 102, 60, 112}, u"A"},
                 {button::Class, 106, Shown | button::AutoRadio, {60, 102, 120, 112}, u"B"},
                 {button::Class, 107, Shown | button::AutoRadio, {120, 102, 180, 112}, u"C"},
                 {button::Class, 1, Stop | style::Group | button::DefaultPush, {5, 130, 60, 145}, u"&OK"},
                 {button::Class, 2, Stop, {65, 130, 120, 145}, u"Cancel"}}};

// Pairs of control id and notice code in the order they came. They are global because the dialog
// procedure is a plain function without access to the fixture.
std::vector<std::pair<int32_t, uint32_t>> commands;
PixelRect boxButton;  // the first one of the active box, when the form was last asked to look

// Returning 1 for InitDialog lets the dialog set the first focus itself. The User message is
// posted before a message box opens, so it is handled in the box's loop, when the active window is
// the box and item 1 its first button.
intptr_t FormProc(Window, uint32_t message, uintptr_t wParam, intptr_t) {
    if (message == message::InitDialog) return 1;
    if (message == message::User) boxButton = ActiveWindow().Item(1).ScreenRect();
    if (message != message::Command) return 0;
    commands.emplace_back(LowWord(wParam), HighWord(wParam));
    return 1;
}

class DialogTest : public testing::Test {
protected:
    void SetUp() override {
        form = CreateDialog(Form, {}, FormProc);
        // The order matters for the drop-down tests: Birch comes before Beech, so typing "b" twice
        // has to move on to the second match.
        for (const char16_t* text : {u"Ash", u"Birch", u"Beech", u"Cedar"}) {
            form.Item(103).Send(combo_box::AddString, 0, reinterpret_cast<intptr_t>(text));
        }
        Settle(form);
        // Creating and filling the controls may have sent notices; the tests should see just those
        // they cause.
        commands.clear();
    }
    void TearDown() override {
        form.Destroy();
        Settle();
    }
    // Asks whether a control sent this notice at least once since the form was set up.
    bool Told(int32_t id, uint32_t notice) const {
        return std::count(commands.begin(), commands.end(), std::pair<int32_t, uint32_t>{id, notice}) != 0;
    }

    Window form;
};

TEST_F(DialogTest, TakesTextLikeAnyField) {
    struct Case {
        const char* script;
        int32_t id;
        const char* text;
    };
    // In the fourth case Ctrl+Back removes "three", Ctrl+Left goes before "two", and Back takes
    // the space in front of it, which leaves "onetwo" and two spaces. A password field lets
    // nothing be cut out, so "secret" stays. The tree in the last case is two UTF-16 units, yet
    // one Back removes it.
    constexpr Case Cases[] = {
        {"type \"new\"", 100, "new"},  // the first field has the focus and its text is selected
        {"key End; type \"er\"; key Ctrl+Z", 100, "old"},
        {"key Home; key Shift+Right; key Delete", 100, "ld"},
        {"type 100 \"one two  three\"; key Ctrl+Back; key Ctrl+Left; key Back", 100, "onetwo  "},
        {"type 100 \"copy\"; key Ctrl+A; key Ctrl+C; type 101 \"x\"; key Ctrl+V", 101, "xcopy"},
        {"type 101 \"secret\"; key Ctrl+A; key Ctrl+X; click 100; key Ctrl+A; key Ctrl+V", 101, "secret"},
        {"type 102 \"a\"; key Enter; type \"b\"; key Up; key Home; type \"c\"", 102, "ca\r\nb"},
        {"double 100; type \"word\"", 100, "word"},
        {"type 100 \"Stra\xC3\x9F"
         "e \xF0\x9F\x8C\xB3\"; key Back",
         100,
         "Stra\xC3\x9F"
         "e "},
    };
    for (const Case& c : Cases) {
        // Each case starts on a new form, since text, focus and recorded commands would carry
        // over. The fixture destroys the last one.
        TearDown();
        SetUp();
        Play(form, c.script);
        EXPECT_EQ(TextOf(form, c.id), c.text) << c.script;
        EXPECT_TRUE(Told(c.id, edit::Changed)) << c.script;
    }
}

TEST_F(DialogTest, GuardsWhatAnEditHolds) {
    const Window edit = form.Item(100);
    edit.Send(edit::LimitText, 5);
    Play(form, "type 100 \"1234567\"");
    EXPECT_EQ(TextOf(form, 100), "12345");
    EXPECT_TRUE(Told(100, edit::Full));
    // The limit counts UTF-16 units: four digits and the two units of the tree make six, and half
    // a tree must not be let in.
    Play(form, "type 100 \"1234\xF0\x9F\x8C\xB3\"");
    EXPECT_EQ(TextOf(form, 100), "1234");  // a character is whole or not there
    edit.SetText(u"12345");
    edit.Send(edit::SetSelection, 1, 3);
    edit.Send(edit::ReplaceSelection, 1, reinterpret_cast<intptr_t>(u"x"));
    EXPECT_EQ(TextOf(form, 100), "1x45");
    // The selection 1 to 3 covered "23". After the replacement the caret stands behind the x, so
    // start and end are both 2, packed into one number.
    EXPECT_EQ(edit.Send(edit::GetSelection), static_cast<intptr_t>(Words(2, 2)));
    edit.Send(edit::SetReadOnly, 1);
    Play(form, "type 100 \"no\"");
    EXPECT_EQ(TextOf(form, 100), "1x45");

    const Window lines = form.Item(102);
    lines.SetText(u"first\r\nsecond\r\n");
    EXPECT_EQ(lines.Send(edit::LineCount), 3);
    EXPECT_EQ(lines.Send(edit::LineIndex, 1), 7);
    EXPECT_EQ(lines.Send(edit::LineLength, 9), 6);
    EXPECT_EQ(lines.Send(edit::LineFromChar, 15), 2);
    // Words that need more room go to the next line and count as lines.
    lines.SetText(u"several words that are longer than the field is wide, so they wrap");
    EXPECT_GT(lines.Send(edit::LineCount), 1);
    Play(form, "click 102; key Ctrl+Home; key End");
    // The largest value asks for the line of the caret. At a wrap the same position is the end of
    // one line and the start of the next, and End must keep the caret on the first.
    EXPECT_EQ(lines.Send(edit::LineFromChar, UINTPTR_MAX), 0) << "the caret stays in its line";
    // Shows that End moved the caret at all; at position 0 the check before would hold without it.
    EXPECT_GT(LowWord(static_cast<uint64_t>(lines.Send(edit::GetSelection))), 0);
}

// As a German keyboard writes "@", and a Polish one "ł".
TEST_F(DialogTest, WritesWithAltGr) {
    for (const auto& [letter, text] : {std::pair{'C', u"@"}, std::pair{'O', u"\u0142"}}) {
        InputEvent event;
        event.down = true;
        // AltGr goes down before the letter, as on a real keyboard, and the character follows as a
        // text event of its own.
        for (const uint32_t pressed : {key::AltGr, static_cast<uint32_t>(letter)}) {
            event.key = pressed;
            event.kind = InputEvent::Kind::Key;
            SubmitInput(event);
        }
        event.kind = InputEvent::Kind::Text;
        event.text = text;
        SubmitInput(event);
        Play(form, "key AltGr");  // and lets it go
    }
    EXPECT_EQ(form.Item(100).Text(), u"@\u0142");
    // The form has Alt+C for the check box and Alt+O for OK, so a mix-up of AltGr with Alt would
    // click them.
    EXPECT_FALSE(Told(104, button::Clicked) || Told(1, button::Clicked));  // what Alt would have done
}

TEST_F(DialogTest, ScrollsLongLines) {
    const Window field = CreateWindow({.className = edit::Class,
                                       .title = std::u16string(500, u'x') + u"\r\nshort",
                                       .style = style::Child | style::Visible | style::HScroll | edit::MultiLine,
                                       .width = 100,
                                       .height = 80,
                                       .parent = form});
    // An x is wider than one pixel, so 500 of them must give a range beyond 500. This also shows
    // that the line is not wrapped into the 100 pixels of the field.
    EXPECT_GT(field.GetScrollInfo(ScrollBarKind::Horizontal).Last(), 500);
    field.Send(message::HScroll, ScrollWords(static_cast<uint8_t>(ScrollCode::ThumbTrack), 333));
    EXPECT_EQ(field.GetScrollInfo(ScrollBarKind::Horizontal).position, 333);
}

TEST_F(DialogTest, WorksByKeyboardAlone) {
    struct Case {
        const char* script;
        int32_t focus;
        int32_t command;  // clicked, 0 for none
    };
    // Tab wraps around at both ends, so Shift+Tab from the first field reaches Cancel. Enter
    // presses the button that has the focus, otherwise the default one. The arrow keys stay inside
    // the radio group, which ends where the next control with the group style begins: Left from
    // the first button goes round to the third.
    constexpr Case Cases[] = {
        {"key Tab", 101, 0},
        {"key Shift+Tab", 2, 0},
        {"key Shift+Tab; key Tab", 100, 0},
        {"key Enter", 100, 1},
        {"key Esc", 100, 2},
        {"key Shift+Tab; key Enter", 2, 2},
        {"key Shift+Tab; key Space", 2, 2},
        {"key Tab; key Alt+N", 100, 0},  // a marked text leads to the field behind it
        {"key Alt+C", 104, 104},
        {"key Alt+O", 1, 1},
        {"click 102; key Tab; key Enter", 103, 1},
        {"click 105; key Right; key Right", 107, 107},
        {"click 105; key Left", 107, 107},
    };
    for (const Case& c : Cases) {
        TearDown();
        SetUp();
        Play(form, c.script);
        EXPECT_EQ(FocusWindow().Id(), c.focus) << c.script;
        EXPECT_TRUE(c.command == 0 || Told(c.command, button::Clicked)) << c.script;
    }
    // The form of the last case is still there. Moving by arrow also checks the button and clears
    // the others of its group.
    EXPECT_EQ(form.Item(107).Send(button::GetCheck), 1);
    EXPECT_EQ(form.Item(105).Send(button::GetCheck), 0);
}

TEST_F(DialogTest, PicksFromADropDownList) {
    struct Case {
        const char* script;
        const char* text;
    };
    // With nothing picked, the first Down takes Ash and the second Birch, without opening the
    // list. Esc drops what was marked in the open list, so the text stays empty and no change is
    // told.
    constexpr Case Cases[] = {{"pick 103 \"Cedar\"", "Cedar"},
                              {"click 103; key Down; key Down; key Esc", ""},
                              {"click 102; key Tab; key Down; key Down", "Birch"},
                              {"click 102; key Tab; type \"b\"; type \"b\"", "Beech"},
                              {"click 102; key Tab; key Alt+Down; key End; key Enter", "Cedar"}};
    for (const Case& c : Cases) {
        TearDown();
        SetUp();
        Play(form, c.script);
        EXPECT_EQ(TextOf(form, 103), c.text) << c.script;
        // A change must be told exactly when a text is expected, which covers the cancelled case
        // as well.
        EXPECT_EQ(Told(103, combo_box::SelectionChanged), *c.text != '\0') << c.script;
        EXPECT_EQ(TopLevelWindows().size(), 1u) << c.script;  // the list is closed
    }
    // A click on an item takes it; the list begins right below the field.
    Play(form, "click 103");
    const PixelRect field = form.Item(103).ScreenRect();
    // One field height below the lower edge lies the second row. The script takes coordinates of
    // the form, hence the conversion from the screen.
    const Point second = form.FromScreen({field.left + 20, field.bottom + field.Height()});
    Play(form, Format("click %d %d", second.x, second.y));
    EXPECT_EQ(TextOf(form, 103), "Birch");
    // The open list holds the mouse; after the choice nobody may hold it, or the next click would
    // go astray.
    EXPECT_EQ(CaptureWindow(), Window{});
    // The list does not stay behind when the user moves the window.
    Play(form, "click 103");
    // The open list is a top-level window of its own beside the form.
    EXPECT_EQ(TopLevelWindows().size(), 2u);
    InputEvent moved;
    // Reports the move as the desktop would tell it, instead of placing the window from within the
    // program.
    moved.kind = InputEvent::Kind::Moved;
    moved.window = form;
    moved.rect = form.ScreenRect() + Point{5, 5};
    SubmitInput(moved);
    Settle(form);
    EXPECT_EQ(TopLevelWindows().size(), 1u);
}

TEST_F(DialogTest, FollowsTheMouseOnlyInsideAButton) {
    // Letting go outside the button takes the press back; returning before the release, as in the
    // next script, makes it count again.
    Play(form, "press 104; move 5 5; release");
    EXPECT_EQ(form.Item(104).Send(button::GetCheck), 0);
    Play(form, "press 104; move 5 5; move 104; release");
    EXPECT_EQ(form.Item(104).Send(button::GetCheck), 1);
    form.Item(104).Enable(false);
    const PixelRect place = form.Item(104).PlaceRect();
    Play(form, Format("click %d %d", place.left + 5, place.top + 5));
    // The click on the disabled box changes nothing: it stays checked from before.
    EXPECT_EQ(form.Item(104).Send(button::GetCheck), 1);
}

intptr_t AnswerProc(Window window, uint32_t message, uintptr_t wParam, intptr_t) {
    switch (message) {
        // Sets a result in both cases and lets wParam decide whether the message counts as
        // handled.
        case message::User: window.SetDialogResult(42); return wParam != 0;
        case message::ColorStatic: return 77;  // colours are answered directly
        default: return 0;
    }
}

// The return value of a dialog procedure says whether it handled the message, and the answer to
// the sender is set apart from it: 42 arrives when it says handled, 0 when it does not. Colour
// messages are the exception, where the returned 77 is itself the answer.
TEST(DialogRuleTest, TellsHandledAndResultApart) {
    const Window dialog = CreateDialog({.style = style::Popup, .place = {0, 0, 50, 50}}, {}, AnswerProc);
    EXPECT_EQ(dialog.Send(message::User, 1), 42);
    EXPECT_EQ(dialog.Send(message::User, 0), 0);  // not handled, so the default's answer counts
    EXPECT_EQ(dialog.Send(message::ColorStatic), 77);
    dialog.Destroy();
    // A control whose class does not exist makes the whole dialog fail, which RunDialog tells by
    // -1 instead of waiting for input.
    EXPECT_EQ(RunDialog({.style = style::Popup, .controls = {{"No such class"}}}, {}, AnswerProc), -1);
}

TEST_F(DialogTest, DisablesTheOwnerOfAMessageBox) {
    struct Case {
        uint32_t flags;
        const char* script;
        BoxAnswer answer;
    };
    // A box with a single OK takes Esc as OK. Without a Cancel button, Esc and closing do nothing,
    // so the fifth script still has to click Retry, whose id is 4. A letter alone picks a button
    // here, without Alt.
    constexpr Case Cases[] = {
        {message_box::Ok | message_box::IconError, "key Esc", BoxAnswer::Ok},
        {message_box::OkCancel, "key Enter", BoxAnswer::Ok},
        {message_box::OkCancel | message_box::SecondButton, "key Enter", BoxAnswer::Cancel},
        {message_box::OkCancel, "close", BoxAnswer::Cancel},
        {message_box::AbortRetryIgnore, "key Esc; close; click 4", BoxAnswer::Retry},
        {message_box::AbortRetryIgnore, "type \"i\"", BoxAnswer::Ignore},
        {message_box::AbortRetryIgnore | message_box::ThirdButton, "key Enter", BoxAnswer::Ignore},
    };
    for (const Case& c : Cases) {
        // The script waits for the box by its title, as it starts before there is one. Ctrl+C
        // copies title and text, which is checked after the answer.
        const std::string script = std::string("wait \"Question\"; key Ctrl+C; ") + c.script;
        ASSERT_TRUE(StartScript(script));
        EXPECT_EQ(ShowMessageBox(u"Is it so?", u"Question", c.flags, form), c.answer) << c.script;
        // The owner must be usable and active again as soon as the answer is back.
        EXPECT_TRUE(form.IsEnabled());
        EXPECT_EQ(ActiveWindow(), form);
        std::u16string copied;
        EXPECT_TRUE(GetClipboardText(copied));
        EXPECT_EQ(copied, u"Question\r\n\r\nIs it so?");
    }
    // Answers in place of the user, so no script is needed here. The answer is returned as it is,
    // even if the box has no such button.
    SetBoxAnswerer([](std::u16string_view, std::u16string_view caption, uint32_t) {
        return caption == u"Question" ? BoxAnswer::Retry : BoxAnswer::None;
    });
    EXPECT_EQ(ShowMessageBox(u"Once more?", u"Question", message_box::Ok), BoxAnswer::Retry);
    // The answerer outlives the test and would go on answering boxes in later ones.
    SetBoxAnswerer({});
}

TEST_F(DialogTest, KeepsTheButtonsOfALongMessageInSight) {
    std::u16string text;
    // A hundred lines are taller than the screen, so the box has to limit its height rather than
    // push its button out of sight.
    for (int i = 0; i < 100; i++)
        text += u"One line of many.\n";
    form.Post(message::User);  // handled while the box is there
    ASSERT_TRUE(StartScript("wait \"Long\"; click 1"));
    EXPECT_EQ(ShowMessageBox(text, u"Long", message_box::Ok, form), BoxAnswer::Ok);
    EXPECT_GT(boxButton.bottom, 0);
    EXPECT_LT(boxButton.bottom, GetDisplayMetrics().screen.height);
}

TEST_F(DialogTest, IsPlayedByWhatIsWrittenMeanwhile) {
    // The file starts with a word that is no command and ends in an unfinished line. Neither may
    // keep the line between them from answering the box.
    ASSERT_TRUE(WriteWholeFile("live.txt", "fly\nwait \"Live\"; click 1\nclick"));
    ASSERT_TRUE(StartScript("follow live.txt"));
    EXPECT_EQ(ShowMessageBox(u"Now?", u"Live", message_box::Ok, form), BoxAnswer::Ok);
    ASSERT_TRUE(StartScript(""));
    EXPECT_TRUE(DeleteFile("live.txt"));
}

// Else the mouse would go on working what it held.
TEST_F(DialogTest, CanBeClickedWhileAButtonIsHeld) {
    // The button stays pressed here on purpose, so the check box still holds the mouse when the
    // box opens.
    Play(form, "press 104");
    ASSERT_TRUE(StartScript("wait \"Held\"; click 1"));
    EXPECT_EQ(ShowMessageBox(u"Now?", u"Held", message_box::Ok), BoxAnswer::Ok);
    // The click in the box must not count as a release over the check box.
    EXPECT_EQ(form.Item(104).Send(button::GetCheck), 0);
}

TEST_F(DialogTest, StaysOnTheMonitorOfItsOwner) {
    // The second monitor lies to the right and begins 200 pixels higher, so its upper part has
    // negative coordinates. The form is moved onto it before the box is shown.
    Screen::Get().SetMonitors({{0, 0, 800, 600}, {800, -200, 1800, 600}});
    form.Place(form.PlaceRect() + Point{1200, -300});
    form.Post(message::User);
    ASSERT_TRUE(StartScript("wait \"Here\"; click 1"));
    EXPECT_EQ(ShowMessageBox(u"Here?", u"Here", message_box::Ok, form), BoxAnswer::Ok);
    // Everything from x = 800 on belongs to the second monitor.
    EXPECT_GT(boxButton.left, 800);
    // The screen is shared by all tests, so the single monitor has to be restored.
    Screen::Get().SetMonitors({{0, 0, 800, 600}});
}

std::vector<uintptr_t> deletedItems;

// Keeps the data of each deleted item in order of arrival; lParam points to the description of the
// item.
intptr_t OwnerProc(Window, uint32_t message, uintptr_t, intptr_t lParam) {
    if (message != message::DeleteItem) return 0;
    deletedItems.push_back(reinterpret_cast<const DeleteItemInfo*>(lParam)->itemData);
    return 1;
}

TEST(DialogRuleTest, TellsTheOwnerOfEachItemThatGoes) {
    // An owner-drawn list without the style for strings keeps the lParam of AddString as the
    // item's data, so plain numbers can be added instead of texts.
    constexpr uint32_t Kind = combo_box::DropDownList | combo_box::OwnerDrawFixed;
    const Window dialog = CreateDialog(
        {.style = style::Popup, .place = {0, 0, 50, 50}, .controls = {{combo_box::Class, 7, Kind, {0, 0, 50, 50}}}}, {},
        OwnerProc);
    for (const intptr_t data : {11, 12, 13, 14})
        dialog.Item(7).Send(combo_box::AddString, 0, data);
    dialog.Item(7).Send(combo_box::DeleteString, 1);
    EXPECT_EQ(deletedItems, (std::vector<uintptr_t>{12}));
    dialog.Destroy();
    // Index 1 was the 12. Destroying the list then reports the remaining ones from the last to the
    // first: 14, 13, 11.
    EXPECT_EQ(deletedItems, (std::vector<uintptr_t>{12, 14, 13, 11}));
}

// Reads one pixel from a picture of the whole screen, four bytes each and rows without gaps
// between them. The mask drops the highest byte and keeps the colour. The place must lie on the
// screen, as it is not checked.
uint32_t PixelOnScreen(Point place) {
    Picture picture;
    if (!TakeScreenPicture(picture)) return 0;
    uint32_t value;
    std::memcpy(&value,
                &picture.bits[(static_cast<size_t>(place.y) * picture.width + static_cast<size_t>(place.x)) * 4], 4);
    return value & 0xFFFFFF;
}

// The dialog leaves out the area of its children when it paints, and the group box covers all of
// it. The middle must nevertheless show the dialog's background, not whatever was there before.
TEST(DialogRuleTest, ShowsWhatLiesUnderAGroupBox) {
    const Window dialog = CreateDialog({.style = style::Popup | style::Visible | style::ClipChildren,
                                        .place = {0, 0, 100, 100},
                                        .controls = {{button::Class, 8, Shown | button::GroupBox, {0, 0, 100, 100}}}},
                                       {}, OwnerProc);
    Settle();
    const PixelRect place = dialog.ScreenRect();
    const Point middle{(place.left + place.right) / 2, (place.top + place.bottom) / 2};
    EXPECT_EQ(PixelOnScreen(middle), 0xF2F3F5u);
    dialog.Destroy();
}

TEST_F(DialogTest, DrawsOnTheScreen) {
    const auto& pixel = PixelOnScreen;
    const PixelRect frame = form.ScreenRect();
    // Three pixels inside the corner the background of the dialog shows; five pixels outside it
    // must not, so the form does not paint beyond its frame.
    EXPECT_EQ(pixel({frame.right - 3, frame.bottom - 3}), 0xF2F3F5u);
    EXPECT_NE(pixel({frame.right + 5, frame.bottom + 5}), 0xF2F3F5u);
    const PixelRect button = form.Item(2).ScreenRect();
    // Six pixels in from the corner is past the border and left of the centred caption, so the
    // button's own white is seen.
    EXPECT_EQ(pixel({button.left + 6, button.top + 6}), 0xFFFFFFu);
}

}  // namespace
}  // namespace platform
