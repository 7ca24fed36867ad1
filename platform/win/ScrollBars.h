#pragma once

// Scroll bars, on the edge of a window or as a control: how they look, and how the user works them.

#include <functional>

#include "platform/win/Window.h"

namespace platform {

struct ScrollBarShape {
    PixelRect bar;
    bool isVertical = false;
    ScrollInfo info;

    bool CanScroll() const { return info.Last() > info.min; }
    PixelRect Button(bool forth) const;
    PixelRect Thumb() const;
    // The position at which the thumb begins there.
    int32_t PositionAt(int32_t thumbStart) const;

private:
    PixelRect Track() const;
};

void DrawScrollBar(Canvas& canvas, const ScrollBarShape& shape, bool enabled);

// Runs until the mouse button is let go, and tells each step to `listener` as message::HScroll or VScroll. `shape`
// answers the bar as it is then, in screen coordinates.
void WorkScrollBar(Window window, Window listener, Window source, bool isVertical,
                   const std::function<ScrollBarShape()>& shape);

// Where a scroll message leads from a position.
int32_t ScrolledTo(uintptr_t wParam, int32_t position, int32_t line, int32_t page);

// Those on a window's edges.
ScrollBarShape WindowScrollBar(Window window, bool isVertical);  // in the outer rectangle

}  // namespace platform
