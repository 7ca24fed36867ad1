#pragma once

// The movie that the game begins with, as long as it plays. A key or a click ends it, and where there is none, nobody
// misses it.

#include "client/render/Surface.h"
#include "client/sound/MoviePlayer.h"
#include "platform/win/Window.h"

class RenderDevice;

class IntroMovie {
public:
    IntroMovie(platform::Window inWindow, SoundSystem* sound);
    IntroMovie(const IntroMovie&) = delete;
    IntroMovie& operator=(const IntroMovie&) = delete;
    ~IntroMovie();

    // The picture of this moment, in the middle of the back buffer. False once the movie is over.
    bool Draw(RenderDevice& device);

private:
    static intptr_t OnMessage(platform::Window window, uint32_t message, uintptr_t first, intptr_t second);
    bool UpdatePicture(RenderDevice& device);

    const platform::Window window;
    std::unique_ptr<MoviePlayer> movie;
    platform::WindowProc earlier = nullptr;  // of the window, which hears of everything else
    RefHandle<Surface> picture;
    uint32_t shown = 0;
};
