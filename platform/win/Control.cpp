/*
 * Settles what a control shares with its parent by sending it messages for notices, background
 * colours and brush, and answers the font messages and lists the built-in window classes.
 */
#include "platform/win/Control.h"

namespace platform {

void Control::Notify(uint32_t notice) const {
    window.Parent().Send(message::Command, Words(window.Id(), static_cast<int32_t>(notice)),
                         static_cast<intptr_t>(window.Number()));
}

DrawHandle Control::AskColors(Canvas& canvas, uint32_t message) const {
    return DrawHandle{static_cast<uintptr_t>(
        window.Parent().Send(message, reinterpret_cast<uintptr_t>(&canvas), static_cast<intptr_t>(window.Number())))};
}

void Control::FillBackground(Canvas& canvas, uint32_t message) const {
    const DrawHandle brush = AskColors(canvas, message);
    // Any other brush fills the client area at once; only the null brush makes the parent draw its
    // background here.
    if (brush != Stock(StockObject::NullBrush)) return canvas.Fill(window.ClientRect(), brush);
    PaintParentBackground(window, canvas, window.ClientRect());
}

bool Control::HandleFont(uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t& result) {
    if (message == message::GetFont) {
        result = static_cast<intptr_t>(font.number);
        return true;
    }
    if (message != message::SetFont) return false;
    // The number is stored unchecked, since UsedFont tests its kind at each use and falls back to
    // the system font.
    font = DrawHandle{wParam};
    if (lParam != 0) window.Invalidate();
    return true;
}

std::vector<WindowClass> BuiltInClasses() {
    return {ButtonClass(),    StaticClass(),    EditClass(),        ComboBoxClass(),
            ComboListClass(), ScrollBarClass(), ProgressBarClass(), DialogWindowClass()};
}

}  // namespace platform
