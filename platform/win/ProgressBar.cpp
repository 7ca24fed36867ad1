/*
 * Draws a position within a range as the filled part of a rounded bar. Every change of position
 * goes through Move, which clamps it to the range and asks for a repaint only when the filled
 * rectangle changes. Filled works out that rectangle for Move and Paint alike. Between messages,
 * low <= position <= high holds.
 */
#include "platform/win/Control.h"
#include "platform/win/Theme.h"

namespace platform {

namespace {

class ProgressBarControl : public Control {
public:
    using Control::Control;

    intptr_t Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) override {
        const auto value = static_cast<int32_t>(wParam);
        switch (message) {
            case message::EraseBackground: return 1;
            case message::Paint: return Paint(wParam), 0;
            case progress_bar::SetRange: {
                // The answer packs the earlier limits, low first: 0 and 100 give 100 * 65536 =
                // 6553600.
                const uint32_t before = Words(low, high);
                SetRange(LowWord(static_cast<uint64_t>(lParam)), HighWord(static_cast<uint64_t>(lParam)));
                return before;
            }
            case progress_bar::SetRange32: return SetRange(value, static_cast<int32_t>(lParam)), 0;
            case progress_bar::SetPosition: return Move(value);
            case progress_bar::Advance: return Move(position + value);
            case progress_bar::SetStep: return std::exchange(step, value);
            // Past the end it starts over: with the first values, 95 + 10 gives 0, while 90 + 10
            // stops at 100. Advance stays at high instead.
            case progress_bar::Step: return Move(position + step > high ? low : position + step);
            case progress_bar::GetPosition: return position;
            default: return DefaultProc(window, message, wParam, lParam);
        }
    }

private:
    void SetRange(int32_t from, int32_t to) {
        low = from;
        // std::clamp in Move needs low <= high, so a reversed range shrinks to the one value
        // `from`.
        high = std::max(from, to);
        Move(position);
        // Move compares with the new limits already in place and can miss a change: at 50, going
        // from 0..100 to 0..200 halves the filled part although the position stays.
        window.Invalidate(false);
    }

    int32_t Move(int32_t to) {
        const PixelRect before = Filled();
        const int32_t earlier = std::exchange(position, std::clamp(to, low, high));
        if (Filled() != before) window.Invalidate(false);
        return earlier;
    }

    PixelRect Filled() const {
        const PixelRect area = window.ClientRect();
        const int64_t range = int64_t{high} - low;
        // The product is made in 64 bits so that it cannot overflow. Width 200 at 25 of 0..100
        // fills 200 * 25 / 100 = 50; an empty range fills nothing.
        const int64_t part = range > 0 ? int64_t{area.Width()} * (int64_t{position} - low) / range : 0;
        return {area.left, area.top, area.left + static_cast<int32_t>(part), area.bottom};
    }

    void Paint(uintptr_t given) {
        PaintCanvas canvas(window, given);
        const PixelRect area = window.ClientRect();
        const double radius = std::min(theme::Radius(), area.Height() / 2.0);
        FillBackground(canvas, message::ColorStatic);
        const Color back = theme::Mix(GetSystemColor(SystemColor::Window), theme::EdgeWeak(), 150);
        canvas.FillRound(area, radius, back, theme::EdgeWeak(), theme::Hairline());
        canvas.ClipTo(Filled());
        // The full shape is drawn again under the clip, so the left end stays round and the filled
        // part ends in a straight edge.
        canvas.FillRound(area, radius, theme::Accent(), theme::AccentDark(), theme::Hairline());
    }

    int32_t low = 0;
    int32_t high = 100;
    int32_t position = 0;
    int32_t step = 10;
};

}  // namespace

WindowClass ProgressBarClass() {
    return {.name = progress_bar::Class,
            .style = class_style::RedrawOnHeight | class_style::RedrawOnWidth,
            .proc = ControlProc<ProgressBarControl>,
            .cursor = GetSystemCursor(SystemCursor::Arrow)};
}

}  // namespace platform
