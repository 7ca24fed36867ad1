/*
 * Shows a web page in a window and keeps the history of the pages visited. A request goes through
 * Start to the fetcher, whose answers TakeParts collects when PartsCame arrives. The page's text
 * becomes `next`, and ShowNext puts it in the place of `page` once it is ready, so the old page
 * stays in sight until then. The history changes only in ShowNext, so a load that fails or is
 * stopped leaves it as it was. Handlers of the listener can start another load or close the
 * window, which is why `loading` and window.Exists() are tested again after calling them.
 */
#include "platform/win/web/WebPane.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "platform/Clock.h"
#include "platform/CodePage.h"
#include "platform/Format.h"
#include "platform/win/Control.h"
#include "platform/win/Keys.h"
#include "platform/win/MessageLoop.h"
#include "platform/win/ScrollBars.h"
#include "platform/win/SystemTexts.h"
#include "platform/win/Theme.h"
#include "platform/win/web/PageCheck.h"
#include "platform/win/web/PageText.h"
#include "platform/win/web/PageView.h"

namespace platform {

namespace {

constexpr uint32_t PartsCame = message::User + 1;
constexpr uintptr_t BusyTimer = 1, RefreshTimer = 2;
constexpr uint32_t BusyStep = 50;      // milliseconds
constexpr uint32_t SlowAfter = 6'000;  // the user is told that the server takes its time
constexpr int32_t NoLink = -1;
constexpr uint32_t F5 = key::F1 + 4;

uint32_t StatusOf(const FetchedFile& file) {
    if (file.error == Error::None) return static_cast<uint32_t>(file.status);
    if (file.error == Error::ServerSilent) return web_failure::TimeOut;
    return file.error == Error::CannotConnect ? web_failure::CannotConnect : web_failure::NotFound;
}

std::string Said(std::u16string_view english) {
    return ToUtf8(Translated(english));
}

std::string FailureText(uint32_t status) {
    switch (status) {
        case web_failure::TimeOut: return Said(u"The server did not answer in time.");
        case web_failure::CannotConnect: return Said(u"There is no connection to the server.");
        case web_failure::NotFound: return Said(u"The server was not found, or the connection was lost.");
        // A status of 200 gets here when the server did answer but TakePage could not make a page
        // of what it sent.
        case 200: return Said(u"It is of a kind that is not shown here.");
        default: return Format(Said(u"The server answered with the number %u.").c_str(), status);
    }
}

class WebPaneControl : public Control, public WebPane {
public:
    explicit WebPaneControl(Window window) : Control(window), fetcher(window, PartsCame) {}

    intptr_t Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) override;

    // Without a listener the calls go to `silence`, which does nothing and lets requests through,
    // so the pointer is never null and no caller tests it.
    void SetListener(WebPaneListener* newListener) override { listener = newListener ? newListener : &silence; }
    void Navigate(const WebRequest& request) override { Start({request, 0}, std::nullopt); }
    void ShowPage(const std::string& html, const std::string& url) override;
    // While a failure is shown, back means the entry at `place`, which never left the history.
    // Otherwise, at place 0, the subtraction wraps to the largest size_t, which GoTo turns down as
    // beyond the history.
    bool GoBack() override { return GoTo(failure ? place : place - 1); }
    bool GoForward() override { return GoTo(place + 1); }
    bool Refresh() override;
    void Stop() override;
    bool IsBusy() const override { return loading.has_value(); }
    const std::string& Url() const override { return page ? page->Url() : nothing; }
    const std::string& Title() const override { return page ? page->Title() : nothing; }
    const std::string& Html() const override { return page ? page->Html() : nothing; }

private:
    struct Visit {
        WebRequest request;
        int32_t scrollY;  // where the user had been
    };
    struct Load {
        Visit visit;
        std::optional<size_t> place;  // in the history; none: a new one behind the present
        uint32_t begun;
    };

    void Start(const Visit& visit, std::optional<size_t> historyPlace);
    bool GoTo(size_t historyPlace);
    void TakeParts();
    void TakePage(const FetchedFile& file);
    void Fail(const std::string& url, uint32_t status);
    std::unique_ptr<PageView> MakePage(std::string html, const std::string& url);
    void ShowNext();
    void TellParts();

    void Arrange();
    void ScrollTo(int32_t y);
    void Follow(const std::string& url);
    void MarkLink(int32_t link);
    int32_t NextLink(bool back) const;
    void Hover(const std::string& link);
    bool PressKey(uint32_t pressed);

    void Paint(uintptr_t given);
    void PaintBusy(Canvas& canvas);

    const std::string nothing;
    WebPaneListener silence;
    WebPaneListener* listener = &silence;
    PageFetcher fetcher;
    std::optional<Load> loading;
    std::optional<Load> failure;  // while the pane says that this page did not come
    std::unique_ptr<PageView> page;
    std::unique_ptr<PageView> next;  // until its style sheets are there
    std::vector<Visit> history;
    std::vector<std::string> headers;  // of the last request; all that follows from it has them, too
    size_t place = 0;
    // Parts that the newest page asked for, and those that came, with an error or without; equal
    // counts mean that nothing is outstanding.
    int32_t partsWanted = 0;
    int32_t partsCome = 0;
    bool isArranging = false;
    int32_t scrollY = 0;
    // An index into page->Links(), so ShowNext has to clear it when the page changes. Code that
    // finds a link marked uses `page` without a test.
    int32_t markedLink = NoLink;
    std::string hovered;
};

// Loading

void WebPaneControl::Start(const Visit& visit, std::optional<size_t> historyPlace) {
    // The listener is asked before anything changes, so a refusal leaves a running load and the
    // present page untouched.
    if (!listener->BeforeNavigate(visit.request) || !window.Exists()) return;
    // Answers still due belong to the page being left, and TakeParts could not tell its parts from
    // those of the new one.
    fetcher.Forget();
    next = nullptr;
    loading = Load{visit, historyPlace, Ticks()};
    headers = visit.request.headers;
    fetcher.Fetch(FetchedFile::Kind::Page, visit.request);
    window.KillTimer(RefreshTimer);
    window.SetTimer(BusyTimer, BusyStep);
    window.Invalidate();
    listener->OnDownloadBegin();
}

bool WebPaneControl::GoTo(size_t historyPlace) {
    if (historyPlace >= history.size()) return false;
    const Visit visit = history[historyPlace];
    Start(visit, historyPlace);
    return true;
}

bool WebPaneControl::Refresh() {
    if (!failure) return GoTo(place);
    // A copy, because a listener that calls ShowPage from BeforeNavigate empties `failure` while
    // Start still reads the visit. Passing the old place on lets a failed step through the history
    // load into its own entry again.
    const Load again = *failure;
    Start(again.visit, again.place);
    return true;
}

void WebPaneControl::Stop() {
    fetcher.Forget();
    next = nullptr;
    if (!std::exchange(loading, std::nullopt)) return;
    window.KillTimer(BusyTimer);
    window.Invalidate();
    listener->OnDownloadComplete();
}

std::unique_ptr<PageView> WebPaneControl::MakePage(std::string html, const std::string& url) {
    // Zeroed before the page is made, so that whatever it asks for through the callback is counted
    // from zero, even during its construction.
    partsWanted = partsCome = 0;
    return std::make_unique<PageView>(std::move(html), url, window.ClientRect().Extent(),
                                      [this](FetchedFile::Kind kind, const std::string& part) {
                                          ++partsWanted;
                                          fetcher.Fetch(kind, {.url = part, .headers = headers});
                                      });
}

void WebPaneControl::ShowPage(const std::string& html, const std::string& url) {
    // Stop empties `loading`, so ShowNext adds no history entry for this page. If the page has to
    // wait for style sheets, TakeParts shows it later.
    Stop();
    if (!window.Exists() || !IsSoundPage(html)) return;
    failure.reset();
    next = MakePage(html, url);
    if (next->IsReady()) ShowNext();
}

void WebPaneControl::TakeParts() {
    for (const FetchedFile& file : fetcher.Take()) {
        if (file.kind == FetchedFile::Kind::Page) {
            TakePage(file);
            if (!window.Exists()) return;
            continue;
        }
        // While a next page waits, the parts are its own, since Start or Stop has made the fetcher
        // forget those of the page still shown.
        PageView* const whole = next ? next.get() : page.get();
        if (!whole) continue;
        whole->Add(file);
        ++partsCome;
        if (next && next->IsReady()) {
            ShowNext();
        } else {
            Arrange();
            TellParts();
        }
        if (!window.Exists()) return;
    }
}

void WebPaneControl::TakePage(const FetchedFile& file) {
    std::string html;
    const bool hasCome = file.error == Error::None && file.status >= 200 && file.status < 300;
    if (!hasCome || !ToPageText(file.bytes, file.type, html) || !IsSoundPage(html))
        return Fail(file.url, StatusOf(file));
    next = MakePage(std::move(html), file.url);
    if (next->IsReady()) ShowNext();
}

// Whoever listens may have gone elsewhere already; else the pane says what happened.
void WebPaneControl::Fail(const std::string& url, uint32_t status) {
    // `loading` is emptied before the listener hears of the failure. If it is set afterwards, a
    // handler has begun another load, and the failure page must not take its place.
    const Load failed = *std::exchange(loading, std::nullopt);
    window.KillTimer(BusyTimer);
    window.Invalidate();
    const bool isShown = listener->OnPageError(url, status);
    if (!window.Exists() || loading) return;
    listener->OnDownloadComplete();
    if (isShown || !window.Exists() || loading) return;
    // Keeps the request for Refresh to repeat. It must be set before ShowNext, which reads it to
    // tell whether back is possible.
    failure = failed;
    next =
        MakePage("<h2>" + Said(u"This page cannot be shown") + "</h2><p>" + FailureText(status) + "</p><p><a href=\"" +
                     EscapeHtml(failed.visit.request.url) + "\">" + Said(u"Try again") + "</a></p>",
                 url);
    ShowNext();
}

void WebPaneControl::ShowNext() {
    page = std::move(next);
    window.KillTimer(RefreshTimer);
    if (const uint32_t seconds = page->RefreshPause()) window.SetTimer(RefreshTimer, seconds * 1000);
    markedLink = NoLink;
    hovered.clear();
    int32_t top = 0;
    if (loading) {
        const Load load = *std::exchange(loading, std::nullopt);
        failure.reset();
        // Only a new visit cuts the history. With A, B, C and place 1, a visit to D records how
        // far B was scrolled, drops C and gives A, B, D with place 2. A step through the history
        // or a reload keeps the entries and only sets `place`.
        if (!load.place) {
            if (!history.empty()) {
                history[place].scrollY = scrollY;
                history.resize(place + 1);
            }
            history.push_back(load.visit);
        }
        place = load.place.value_or(history.size() - 1);
        top = load.visit.scrollY;
        const std::string& url = load.visit.request.url;
        const size_t mark = url.find('#');
        // A remembered place wins over the fragment. Otherwise `#parts` looks up `parts`, and a
        // negative answer becomes the top of the page.
        if (mark != url.npos && top == 0) top = std::max(0, page->PlaceOf(url.substr(mark + 1)));
        window.KillTimer(BusyTimer);
    }
    // Arrange scrolls to scrollY again, so the old page's offset has to go first. The wanted top
    // follows after it, because ScrollTo clamps by the height of the page as Arrange has laid it
    // out.
    scrollY = 0;
    Arrange();
    ScrollTo(top);
    window.Invalidate();
    listener->OnNavigateComplete(page->Url());
    if (window.Exists() && page) listener->OnTitle(page->Title());
    // From a failure page, back leads to the entry at `place`, so it is possible even when place
    // is 0.
    if (window.Exists())
        listener->OnHistoryChange(place > 0 || (failure && !history.empty()), place + 1 < history.size());
    if (window.Exists()) TellParts();
}

// Completion is told only when nothing is outstanding and no other page is on its way. A page
// without parts gets there straight from ShowNext, with 0 of 0.
void WebPaneControl::TellParts() {
    listener->OnProgress(partsCome, partsWanted);
    if (!window.Exists() || partsCome < partsWanted || !page || next || loading) return;
    listener->OnDownloadComplete();
    if (window.Exists() && page) listener->OnDocumentComplete(page->Url());
}

// Place and links

void WebPaneControl::Arrange() {
    if (isArranging || !page) return;  // the bar's coming changes the size
    isArranging = true;
    // Showing the bar narrows the page, which can make it higher. Say a page is 820 high in a
    // window of 800: the first round brings the bar, the second measures the narrower page at 850
    // and keeps it. The SetRoom after the loop fits the page to the width that the last change of
    // the bar left.
    for (int round = 0; round < 2; ++round) {
        page->SetRoom(window.ClientRect().Extent());
        window.ShowScrollBar(ScrollBarKind::Vertical, page->Height() > window.ClientRect().Height());
    }
    page->SetRoom(window.ClientRect().Extent());
    isArranging = false;
    ScrollTo(scrollY);
    window.Invalidate();
}

void WebPaneControl::ScrollTo(int32_t y) {
    const int32_t height = page ? page->Height() : 0;
    const int32_t room = std::max(1, window.ClientRect().Height());
    // For a page 2000 high in a window of 800, the offset stays within 0 to 1200, so callers may
    // pass values beyond the ends, as the End key does with INT32_MAX. A page lower than the
    // window stays at 0.
    const int32_t to = std::clamp(y, 0, std::max(0, height - room));
    if (std::exchange(scrollY, to) != to) window.Invalidate();
    window.SetScrollInfo(ScrollBarKind::Vertical, {0, std::max(0, height - 1), room, scrollY});
}

void WebPaneControl::Follow(const std::string& url) {
    const size_t mark = url.find('#');
    // Both addresses are compared without their fragments. A link within the page only scrolls,
    // with no request and no history entry, and a negative answer from PlaceOf leaves the page
    // where it is.
    if (page && mark != url.npos && url.substr(0, mark) == page->Url().substr(0, page->Url().find('#'))) {
        const int32_t top = page->PlaceOf(url.substr(mark + 1));
        if (top >= 0) ScrollTo(top);
        return;
    }
    if (!url.starts_with("http://") && !url.starts_with("https://")) return;
    Navigate({.url = url, .headers = headers});
}

int32_t WebPaneControl::NextLink(bool back) const {
    const auto count = page ? static_cast<int32_t>(page->Links().size()) : 0;
    // With three links, Tab starts at 0 and Shift+Tab at 2. A step past either end gives NoLink,
    // as does a page without links, and GetDialogCode then leaves Tab to the dialog.
    const int32_t link = markedLink == NoLink ? (back ? count - 1 : 0) : markedLink + (back ? -1 : 1);
    return link >= 0 && link < count ? link : NoLink;
}

void WebPaneControl::MarkLink(int32_t link) {
    markedLink = link;
    window.Invalidate();
    if (link == NoLink) return;
    const PixelRect rect = page->Links()[static_cast<size_t>(link)].place;
    const int32_t room = window.ClientRect().Height();
    const int32_t margin = theme::Scaled(16);
    if (rect.top < scrollY + margin) ScrollTo(rect.top - margin);
    // In a view 400 high at offset 0, with a margin of 16, a link from 500 to 520 scrolls to 136,
    // which puts its lower edge 16 above the bottom. scrollY is read afresh here, as the line
    // before may have changed it.
    if (rect.bottom > scrollY + room - margin) ScrollTo(rect.bottom - room + margin);
}

void WebPaneControl::Hover(const std::string& link) {
    if (hovered == link) return;
    hovered = link;
    listener->OnStatusText(link);
}

bool WebPaneControl::PressKey(uint32_t pressed) {
    const int32_t step = theme::Scaled(48);
    // A page step keeps a strip of the old view in sight: with a step of 48, a view 800 high moves
    // by 752. A very low window still moves by one step.
    const int32_t room = std::max(step, window.ClientRect().Height() - step);
    switch (pressed) {
        case key::Tab: MarkLink(NextLink(key::IsDown(key::Shift))); return true;
        case key::Return:
            if (markedLink != NoLink) Follow(page->Links()[static_cast<size_t>(markedLink)].url);
            return true;
        case key::Up: ScrollTo(scrollY - step); return true;
        case key::Down: ScrollTo(scrollY + step); return true;
        case key::PageUp: ScrollTo(scrollY - room); return true;
        case key::PageDown:
        case key::Space: ScrollTo(scrollY + room); return true;
        case key::Home: ScrollTo(0); return true;
        case key::End: ScrollTo(INT32_MAX); return true;
        case key::Back: GoBack(); return true;
        case F5: Refresh(); return true;
        default: return false;
    }
}

intptr_t WebPaneControl::Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) {
    intptr_t result = 0;
    if (HandleFont(message, wParam, lParam, result)) return result;
    const Point mouse = PointIn(lParam);
    const auto linkAt = [&](Point client) { return page ? page->LinkAt({client.x, client.y + scrollY}) : nothing; };
    switch (message) {
        case PartsCame: return TakeParts(), 0;
        case message::Timer: {
            // Start stops this timer once the request goes out. If the listener refuses, the timer
            // runs on and asks again after the same pause.
            if (wParam == RefreshTimer) return Refresh(), 0;
            const PixelRect area = window.ClientRect();
            const bool isSlow = loading && Ticks() - loading->begun >= SlowAfter;
            window.Invalidate(isSlow || !page ? area : PixelRect{0, 0, area.right, theme::Scaled(4)});
            return 0;
        }
        case message::Size: return Arrange(), 0;
        case message::SystemColorChange:
            if (page) page->Restyle();
            return Arrange(), 0;
        case message::EraseBackground: return 1;
        case message::Paint: return Paint(wParam), 0;
        case message::GetDialogCode: {
            const auto* const asked = reinterpret_cast<const Message*>(lParam);
            const uintptr_t pressed = asked && asked->message == message::KeyDown ? asked->wParam : 0;
            // Tab is claimed only while a link is left in that direction, and Enter only on a
            // marked link. Otherwise the dialog keeps them, to move the focus on or press its
            // default button.
            const bool takesTab = pressed == key::Tab && NextLink(key::IsDown(key::Shift)) != NoLink;
            const bool takesEnter = pressed == key::Return && markedLink != NoLink;
            return dialog_code::WantArrows | (takesTab ? dialog_code::WantTab : 0) |
                   (takesEnter ? dialog_code::WantAllKeys : 0);
        }
        case message::SetFocus:
        case message::KillFocus:
            markedLink = NoLink;
            DamageFrame(*FindWindow(window));
            window.Invalidate();
            return 0;
        case message::KeyDown:
            if (PressKey(static_cast<uint32_t>(wParam))) return 0;
            break;
        case message::SysKeyDown:
            if (wParam == key::Left) return GoBack(), 0;
            if (wParam == key::Right) return GoForward(), 0;
            break;
        case message::LeftDown: return window.Focus(), 0;
        case message::LeftUp:
            if (const std::string link = linkAt(mouse); !link.empty()) Follow(link);
            return 0;
        case message::MouseMove: window.TrackLeave(); return Hover(linkAt(mouse)), 0;
        case message::MouseLeave: return Hover({}), 0;
        case message::SetCursor:
            SetCursor(GetSystemCursor(linkAt(window.FromScreen(CursorPosition())).empty() ? SystemCursor::Arrow
                                                                                          : SystemCursor::Hand));
            return 1;
        case message::MouseWheel: {
            // The high word is signed: 0xFF88 is -120, one notch towards the user. With 3 wheel
            // lines and no scaling, the offset then grows by 54.
            const int32_t notches = static_cast<int16_t>(HighWord(wParam)) / 120;
            return ScrollTo(scrollY - notches * GetDisplayMetrics().wheelLines * theme::Scaled(18)), 0;
        }
        case message::VScroll:
            return ScrollTo(ScrolledTo(wParam, scrollY, theme::Scaled(36), window.ClientRect().Height())), 0;
        default: break;
    }
    return DefaultProc(window, message, wParam, lParam);
}

void WebPaneControl::Paint(uintptr_t given) {
    PaintCanvas canvas(window, given);
    const PixelRect damage = canvas.Damage();
    canvas.Fill(damage, GetSystemColor(SystemColor::Window));
    if (page) page->Draw(canvas, scrollY, damage);
    const bool isOnLink = markedLink != NoLink;
    if (HasFocus() && (isOnLink || !(Style() & style::Border))) {  // a border shows the focus itself
        const PixelRect mark =
            isOnLink ? page->Links()[static_cast<size_t>(markedLink)].place - Point{0, scrollY} : window.ClientRect();
        theme::DrawFocus(canvas, isOnLink ? mark.Inset(-theme::Scaled(3)) : mark);
    }
    if (loading) PaintBusy(canvas);
}

// A light that wanders along the top, and words while there is nothing else to see or the server takes long.
void WebPaneControl::PaintBusy(Canvas& canvas) {
    const PixelRect area = window.ClientRect();
    // The unsigned difference stays right when the counter wraps: from 0xFFFFFF00 to 0x100 it
    // gives 512.
    const uint32_t since = Ticks() - loading->begun;
    const int32_t length = area.Width() / 4;
    // One passage takes 1600 milliseconds and runs from just outside the left edge to the right
    // edge. In an area 800 wide the light is 200 long: it starts at -200, stands at 800 * 1000 /
    // 1600 - 200 = 300 halfway, and ends at 799.
    const auto x = static_cast<int32_t>(int64_t{since % 1600} * (area.Width() + length) / 1600) - length;
    canvas.Fill({x, 0, x + length, theme::Scaled(3)}, theme::Accent());
    const bool isSlow = since >= SlowAfter;
    if (page && !isSlow) return;
    const std::u16string text =
        Translated(isSlow ? u"The server takes long to answer. Still waiting\u2026" : u"Loading the page\u2026");
    canvas.Select(UsedFont());
    canvas.SetValue(CanvasValue::BackMode, Transparent);
    canvas.SetValue(CanvasValue::TextColor, GetSystemColor(SystemColor::WindowText));
    const Size size = canvas.TextExtent(text);
    const Point corner{(area.Width() - size.width) / 2, (area.Height() - size.height) / 2};
    const PixelRect panel = PixelRect::Of(corner, size).Inset(-theme::Scaled(16), -theme::Scaled(10));
    if (page)
        canvas.FillRound(panel, theme::Radius(), GetSystemColor(SystemColor::Window), theme::Edge(), theme::Hairline());
    canvas.Text(corner, text);
}

}  // namespace

WebPane* WebPane::Of(Window window) {
    const WindowRef data = FindWindow(window);
    return data ? dynamic_cast<WebPane*>(data->control.get()) : nullptr;
}

void UseWebPanes() {
    RegisterClass({.name = WebPane::Class, .style = class_style::DoubleClicks, .proc = ControlProc<WebPaneControl>});
}

}  // namespace platform
