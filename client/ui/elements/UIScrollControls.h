#pragma once

// The scroll bars and arrow buttons of an element that shows a part of something larger: a text, a list, a tree. The
// element's layout names them. They are told what the element shows, and tell what the player wants to see.
//
// A bar that was moved by the player is not told where it is: it would answer, and so on for ever.

#include "client/ui/UIElement.h"

enum class UIAxis : uint8_t { Horizontal = 0, Vertical = 1 };

// Names that scroll bars and what they scroll have in common.
namespace ui_scroll {
constexpr uint32_t HorizontalBar = UIName("horizontal_scrollbar");
constexpr uint32_t VerticalBar = UIName("vertical_scrollbar");
constexpr uint32_t LeftButton = UIName("left_button");
constexpr uint32_t RightButton = UIName("right_button");
constexpr uint32_t UpButton = UIName("up_button");
constexpr uint32_t DownButton = UIName("down_button");

// By axis.
constexpr uint32_t Position[] = {UIName("x_position"), UIName("y_position")};
constexpr uint32_t WidgetSize[] = {UIName("x_widget_size"), UIName("y_widget_size")};

constexpr uint32_t NewPosition = UIName("new_position");
constexpr uint32_t WidgetPress = UIName("widget_press");
constexpr uint32_t WidgetRelease = UIName("widget_release");
// By axis; the first goes back, the second on.
constexpr uint32_t LineSteps[2][2] = {{UIName("horizontal_line_decrement"), UIName("horizontal_line_increment")},
                                      {UIName("vertical_line_decrement"), UIName("vertical_line_increment")}};
constexpr uint32_t PageSteps[2][2] = {{UIName("horizontal_page_decrement"), UIName("horizontal_page_increment")},
                                      {UIName("vertical_page_decrement"), UIName("vertical_page_increment")}};
// To a bar: its properties are new, and it shows them.
constexpr uint32_t Update = UIName("update");
}  // namespace ui_scroll

class UIScrollControls {
public:
    // Along one axis, in pixels.
    struct View {
        int32_t content = 0;
        int32_t visible = 0;
        int32_t offset = 0;
    };
    struct Command {
        enum class Kind : uint8_t { None, Line, Page, Position, Release };
        Kind kind = Kind::None;
        UIAxis axis{};
        bool isForward = false;  // of lines and pages
        float position = 0;      // of the bar, from 0 to 1
    };

    explicit UIScrollControls(UIElement& element) : owner(element) {}

    // When an id property of the owner has changed.
    void OnIdProperty(uint32_t name, uint32_t value);
    void Show(UIAxis axis, const View& view, bool isSetByBar = false) const;
    // What a message to the owner means.
    Command Read(uint32_t elementId, UIElement* sender, uint32_t message) const;
    // The wheel turns the bar from anywhere on the owner. On the bar itself that happens already. False without a bar.
    bool ForwardWheel(uint32_t action, bool& isHandled) const;
    bool HasBar(UIAxis axis) const { return bars[static_cast<int>(axis)] != 0; }

private:
    UIElement* Find(uint32_t id) const;

    UIElement& owner;
    uint32_t bars[2] = {};        // ids, by axis
    uint32_t buttons[2][2] = {};  // the first goes back
};
