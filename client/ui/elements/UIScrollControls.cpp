/*
 * Ties an element that scrolls its content to the bars and arrow buttons that its layout names by
 * id. OnIdProperty remembers the ids and makes the owner listen to them; what the owner then hears
 * goes through Read, which turns it into a command with an axis and a direction. After the owner
 * has moved, Show carries the new view back to bar and buttons. Only ids are kept, so Find looks
 * the elements up again at each use.
 */
#include "client/ui/elements/UIScrollControls.h"

#include <algorithm>

#include "client/ui/UIManager.h"

namespace {

constexpr int AxisCount = 2, Directions = 2;
constexpr uint32_t Bars[] = {ui_scroll::HorizontalBar, ui_scroll::VerticalBar};
constexpr uint32_t Buttons[AxisCount][Directions] = {{ui_scroll::LeftButton, ui_scroll::RightButton},
                                                     {ui_scroll::UpButton, ui_scroll::DownButton}};

// One list serves both for starting and for stopping to listen, so that a bar that is replaced
// leaves no message behind.
template <class Call>
void ForEachMessage(int axis, Call call) {
    call(ui_scroll::NewPosition);
    call(ui_scroll::WidgetRelease);
    for (int direction = 0; direction < Directions; direction++) {
        call(ui_scroll::LineSteps[axis][direction]);
        call(ui_scroll::PageSteps[axis][direction]);
    }
}

}  // namespace

void UIScrollControls::OnIdProperty(uint32_t name, uint32_t value) {
    for (int axis = 0; axis < AxisCount; axis++) {
        if (name == Bars[axis]) {
            const uint32_t old = std::exchange(bars[axis], value);
            ForEachMessage(axis, [&](uint32_t message) {
                if (old) owner.StopListeningToElement(old, message);
                if (value) owner.ListenToElement(value, message);
            });
        }
        for (int direction = 0; direction < Directions; direction++) {
            if (name != Buttons[axis][direction]) continue;
            const uint32_t old = std::exchange(buttons[axis][direction], value);
            if (old) owner.StopListeningToElement(old, ui_message::HotClick);
            if (value) owner.ListenToElement(value, ui_message::HotClick);
        }
    }
}

UIElement* UIScrollControls::Find(uint32_t id) const {
    const UIManager* const manager = UIManager::Get();
    if (!id || !manager) return nullptr;
    // The tree under the owner's top ancestor comes first, so that of two windows with the same
    // ids each finds its own bar. With UniqueMessages set, the search ends there.
    UIElement* const own = manager->FindElementUnder(id, owner.GetTopAncestor());
    return own || owner.GetProperty(ui_property::UniqueMessages) ? own : manager->FindElement(id);
}

void UIScrollControls::Show(UIAxis axis, const View& view, bool isSetByBar) const {
    const int index = static_cast<int>(axis);
    const int32_t hidden = std::max(view.content - view.visible, 0);
    UIElement* const bar = isSetByBar ? nullptr : Find(bars[index]);
    if (bar) {
        // With content 500, visible 200 and offset 150, 300 pixels are hidden: the size is 0.4 and
        // the position 0.5. When nothing is hidden, the fixed values also avoid a division by
        // zero.
        const float size = hidden > 0 ? static_cast<float>(view.visible) / static_cast<float>(view.content) : 1;
        const float position = hidden > 0 ? static_cast<float>(view.offset) / static_cast<float>(hidden) : 0;
        // The three values belong together; a single Update after them has the bar show them.
        bar->SetBoolProperty(ui_property::AllowUpdating, false);
        bar->SetFloatProperty(ui_scroll::WidgetSize[index], size);
        bar->SetFloatProperty(ui_scroll::Position[index], std::clamp(position, 0.0f, 1.0f));
        bar->SetBoolProperty(ui_property::Disabled, hidden == 0);
        bar->SetBoolProperty(ui_property::AllowUpdating, true);
        bar->OnMessage(ui_scroll::Update, 0);
    }
    const bool isAtEnd[Directions] = {view.offset <= 0, view.offset >= hidden};
    for (int direction = 0; direction < Directions; direction++) {
        UIElement* const button = Find(buttons[index][direction]);
        if (button) button->SetBoolProperty(ui_property::Ghosted, isAtEnd[direction]);
    }
}

UIScrollControls::Command UIScrollControls::Read(uint32_t elementId, UIElement* sender, uint32_t message) const {
    // An id of 0 has to stop here, because it would equal the ids of bars and buttons that are not
    // set.
    if (!elementId || !sender || !owner.Hears(*sender)) return {};
    for (int axis = 0; axis < AxisCount; axis++) {
        Command command{.axis = static_cast<UIAxis>(axis)};
        for (int direction = 0; direction < Directions; direction++) {
            command.isForward = direction == 1;
            const bool isOfBar = elementId == bars[axis];
            const bool isOfButton = elementId == buttons[axis][direction] && message == ui_message::HotClick;
            if (isOfButton || (isOfBar && message == ui_scroll::LineSteps[axis][direction])) {
                command.kind = Command::Kind::Line;
            } else if (isOfBar && message == ui_scroll::PageSteps[axis][direction]) {
                command.kind = Command::Kind::Page;
            } else if (isOfBar && message == ui_scroll::NewPosition) {
                command.kind = Command::Kind::Position;
                // The message itself brings no number, so the position is read from the bar that
                // sent it.
                command.position = sender->GetFloatProperty(ui_scroll::Position[axis]);
            } else if (isOfBar && message == ui_scroll::WidgetRelease) {
                command.kind = Command::Kind::Release;
            } else {
                continue;
            }
            return command;
        }
    }
    return {};
}

bool UIScrollControls::ForwardWheel(uint32_t action, bool& isHandled) const {
    UIElement* const vertical = Find(bars[1]);
    UIElement* const bar = vertical ? vertical : Find(bars[0]);
    // With the cursor over the bar nothing is passed on, but the answer is still true, since there
    // is a bar.
    if (!bar || bar->IsMouseOver()) return bar;
    // The manager needs no test: Find has returned an element, and without a manager it returns
    // null.
    const platform::Point place = UIManager::Get()->GetCursorPlace() - bar->GetScreenPlace();
    bar->OnMousePress(place.x, place.y, action, isHandled);
    return true;
}
