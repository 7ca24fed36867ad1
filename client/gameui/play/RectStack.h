#pragma once

// Finds room for what hangs over the land: whoever comes later makes way for those who are there, by the shortest way.
// It is built anew for each frame.

#include <vector>

#include "platform/win/Geometry.h"

class RectStack {
public:
    // Each one makes way at most so many times, and then stays where it is.
    RectStack(platform::Size screenSize, int32_t mostMoves)
        : screen{0, 0, screenSize.width, screenSize.height}, moves(mostMoves) {}

    void Push(const platform::PixelRect& taken) {
        if (!taken.IsEmpty()) rects.push_back(taken);
    }
    // Moves the rectangle to where there is room, which is taken from then on. False when it leaves the screen on its
    // way.
    [[nodiscard]] bool Place(platform::PixelRect& rect);

private:
    // By the shortest of the ways whose bits are set: left, up, right and down. The way back is barred from then on.
    static void PushOut(platform::PixelRect& rect, const platform::PixelRect& obstacle, uint32_t& allowed);

    const platform::PixelRect screen;
    const int32_t moves;
    std::vector<platform::PixelRect> rects;
};
