// Windows on a desktop that nobody sees. Its display is larger than the game's picture.

#include <SDL.h>
#include <cstdlib>
#include <gtest/gtest.h>

#include "platform/win/Display.h"
#include "platform/win/MessageLoop.h"

// SDL does not give back what it knows of a driver that stays loaded.
extern "C" [[gnu::visibility("default")]] const char* __lsan_default_suppressions() {
    return "leak:libSDL2";
}

namespace platform {
namespace {

const int driverIsSet = setenv("SDL_VIDEODRIVER", "offscreen", 1);

constexpr Size PictureSize{640, 480};

Size SizeOnDesktop(Window window) {
    Size size;
    SDL_GetWindowSize(SdlWindow(window), &size.width, &size.height);
    return size;
}

// Where the program is told that the mouse is when the desktop has it there.
Point MouseAt(Window window, Point desktop) {
    SDL_Event event{};
    event.type = SDL_MOUSEMOTION;
    event.motion.windowID = SDL_GetWindowID(SdlWindow(window));
    event.motion.x = desktop.x;
    event.motion.y = desktop.y;
    SDL_PushEvent(&event);
    Message message;
    while (GetMessage(message) && message.message != message::MouseMove)
        DispatchMessage(message);
    return PointIn(message.lParam);
}

Window OpenGame() {
    RegisterClass({.name = "Game", .proc = DefaultProc});
    return CreateWindow({.className = "Game",
                         .style = style::Popup | style::Visible,
                         .x = 0,
                         .y = 0,
                         .width = PictureSize.width,
                         .height = PictureSize.height,
                         .openGl = true});
}

TEST(FullScreenTest, EnlargesAPictureAndShrinksTheWayOfTheMouse) {
    ASSERT_EQ(driverIsSet, 0);
    const Window window = OpenGame();
    ASSERT_TRUE(window);
    const Size screen = GetDisplayMetrics().screen;
    ASSERT_GT(screen.width, PictureSize.width);
    EXPECT_EQ(SizeOnDesktop(window), screen);
    EXPECT_EQ(window.ClientRect().Extent(), PictureSize);
    EXPECT_EQ(MouseAt(window, {screen.width / 2, screen.height / 2}), (Point{320, 240}));
    EXPECT_EQ(MouseAt(window, {screen.width - 1, screen.height - 1}), (Point{639, 479}));

    window.SetStyle(style::Caption | style::Visible);
    window.Place(window.PlaceRect(), place::FrameChanged, OrderNotTopMost);
    EXPECT_EQ(SizeOnDesktop(window), PictureSize);
    EXPECT_EQ(MouseAt(window, {100, 50}), (Point{100, 50}));
    window.Destroy();
}

void TellFromDesktop(Window window, SDL_WindowEventID what) {
    SDL_Event event{};
    event.type = SDL_WINDOWEVENT;
    event.window.windowID = SDL_GetWindowID(SdlWindow(window));
    event.window.event = static_cast<uint8_t>(what);
    SDL_PushEvent(&event);
    (void)SdlWindow(window);  // only now has the desktop taken it
}

bool IsMinimized(Window window) {
    Message message;
    while (PeekMessage(message))
        DispatchMessage(message);
    return (window.Style() & style::Minimized) != 0;
}

// The program may be busy while the desktop does what it asked for, and has its window back before it hears of that.
TEST(FullScreenTest, IsMinimizedByTheProgramOrTheUser) {
    const Window window = OpenGame();
    window.Show(ShowMode::Minimized);
    TellFromDesktop(window, SDL_WINDOWEVENT_MINIMIZED);
    window.Show(ShowMode::Restore);
    EXPECT_FALSE(IsMinimized(window));

    TellFromDesktop(window, SDL_WINDOWEVENT_MINIMIZED);
    EXPECT_TRUE(IsMinimized(window));
    TellFromDesktop(window, SDL_WINDOWEVENT_RESTORED);
    EXPECT_FALSE(IsMinimized(window));
    window.Destroy();
}

}  // namespace
}  // namespace platform
