#pragma once

// Where windows are shown: on the desktop, or in pictures only.
//
// The environment steers programs that know nothing of it:
//   PLATFORM_DISPLAY  "picture" or "picture 1024x768": no desktop is needed; windows exist in memory
//   PLATFORM_SCRIPT   a file of steps that are played into the windows; see Script.h
//   PLATFORM_SCALE    size of texts and of all that follows them, 1 for 96 dots an inch; else as the desktop says. A
//                     small screen sets a limit to both.
//
// The desktop is served by a thread of its own. So windows keep their picture while the program is busy, and a thread
// that has stopped does not stop another's windows.

#include <cstdint>
#include <functional>
#include <string>

#include "platform/ImageFile.h"
#include "platform/win/Window.h"

struct SDL_Window;

namespace platform {

// Before the first window; false when there is a display already.
bool UsePictureDisplay(Size screen = {1024, 768});

struct DisplayMetrics {
    Size screen;
    uint16_t bitsPerPixel = 32;
    double scale = 1;
    Size doubleClick;  // how far apart two clicks of a double click may be
    uint32_t doubleClickTime = 500;
    uint32_t caretBlinkTime = 500;
    bool mouseButtonsSwapped = false;
    int32_t wheelLines = 3;
    int32_t scrollBarWidth = 0;
    Size icon;
    Size smallIcon;
};
const DisplayMetrics& GetDisplayMetrics();

// Where a window is seen whole, with its title bar as far as there is room for that: moved as little as it takes, on
// the monitor where most of it lies.
PixelRect MoveIntoSight(const PixelRect& place);

// The window below a top-level one, for the graphics device: made with WindowSpec::openGl it has 8 bits for each
// colour, 24 for depth and 8 for the stencil, and takes an OpenGL context on any thread. Null with the picture display.
SDL_Window* SdlWindow(Window window);

// Whether the screen shows as many pictures a second as it can, while the window fills it.
void SetFastestScreen(Window window, bool isOn);

// Pictures have four channels. A window in which OpenGL draws tells its own through this; called on the window's
// thread.
void SetPictureSource(Window window, std::function<bool(Picture&)> source);
bool TakePicture(Window window, Picture& out);
// All windows as they lie on the screen, cut to them, each with a title bar.
bool TakeScreenPicture(Picture& out);
[[nodiscard]] bool SaveScreenPicture(const std::string& path);  // as PNG

}  // namespace platform
