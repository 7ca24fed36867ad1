#pragma once

// How windows and controls look: their colours, measures and recurring shapes.

#include "platform/win/Display.h"
#include "platform/win/Window.h"

namespace platform::theme {

// Lengths grow with the display's scale.
int32_t Scaled(double length);
double Radius();  // of corners

// Between two colours, `share` of 255 of the second.
Color Mix(Color first, Color second, uint32_t share);

// They follow the system colours.
inline Color Accent() {
    return GetSystemColor(SystemColor::Highlight);
}
inline Color AccentDark() {
    return Mix(Accent(), 0, 60);
}
inline Color Edge() {
    return GetSystemColor(SystemColor::ButtonShadow);
}
inline Color EdgeStrong() {
    return Mix(Edge(), GetSystemColor(SystemColor::WindowText), 95);
}
inline Color EdgeWeak() {
    return Mix(Edge(), GetSystemColor(SystemColor::ButtonFace), 143);
}

// The frame of an edit field or list.
void DrawField(Canvas& canvas, const PixelRect& rect, Color fill, bool focused, bool enabled);
// Around a control that has the focus and no field's frame.
void DrawFocus(Canvas& canvas, const PixelRect& rect);
void DrawCheckMark(Canvas& canvas, const PixelRect& box, Color color);
// An arrow head that points to a direction: 0 up, 1 right, 2 down, 3 left.
void DrawArrow(Canvas& canvas, const PixelRect& box, int direction, Color color);

int32_t CaptionHeight();  // of a window's title bar, as far as it is ours to know
int32_t Hairline();       // the width of a plain edge
int32_t FieldFrame();     // what a field's frame takes on each side

}  // namespace platform::theme
