#pragma once

// The names that elements of all kinds, and the manager, know. A widget's own names stand with it.

#include "client/ui/layout/UIName.h"
#include "core/ids/Actions.h"

// Messages of the manager itself: from no element, to all who listen for them. The data are 0 where nothing is told.
namespace ui_notice {
constexpr uint32_t ButtonPressed = 0xFFFF0000;   // of the mouse; its action
constexpr uint32_t ButtonReleased = 0xFFFF0001;  // its action
constexpr uint32_t CursorMoved = 0xFFFF0002;
constexpr uint32_t ActionPressed = 0xFFFF0003;  // that the active element did not take; the action
constexpr uint32_t ActionReleased = 0xFFFF0004;
constexpr uint32_t Frame = 0xFFFF0005;
constexpr uint32_t BeforeRelayout = 0xFFFF0007;  // because the screen has changed
constexpr uint32_t AfterRelayout = 0xFFFF0008;
}  // namespace ui_notice

// Kinds of actions that the interface tells apart.
namespace ui_action {
// It comes by the same messages as a click.
constexpr bool IsWheel(uintptr_t action) {
    return action == action::WHEEL_UP || action == action::WHEEL_DOWN;
}
constexpr bool IsMouse(uint32_t action) {
    return (action >= action::CLICK_LEFT && action <= action::DOUBLE_CLICK_MIDDLE) || IsWheel(action);
}
// These go to the active element first.
constexpr bool IsForActive(uint32_t action) {
    return (action >= action::LEFT && action <= action::DOWN) || action == action::ACCEPT;
}
}  // namespace ui_action

namespace ui_state {
constexpr uint32_t Stateless = UIName("stateless");  // what holds in all states
constexpr uint32_t All = UIName("all_states");       // in transitions
constexpr uint32_t None = UIName("no_state");        // before the first one
constexpr uint32_t Normal = UIName("normal");
constexpr uint32_t Pressed = UIName("pressed");
constexpr uint32_t Ghosted = UIName("ghosted");
constexpr uint32_t Open = UIName("open");
constexpr uint32_t Closed = UIName("closed");
constexpr uint32_t Rollover = UIName("rollover");
constexpr uint32_t DragAccept = UIName("drag_rollover_accept");
constexpr uint32_t DragReject = UIName("drag_rollover_reject");
}  // namespace ui_state

namespace ui_type {
constexpr uint32_t Reference = UIName("reference");
constexpr uint32_t Viewport = UIName("viewport");
constexpr uint32_t PanelPage = UIName("panel_page");
}  // namespace ui_type

// Elements that show how much of their owner is full.
namespace ui_fill {
constexpr uint32_t Left = UIName("left_fill");
constexpr uint32_t Right = UIName("right_fill");
constexpr uint32_t Top = UIName("top_fill");
constexpr uint32_t Bottom = UIName("bottom_fill");
}  // namespace ui_fill

// What elements send. Data: a flag, an input action, or what is told here.
namespace ui_message {
constexpr uint32_t MouseMove = UIName("mouse_move");
constexpr uint32_t MouseMoveTop = UIName("mouse_move_top");
constexpr uint32_t MouseOver = UIName("mouse_over");
constexpr uint32_t MouseOverTop = UIName("mouse_over_top");
constexpr uint32_t MousePress = UIName("mouse_press");
constexpr uint32_t MousePressTop = UIName("mouse_press_top");
constexpr uint32_t MouseRelease = UIName("mouse_release");
constexpr uint32_t MouseReleaseTop = UIName("mouse_release_top");
constexpr uint32_t MouseReleaseOn = UIName("mouse_release_on");  // of buttons: the mouse is still there
constexpr uint32_t DrawStart = UIName("draw_start");
constexpr uint32_t DrawDone = UIName("draw_done");
constexpr uint32_t LocationChanged = UIName("location_changed");
constexpr uint32_t SetShowState = UIName("set_show_state");
constexpr uint32_t NotDragable = UIName("not_dragable");
constexpr uint32_t StartDragItem = UIName("start_drag_item");  // UIElement**: what is dragged
constexpr uint32_t StopDragItem = UIName("stop_drag_item");    // const UIDropRecord*
constexpr uint32_t Opened = UIName("opened");
constexpr uint32_t Closed = UIName("closed");
constexpr uint32_t HotClick = UIName("hot_click");
}  // namespace ui_message

namespace ui_property {
constexpr uint32_t Activatable = UIName("activatable");
constexpr uint32_t ActivateOnShow = UIName("activate_on_show");
constexpr uint32_t ActivateOrder = UIName("activate_order");
constexpr uint32_t AllowResize = UIName("allow_resize");
constexpr uint32_t AllowUpdating = UIName("allow_updating");
constexpr uint32_t AlphaValue = UIName("alpha_value");
constexpr uint32_t BroadcastLocChange = UIName("broadcast_loc_change");
constexpr uint32_t ByKeys = UIName("by_keys");  // a window where arrow keys lead the cursor
constexpr uint32_t Container = UIName("container");
constexpr uint32_t Disabled = UIName("disabled");
constexpr uint32_t DisallowDragIn = UIName("disallow_drag_in");
constexpr uint32_t DisallowDragOut = UIName("disallow_drag_out");
constexpr uint32_t Dragable = UIName("dragable");
constexpr uint32_t DragRollover = UIName("drag_rollover");
constexpr uint32_t Ghosted = UIName("ghosted");
constexpr uint32_t Hide = UIName("hide");
constexpr uint32_t HideWhenDisabled = UIName("hide_when_disabled");
constexpr uint32_t Highlighted = UIName("highlighted");  // a button that is down, or a row that is open
constexpr uint32_t MaxHeight = UIName("max_height");
constexpr uint32_t MaxWidth = UIName("max_width");
constexpr uint32_t MinHeight = UIName("min_height");
constexpr uint32_t MinWidth = UIName("min_width");
constexpr uint32_t MouseEventPassthrough = UIName("mouse_event_passthrough");
constexpr uint32_t MouseInvisible = UIName("mouse_invisible");
constexpr uint32_t NoSurfaceObject = UIName("no_surface_object");
constexpr uint32_t NotifyOnDraw = UIName("notify_on_draw");
constexpr uint32_t Referent = UIName("referent");
constexpr uint32_t ResizeLine = UIName("resize_line");
constexpr uint32_t ResizeStretched = UIName("resize_stretched");
constexpr uint32_t RootMover = UIName("root_mover");
constexpr uint32_t SaveLoc = UIName("save_loc");
constexpr uint32_t SizeImageToOwner = UIName("size_image_to_owner");
constexpr uint32_t SmoothMovement = UIName("smooth_movement");
constexpr uint32_t SmoothMovementDuration = UIName("smooth_movement_duration");
constexpr uint32_t TalkLine = UIName("talk_line");  // Tab is for it
constexpr uint32_t TooltipEntry = UIName("tooltip_entry");
constexpr uint32_t TooltipId = UIName("tooltip_ID");
constexpr uint32_t TooltipsOn = UIName("tooltips_on");
constexpr uint32_t TooltipTextId = UIName("tooltip_text_ID");
constexpr uint32_t UniqueMessages = UIName("unique_msg");
constexpr uint32_t Viewport = UIName("viewport");
}  // namespace ui_property
