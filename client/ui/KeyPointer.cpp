/*
 * Leads the mouse cursor from one clickable element to the next by keys. Each press gathers the
 * targets afresh, checks whether the cursor is still where the keys left it, and then clicks,
 * turns the wheel, scrolls a list or moves on. Between presses only the pointed element, its place
 * and the held button are remembered. Targets hold plain pointers and places on the screen, so
 * they must be gathered again after anything has scrolled.
 */
#include "client/ui/KeyPointer.h"

#include <algorithm>
#include <limits>

#include "client/ui/UIManager.h"

using platform::PixelRect;
using platform::Point;

namespace {

constexpr Point MiddleOf(const PixelRect& rect) {
    return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
}

// As if the way led to the right.
PixelRect Turned(const PixelRect& rect, uint32_t direction) {
    // Lets FindNext measure in one direction only. For UP, a bottom edge at 40 and a top edge at
    // 20 become left -40 and right -20; a neighbour above whose bottom is at 5 gets left -5, which
    // is 15 ahead.
    switch (direction) {
        case action::LEFT: return {-rect.right, rect.top, -rect.left, rect.bottom};
        case action::UP: return {-rect.bottom, rect.left, -rect.top, rect.right};
        case action::DOWN: return {rect.top, rect.left, rect.bottom, rect.right};
        default: return rect;
    }
}

// From a window's upper left corner. The button that closes it lies to the right, and is not what one opened it for.
int32_t FarFrom(Point corner, const PixelRect& rect) {
    const Point way = MiddleOf(rect) - corner;
    // A target 100 to the right counts 200, one 100 below only 100, so the lower left is preferred
    // to the upper right.
    return 2 * way.x + way.y;
}

}  // namespace

bool KeyPointer::OnActionPress(uint32_t action) {
    Targets targets = FindTargets();
    // Refused, so that the key can mean something else.
    if (targets.empty()) return false;
    const Target* from = FindPointed(targets);
    if (action == action::PAGE_UP || action == action::PAGE_DOWN) {
        constexpr int Lines = 3;
        for (int i = 0; from && i < Lines; i++)
            interface.OnActionPress(action == action::PAGE_UP ? action::WHEEL_UP : action::WHEEL_DOWN, 1);
        return from;
    }
    if (action == action::ACCEPT) {
        if (!from) return false;
        // Remembered so that the release is passed on only for a press that came from here.
        isPressed = true;
        interface.OnActionPress(action::CLICK_LEFT, 1);
        return true;
    }
    // With nothing pointed at, the press only brings the cursor to a first target and does not go
    // on from there.
    if (!from) {
        // The upper left corner of the window in front.
        const Point corner = targets.front().window->GetVisibleScreenRect().Corner();
        // Targets of other windows get the largest value there is, so one of the front window
        // wins; the first target itself makes sure that there is one.
        PointAt(*std::ranges::min_element(targets, {}, [&](const Target& each) {
            const bool isThere = each.window == targets.front().window;
            return isThere ? FarFrom(corner, each.place) : std::numeric_limits<int32_t>::max();
        }));
        return true;
    }
    // Scrolling may move every element of the list, so the targets and `from` are found anew. If
    // the element is no longer among them, the key is used up all the same.
    if (ScrollToNext(*from->element, action)) {
        targets = FindTargets();
        from = std::ranges::find(targets, static_cast<UIElement*>(pointed), &Target::element).base();
        if (from == targets.data() + targets.size()) return true;
    }
    // At the end of the way the cursor stays, and the key still counts as taken.
    if (const Target* const next = FindNext(targets, *from, action)) PointAt(*next);
    return true;
}

bool KeyPointer::OnActionRelease(uint32_t action) {
    // The mark is cleared only by ACCEPT, and a second release finds it cleared and is refused.
    if (action != action::ACCEPT || !std::exchange(isPressed, false)) return false;
    interface.OnActionRelease(action::CLICK_LEFT);
    return true;
}

// --- what there is --------------------------------------------------------------------------------------------------

// From the front to the back.
KeyPointer::Targets KeyPointer::FindTargets() const {
    Targets found;
    for (UIElement* const root : interface.GetRoots())
        AddTargets(*root, nullptr, found);
    std::erase_if(found, [this](const Target& each) {
        // Drops targets whose middle is covered by another window or lies over nothing. Top
        // ancestors are compared, because a click may land on a child or a sibling of the same
        // window.
        const UIElement* const top = interface.FindElementAt(MiddleOf(each.place));
        return !top || const_cast<UIElement*>(top)->GetTopAncestor() != each.element->GetTopAncestor();
    });
    return found;
}

void KeyPointer::AddTargets(UIElement& element, UIElement* window, Targets& found) const {
    if (!element.IsVisible()) return;
    // The innermost element with the property becomes the window of all below it. What has none
    // above it is no target.
    if (element.GetProperty(ui_property::ByKeys)) window = &element;
    const size_t before = found.size();
    for (UIElement* const child : element.GetChildren())
        AddTargets(*child, window, found);
    // A row with buttons in it is there for these.
    if (!window || found.size() > before || !element.IsForClicks()) return;
    const PixelRect seen = element.GetVisibleScreenRect();
    // More than half must be seen both ways: of an item 100 wide, 51 will do and 50 will not.
    const bool isHalfSeen = seen.Width() * 2 > element.GetWidth() && seen.Height() * 2 > element.GetHeight();
    if (isHalfSeen) found.push_back({&element, window, seen});
}

// Nothing once the mouse has been moved.
const KeyPointer::Target* KeyPointer::FindPointed(const Targets& targets) const {
    constexpr int32_t Near = 2;  // a screen that is shown larger or smaller has no place for every pixel
    const Point way = interface.GetCursorPlace() - place;
    // Having moved farther on either axis, the mouse has taken over, and the next direction key
    // starts from the window's corner again.
    if (!pointed || std::max(std::abs(way.x), std::abs(way.y)) > Near) return nullptr;
    const auto found = std::ranges::find(targets, static_cast<UIElement*>(pointed), &Target::element);
    return found == targets.end() ? nullptr : &*found;
}

// --- from one to the next -------------------------------------------------------------------------------------------

// The nearest one in the direction; what lies beside the way is farther.
const KeyPointer::Target* KeyPointer::FindNext(const Targets& targets, const Target& from, uint32_t direction) const {
    const PixelRect here = Turned(from.place, direction);
    const Target* best = nullptr;
    int32_t least = 0;
    for (const Target& each : targets) {
        constexpr int32_t Touching = 4, Aside = 3;
        const PixelRect there = Turned(each.place, direction);
        const int32_t ahead = there.left - here.right;
        // Neighbours may overlap by up to 4 pixels and still count as ahead.
        if (each.element == from.element || ahead < -Touching) continue;
        const int32_t gap = std::max({there.top - here.bottom, here.top - there.bottom, 0});
        const int32_t turn = std::abs(MiddleOf(there).y - MiddleOf(here).y);
        // A target 10 ahead in the same row costs 20. One that touches but lies 10 below, its
        // middle 30 lower, costs 60 + 30 = 90. At equal cost the earlier target stays, which is
        // the one nearer the front.
        const int32_t cost = std::max(ahead, 0) * 2 + gap * 2 * Aside + turn;
        if (best && cost >= least) continue;
        best = &each;
        least = cost;
    }
    return best;
}

// Lists show what lies behind their edge.
bool KeyPointer::ScrollToNext(UIElement& from, uint32_t direction) const {
    UIElement* item = &from;
    // Climbs to the element that is a direct child of a list box, since the pointed one may lie
    // deeper in the row. Outside a list it ends at the root, which has no parent, and nothing
    // scrolls.
    while (item->GetParent() && !item->GetParent()->AsListBox())
        item = item->GetParent();
    const int32_t columns = (direction == action::RIGHT) - (direction == action::LEFT);
    const int32_t rows = (direction == action::DOWN) - (direction == action::UP);
    return item->GetParent() && item->GetParent()->ShowBeside(*item, columns, rows);
}

void KeyPointer::PointAt(const Target& target) {
    pointed = target.element;
    // FindPointed compares the cursor with this place to tell whether the mouse has been moved
    // since.
    place = MiddleOf(target.place);
    interface.MoveCursor(place);
}
