#include "launcher/winlib/TSkin.h"

#include "platform/Text.h"
#include "platform/win/Theme.h"

namespace launcher {

using platform::PixelRect;
using platform::Window;
namespace message = platform::message;
namespace button = platform::button;

namespace {

constexpr const char* OldProcProperty = "WynOldProcProp";
constexpr const char* SkinProperty = "WynObjectProp";

bool IsClass(Window window, const char* name) {
    return platform::CompareNoCase(window.ClassName().c_str(), name) == 0;
}

uint32_t KindOf(Window window) {
    return window.Style() & button::KindMask;
}

bool IsDialog(Window window) {
    return window.GetDialogProc() != nullptr;
}

bool IsGroupBox(Window window) {
    return IsClass(window, button::Class) && KindOf(window) == button::GroupBox;
}

// The outermost window around that the same skin serves.
Window OutermostOf(Window window, const TSkin* skin) {
    while (TSkin::Of(window.Parent()) == skin && (window.Style() & platform::style::Child))
        window = window.Parent();
    return window;
}

struct GroupBoxShape {
    int32_t textWidth;
    int32_t textHeight;
    int32_t line;  // as thick as each of the two that make the edge

    GroupBoxShape(TDC& dc, const std::u16string& text) : line(platform::theme::Hairline()) {
        const platform::Size size = dc->TextExtent(text);
        textWidth = text.empty() ? 0 : size.width + 4 * line;
        textHeight = size.height;
    }
    int32_t TextLeft() const { return platform::theme::Scaled(9); }
    int32_t TextRight() const { return TextLeft() + textWidth; }
    int32_t Top() const { return textHeight / 2; }
};

}  // namespace

// Attaching

bool TSkinBase::Attach(TWin& window) {
    if (!window.AddHook(*this)) return false;
    windows.push_back(&window);
    return true;
}

bool TSkinBase::Detach(TWin& window) {
    return window.RemoveHook(*this);
}

void TSkinBase::DetachAll() {
    while (!windows.empty())
        Detach(*windows.back());
}

TSkin* TSkin::Of(Window window) {
    return reinterpret_cast<TSkin*>(window.Property(SkinProperty));
}

bool TSkin::Attach(TWin& window) {
    if (std::find(Windows().begin(), Windows().end(), &window) != Windows().end()) return true;
    if (!TSkinBase::Attach(window)) return false;
    if (window.Hwnd()) OnSetup(false, window);
    return true;
}

void TSkin::OnSetup(bool before, TWin& window) {
    if (before || Of(window.Hwnd())) return;  // the first skin stays
    window.Hwnd().SetProperty(SkinProperty, reinterpret_cast<uintptr_t>(this));
    SubclassTree(window.Hwnd().FirstChild(), true, false);
    window.Invalidate();
}

bool TSkin::Detach(TWin& window) {
    OnDetach(true, window);
    return TSkinBase::Detach(window);
}

// The window may live on without its object.
void TSkin::OnDetach(bool before, TWin& window) {
    const Window hwnd = window.Hwnd();
    if (!before || Of(hwnd) != this) return;
    hwnd.RemoveProperty(SkinProperty);
    for (const Window child : hwnd.Children())
        UnsubclassTree(child);
    hwnd.Invalidate();
}

void TSkin::Subclass(Window window, bool always) {
    if (Of(window) || (!always && !IsDialog(window) && !IsGroupBox(window))) return;
    window.SetProperty(SkinProperty, reinterpret_cast<uintptr_t>(this));
    // It is there still where another procedure lies over ours.
    if (window.Property(OldProcProperty)) return;
    window.SetProperty(OldProcProperty, reinterpret_cast<uintptr_t>(window.SetProc(Proc)));
}

void TSkin::SubclassTree(Window window, bool siblings, bool always) {
    for (; window; window = siblings ? window.NextSibling() : Window{}) {
        Subclass(window, always);
        SubclassTree(window.FirstChild(), true, always);
    }
}

// Where somebody else has replaced the procedure since, ours stays below his and only hands messages on.
void TSkin::UnsubclassTree(Window window) {
    for (const Window child : window.Children())
        UnsubclassTree(child);
    window.RemoveProperty(SkinProperty);
    if (window.Proc() != Proc) return;
    window.SetProc(reinterpret_cast<platform::WindowProc>(window.RemoveProperty(OldProcProperty)));
}

// Messages

bool TSkin::OnMessage(TWinMessage& record) {
    switch (record.message) {
        case message::EraseBackground: {
            TDC dc(*reinterpret_cast<platform::Canvas*>(record.wParam));
            // A child that asks for what lies behind it gets all of it.
            if (dc->Target() == record.hwnd) ClipChildren(dc, record.hwnd);
            if (!PaintBackground(dc, record.hwnd)) return false;
            record.SetResult(1);
            return true;
        }
        case message::ColorButton:
        case message::ColorStatic: {
            intptr_t result = 0;
            if (!AnswerColors(record.wParam, Window(static_cast<uintptr_t>(record.lParam)), result)) return false;
            record.SetResult(result);
            return true;
        }
        case message::ParentNotify:
            if (platform::LowWord(record.wParam) == message::Create)
                SubclassTree(Window(static_cast<uintptr_t>(record.lParam)), false, true);
            return false;
        default: return false;
    }
}

bool TSkin::AnswerColors(uintptr_t canvas, Window control, intptr_t& result) {
    TDC dc(*reinterpret_cast<platform::Canvas*>(canvas));
    platform::DrawHandle brush;
    // What is set stays: the control draws with it.
    const bool answers = CtlColor(dc, control.Id(), control, brush);
    if (platform::KindOf(brush) != platform::DrawKind::Brush) brush = platform::Stock(platform::StockObject::NullBrush);
    result = static_cast<intptr_t>(brush.number);
    return answers;
}

intptr_t TSkin::Proc(Window window, uint32_t number, uintptr_t wParam, intptr_t lParam) {
    const auto old = reinterpret_cast<platform::WindowProc>(window.Property(OldProcProperty));
    TSkin* const skin = Of(window);
    intptr_t result = 0;
    if (skin && skin->HandleChild(window, number, wParam, lParam, result)) return result;
    return old ? old(window, number, wParam, lParam) : platform::DefaultProc(window, number, wParam, lParam);
}

bool TSkin::HandleChild(Window window, uint32_t number, uintptr_t wParam, intptr_t lParam, intptr_t& result) {
    if (IsDialog(window)) {
        switch (number) {
            case message::EraseBackground: {
                TDC dc(*reinterpret_cast<platform::Canvas*>(wParam));
                if (dc->Target() == window) ClipChildren(dc, window);
                result = EraseForeign(dc, window.Id(), window);
                return result != 0;
            }
            case message::InitDialog: SubclassTree(window.FirstChild(), true, false); return false;
            case message::ColorButton:
            case message::ColorStatic: return AnswerColors(wParam, Window(static_cast<uintptr_t>(lParam)), result);
            case message::ParentNotify:
                if (platform::LowWord(wParam) == message::Create)
                    SubclassTree(Window(static_cast<uintptr_t>(lParam)), false, true);
                return false;
            default: return false;
        }
    }
    if (IsGroupBox(window)) {
        if (number == message::Paint) PaintGroupBoxDamage(window, wParam);
        return number == message::Paint || number == message::EraseBackground;
    }
    return false;
}

// Clipping

bool TSkin::ShouldClip(Window child) const {
    if ((child.ExStyle() & platform::ex_style::Transparent) || !(child.Style() & platform::style::Visible))
        return false;
    if (IsDialog(child) && child.Proc() == Proc) return false;
    const uint32_t kind = KindOf(child);
    if (IsClass(child, platform::static_text::Class)) return (kind >= 4 && kind <= 10) || kind >= 13;
    if (IsClass(child, button::Class)) {
        if (kind == button::GroupBox) return false;
        const bool isCheck = kind >= button::CheckBox && kind <= button::AutoRadio && kind != button::User;
        return !isCheck || (child.Style() & button::PushLike);
    }
    return true;
}

void TSkin::ClipChildren(TDC& dc, Window window) {
    if (clipping == Clipping::None || !(window.Style() & platform::style::Visible)) return;
    for (const Window child : window.Children()) {
        const PixelRect place = child.PlaceRect();
        if (ShouldClip(child)) {
            dc->ClipOut(place);
        } else if (IsDialog(child) && Of(child)) {
            const platform::Point before = dc->SetOrigin(dc->Origin() + place.Corner());
            Of(child)->ClipChildren(dc, child);
            dc->SetOrigin(before);
        } else if (clipping == Clipping::ChildrenAndFrames && IsGroupBox(child)) {
            dc->Select(child.Font());
            const GroupBoxShape shape(dc, child.Text());
            const int32_t edge = 2 * shape.line, top = place.top + shape.Top();
            dc->ClipOut({place.left, top, place.left + shape.TextLeft(), top + edge});
            dc->ClipOut({place.left + shape.TextRight(), top, place.right, top + edge});
            dc->ClipOut({place.left, top, place.left + edge, place.bottom});
            dc->ClipOut({place.right - edge, top, place.right, place.bottom});
            dc->ClipOut({place.left, place.bottom - edge, place.right, place.bottom});
        }
    }
}

// Painting

bool TSkin::EraseForeign(TDC& dc, int32_t, Window page) {
    const Window outermost = OutermostOf(page, this);
    dc->Save();
    dc->ClipTo(page.ClientRect());
    dc->SetOrigin(dc->Origin() + outermost.ToScreen({}) - page.ToScreen({}));
    const bool isPainted = outermost != page && PaintBackground(dc, outermost);
    dc->Restore();
    return isPainted;
}

bool TSkin::CtlColor(TDC& dc, int32_t, Window control, platform::DrawHandle& brush) {
    if (IsClass(control, platform::edit::Class)) return false;
    using platform::CanvasValue;
    using platform::SystemColor;
    dc->SetValue(CanvasValue::BackMode, platform::Transparent);
    dc->SetValue(CanvasValue::TextColor, platform::GetSystemColor(SystemColor::WindowText));
    dc->SetValue(CanvasValue::BackColor, platform::GetSystemColor(SystemColor::ButtonFace));
    brush = platform::Stock(platform::StockObject::NullBrush);
    return true;
}

void TSkin::PaintGroupBoxDamage(Window groupBox, uintptr_t given) {
    TPaintDC dc(groupBox, given);
    dc->Select(groupBox.Font());
    const auto brush = static_cast<uintptr_t>(groupBox.Parent().Send(
        message::ColorStatic, reinterpret_cast<uintptr_t>(&dc.Canvas()), static_cast<intptr_t>(groupBox.Number())));
    dc->Select(platform::DrawHandle{brush});
    dc.SetROP2(13);
    dc.SetBkMode(platform::Transparent);
    PaintGroupBox(dc, groupBox);
}

// An edge that looks cut in: a dark line with a light one inside it or below.
void TSkin::PaintGroupBox(TDC& dc, Window groupBox) {
    const std::u16string text = groupBox.Text();
    const GroupBoxShape shape(dc, text);
    const PixelRect area = groupBox.ClientRect();
    const int32_t line = shape.line, top = shape.Top();
    const int32_t textLeft = text.empty() ? shape.TextLeft() : shape.TextLeft() - line;
    dc->Fill({shape.TextLeft(), 0, shape.TextRight(), shape.textHeight}, dc->Selected(platform::DrawKind::Brush));
    const auto drawEdge = [&](platform::Color color, const PixelRect& frame) {
        dc->Fill({frame.left, frame.top, textLeft, frame.top + line}, color);
        dc->Fill({shape.TextRight(), frame.top, frame.right, frame.top + line}, color);
        dc->Fill({frame.left, frame.top, frame.left + line, frame.bottom}, color);
        dc->Fill({frame.left, frame.bottom - line, frame.right, frame.bottom}, color);
        dc->Fill({frame.right - line, frame.top, frame.right, frame.bottom}, color);
    };
    drawEdge(platform::GetSystemColor(platform::SystemColor::ButtonHighlight),
             {line, top + line, area.right, area.bottom});
    drawEdge(platform::GetSystemColor(platform::SystemColor::ButtonShadow),
             {0, top, area.right - line, area.bottom - line});
    dc->TabbedText({shape.TextLeft() + 2 * line, 0}, text);
}

}  // namespace launcher
