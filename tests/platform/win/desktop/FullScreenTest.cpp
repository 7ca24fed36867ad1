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

TEST(FullScreenTest, EnlargesAPictureAndShrinksTheWayOfTheMouse) {
    ASSERT_EQ(driverIsSet, 0);
    RegisterClass({.name = "Game", .proc = DefaultProc});
    const Window window = CreateWindow({.className = "Game",
                                        .style = style::Popup | style::Visible,
                                        .x = 0,
                                        .y = 0,
                                        .width = PictureSize.width,
                                        .height = PictureSize.height,
                                        .openGl = true});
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

}  // namespace
}  // namespace platform
