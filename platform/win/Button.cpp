/*
 * Implements the button window class: push buttons, check boxes, radio buttons, group boxes and
 * buttons drawn by their parent, told apart by the kind bits of the window style. Messages enter
 * through Handle, which changes a few flags and asks for a repaint; Paint later draws from those
 * flags, the style and the focus. Mouse and space bar share one path: a press marks the button as
 * held, Release ends that, and Click changes the check state before it notifies. Radio buttons of
 * a group keep in step by sending messages to their siblings.
 */
#include "platform/win/Control.h"
#include "platform/win/Keys.h"
#include "platform/win/Theme.h"

namespace platform {

namespace {

constexpr uintptr_t Unchecked = 0;
constexpr uintptr_t CheckedState = 1;
constexpr uintptr_t MixedState = 2;
// The check state, 0 to 2, is reported as it stands in the lowest two bits, which leaves 4 and 8
// free for the flags below.
constexpr uintptr_t StateChecked = 0x3;
constexpr uintptr_t StatePressed = 0x4;
constexpr uintptr_t StateFocus = 0x8;

class ButtonControl : public Control {
public:
    using Control::Control;

    intptr_t Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) override;

private:
    // Read from the style each time, because SetKind or a change of style may turn the button into
    // another kind while it lives.
    uint32_t Kind() const { return Style() & button::KindMask; }
    bool IsRadio() const { return Kind() == button::Radio || Kind() == button::AutoRadio; }
    // A check box or radio button with the push-like style counts here too, so it is drawn as a
    // push button but still changes its check state on a click.
    bool IsPush() const {
        return Kind() == button::Push || Kind() == button::DefaultPush || (Style() & button::PushLike);
    }
    uint32_t DialogCode() const;
    void Repaint() const;
    void Press(bool press);
    void Release(bool inside);
    void Click();
    void SetCheck(uintptr_t state);
    void CheckAlone();

    void Paint(Canvas& canvas);
    void PaintPush(Canvas& canvas, const PixelRect& area);
    void PaintCheck(Canvas& canvas, const PixelRect& area);
    void PaintGroup(Canvas& canvas, const PixelRect& area);
    void PaintByOwner(Canvas& canvas, const PixelRect& area);
    void PaintFace(Canvas& canvas, const PixelRect& area, Color text);

    uintptr_t check = Unchecked;
    // How the button looks. It can be set without being held, by the SetState message.
    bool isPressed = false;
    bool isHeld = false;  // by mouse or key, also while the mouse is outside
    bool isHovered = false;
    // The bitmap is at 0 and the icon at 1.
    DrawHandle images[2];
};

// CheckAlone relies on these answers to find the radio buttons among its siblings.
uint32_t ButtonControl::DialogCode() const {
    switch (Kind()) {
        case button::Push: return dialog_code::Button | dialog_code::PushButton;
        case button::DefaultPush: return dialog_code::Button | dialog_code::DefaultButton;
        case button::Radio:
        case button::AutoRadio: return dialog_code::Button | dialog_code::RadioButton;
        case button::GroupBox: return dialog_code::Static;
        case button::OwnerDraw: return dialog_code::Button | dialog_code::PushButton;
        default: return dialog_code::Button;
    }
}

// A group box has no background of its own, so that what was there is painted over by what lies behind it.
void ButtonControl::Repaint() const {
    const WindowRef data = FindWindow(window);
    if (Kind() != button::GroupBox) {
        window.Invalidate();
    } else if (data && data->parent) {
        DamageBehind(*data, data->rect);
    }
}

void ButtonControl::Press(bool press) {
    // Mouse moves call this again and again, so an unchanged state must not cause a repaint.
    if (press == isPressed) return;
    isPressed = press;
    window.Invalidate();
}

void ButtonControl::Release(bool inside) {
    // A mouse button that went down elsewhere and comes up here must not count as a click.
    if (!isHeld) return;
    // Cleared before the capture is released, since that may bring a CaptureChanged message back
    // into Handle, which then finds nothing left to undo. The click comes last, once the button is
    // at rest.
    isHeld = false;
    Press(false);
    // A press by the space bar takes no capture, so there may be none to give back.
    if (CaptureWindow() == window) ReleaseCapture();
    if (inside) Click();
}

// Kinds that are not automatic keep their check state here and leave it to whoever is notified.
// For the others it changes first, so that a question about it during the notification gets the
// new value.
void ButtonControl::Click() {
    switch (Kind()) {
        case button::AutoCheckBox: SetCheck(check == Unchecked ? CheckedState : Unchecked); break;
        // Goes round from unchecked to checked to mixed and back: 0, 1, 2, 0.
        case button::AutoThreeState: SetCheck((check + 1) % 3); break;
        case button::AutoRadio: CheckAlone(); break;
        default: break;
    }
    Notify(button::Clicked);
}

void ButtonControl::SetCheck(uintptr_t state) {
    const bool hasThree = Kind() == button::ThreeState || Kind() == button::AutoThreeState;
    // A button with two states takes mixed, or any higher value, as checked.
    check = std::min(state, hasThree ? MixedState : CheckedState);
    if (IsRadio()) {  // Tab leads to the chosen one of a group
        const uint32_t style = Style();
        window.SetStyle(check ? style | style::TabStop : style & ~style::TabStop);
    }
    window.Invalidate();
}

// A group begins at a sibling with the Group style and ends before the next one that has it. With
// A (Group), B, C and D (Group), a click on C goes back to A, clears A and B, checks C and stops
// at D.
void ButtonControl::CheckAlone() {
    const auto isFirst = [](Window other) { return (other.Style() & style::Group) != 0; };
    Window first = window;
    // Without any Group style before it, the group begins at the first sibling.
    while (!isFirst(first) && first.PreviousSibling())
        first = first.PreviousSibling();
    for (Window other = first; other; other = other.NextSibling()) {
        // The first one usually has the Group style itself and must not end the loop.
        if (other != first && isFirst(other)) break;
        // Siblings may be windows of any class, so each is asked what it is. Labels and fields
        // between the radio buttons are left alone.
        if (other.Send(message::GetDialogCode) & dialog_code::RadioButton)
            other.Send(button::SetCheck, other == window);
    }
}

intptr_t ButtonControl::Handle(uint32_t message, uintptr_t wParam, intptr_t lParam) {
    intptr_t result = 0;
    if (HandleFont(message, wParam, lParam, result)) return result;
    switch (message) {
        case message::NcCreate:
            // It stands around others, which lie under it and must be seen.
            if (Kind() == button::GroupBox) window.SetExStyle(window.ExStyle() | ex_style::Transparent);
            break;
        case message::GetDialogCode: return DialogCode();
        case message::NcHitTest:
            // The mouse goes through to the windows that the box surrounds.
            if (Kind() == button::GroupBox) return static_cast<intptr_t>(HitTest::Transparent);
            break;
        // Says that the background is done. Paint fills it together with the rest, which avoids
        // flicker.
        case message::EraseBackground: return 1;
        case message::Paint: {
            PaintCanvas canvas(window, wParam);
            Paint(canvas);
            return 0;
        }
        case message::SetText:
            // The new text has to be stored before the repaint is asked for.
            result = DefaultProc(window, message, wParam, lParam);
            Repaint();
            return result;
        case message::Enable: return Repaint(), 0;
        case message::SetFocus:
        case message::KillFocus:
            // Losing the focus gives up a press without a click.
            if (message == message::KillFocus) Release(false);
            window.Invalidate();
            return 0;

        case message::LeftDown:
        // The class asks for double clicks, so the second of two quick presses arrives as this
        // message and has to work like the first.
        case message::LeftDouble:
            window.Focus();
            window.Capture();
            // Set after focus and capture have moved, because the handlers for KillFocus and
            // CaptureChanged clear it.
            isHeld = true;
            Press(true);
            return 0;
        case message::MouseMove:
            // While held, the button comes up when the mouse leaves it and goes down again when
            // the mouse returns.
            if (isHeld) Press(window.ClientRect().Contains(PointIn(lParam)));
            // Leaving is tracked once for each visit, and MouseLeave resets the flag for the next.
            if (!isHovered) {
                isHovered = true;
                window.TrackLeave();
                window.Invalidate();
            }
            return 0;
        case message::MouseLeave:
            isHovered = false;
            window.Invalidate();
            return 0;
        case message::LeftUp: return Release(window.ClientRect().Contains(PointIn(lParam))), 0;
        case message::CaptureChanged:
            // The capture is already gone, so this ends the press directly and without a click.
            isHeld = false;
            Press(false);
            return 0;
        case message::KeyDown:
            // Repeated messages from a held key change nothing after the first.
            if (wParam != key::Space) break;
            isHeld = true;
            Press(true);
            return 0;
        case message::KeyUp:
            if (wParam != key::Space) break;
            // With the key it does not matter where the mouse is, so this counts as inside.
            return Release(true), 0;

        case button::Click:
            // A click sent by the program does nothing while the button is disabled.
            if (IsEnabled()) Click();
            return 0;
        case button::GetCheck: return static_cast<intptr_t>(check);
        case button::SetCheck: return SetCheck(wParam), 0;
        case button::GetState:
            // A checked button with the focus gives 1 + 8 = 9.
            return static_cast<intptr_t>((check & StateChecked) | (isPressed ? StatePressed : 0) |
                                         (HasFocus() ? StateFocus : 0));
        // Changes the look alone. As the button is not held, a later release of the mouse does not
        // click it.
        case button::SetState: return Press(wParam != 0), 0;
        case button::SetKind:
            // Replaces the kind bits and keeps all others of the style.
            window.SetStyle((Style() & ~button::KindMask) | (wParam & button::KindMask));
            if (lParam != 0) window.Invalidate();
            return 0;
        case button::GetImage: return static_cast<intptr_t>(images[wParam & 1].number);
        case button::SetImage:
            // The mask keeps the index within the two places. The image that was there goes back
            // to the sender.
            result = static_cast<intptr_t>(
                std::exchange(images[wParam & 1], DrawHandle{static_cast<uintptr_t>(lParam)}).number);
            window.Invalidate();
            return result;
        default: break;
    }
    return DefaultProc(window, message, wParam, lParam);
}

void ButtonControl::Paint(Canvas& canvas) {
    const PixelRect area = window.ClientRect();
    // The font must be chosen before anything is measured.
    canvas.Select(UsedFont());
    if (Kind() == button::OwnerDraw) return PaintByOwner(canvas, area);
    canvas.SetValue(CanvasValue::BackMode, Transparent);
    if (Kind() == button::GroupBox) {
        // Asks for the colours but fills nothing, as a group box leaves its inside to what lies
        // behind it.
        AskColors(canvas, message::ColorStatic);
        return PaintGroup(canvas, area);
    }
    FillBackground(canvas, IsPush() ? message::ColorButton : message::ColorStatic);
    IsPush() ? PaintPush(canvas, area) : PaintCheck(canvas, area);
}

void ButtonControl::PaintByOwner(Canvas& canvas, const PixelRect& area) {
    uint32_t state = 0;
    if (isPressed) state |= item_state::Selected;
    if (!IsEnabled()) state |= item_state::Disabled;
    if (HasFocus()) state |= item_state::Focus;
    AskColors(canvas, message::ColorButton);
    // The description lives on the stack. That is enough, because Send returns only when the
    // parent has dealt with the message.
    DrawItemInfo info{control_type::Button, window.Id(), 0, 1, state, window, &canvas, area, 0};
    window.Parent().Send(message::DrawItem, static_cast<uintptr_t>(window.Id()), reinterpret_cast<intptr_t>(&info));
}

void ButtonControl::PaintPush(Canvas& canvas, const PixelRect& area) {
    const bool isDefault = Kind() == button::DefaultPush;
    const bool enabled = IsEnabled();
    // A push-like check box or radio button stays down as long as it is checked.
    const bool isDown = isPressed || check == CheckedState;
    Color fill = isDefault ? theme::Accent() : GetSystemColor(SystemColor::Window);
    Color edge = isDefault ? theme::AccentDark() : theme::Edge();
    Color text = isDefault ? GetSystemColor(SystemColor::HighlightText) : GetSystemColor(SystemColor::ButtonText);
    // Disabled goes before down, and down before hovered.
    if (!enabled) {
        fill = GetSystemColor(SystemColor::ButtonFace);
        edge = theme::EdgeWeak();
        text = GetSystemColor(SystemColor::GrayText);
    } else if (isDown) {
        // A default button has the accent colour already, so it gets darker when down and lighter
        // under the mouse. The others are tinted with the accent colour instead.
        fill = theme::Mix(fill, isDefault ? 0 : theme::Accent(), isDefault ? 70 : 60);
    } else if (isHovered) {
        fill = theme::Mix(fill, isDefault ? Rgb(255, 255, 255) : theme::Accent(), isDefault ? 30 : 22);
    }
    // The ring around a focused button leaves a gap, so that it shows on the accent colour too.
    const PixelRect body = area.Inset(theme::FieldFrame());
    canvas.FillRound(body, theme::Radius(), fill, edge, theme::Hairline());
    // The ring's radius is larger by just the width of the inset, so the gap stays even round the
    // corners.
    if (HasFocus())
        canvas.FillRound(area, theme::Radius() + theme::FieldFrame(), NoColor, theme::Accent(),
                         isDefault ? theme::Hairline() : theme::FieldFrame());
    // Only the text or image moves down by a hairline, the body stays in place.
    PaintFace(canvas, isDown ? body + Point{0, theme::Hairline()} : body, text);
}

void ButtonControl::PaintFace(Canvas& canvas, const PixelRect& area, Color text) {
    // The style must ask for the image and the image must be set, otherwise the text is drawn. An
    // icon goes before a bitmap.
    const bool isIcon = (Style() & button::ShowIcon) && images[1];
    const bool isBitmap = (Style() & button::ShowBitmap) && images[0];
    if (isIcon || isBitmap) {
        const Size size = isIcon ? IconSize(images[1]) : BitmapSize(images[0]);
        // In an area 100 wide, an image of 32 starts 34 from the left. One that is larger sticks
        // out equally on both sides.
        const Point corner{area.left + (area.Width() - size.width) / 2, area.top + (area.Height() - size.height) / 2};
        if (isIcon) return canvas.DrawIcon(corner, images[1]);
        Canvas source;
        source.Select(images[0]);
        return canvas.Copy(PixelRect::Of(corner, size), source, {});
    }
    canvas.SetValue(CanvasValue::TextColor, text);
    PixelRect place = area.Inset(theme::Scaled(4), 0);
    uint32_t how = draw_text::Center | draw_text::SingleLine | draw_text::Middle | draw_text::EndEllipsis;
    // DrawText centres vertically only for single lines. So the height is measured and the top
    // moved by half of what is left: 5 for a text of 30 in an area of 40.
    if (Style() & button::MultiLine) {
        // Measuring changes the rectangle it is given, so it works on a copy.
        PixelRect measured = place;
        const int32_t height = canvas.DrawText(window.Text(), measured, draw_text::WordBreak | draw_text::Measure);
        place.top += (place.Height() - height) / 2;
        how = draw_text::Center | draw_text::WordBreak;
    }
    canvas.DrawText(window.Text(), place, how);
}

void ButtonControl::PaintCheck(Canvas& canvas, const PixelRect& area) {
    const bool enabled = IsEnabled();
    const int32_t side = theme::Scaled(15);
    const int32_t top = area.top + (area.Height() - side) / 2;
    const PixelRect box{area.left + 1, top, area.left + 1 + side, top + side};
    const bool isOn = check != Unchecked;
    // Half the side as radius turns the box into a circle.
    const double radius = IsRadio() ? side / 2.0 : theme::Radius();
    Color fill = isOn ? theme::Accent() : GetSystemColor(SystemColor::Window);
    Color edge = isOn ? theme::AccentDark() : isHovered ? theme::Accent() : theme::EdgeStrong();
    if (!enabled) {
        fill = isOn ? theme::EdgeWeak() : GetSystemColor(SystemColor::ButtonFace);
        edge = theme::EdgeWeak();
    }
    if (isPressed) fill = theme::Mix(fill, theme::AccentDark(), 60);
    canvas.FillRound(box, radius, fill, edge, theme::Hairline());
    constexpr Color Mark = Rgb(255, 255, 255);
    if (isOn && IsRadio()) {
        // With a side of 15 the inset is 5, which leaves a dot 5 wide with a radius of 2.5.
        canvas.FillRound(box.Inset(side / 3), side / 6.0, Mark);
    } else if (check == MixedState) {
        // With a side of 15 the insets are 3 and 6, which leaves a flat bar 9 wide and 3 high.
        canvas.FillRound(box.Inset(side / 4, side * 2 / 5), 1, Mark);
    } else if (isOn) {
        theme::DrawCheckMark(canvas, box, Mark);
    }
    if (!enabled) canvas.SetValue(CanvasValue::TextColor, GetSystemColor(SystemColor::GrayText));
    const std::u16string text = window.Text();
    const int32_t ring = 2 * theme::FieldFrame();
    // Leaves room on the right for the focus frame.
    PixelRect place{box.right + theme::Scaled(7), area.top, area.right - theme::FieldFrame(), area.bottom};
    const uint32_t lines = Style() & button::MultiLine ? draw_text::WordBreak : draw_text::SingleLine;
    PixelRect measured = place;
    canvas.DrawText(text, measured, draw_text::Measure | lines);
    // The measured rectangle keeps its old top, so from here on only its height and right edge are
    // of use.
    place.top += (area.Height() - measured.Height()) / 2;
    canvas.DrawText(text, place, draw_text::EndEllipsis | lines);
    if (HasFocus()) {
        const PixelRect around{place.left - ring, place.top - ring / 2, measured.right + ring,
                               place.top + measured.Height() + ring / 2};
        // The frame follows the measured text, not the whole control, and is cut off where it
        // would leave the window.
        theme::DrawFocus(canvas, Intersect(around, area));
    }
}

void ButtonControl::PaintGroup(Canvas& canvas, const PixelRect& area) {
    const std::u16string text = window.Text();
    const FontMetrics metrics = canvas.Metrics();
    const int32_t indent = theme::Scaled(9);
    PixelRect title{area.left + indent, area.top, area.right - indent, area.top + metrics.height};
    PixelRect measured = title;
    canvas.DrawText(text, measured, draw_text::Measure | draw_text::SingleLine);
    // A long title is shortened with an ellipsis, so the gap in the frame must not reach further
    // than the title does.
    measured.right = std::min(measured.right, title.right);
    canvas.Save();
    // The frame is interrupted by clipping, since there is no background to paint over it. Without
    // a text it stays closed.
    if (!text.empty()) canvas.ClipOut({measured.left - 3, area.top, measured.right + 3, measured.bottom});
    // The upper edge runs through the middle of the title: with a text height of 16 it lies 8
    // below the top.
    canvas.FillRound({area.left, area.top + metrics.height / 2, area.right, area.bottom}, theme::Radius(), NoColor,
                     theme::EdgeWeak(), theme::Hairline());
    // Has to come before the title is drawn, as the clipping would hide it.
    canvas.Restore();
    if (!IsEnabled()) canvas.SetValue(CanvasValue::TextColor, GetSystemColor(SystemColor::GrayText));
    canvas.DrawText(text, title, draw_text::SingleLine | draw_text::EndEllipsis);
}

}  // namespace

// Contents are centred, so any change of size needs a full redraw. Double clicks are asked for
// because Handle treats them as presses.
WindowClass ButtonClass() {
    return {.name = button::Class,
            .style = class_style::RedrawOnHeight | class_style::RedrawOnWidth | class_style::DoubleClicks,
            .proc = ControlProc<ButtonControl>,
            .cursor = GetSystemCursor(SystemCursor::Arrow)};
}

}  // namespace platform
