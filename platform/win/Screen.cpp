/*
 * Keeps the one shared model of the program's top-level windows and makes pictures of it. Threads
 * change the model under one lock and wake the desktop after letting go of it; the desktop reads
 * windows back through ForEach. The constructor settles the display, so UsePictureDisplay has to
 * come before the first Screen::Get. With no desktop, waking and pointer moves do nothing, and the
 * clipboard is a string in this process. Pictures are put together from copies taken under the
 * lock, because window sources must be called without it.
 */
#include "platform/win/Screen.h"

#include <SDL_hints.h>
#include <atomic>
#include <cmath>
#include <cstdio>
#include <optional>
#include <utility>

#include "platform/CodePage.h"
#include "platform/File.h"
#include "platform/Number.h"
#include "platform/win/CanvasState.h"
#include "platform/win/Clipboard.h"
#include "platform/win/PictureDisplay.h"
#include "platform/win/Theme.h"
#include "platform/win/WindowThread.h"

namespace platform {

namespace {

constexpr Size PictureScreen{1024, 768};

// What a program's largest window takes at a scale of 1, with its frame. Where the screen has less room for it than the
// user's scale asks for, all is a little smaller, and every button can be reached.
constexpr Size LargestWindow{960, 680};

// Set at the start of Screen's constructor. From then on UsePictureDisplay refuses, since the size
// has been put to use.
std::atomic<bool> isScreenMade{false};
std::optional<Size> pictureSize;  // before the screen is made: asks for the picture display

// "picture" and "picture 1024x768"
std::optional<Size> ReadPictureSetting() {
    // "picture 800x600" gives that size. Plain "picture", or a size with a zero or a negative
    // number such as "picture 0x600", keeps 1024x768. A setting with any other beginning asks for
    // no picture display.
    std::string setting;
    if (!ReadEnvironment("PLATFORM_DISPLAY", setting) || !setting.starts_with("picture")) return std::nullopt;
    Size size = PictureScreen;
    int width = 0;
    int height = 0;
    if (std::sscanf(setting.c_str(), "picture %dx%d", &width, &height) == 2 && width > 0 && height > 0)
        size = {width, height};
    return size;
}

// A window as it goes into a picture of the screen.
struct Shown {
    Window window;
    PixelRect place;
    std::u16string title;
    bool hasTitleBar;
    std::shared_ptr<Surface> pixels;
    std::function<bool(Picture&)> source;
};

// Copies all that drawing needs, so that the lock can be released before sources are called. Runs
// inside ForEach. An empty place still gets a surface of 1 by 1.
Shown ShownOf(const ScreenWindow& window) {
    auto pixels =
        std::make_shared<Surface>(Size{std::max(1, window.place.Width()), std::max(1, window.place.Height())});
    pixels->Take(window.picture, pixels->Area());
    // Caption is compared as a whole mask: a window with only some of its bits gets no title bar.
    const bool hasTitleBar = (window.style & style::Caption) == style::Caption;
    return {window.window, window.place, window.title, hasTitleBar, std::move(pixels), window.source};
}

// Replaces the copied pixels by what the window's source delivers, and leaves them as last painted
// if it delivers nothing usable. Runs without the screen's lock, as the source is the window's own
// code.
void TakeFromSource(const Shown& shown) {
    Picture picture;
    const WindowRef window = FindWindow(shown.window);
    const bool isOwn = window && window->thread == WindowThread::Shared();
    // The order matters: an empty std::function throws when called, and the source may run only if
    // the window belongs to the shared window thread. The channel count is known only after the
    // call.
    if (!shown.source || !isOwn || !shown.source(picture) || picture.channels != 4) return;
    const Size size{static_cast<int32_t>(picture.width), static_cast<int32_t>(picture.height)};
    shown.pixels->Take(Surface(reinterpret_cast<uint32_t*>(picture.bits.data()), size.width, size),
                       PixelRect::Of({}, size));
}

// Lays a surface over the picture's own bytes, so that copying into the surface fills the picture.
// Rows are counted in pixels there, four bytes each.
Picture ToPicture(const Surface& surface) {
    const Size size = surface.Extent();
    Picture picture{static_cast<uint32_t>(size.width), static_cast<uint32_t>(size.height), 4, {}};
    // Widened before multiplying, so that the byte count is not reckoned in 32 bits. 1024x768
    // takes 3145728 bytes.
    picture.bits.resize(size_t{picture.width} * picture.height * 4);
    Surface out(reinterpret_cast<uint32_t*>(picture.bits.data()), size.width, size);
    out.Take(surface, surface.Area());
    // Sets the top byte of each pixel, its alpha, to 255 and leaves the colours alone, so that the
    // picture is opaque throughout.
    for (int32_t y = 0; y < size.height; ++y) {
        for (int32_t x = 0; x < size.width; ++x)
            out.At({x, y}) |= 0xFF000000;
    }
    return picture;
}

// A window's place is without its title bar, so the bar is drawn above it: with a top of 100 and a
// caption height of 30, the frame begins at 70.
void DrawTitleBar(Canvas& canvas, const Shown& shown) {
    canvas.Select(CreateFont(GetSystemFont(SystemFont::Caption)));
    const int32_t height = theme::CaptionHeight();
    const int32_t edge = theme::Hairline();
    const PixelRect& place = shown.place;
    const PixelRect frame{place.left - edge, place.top - height, place.right + edge, place.bottom + edge};
    canvas.FillRound(frame, theme::Radius(), GetSystemColor(SystemColor::ActiveCaption), theme::EdgeStrong(), edge);
    canvas.SetValue(CanvasValue::BackMode, Transparent);
    canvas.SetValue(CanvasValue::TextColor, GetSystemColor(SystemColor::CaptionText));
    PixelRect title{place.left + theme::Scaled(10), frame.top, place.right - height, place.top};
    canvas.DrawText(shown.title, title,
                    draw_text::SingleLine | draw_text::Middle | draw_text::NoPrefix | draw_text::EndEllipsis);
    // Selecting the stock font hands back the one created above, which can be deleted only when it
    // is no longer selected.
    DeleteObject(canvas.Select(Stock(StockObject::DialogFont)));
}

}  // namespace

// False once the screen exists, and the size is then ignored.
bool UsePictureDisplay(Size screen) {
    if (isScreenMade) return false;
    pictureSize = screen;
    return true;
}

// Answers without making the screen, so asking does not yet settle the display.
std::optional<Size> PictureDisplay() {
    return pictureSize ? pictureSize : ReadPictureSetting();
}

Screen& Screen::Get() {
    static Screen* const screen = new Screen;  // outlives the desktop's thread
    return *screen;
}

// Runs inside the initialisation of Get's static. Whatever is called from here must use the
// reference it is given: calling Get again on this thread would enter that initialisation a second
// time.
Screen::Screen() {
    isScreenMade = true;
    if (!pictureSize) pictureSize = ReadPictureSetting();
    // The picture display has one monitor that fills the screen, and no desktop. If a desktop is
    // wanted and cannot be opened, isOpen stays false.
    if (pictureSize) {
        metrics.screen = *pictureSize;
        monitors = {PixelRect::Of({}, *pictureSize)};
        isOpen = true;
    } else if ((desktop = OpenSdlDesktop(*this))) {
        metrics = desktop->Metrics();
        isOpen = true;
    }
    // SDL would catch the signals that end a program, and nobody would ask it. Joysticks and graphics begin it later.
    if (!desktop) SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    std::string scale;
    if (ReadEnvironment("PLATFORM_SCALE", scale)) metrics.scale = ParseDouble(scale.c_str());
    const Size room = MonitorAt({}).Extent();
    // The narrower direction decides. A room of 1024x768 allows 1024/960 = 1.07 across and 768/680
    // = 1.13 down, so a wished scale of 2 becomes 1.07. The scale does not go below 0.5, even if
    // the room is smaller still.
    const double most = std::min(double(room.width) / LargestWindow.width, double(room.height) / LargestWindow.height);
    metrics.scale = std::clamp(std::min(metrics.scale, most), 0.5, 5.0);
    // Rounds to whole pixels: at a scale of 1.07, 16 becomes 17 and 32 becomes 34. These lengths
    // replace those the desktop reported, so they must follow the final scale.
    const auto scaled = [&](double length) { return static_cast<int32_t>(std::lround(length * metrics.scale)); };
    metrics.doubleClick = {scaled(6), scaled(6)};
    metrics.scrollBarWidth = scaled(16);
    metrics.icon = {scaled(32), scaled(32)};
    metrics.smallIcon = {scaled(16), scaled(16)};
}

// The caller holds the lock, and may use the result only as long as it does: Remove destroys the
// entry.
ScreenWindow* Screen::Find(Window window) {
    for (const auto& candidate : windows) {
        if (candidate->window == window) return candidate.get();
    }
    return nullptr;
}

// Called after the lock is released, so that a desktop that reads the screen in answer need not
// wait for the caller.
void Screen::Wake() {
    if (desktop) desktop->Wake();
}

void Screen::SetMonitors(std::vector<PixelRect> places) {
    const std::lock_guard lock(mutex);
    monitors = std::move(places);
}

PixelRect Screen::MonitorAt(const PixelRect& rect) {
    const std::lock_guard lock(mutex);
    // The answer if nothing overlaps: the first monitor, or the whole screen while no monitors are
    // known.
    PixelRect found = monitors.empty() ? PixelRect::Of({}, metrics.screen) : monitors.front();
    int64_t most = 0;
    for (const PixelRect& monitor : monitors) {
        const PixelRect common = Intersect(monitor, rect);
        const int64_t area = int64_t{common.Width()} * common.Height();
        // Only a larger share wins, so of two equal ones the earlier monitor stays. With 100
        // columns of a window on the first monitor and 200 on the second, the second is found.
        if (area <= most) continue;
        most = area;
        found = monitor;
    }
    return found;
}

PixelRect Screen::TopmostPlace() {
    const std::lock_guard lock(mutex);
    for (const auto& window : windows) {
        if (window->IsThere()) return window->place;
    }
    return {};
}

void Screen::Add(ScreenWindow window) {
    {
        const std::lock_guard lock(mutex);
        // The front of the list is the top of the screen. Entries are held by pointer, so
        // reordering moves no pictures.
        windows.insert(windows.begin(), std::make_unique<ScreenWindow>(std::move(window)));
    }
    Wake();
}

void Screen::Remove(Window window) {
    {
        const std::lock_guard lock(mutex);
        std::erase_if(windows, [&](const auto& candidate) { return candidate->window == window; });
    }
    Wake();
}

// The change runs under the lock, which is not recursive, so it must not call the screen's locking
// methods. The version goes up even if the change sets the same values. An unknown window is
// ignored and wakes nobody.
void Screen::Change(Window window, const std::function<void(ScreenWindow&)>& change) {
    {
        const std::lock_guard lock(mutex);
        ScreenWindow* const found = Find(window);
        if (!found) return;
        change(*found);
        ++found->version;
    }
    Wake();
}

void Screen::Raise(Window window) {
    {
        const std::lock_guard lock(mutex);
        ScreenWindow* const raised = Find(window);
        if (!raised) return;
        ++raised->raised;
        ++raised->version;
        // Sorts by group and keeps the order within each. If C is raised in A, T, B, C, where T is
        // topmost and C owns B, the result is T, B, C, A.
        const auto rank = [&](const std::unique_ptr<ScreenWindow>& candidate) {
            if (candidate->isTopMost) return 0;
            if (candidate->owner == window) return 1;
            return candidate->window == window ? 2 : 3;
        };
        std::stable_sort(windows.begin(), windows.end(),
                         [&](const auto& a, const auto& b) { return rank(a) < rank(b); });
    }
    Wake();
}

// Leaves the version alone, as pixels are reported through `fresh`, which gathers regions over
// several calls until they are taken.
void Screen::Show(Window window, const Surface& surface, const Region& painted) {
    {
        const std::lock_guard lock(mutex);
        ScreenWindow* const shown = Find(window);
        if (!shown) return;
        // After a change of size the old pixels fit no more, so everything is copied and counts as
        // fresh, whatever was painted.
        if (shown->picture.Extent() != surface.Extent()) {
            shown->picture = Surface(surface.Extent());
            shown->picture.Take(surface, surface.Area());
            shown->fresh = Region(surface.Area());
        } else {
            for (const PixelRect& part : painted.Parts())
                shown->picture.Take(surface, part);
            shown->fresh.Add(painted);
        }
    }
    Wake();
}

// Counts hidden and minimized windows too.
bool Screen::HasWindows() {
    const std::lock_guard lock(mutex);
    return !windows.empty();
}

Window Screen::At(Point point) {
    const std::lock_guard lock(mutex);
    for (const auto& window : windows) {
        if (window->IsThere() && window->place.Contains(point)) return window->window;
    }
    return {};
}

// Goes from the topmost down. The call must not use another locking method of the screen, or it
// waits for itself.
void Screen::ForEach(const std::function<void(ScreenWindow&)>& call) {
    const std::lock_guard lock(mutex);
    for (const auto& window : windows)
        call(*window);
}

// Works for hidden windows as well. False means that the window is unknown.
bool Screen::TakePicture(Window window, Picture& out) {
    std::optional<Shown> shown;
    ForEach([&](const ScreenWindow& candidate) {
        if (candidate.window == window) shown = ShownOf(candidate);
    });
    if (!shown) return false;
    TakeFromSource(*shown);
    out = ToPicture(*shown->pixels);
    return true;
}

bool Screen::TakePicture(Picture& out) {
    if (!isOpen) return false;
    std::vector<Shown> shown;
    ForEach([&](const ScreenWindow& window) {
        // The walk starts at the top, and each window is put before the last, so the list ends up
        // from the bottom. Drawing in that order lets upper windows cover lower ones.
        if (window.IsThere()) shown.insert(shown.begin(), ShownOf(window));
    });
    const auto whole = std::make_shared<Surface>(metrics.screen);
    Canvas canvas;
    CanvasAccess::Aim(canvas, {whole, {}, metrics.screen, whole->Area(), {}});
    canvas.Fill(whole->Area(), GetSystemColor(SystemColor::Desktop));
    for (const Shown& window : shown) {
        TakeFromSource(window);
        if (window.hasTitleBar) DrawTitleBar(canvas, window);
        Canvas source;
        CanvasAccess::Aim(source, {window.pixels, {}, window.place.Extent(), {}, {}});
        canvas.Copy(window.place, source, {});
    }
    out = ToPicture(*whole);
    return true;
}

void Screen::SetCursorShape(DrawHandle shape) {
    {
        const std::lock_guard lock(mutex);
        cursor = shape;
    }
    Wake();
}

DrawHandle Screen::CursorShape() {
    const std::lock_guard lock(mutex);
    return cursor;
}

void Screen::SetTextWish(const TextInputWish& wish) {
    {
        const std::lock_guard lock(mutex);
        // The count is the screen's own, and the one in the wish is dropped. Going from on to off
        // makes 3 into 4; off to off leaves it. A reader that comes late can thus tell that text
        // was off in between.
        const uint32_t endings = textWish.endings + (textWish.on && !wish.on);
        textWish = wish;
        textWish.endings = endings;
    }
    Wake();
}

TextInputWish Screen::TextWish() {
    const std::lock_guard lock(mutex);
    return textWish;
}

// Replaces the earlier set. A byte cannot index beyond the 256 entries.
void Screen::SetTextKeys(std::span<const uint8_t> scanCodes) {
    const std::lock_guard lock(mutex);
    isTextKey = {};
    for (const uint8_t each : scanCodes)
        isTextKey[each] = true;
}

bool Screen::BeginText(uint8_t scanCode) {
    const std::lock_guard lock(mutex);
    // Other keys leave the wish untouched. A text key turns it on and reports true only if it was
    // off, so a second key gets false.
    return isTextKey[scanCode] && !std::exchange(textWish.on, true);
}

void Screen::SetRelativeMouse(Window window) {
    {
        const std::lock_guard lock(mutex);
        relativeMouse = window;
    }
    Wake();
}

Window Screen::RelativeMouse() {
    const std::lock_guard lock(mutex);
    return relativeMouse;
}

void Screen::MovePointer(Point point) {
    if (desktop) desktop->MovePointer(point);
}

const DisplayMetrics& GetDisplayMetrics() {
    return Screen::Get().Metrics();
}

PixelRect MoveIntoSight(const PixelRect& place) {
    const PixelRect monitor = Screen::Get().MonitorAt(place);
    // Never less than the monitor's near edge, which std::clamp needs and which keeps the top left
    // corner of an oversized window in view. On a monitor from 0 to 768, with a caption height of
    // 30, a window 200 high is kept between 30 and 568.
    const int32_t lowest = std::max(monitor.top, monitor.bottom - place.Height()),
                  furthest = std::max(monitor.left, monitor.right - place.Width());
    return PixelRect::Of({std::clamp(place.left, monitor.left, furthest),
                          std::clamp(place.top, std::min(monitor.top + theme::CaptionHeight(), lowest), lowest)},
                         place.Extent());
}

SDL_Window* SdlWindow(Window window) {
    Desktop* const desktop = Screen::Get().GetDesktop();
    return desktop ? desktop->Native(window) : nullptr;
}

void SetFastestScreen(Window window, bool isOn) {
    Screen::Get().Change(window, [&](ScreenWindow& shown) { shown.isFastest = isOn; });
}

void SetPictureSource(Window window, std::function<bool(Picture&)> source) {
    Screen::Get().Change(window, [&](ScreenWindow& shown) { shown.source = source; });
}

bool TakePicture(Window window, Picture& out) {
    return Screen::Get().TakePicture(window, out);
}

bool TakeScreenPicture(Picture& out) {
    return Screen::Get().TakePicture(out);
}

bool SaveScreenPicture(const std::string& path) {
    Picture picture;
    std::string file;
    // Stops at the first failure, so nothing is written unless the picture was taken and encoded.
    return TakeScreenPicture(picture) && EncodePng(picture.View(), file) && WriteWholeFile(path, file);
}

namespace {

struct OwnClipboard {  // of the picture display
    std::mutex mutex;
    std::string text;
} ownClipboard;

}  // namespace

bool SetClipboardText(std::u16string_view text) {
    const std::string utf8 = ToUtf8(text);
    if (Desktop* const desktop = Screen::Get().GetDesktop()) return desktop->SetClipboard(utf8);
    const std::lock_guard lock(ownClipboard.mutex);
    ownClipboard.text = utf8;
    return true;
}

bool GetClipboardText(std::u16string& out) {
    std::string utf8;
    if (Desktop* const desktop = Screen::Get().GetDesktop()) {
        if (!desktop->GetClipboard(utf8)) return false;
    } else {
        const std::lock_guard lock(ownClipboard.mutex);
        utf8 = ownClipboard.text;
    }
    out = FromUtf8(utf8);
    // An empty clipboard counts as having no text, with either display.
    return !out.empty();
}

}  // namespace platform
