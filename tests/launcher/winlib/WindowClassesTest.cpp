/*
 * Runs the launcher's window classes against dialogs built in memory and played by scripted mouse
 * and keyboard input. Module() registers the dialog templates, and Main and Page bind their
 * members to the controls in them by number. The overridden handlers append to the shared list
 * events, so a test proves both that a handler ran and in which order. The fixture clears that
 * list and holds the application object, which has to exist before a test creates its first
 * window.
 */
#include <gmock/gmock.h>

#include "launcher/winlib/TComboBox.h"
#include "launcher/winlib/TDlg.h"
#include "launcher/winlib/TInputBox.h"
#include "launcher/winlib/TLineEdit.h"
#include "launcher/winlib/TWinApp.h"
#include "tests/platform/win/Stage.h"

namespace launcher {
namespace {

using testing::ElementsAre;
namespace style = platform::style;

std::vector<std::string> events;

class Page : public TChildDlg {
public:
    // The numbers 10, 11 and 12 must match the controls of dialog 107 in Module(), where they are
    // an edit field, an owner-drawn button and a drop-down list.
    explicit Page(TWin* parent)
        : TChildDlg(parent, platform::ResourceName(107)), name(this, 10), next(this, 11), list(this, 12) {}

    // Logs a different text if the controls were not bound yet, so the order of binding and setup
    // is checked through the event list.
    void OnSetup() override { events.push_back(name.HasWindow() ? "page set up" : "page set up too early"); }
    bool CanClose() override { return canClose; }

    struct Next : TBtn {
        using TBtn::TBtn;
        // Is reached because control 11 has the OwnerDraw style in its template. It keeps the
        // state it was asked to draw for the test to read.
        void Draw(TDC& dc) override {
            dc->Fill(item.rect, platform::Rgb(255, 0, 0));
            drawnState = item.state;
        }
        bool OnClicked() override {
            events.push_back("next");
            return true;
        }
        // Starts at a value other than 0, so that the 0 the test expects can only come from a call
        // of Draw().
        uint32_t drawnState = 0xFFFF;
    };

    bool canClose = true;
    TLineEdit name;
    Next next;
    TComboBox list;
};

class Main : public TModelessDlg {
public:
    Main() : TModelessDlg(nullptr, platform::ResourceName(101)), page(this) {}

    // The page must have its window before its parent is set up, hence the expected order "page
    // set up", "main set up".
    void OnSetup() override { events.push_back(page.HasWindow() ? "main set up" : "main set up too early"); }
    void OnBeforeDetach() override { events.push_back("detached"); }
    bool OnCommand(int32_t id) override {
        events.push_back("command " + std::to_string(id));
        return true;
    }
    bool OnUserMessage(TWinMessage& message) override {
        message.SetResult(7);
        return true;
    }
    bool OnScroll(bool, platform::ScrollCode, int32_t position, platform::Window) override {
        events.push_back("scrolled to " + std::to_string(position));
        return true;
    }

    Page page;
};

class WindowClassesTest : public testing::Test {
protected:
    // The list is global and would otherwise carry the events of one test into the next.
    WindowClassesTest() : app(Module()) { events.clear(); }
    ~WindowClassesTest() override { platform::Settle(); }  // the last main window has asked to quit

    static const platform::Resources& Module() {
        static platform::Resources resources;
        constexpr uint32_t Stop = style::Visible | style::TabStop;
        // Lacks the Visible style, so a test that clicks or types calls ShowWin() first. The
        // button starts at 100, below the page, which ends at 90, so the two do not overlap.
        resources.AddDialog(101, {.style = style::Overlapped,
                                  .place = {0, 0, 200, 120},
                                  .title = u"Launcher",
                                  .controls = {{platform::button::Class, 20, Stop, {5, 100, 60, 114}, u"&Quit"}}});
        resources.AddDialog(
            107, {.style = style::Child | style::Visible,
                  .place = {0, 0, 200, 90},
                  .controls = {
                      {platform::edit::Class, 10, Stop | style::Border, {5, 5, 100, 18}, u"ann"},
                      {platform::button::Class, 11, Stop | platform::button::OwnerDraw, {5, 25, 60, 39}},
                      {platform::combo_box::Class, 12, Stop | platform::combo_box::DropDownList, {5, 45, 60, 90}}}});
        // Has a button numbered 1 but none numbered 2, yet Esc must still end the dialog with 2.
        resources.AddDialog(
            143,
            {.style = style::Popup | style::Caption,
             .place = {0, 0, 100, 60},
             .title = u"Box",
             .controls = {{platform::button::Class, 1, Stop | platform::button::DefaultPush, {5, 25, 60, 39}, u"OK"}}});
        resources.AddText(5, u"Long text\nShort");
        return resources;
    }

    TWinApp app;
};

TEST_F(WindowClassesTest, BindsObjectsToADialogAndItsPages) {
    Main main;
    ASSERT_TRUE(main.Create());
    main.ShowWin();
    EXPECT_THAT(events, ElementsAre("page set up", "main set up"));
    EXPECT_EQ(app.MainWindow(), &main);
    EXPECT_EQ(app.ActiveDialog(), &main);
    EXPECT_EQ(main.page.name.GetText(), "ann");
    // Looks the object up by the handle of control 10, which shows that the window leads back to
    // the very member of Page.
    EXPECT_EQ(app.FindObject(main.page.Hwnd().Item(10)), &main.page.name);
    EXPECT_EQ(main.Hwnd().Send(platform::message::User), 7);
    EXPECT_EQ(main.page.list.AddString("Ash"), 0);
    EXPECT_TRUE(main.page.list.SetItemData(0, 77));
    EXPECT_EQ(main.page.list.FindItemData(77), 0);
    main.page.name.SetText(u"\uC11C\uBC84");  // beyond the program's code page
    EXPECT_EQ(main.page.name.GetWideText(), u"\uC11C\uBC84");
    main.page.name.SetText("ann");

    events.clear();
    // 100000 does not fit into 16 bits; cut to them it would arrive as 34464.
    main.Hwnd().Send(platform::message::VScroll, platform::ScrollWords(5, 100000));
    EXPECT_THAT(events, ElementsAre("scrolled to 100000"));
    events.clear();
    // Enter goes to the button that the first click gave the focus, so "next" comes twice. Alt+Q
    // is the mnemonic in "&Quit" and gives the same command as the click on 20. That click also
    // takes the focus from button 11 before its state is checked.
    platform::Play(main.Hwnd(), "click 11; key Enter; click 20; key Alt+Q");
    EXPECT_THAT(events, ElementsAre("next", "next", "command 20", "command 20"));
    EXPECT_EQ(main.page.next.drawnState, 0u);  // drawn by the object, up and without the focus
}

TEST_F(WindowClassesTest, AsksEveryChildBeforeItCloses) {
    Main main;
    main.Create();
    main.page.canClose = false;
    events.clear();
    // The page refuses, so the whole window must stay, and "detached" must not be logged yet. The
    // single entry expected below covers both attempts.
    main.Close();
    EXPECT_TRUE(main.HasWindow());
    main.page.canClose = true;
    app.CloseMainWindow();
    EXPECT_FALSE(main.HasWindow());
    EXPECT_FALSE(main.page.HasWindow());
    EXPECT_THAT(events, ElementsAre("detached"));
    EXPECT_EQ(app.Run(), 0);  // the end of the main window ends the loop
    EXPECT_FALSE(main.PostWithRetry(platform::message::User));
}

TEST_F(WindowClassesTest, EndsAModalDialogWithItsButton) {
    Main main;
    main.Create();
    main.ShowWin();
    for (const auto& [script, result] :
         {std::pair{"wait \"Box\"; key Enter", 1}, std::pair{"wait \"Box\"; key Esc", 2}}) {
        TDlg box(&main, platform::ResourceName(143));
        // The script has to run before Create(), which returns only when the modal dialog has
        // ended.
        ASSERT_TRUE(platform::StartScript(script));
        EXPECT_EQ(box.Create(), result);
        EXPECT_FALSE(box.HasWindow());
        // The owner is disabled while a modal dialog is open and must accept input again
        // afterwards.
        EXPECT_TRUE(main.Hwnd().IsEnabled());
    }
    TDlg missing(&main, platform::ResourceName("missing"));
    // A template that does not exist gives 0, which differs from both button results above.
    EXPECT_EQ(missing.Create(), 0);
}

class OnlyDigits : public TInputChecker {
public:
    OnlyDigits() : TInputChecker(Characters | Changed) {}
    // Returning false drops the character before it reaches the text.
    bool TakesCharacter(TLineEdit&, char16_t character) override { return character >= u'0' && character <= u'9'; }
    void OnChanged(TLineEdit&) override { ++changes; }
    int changes = 0;
};

TEST_F(WindowClassesTest, ChecksWhatIsTyped) {
    Main main;
    main.Create();
    main.ShowWin();
    OnlyDigits checker;
    main.page.name.SetChecker(&checker);
    // Of the four characters only 1 and 2 are taken, and the refused ones must not count as
    // changes, hence 2.
    platform::Play(main.Hwnd(), "type 10 \"a1b2\"");
    EXPECT_EQ(main.page.name.GetText(), "12");
    EXPECT_EQ(checker.changes, 2);
    // Selects the "2". Insert() leaves the selection alone and puts "00" in front, so the start
    // moves from 1 to 3. One Undo() takes back both zeros.
    main.page.name.SetSel({1, 2});
    main.page.name.Insert(0, "00");
    EXPECT_EQ(main.page.name.GetText(), "0012");
    EXPECT_EQ(main.page.name.GetSel().start, 3u);
    EXPECT_TRUE(main.page.name.Undo());
    EXPECT_EQ(main.page.name.GetText(), "12");
}

TEST_F(WindowClassesTest, LeavesToASystemControlWhatTheMouseIsOver) {
    Main main;
    main.Create();
    main.ShowWin();
    const TBtn quit(&main, 20);
    // Moves the mouse, has the button repainted at once with Update(), and reads one pixel inside
    // it. Without the repaint the pixel could still show the former look.
    const auto look = [&](const char* script) {
        platform::Play(main.Hwnd(), script);
        quit.Hwnd().Update();
        return platform::Canvas(quit.Hwnd()).GetPixel({8, 8});
    };
    const platform::Color plain = look("move 5 5");
    EXPECT_NE(look("move 20"), plain);
    EXPECT_EQ(look("move 5 5"), plain);
}

struct Plain : TWin {
    using TWin::TWin;
    const char* GetClassName() const override { return "Plain"; }
    // This message comes before the one for OnNcCreate, so the object must already know its handle
    // here; otherwise the other text is logged.
    bool OnGetMinMaxInfo(platform::MinMaxInfo& info) override {
        events.push_back(hwnd ? "limits" : "limits without a window");
        return TWin::OnGetMinMaxInfo(info);
    }
    bool OnNcCreate(platform::WindowSpec& spec) override {
        events.push_back("born");
        return TWin::OnNcCreate(spec);
    }
    // Answering false makes the creation fail, which the test uses for its second window.
    bool OnCreate(platform::WindowSpec&) override { return accepts; }
    bool accepts = true;
};

TEST_F(WindowClassesTest, ReachesTheObjectFromTheFirstMessageOn) {
    Plain window;
    EXPECT_EQ(window.GetTextLength(), 1);
    window.SetText("Early");
    // Hidden before it has a window, so Create() must keep it hidden. The results tell whether it
    // was visible before: the first ShowWin() below gives false, the second true.
    EXPECT_TRUE(window.HideWin());
    EXPECT_TRUE(window.Create());
    EXPECT_THAT(events, ElementsAre("limits", "born"));
    EXPECT_EQ(window.GetText(), "Early");
    EXPECT_FALSE(window.ShowWin());
    EXPECT_TRUE(window.ShowWin());
    Plain refused;
    refused.accepts = false;
    EXPECT_FALSE(refused.Create());
    EXPECT_FALSE(refused.HasWindow());
    // Room for five characters and the terminator, so "Long text" is cut to "Long ".
    char text[6];
    EXPECT_TRUE(window.GetCommandText(5, 4, text, sizeof text));
    EXPECT_STREQ(text, "Long ");
}

TEST_F(WindowClassesTest, AsksForAText) {
    TInputBox box{.message = "Which name?",
                  .title = "Name",
                  .label = "Name:",
                  .checkText = "Keep",
                  .buttons = {{1, "OK"}, {2, "Cancel"}},
                  .text = "old",
                  .textSize = 5};
    // The size 5 includes the terminator, so four letters of "longer" fit, and they replace "old".
    // The click on 104 sets the check mark, and the one on 1 ends Run() with 1.
    ASSERT_TRUE(platform::StartScript("wait \"Name\"; type \"longer\"; click 104; click 1"));
    EXPECT_EQ(box.Run({}), 1);
    EXPECT_EQ(box.text, "long");
    EXPECT_TRUE(box.isChecked);
}

}  // namespace
}  // namespace launcher
