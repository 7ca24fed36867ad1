// Pages from a server of the test's own, read by mouse and keys.

#include <atomic>
#include <gmock/gmock.h>
#include <random>

#include "platform/Clock.h"
#include "platform/win/web/PageCheck.h"
#include "platform/win/web/PageText.h"
#include "platform/win/web/PageView.h"
#include "platform/win/web/WebPane.h"
#include "tests/platform/win/Stage.h"
#include "tests/support/HttpThread.h"

namespace platform {
namespace {

using standin::HttpReply;
using testing::ElementsAre;

// Loads pages into a web pane from a small HTTP server and checks what the pane shows, reports and
// remembers. The fixture registers its replies before it starts the server, and the listener keeps
// counts and lists of what the pane tells it. Loading goes on while messages are handled, so a
// test starts it and then waits in Until, which keeps the dialog running. The later tests leave
// out pane and server and give page text straight to the page check and the page view, much of it
// damaged or extreme.
class Listener : public WebPaneListener {
public:
    bool BeforeNavigate(const WebRequest& request) override {
        return request.url.find("/forbidden") == std::string::npos;
    }
    // Is also called for the pane's own error page, so a failed load raises the count as well.
    void OnDocumentComplete(const std::string&) override { ++complete; }
    // Returning false leaves it to the pane to show its own words about the failure.
    bool OnPageError(const std::string&, uint32_t status) override {
        failures.push_back(status);
        return false;
    }
    void OnTitle(const std::string& title) override { titles.push_back(title); }

    int complete = 0;
    std::vector<uint32_t> failures;
    std::vector<std::string> titles;
};

class WebPaneTest : public testing::Test {
protected:
    // Replies and listener are set up before the server starts and before any test navigates, so
    // no early request or event gets lost.
    WebPaneTest() {
        UseWebPanes();
        dialog = CreateDialog(
            {.style = style::Overlapped,
             .place = {0, 0, 200, 150},
             .controls = {{WebPane::Class, 1, style::Visible | style::TabStop, {0, 0, 200, 130}},
                          {button::Class, 2, style::Visible | style::TabStop, {0, 132, 50, 146}, u"Next"}}},
            {},
            [](Window, uint32_t message, uintptr_t, intptr_t) -> intptr_t { return message == message::InitDialog; });
        dialog.Show();
        pane = WebPane::Of(dialog.Item(1));
        pane->SetListener(&listener);
        // 40 by 30 pixels of 4 bytes each make the 4800 bytes.
        Picture dot{40, 30, 4, std::vector<std::byte>(4800, std::byte{200})};
        std::string png;
        EXPECT_TRUE(EncodePng(dot.View(), png));
        Serve("/page", "text/html",
              "<title>Page</title><link rel=stylesheet href=look.css><p><a href=/other>Other</a> <a "
              "href='#end'>End</a></p>"
              "<img src=dot.png><div class=tall></div><p id=end>The end</p>");
        Serve("/other", "text/html; charset=windows-1252", "<title>\xC9t\xE9</title>text");
        // The sheet imports itself, so the pane has to notice the circle and still apply the rule
        // for the tall box.
        Serve("/look.css", "text/css", "@import url(look.css); .tall { height: 900px }");
        Serve("/dot.png", "image/png", png);
        server.Serve("/slow", [](const auto&) { return HttpReply{.isSilent = true}; });
        // Counts the requests that carry the extra header and fails them all, so that a test can
        // see whether a second try sends the header again.
        server.Serve("/old", [this](const auto& request) {
            readers += request.headers.contains("reader");
            return HttpReply{.status = 412};
        });
        server.Start();
    }
    // Runs before the members are destroyed, so the pane closes while its listener and the server
    // still exist.
    ~WebPaneTest() override { dialog.Destroy(); }

    void Serve(const std::string& path, const std::string& type, const std::string& body) {
        // Copies body and type into the handler, which is called long after the arguments are
        // gone.
        server.Serve(path, [=](const auto&) { return HttpReply{.body = body, .type = type}; });
    }
    // Handles the dialog's messages between looks at the condition, for up to 20 seconds. The
    // unsigned difference stays right when the tick count starts again at 0. A timeout leaves only
    // this function, marked as a failure; the test that called it goes on.
    template <class Condition>
    void Until(Condition&& condition) {
        for (const uint32_t begun = Ticks(); !condition();) {
            ASSERT_LT(Ticks() - begun, 20'000u);
            WaitMessage(20);
            Settle(dialog);
        }
    }
    void Open(const std::string& path) {
        // Has to be read before Navigate: the pane may have completed other pages already, and
        // only a higher count means this one.
        const int before = listener.complete;
        pane->Navigate({.url = server.Url(path)});
        Until([&] { return listener.complete > before; });
    }

    // The server's handler raises it while the test runs on, hence atomic. It stands before the
    // server so that it is destroyed after it.
    std::atomic<int> readers = 0;  // who said who they are
    HttpThread server;
    Listener listener;
    Window dialog;
    // Belongs to the window it was taken from and is of no use once the dialog is destroyed.
    WebPane* pane;
};

TEST_F(WebPaneTest, ShowsPagesAndFollowsTheirLinks) {
    Open("/page");
    const Window window = dialog.Item(1);
    const ScrollInfo info = window.GetScrollInfo(ScrollBarKind::Vertical);
    EXPECT_GT(info.max, 900);  // so the style sheet holds
    window.Focus();
    // The first Tab reaches "Other" and the second "End", whose target lies below the box of 900
    // pixels.
    Play(dialog, "key Tab; key Tab; key Enter");  // to a place in the page
    EXPECT_GT(window.GetScrollInfo(ScrollBarKind::Vertical).position, 500);
    Play(dialog, "key Tab");  // behind the last link
    EXPECT_EQ(FocusWindow(), dialog.Item(2));
    window.Focus();
    Play(dialog, "key Tab; key Enter");
    Until([&] { return listener.titles.size() == 2; });
    EXPECT_THAT(listener.titles, ElementsAre("Page", "\u00C9t\u00E9"));
    EXPECT_TRUE(pane->GoBack());
    Until([&] { return listener.titles.size() == 3; });
    // One step back from the second page was the start of the history, so the jump to the end of
    // the first page has left no step of its own.
    EXPECT_FALSE(pane->GoBack());
    EXPECT_TRUE(pane->GoForward());
}

TEST_F(WebPaneTest, TellsWhyAPageDoesNotCome) {
    Open("/other");
    pane->Navigate({.url = server.Url("/old"), .headers = {"Reader: Ann"}});
    Until([&] { return listener.complete == 2; });  // its place is taken by the pane's own words
    dialog.Item(1).Focus();
    Play(dialog, "key Tab; key Enter");  // which offer to try again
    Until([&] { return listener.complete == 3; });
    // One from Navigate and one from the link that tries again: the repeated request carries the
    // same header.
    EXPECT_EQ(readers, 2);
    Open("/missing");
    EXPECT_THAT(listener.failures, ElementsAre(412u, 412u, 404u));
    EXPECT_NE(pane->Html().find("404"), std::string::npos);
    EXPECT_TRUE(pane->Refresh());
    Until([&] { return listener.failures.size() == 4 && !pane->IsBusy(); });
    EXPECT_TRUE(pane->GoBack());  // to the last page that came
    Until([&] { return !pane->IsBusy(); });
    EXPECT_EQ(pane->Title(), "\u00C9t\u00E9");
    // The listener turns this address down before anything is fetched, so there is nothing to be
    // busy with.
    pane->Navigate({.url = server.Url("/forbidden")});
    EXPECT_FALSE(pane->IsBusy());
    server.Stop();
    // Still returns, although nobody answers, because a failed load completes too.
    Open("/page");
    EXPECT_EQ(listener.failures.back(), web_failure::CannotConnect);
}

TEST_F(WebPaneTest, StaysAliveWhileAServerIsSilent) {
    pane->Navigate({.url = server.Url("/slow")});
    Play(dialog, "click 2; pause 100");
    EXPECT_TRUE(pane->IsBusy());
    Open("/page");  // without waiting for the other
    pane->Navigate({.url = server.Url("/slow")});
    const uint32_t begun = Ticks();
    dialog.Destroy();
    // Closing must not wait for the silent server.
    EXPECT_LT(Ticks() - begun, 2000u);
}

TEST(PageCheckTest, RefusesPagesThatNestWithoutEnd) {
    const auto repeat = [](const std::string& part, size_t count) {
        std::string text;
        while (count-- > 0)
            text += part;
        return text;
    };
    EXPECT_TRUE(IsSoundPage(repeat("<p>text<br><li>item", 5000)));
    EXPECT_TRUE(IsSoundPage(repeat("<div><b>text</b></div>", 5000)));
    EXPECT_FALSE(IsSoundPage(repeat("<div>", 5000)));
    // The wrong end tag closes nothing, so 5000 elements stay open inside each other.
    EXPECT_FALSE(IsSoundPage(repeat("<b></i>", 5000)));
    // Far fewer levels than in the cases above, but with 50,000 paragraphs inside them.
    EXPECT_FALSE(IsSoundPage(repeat("<i class=a>", 300) + repeat("<p>x", 50'000)));
    std::string text;
    EXPECT_FALSE(ToPageText("MZ", "application/octet-stream", text));
    ASSERT_TRUE(ToPageText("<b>", "text/plain", text));
    EXPECT_EQ(text, "<pre>&lt;b&gt;</pre>");
}

// One column more or less than the layout bears ends the program.
TEST(PageViewTest, BoundsWhatACellSpans) {
    const std::string ends[] = {"<td COLSPAN=%s>a<td rowspan=%s>b",
                                "<div style='display: table-cell' colspan=%s>a</div>",
                                "<a style='display: table-cell' colspan=%s>a</a>"};
    for (std::string part : ends) {
        // Below zero, zero, huge, too large for 32 bits, no number at all, and an ordinary value.
        for (const std::string span : {"-2199091", "0", "20000000", "99999999999", "x", "2"}) {
            std::string page =
                "<table><tr>" + part + "</tr><tr><td>c</table><div style='display: table'>" + part + "</div>";
            // Fills in each mark in turn. It ends because no value contains a mark itself.
            for (size_t at; (at = page.find("%s")) != page.npos;)
                page.replace(at, 2, span);
            PageView view(page, "http://x/", {200, 200}, [](FetchedFile::Kind, const std::string&) {});
            EXPECT_GT(view.Height(), 0) << page;
            // A span counted in millions may not add height for rows that do not exist.
            EXPECT_LT(view.Height(), 1000) << page;
        }
    }
}

TEST(PageViewTest, MayAskToBeFetchedAgain) {
    // Negative pauses become 0 and long ones stop at 86400 seconds, a day. The 0 is also the
    // answer for a page without any such wish.
    const std::pair<const char*, uint32_t> cases[] = {{"5", 5}, {"0", 0}, {"-3", 0}, {"99999999999", 86400}};
    for (const auto& [wish, pause] : cases) {
        const std::string page = std::string("<title>Soon</title><meta http-equiv=\"refresh\" content=") + wish + ">";
        EXPECT_EQ(PageView(page, "http://x/", {200, 200}, {}).RefreshPause(), pause) << wish;
    }
    EXPECT_EQ(PageView("<p>text", "http://x/", {200, 200}, {}).RefreshPause(), 0u);
}

// Each would be laid out several times for each time that the one around it is.
TEST(PageViewTest, TablesInTablesComeToAnEnd) {
    // If each level laid out its content only twice, 60 levels would already take 2 to the power
    // of 60 passes.
    std::string page;
    for (int i = 0; i < 60; ++i)
        page += "<table><tr><td><div style='display: table'>";
    PageView view(page + "text", "http://x/", {200, 200}, [](FetchedFile::Kind, const std::string&) {});
    EXPECT_GT(view.Height(), 0);
}

TEST(PageViewTest, LaysOutAnyPage) {
    const std::string page =
        "<html><head><style>p { float: left; width: 50%; margin: 2px } .a:before { content: 'x' }</style></head><body>"
        "<table border=1><tr><td colspan=2 rowspan=3>a<td>b</tr><tr><td>c</table><ol type=i><li>d<li>e</ol>"
        "<p class=a style='position: absolute; top: 10px'>f <a href=x>g</a><img src=h.png width=10%></p></body></html>";
    std::mt19937 chance(5);
    Canvas canvas;
    const DrawHandle bitmap = CreateBitmap(Size{200, 200});
    canvas.Select(bitmap);
    for (int round = 0; round < 300; ++round) {
        std::string damaged = page;
        // Round 0 leaves the page whole; later rounds overwrite up to five characters with ones
        // that matter to HTML and CSS. The fixed seed makes each run the same.
        for (int i = 0; round > 0 && i < 5; ++i)
            damaged[chance() % damaged.size()] = "<>/='\" :;%9"[chance() % 11];
        if (!IsSoundPage(damaged)) continue;
        PageView view(damaged, "http://x/", {200, 200}, [](FetchedFile::Kind, const std::string&) {});
        view.Draw(canvas, 0, {0, 0, 200, 200});
        view.Links();
    }
    canvas.Select(Stock(StockObject::SystemFont));
}

}  // namespace
}  // namespace platform
