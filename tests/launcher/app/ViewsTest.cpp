// The launcher's own views: buttons, boxes, the licence's reader, and the news.

#include <gmock/gmock.h>

#include "launcher/app/LMessageBox.h"
#include "launcher/app/LTrackingRichEdit.h"
#include "launcher/app/LWebWindow.h"
#include "launcher/winlib/TMemFile.h"
#include "launcher/winlib/TWinApp.h"
#include "platform/Clock.h"
#include "platform/win/Screen.h"
#include "tests/platform/win/Stage.h"
#include "tests/support/HttpThread.h"

namespace launcher {
namespace {

using standin::HttpReply;
using testing::ElementsAre;
namespace style = platform::style;

constexpr int32_t Button = 10, Licence = 11;

// One set of resources serves all tests. The lambda fills it on the first call only, so dialog 1
// and the box's own resources are not added again by the next test.
const platform::Resources& Module() {
    static platform::Resources resources;
    static const Artwork artwork(resources);
    static const bool isReady = [] {
        LMessageBox::AddResources(resources);
        constexpr uint32_t Stop = style::Visible | style::TabStop;
        resources.AddDialog(1, {.style = style::Overlapped,
                                .place = {0, 0, 200, 120},
                                .controls = {{platform::button::Class, Button, Stop, {10, 10, 70, 26}, u"&Next"}}});
        return true;
    }();
    static_cast<void>(isReady);
    return resources;
}

// A dialog with the two controls under test. It counts the notices with code 0 that the licence
// sends and still passes each one on to the base class.
class Stage : public TModelessDlg {
public:
    Stage() : TModelessDlg(nullptr, platform::ResourceName(1)), button(this, Button), licence(this, Licence) {}
    void OnSetup() override { licence.SetBounds({0, 60, 300, 200}); }
    bool OnControlCommand(int32_t id, platform::Window control, uint32_t code) override {
        if (id == Licence && code == 0) ++told;
        return TModelessDlg::OnControlCommand(id, control, code);
    }
    LBitmapButton button;
    LTrackingRichEdit licence;
    int told = 0;
};

class ViewsTest : public testing::Test {
protected:
    ViewsTest() : app(Module()) {}
    // Handles what is still waiting while app is alive, since members are destroyed only after
    // this body.
    ~ViewsTest() override { platform::Settle(); }
    TWinApp app;
};

TEST_F(ViewsTest, ButtonsShowTheirState) {
    Stage stage;
    stage.Create();
    stage.ShowWin();
    const platform::Window button = stage.button.Hwnd();
    // Lets the window settle and paint before it reads a pixel, or the colour could be that of the
    // state before.
    const auto face = [&] {
        platform::Settle(stage.Hwnd());
        button.Update();
        return platform::Canvas(button).GetPixel({8, 8});
    };
    // Compares only the lowest byte of the colours and lets them differ by up to 4.
    const auto isNear = [](platform::Color a, platform::Color b) {
        return std::abs(static_cast<int>(a & 0xFF) - static_cast<int>(b & 0xFF)) < 5;
    };
    // Takes the pointer off the button, so that its normal face is seen first. In the scripts
    // below, 10 is the button's id.
    platform::Play(stage.Hwnd(), "move 300 5");
    const platform::Color normal = face();
    platform::Play(stage.Hwnd(), "move 10");
    const platform::Color hovered = face();
    platform::Play(stage.Hwnd(), "press 10");
    const platform::Color pressed = face();
    platform::Play(stage.Hwnd(), "release; move 300 5");
    // After the release the pointer is elsewhere, so neither the pressed nor the hovered face may
    // remain.
    EXPECT_TRUE(isNear(face(), normal));
    stage.button.DisableWin();
    platform::Play(stage.Hwnd(), "move 30 30");
    EXPECT_FALSE(isNear(face(), normal));
    EXPECT_FALSE(isNear(hovered, normal));
    EXPECT_FALSE(isNear(pressed, normal));
    EXPECT_FALSE(isNear(pressed, hovered));
}

// The end counts however it came into view.
TEST_F(ViewsTest, KnowsWhetherALicenceWasRead) {
    // Sixty lines are far more than fit into the licence's height of 140, so the end is out of
    // view at first.
    std::string text = "{\\rtf1 ";
    for (int i = 0; i < 60; ++i)
        text += "line\\par ";
    text += "}";
    // The first way goes to the end and back to the top: once seen, the end must stay seen
    // although it has left the view.
    for (const char* way : {"key End; key Home", "wheel -100", "press 294 190; pause 20; release", "drag"}) {
        Stage stage;
        stage.Create();
        stage.ShowWin();
        EXPECT_TRUE(stage.licence.IsEndSeen());  // nothing to be read yet
        stage.licence.SetReadOnly(true);
        TMemFile file(std::as_bytes(std::span(text)));
        ASSERT_TRUE(stage.licence.StreamIn(file, true));
        // The point lies within the licence. A click alone must not count as reading, and notices
        // sent up to here are forgotten so that only those of the scrolling count.
        platform::Play(stage.Hwnd(), "click 100 100");
        EXPECT_FALSE(stage.licence.IsEndSeen());
        stage.told = 0;
        if (std::string_view(way) == "drag") {
            // The position is far beyond the text, as if the thumb had been pulled down all the
            // way.
            stage.licence.Hwnd().Send(platform::message::VScroll, platform::ScrollWords(5, 100'000));
        } else if (std::string_view(way).starts_with("press")) {
            // Sixty messages go to the control itself, as many as there are lines, which is enough
            // to arrive at the end.
            for (int i = 0; i < 60; ++i)
                stage.licence.Hwnd().Send(platform::message::VScroll, platform::ScrollWords(3, 0));
        } else {
            platform::Play(stage.Hwnd(), way);
        }
        platform::Settle(stage.Hwnd());
        EXPECT_TRUE(stage.licence.IsEndSeen()) << way;
        EXPECT_GT(stage.told, 0) << way;
    }
}

// A box, and how it looked when it opened.
class Seen : public LMessageBox {
public:
    using LMessageBox::LMessageBox;
    // The measures have to be taken here, because the box is already closed when Create returns.
    void OnSetup() override {
        LMessageBox::OnSetup();
        caption = GetText();
        place = hwnd.ScreenRect();
        size = hwnd.ClientRect().Extent();
        text = hwnd.Item(146).PlaceRect();
        ok = hwnd.Item(1).PlaceRect();
    }
    std::string caption;
    platform::Size size;
    platform::PixelRect place, text, ok;
};

TEST_F(ViewsTest, MessageBoxesFitTheirText) {
    using Severity = LMessageBox::Severity;
    // Three boxes are opened and closed one after the other, and the app has to go on after the
    // first.
    app.quitWhenMainCloses = false;
    const std::u16string longest(2000, u'w');
    int32_t lastHeight = 0;
    // Each text needs more height than the one before. The last is a single word of 2000 letters,
    // which has to be broken because the box may not become wider than 800.
    const std::pair<Severity, std::u16string> cases[] = {
        {Severity::Failure, u"x"}, {Severity::Warning, u"one\ntwo\nthree\nfour"}, {Severity::Information, longest}};
    std::vector<std::string> captions;
    for (const auto& [severity, text] : cases) {
        Seen box(nullptr, severity, text, 301);
        // The key is set up first, because Create does not return until the box is closed. Its
        // result 1 is the id of the OK button.
        ASSERT_TRUE(platform::StartScript("key Enter"));
        EXPECT_EQ(box.Create(), 1);
        captions.push_back(box.caption);
        EXPECT_GT(box.text.Height(), lastHeight);
        lastHeight = box.text.Height();
        // The button may not cover the text, and the client area must hold both.
        EXPECT_GE(box.ok.top, box.text.bottom);
        EXPECT_GE(box.size.width, std::max(box.text.right, box.ok.right));
        EXPECT_GT(box.size.height, box.ok.bottom);
        EXPECT_LE(box.size.width, 800);
    }
    EXPECT_THAT(captions, ElementsAre("Failure", "Warning", "Info"));
}

TEST_F(ViewsTest, MessageBoxesStayOnTheirOwnersMonitor) {
    // Two monitors side by side. The owner lies on the second, from 1300 to 1700, so the middle of
    // the box is expected at 1500 and not at the first monitor's 512.
    platform::Screen::Get().SetMonitors({{0, 0, 1024, 768}, {1024, 0, 2048, 768}});
    Stage stage;
    stage.Create();
    stage.SetBounds({1300, 200, 1700, 500});
    stage.ShowWin();
    Seen box(&stage, LMessageBox::Severity::Warning, u"x");
    ASSERT_TRUE(platform::StartScript("key Enter"));
    EXPECT_EQ(box.Create(), 1);
    EXPECT_NEAR((box.place.left + box.place.right) / 2, 1500, 1);
    // The screen is shared by all tests, so the single monitor is put back.
    platform::Screen::Get().SetMonitors({{0, 0, 1024, 768}});
}

TEST(UrlTableTest, FallsBackToSupport) {
    LUrlTable urls;
    // Without a support address there is nothing to fall back to: the search gives null, and
    // opening gives 1.
    EXPECT_EQ(urls.FindUrl(7), nullptr);
    platform::WorkerThread opener;
    EXPECT_EQ(urls.OpenUrlExternally(7, opener), 1);
    urls.RegisterUrl(LUrlTable::News, u"http://old/");
    // The second address under the same id replaces the first.
    urls.RegisterUrl(LUrlTable::News, u"http://news/");
    urls.RegisterUrl(LUrlTable::DefaultSupport, u"http://help/");
    EXPECT_TRUE(urls.FindUrl(LUrlTable::News)->url == u"http://news/");
    EXPECT_TRUE(urls.FindUrl(7)->url == u"http://help/");
}

// The test itself is the window's host: it supplies the user agent and counts how often a
// replacement is asked for.
class NewsTest : public ViewsTest, public LNewsHost {
protected:
    std::string UserAgent() const override { return "Launcher/7"; }
    void DownloadReplacement() override { ++replacements; }

    // What the server was asked for until it is quiet. Without a page, for the one that is shown once more.
    std::string Ask(const std::string& page = {}) {
        {
            // The server's handlers write to asked under this lock, too. It is released before the
            // page is loaded, or they could not answer.
            const std::lock_guard lock(mutex);
            asked.clear();
        }
        if (page.empty()) {
            window->Pane().Refresh();
        } else {
            window->Pane().NavigateWithUserAgent(platform::FromUtf8(server.Url(page)));
        }
        const uint32_t begun = platform::Ticks();
        // Messages must be handled while waiting, or the page would get no further. After 20
        // seconds it gives up; the unsigned difference stays right even when the ticks wrap
        // around.
        while (window->Pane().IsBusy() && platform::Ticks() - begun < 20'000) {
            platform::WaitMessage(20);
            platform::Settle();
        }
        const std::lock_guard lock(mutex);
        return asked;
    }
    void Answer(const std::string& path, int status) {
        // The handler runs long after this call has returned, so it keeps a copy of the status.
        server.Serve(path, [=, this](const standin::HttpRequest& request) {
            const std::lock_guard lock(mutex);
            asked += request.path + " " + request.headers.at("user-agent") + "; ";
            return HttpReply{.status = status, .body = "page", .type = "text/html"};
        });
    }

    HttpThread server;
    std::mutex mutex;
    std::string asked;
    int replacements = 0;
    LUrlTable urls;
    // Declared after urls, which it is given, so it is destroyed first.
    std::unique_ptr<LWebWindow> window;
};

TEST_F(NewsTest, GivesWayToTheFallbackPageOnce) {
    // One page for each outcome: 200 is shown as it is, 412 asks for a replacement, and 404 leads
    // to the support page. That page is missing as well, which must not start another round.
    Answer("/news", 200);
    Answer("/old", 412);
    Answer("/missing", 404);
    Answer("/help", 404);
    server.Start();
    urls.RegisterUrl(LUrlTable::DefaultSupport, online::PSWideString(platform::FromUtf8(server.Url("/help"))));
    window = std::make_unique<LWebWindow>(nullptr, TWinCreateParams(), urls, *this);
    ASSERT_TRUE(window->Create());
    EXPECT_EQ(Ask("/news"), "/news Launcher/7; ");
    EXPECT_EQ(Ask("/missing"), "/missing Launcher/7; /help Launcher/7; ");
    EXPECT_EQ(Ask("/missing"), "/missing Launcher/7; /help Launcher/7; ");
    // The pane ended on the support page, yet a refresh has to begin with /missing again.
    EXPECT_EQ(Ask(), "/missing Launcher/7; /help Launcher/7; ") << "trying again means what was wanted";
    EXPECT_EQ(replacements, 0);
    // A 412 is passed to the host and does not lead to the support page.
    EXPECT_EQ(Ask("/old"), "/old Launcher/7; ");
    EXPECT_EQ(replacements, 1);
    // The pane has to follow its window and fill the whole client area.
    window->SetBounds({0, 0, 333, 222});
    EXPECT_EQ(window->Pane().Hwnd().PlaceRect(), window->Hwnd().ClientRect());
    // Closes the window while the server and the host it was given are still there.
    window = nullptr;
}

}  // namespace
}  // namespace launcher
