// Where elements are: laid out, moved and resized by the player, shown and hidden.

#include <algorithm>

#include "client/ui/UIElement.h"
#include "client/ui/UIManager.h"
#include "core/ids/Actions.h"

using platform::PixelRect;
using platform::Point;
using platform::Size;

namespace {

// Without a device the size is zero by zero: SaveLocation and RestoreLocation refuse then, and
// MoveTo puts whatever has its own layer at 0, 0.
Size ScreenSize() {
    const RenderDevice* const device = RenderDevice::Get();
    if (!device) return {};
    return {static_cast<int32_t>(device->GetBackBufferWidth()), static_cast<int32_t>(device->GetBackBufferHeight())};
}

// The edges of a design rectangle are its first and last pixels, so 0 to 99 is 100 wide. A
// PixelRect ends one past its last pixel instead.
Size SizeOf(const UIRectRecord& rect) {
    return {rect.right - rect.left + 1, rect.bottom - rect.top + 1};
}

// Rounds an odd size up: 5 gives 3, 4 gives 2.
int32_t Half(int32_t size) {
    return (size + 1) / 2;
}

// Both ends of an edge pair, the last pixel included. `growth` is by how much the parent is larger than it was drawn
// for.
int32_t FirstEdge(UIAnchor anchor, int32_t design, int32_t designSize, int32_t parentSize, int32_t growth) {
    // Tied to the parent's far edge, it moves by the whole growth. In the middle, the design
    // position does not count: 100 wide in a parent of 800 begins at 400 - 50 = 350.
    if (anchor == UIAnchor::OtherEdge) return design + growth;
    return anchor == UIAnchor::Middle ? Half(parentSize) - Half(designSize) : design;
}

int32_t LastEdge(UIAnchor anchor, int32_t design, int32_t designSize, int32_t parentSize, int32_t growth) {
    // An edge that would end up before pixel 1 stays as drawn: 99 becomes 139 in a parent 40
    // larger, but is 99 again in one 120 smaller. The middle case matches FirstEdge: 50 + 400 - 1
    // = 449, so 350 to 449 is again 100 wide.
    if (anchor == UIAnchor::SameEdge) return design + growth < 1 ? design : design + growth;
    return anchor == UIAnchor::Middle ? Half(designSize) + Half(parentSize) - 1 : design;
}

// The state's own rectangle comes first, then that of the stateless state, then the description's.
// The result is a reference into the description and must not outlive it.
const UIRectRecord& DesignRectOf(const UIElementDesc& description, uint32_t state) {
    const UIStateDesc* const own = description.FindState(state);
    if (own && own->HasRect()) return own->rect;
    const UIStateDesc* const always = description.FindState(ui_state::Stateless);
    return always && always->HasRect() ? always->rect : description.rect;
}

// A null state lists nothing, so the result of FindState may be passed on unchecked.
bool Lists(const UIStateDesc* state, uint32_t child) {
    return state && std::ranges::find(state->children, child, &UIElementDesc::id) != state->children.end();
}

}  // namespace

// --- layout ---------------------------------------------------------------------------------------------------------

UIRectRecord UIElement::DesignRect() const {
    return DesignRectOf(*description, state);
}

// Children are drawn for the rectangle of the description and the state that list them: a reference may be larger than
// what it stands for, and its children grow with it.
Size UIElement::DesignSizeAround(const UIElement& child) const {
    // What the reference lists itself goes before what it stands for. With a reference drawn 300
    // wide for something 200 wide, a child listed by the latter is drawn for 200, and so sees a
    // growth of 100.
    const UIElementDesc& lists = Lists(description->FindState(state), child.GetId()) ||
                                         Lists(description->FindState(ui_state::Stateless), child.GetId()) || !resolved
                                     ? *description
                                     : *resolved;
    return SizeOf(DesignRectOf(lists, Lists(lists.FindState(state), child.GetId()) ? state : ui_state::Stateless));
}

PixelRect UIElement::LayoutPlace() const {
    const UIRectRecord design = DesignRect();
    Size drawnFor, now;
    if (parent) {
        drawnFor = parent->DesignSizeAround(*this);
        now = parent->Area().Extent();
    } else {
        // A root is laid out against the screen. Without a layout its design size counts as the
        // present one, so the growth is zero.
        now = ScreenSize();
        drawnFor = layout ? Size{layout->designWidth, layout->designHeight} : now;
    }
    // Growth is negative where the parent is smaller than drawn. The 1 added to the last edges
    // below turns a last pixel into an exclusive end: 10 to 109, drawn for 200 and now in 250 with
    // the right edge following, gives 10 to 160.
    const Size size = SizeOf(design), growth{now.width - drawnFor.width, now.height - drawnFor.height};
    PixelRect place{FirstEdge(description->left, design.left, size.width, now.width, growth.width),
                    FirstEdge(description->top, design.top, size.height, now.height, growth.height),
                    LastEdge(description->right, design.right, size.width, now.width, growth.width) + 1,
                    LastEdge(description->bottom, design.bottom, size.height, now.height, growth.height) + 1};
    // Edges without an anchor keep their present place, but only once there is one. A new element,
    // with no size, no layer and not yet placed, takes them from the design. With a layer of its
    // own the place is the layer's, since MoveTo keeps the region itself at 0, 0.
    if (HasOwnLayer() || area.Width() || area.Height() || isPlaced) {
        const PixelRect present = HasOwnLayer() ? ownLayer->Area() : area;
        if (description->left == UIAnchor::None) place.left = present.left;
        if (description->top == UIAnchor::None) place.top = present.top;
        if (description->right == UIAnchor::None) place.right = present.right;
        if (description->bottom == UIAnchor::None) place.bottom = present.bottom;
    }
    return place;
}

void UIElement::Relayout() {
    // Worked out before anything changes, because the unanchored edges are read from the present
    // place. The size is set before the move, as MoveTo limits a layer's position by the width and
    // height it has by then.
    const PixelRect place = LayoutPlace();
    SetSize(place.Width(), place.Height());
    MoveTo(place.left, place.top);
    SetZ(DesignRect().z);
}

void UIElement::TellLocation() {
    if (SavesLocation() || GetProperty(ui_property::BroadcastLocChange)) SendMessage(ui_message::LocationChanged);
}

Size UIElement::GetLimited(Size wanted) const {
    const auto limit = [this](int32_t size, uint32_t largest, uint32_t smallest) {
        // A limit counts only if the property exists, as an absent one would read as 0. The
        // smallest is applied last and wins over a contradicting largest: 500 with a largest of
        // 300 and a smallest of 400 gives 400.
        if (HasProperty(Kind::Int, largest)) size = std::min(size, GetIntProperty(largest));
        if (HasProperty(Kind::Int, smallest)) size = std::max(size, GetIntProperty(smallest));
        return std::max(size, 0);
    };
    return {limit(wanted.width, ui_property::MaxWidth, ui_property::MinWidth),
            limit(wanted.height, ui_property::MaxHeight, ui_property::MinHeight)};
}

void UIElement::SetSize(int32_t width, int32_t height) {
    const Size size = GetLimited({width, height});
    if (HasOwnLayer())
        ownLayer->SetRect(PixelRect::Of(ownLayer->Area().Corner(), size), GetProperty(ui_property::ResizeStretched));
    UIRegion::SetSize(size.width, size.height);
    if (HasOwnLayer()) TellLocation();
    // A copy, because a child's Relayout may call SetZ, which takes the child out of this list and
    // puts it in again. The children come after the new size is set, since LayoutPlace reads it
    // from their parent.
    const std::vector<UIElement*> inside = children;
    for (UIElement* each : inside)
        each->Relayout();
}

void UIElement::MoveTo(int32_t x, int32_t y) {
    if (!HasOwnLayer()) return UIRegion::MoveTo(x, y);
    const Size screen = ScreenSize();
    // Something larger than the screen has negative room, which counts as 0, so its top left
    // corner stays in sight. On a screen of 800, a width of 300 allows x up to 500.
    const auto within = [](int32_t place, int32_t room) { return std::clamp(place, 0, std::max(room, 0)); };
    ownLayer->MoveTo({within(x, screen.width - GetWidth()), within(y, screen.height - GetHeight())});
    TellLocation();
    // The layer carries the position, so within it the element lies at the origin.
    UIRegion::MoveTo(0, 0);
}

void UIElement::SetZ(uint32_t newZ) {
    if (newZ == z) return;
    z = newZ;
    // The lists are kept in order of z, so a new z means taking the element out and inserting it
    // again. One that is in neither kind of list only remembers its z.
    std::vector<UIElement*>* const siblings = parent                ? &parent->children
                                              : isTopLevel && layer ? &layer->roots
                                                                    : nullptr;
    if (siblings && std::erase(*siblings, this)) {
        InsertByZ(*siblings, *this);
        Invalidate();
    }
    if (HasOwnLayer()) ownLayer->SetDepth(static_cast<float>(z) / LastZ);
}

void UIElement::SetParent(UIElement* newParent) {
    // The old parent is told when the child has left its list but still points to it. Invalidate
    // is called before leaving and again after joining, as the element covers another place under
    // each parent.
    if (parent) {
        Invalidate();
        std::erase(parent->children, this);
        parent->OnChildRemoved(*this);
    }
    parent = newParent;
    if (!parent) return;
    // Only a root keeps a layer pointer of its own; a child has none.
    layer = nullptr;
    InsertByZ(parent->children, *this);
    Invalidate();
}

void UIElement::GiveLayer(std::unique_ptr<UILayer> own) {
    ownLayer = std::move(own);
    if (!ownLayer) return;
    // The new layer has missed earlier calls of SetVisible, so it is given the present state here.
    ownLayer->SetVisible(IsVisible());
    AttachToLayer(ownLayer.get());
}

void UIElement::SetVisible(bool on) {
    UIRegion::SetVisible(on);
    if (HasOwnLayer()) ownLayer->SetVisible(on);
    // Being seen depends on the ancestors too: an element switched on inside a hidden parent is
    // still unseen. The manager hears of each call that leaves it unseen, but messages and
    // activation follow only when this differs from what was told last.
    const bool isSeen = IsVisibleInTree();
    if (!isSeen) UIManager::Get()->OnHidden(*this);
    if (std::exchange(isShown, isSeen) == isSeen) return;
    TellLocation();
    SendMessage(ui_message::SetShowState, isSeen);
    // Where the key that opened it is still held, its release would press what is active.
    // Nor does it take the keys from somebody who writes.
    const UIManager& manager = *UIManager::Get();
    const bool isWriting = manager.GetActiveElement() && manager.GetActiveElement()->AsText();
    if (isSeen && GetProperty(ui_property::ActivateOnShow) && !isWriting && !manager.IsButtonHeld(action::ACCEPT))
        Activate();
    if (!isSeen && isActive) Deactivate();
}

// --- moved and resized by the player --------------------------------------------------------------------------------

void UIElement::BeginMove() {
    // Moving and resizing exclude each other, since both use lastCursor and the same notice. A
    // second call changes nothing, so a move under way keeps its starting point.
    if (isMoving || IsResizing()) return;
    isMoving = true;
    lastCursor = UIManager::Get()->GetCursorPlace();
    ListenToMessage(ui_notice::CursorMoved);
}

void UIElement::EndMove() {
    if (std::exchange(isMoving, false)) StopListeningToMessage(ui_notice::CursorMoved);
}

// The cursor may be ahead, where the screen ends; the element waits until it is back.
void UIElement::MoveStep() {
    const PixelRect& place = HasOwnLayer() ? ownLayer->Area() : area;
    const Point before = place.Corner(), wanted = before + UIManager::Get()->GetCursorPlace() - lastCursor;
    MoveTo(wanted.x, wanted.y);
    // Advances by the way the element really went, so place has to be read after MoveTo. With a
    // layer at x 10 and the cursor going from 100 to 70, the element stops at 0 and lastCursor
    // becomes 90; it moves right again only once the cursor passes 90.
    lastCursor = lastCursor + place.Corner() - before;
}

void UIElement::BeginResize(ResizeEdge edge) {
    if (isMoving || IsResizing() || edge == ResizeEdge::None) return;
    resizeEdge = edge;
    lastCursor = UIManager::Get()->GetCursorPlace();
    ListenToMessage(ui_notice::CursorMoved);
    UIManager::Get()->SetResizing(this);
    // Without this property the element itself changes at each step. With it only the outline
    // does, and the element takes its place in EndResize.
    if (!GetProperty(ui_property::ResizeLine)) return;
    constexpr float InFront = -1;
    outline = std::make_unique<OutlineRect>(UIManager::Get()->Stage().overlay, InFront);
    const PixelRect place = GetScreenArea();
    outline->SetRect(place.left, place.top, static_cast<uint32_t>(place.Width()),
                     static_cast<uint32_t>(place.Height()));
}

void UIElement::EndResize() {
    if (!IsResizing()) return;
    resizeEdge = ResizeEdge::None;
    StopListeningToMessage(ui_notice::CursorMoved);
    UIManager::Get()->SetResizing(nullptr);
    // The outline is taken out of the member and the edge reset before the element is placed,
    // because placing it may send messages, and whoever hears them should find the resizing over.
    if (const std::unique_ptr<OutlineRect> chosen = std::move(outline)) PlaceOnScreen(chosen->Rect());
}

// So does an edge that has met its limit.
void UIElement::ResizeStep() {
    using enum ResizeEdge;
    const auto isOneOf = [this](auto... edges) { return ((resizeEdge == edges) || ...); };
    const bool movesLeft = isOneOf(TopLeft, Left, BottomLeft), movesTop = isOneOf(TopLeft, Top, TopRight);
    const PixelRect before = outline ? outline->Rect() : GetScreenArea();
    const Point way = UIManager::Get()->GetCursorPlace() - lastCursor;
    const Size screen = ScreenSize();
    PixelRect after = before;
    if (movesLeft) after.left = std::max(before.left + way.x, 0);
    if (movesTop) after.top = std::max(before.top + way.y, 0);
    if (isOneOf(TopRight, Right, BottomRight)) after.right = std::min(before.right + way.x, screen.width);
    if (isOneOf(BottomLeft, Bottom, BottomRight)) after.bottom = std::min(before.bottom + way.y, screen.height);
    // At least one pixel is left when an edge is dragged past its opposite; the element's own
    // limits apply after that.
    const Size size = GetLimited({std::max(after.Width(), 1), std::max(after.Height(), 1)});
    // The opposite edge stays put when a limit changes the size. From 100 to 300 with a smallest
    // width of 150, dragging the left edge by 80 gives 180, then 300 - 150 = 150.
    if (movesLeft) after.left = after.right - size.width;
    if (movesTop) after.top = after.bottom - size.height;
    after = PixelRect::Of(after.Corner(), size);
    // On a dragged axis one edge moves and the other stands still, so the sum of both differences
    // is the way of the dragged one. In the example above that is 50 of the 80, and the cursor has
    // to come back by 30 before the edge follows it again.
    lastCursor = lastCursor + Point{after.left - before.left + after.right - before.right,
                                    after.top - before.top + after.bottom - before.bottom};
    if (outline) {
        outline->SetRect(after.left, after.top, static_cast<uint32_t>(after.Width()),
                         static_cast<uint32_t>(after.Height()));
    } else {
        PlaceOnScreen(after);
    }
}

void UIElement::PlaceOnScreen(const PixelRect& place) {
    const Point corner = parent ? place.Corner() - parent->GetScreenPlace() : place.Corner();
    // First to where there is room for the new size.
    SetSize(place.Width(), place.Height());
    // The size has to be set by now: with a screen of 800, shrinking from 500..800 to 600..800
    // needs x 600, which the old width of 300 would hold back at 500.
    MoveTo(corner.x, corner.y);
}

// --- kept by the player ---------------------------------------------------------------------------------------------

bool UIElement::SaveLocation(FourFloatRecord& record) const {
    if (!SavesLocation()) return false;
    const Size screen = ScreenSize();
    if (screen.width <= 0 || screen.height <= 0) return false;
    const auto width = static_cast<uint32_t>(screen.width), height = static_cast<uint32_t>(screen.height);
    const PixelRect place = GetScreenArea();
    // Clip coordinates do not depend on the resolution. The last pixel itself is stored, not the
    // exclusive end; RestoreLocation adds the 1 again.
    const ClipPoint first = PixelToClip(place.left, place.top, width, height),
                    last = PixelToClip(place.right - 1, place.bottom - 1, width, height);
    record.edges = {first.x, first.y, last.x, last.y};
    record.word = IsVisible();
    return true;
}

bool UIElement::RestoreLocation(const FourFloatRecord& record) {
    const Size screen = ScreenSize();
    if (!SavesLocation() || screen.width <= 0 || screen.height <= 0) return false;
    // Values beyond 4 either way become 0, and so does a NaN, since it fails both comparisons; the
    // conversion to pixels gets only small finite numbers.
    const auto toPixel = [&](float x, float y) {
        Point place;
        // What comes from a file may lie anywhere.
        const auto near = [](float value) { return value >= -4 && value <= 4 ? value : 0; };
        ClipToPixel({near(x), near(y)}, static_cast<uint32_t>(screen.width), static_cast<uint32_t>(screen.height),
                    place.x, place.y);
        return place;
    };
    const Point first = toPixel(record.edges[0], record.edges[1]), last = toPixel(record.edges[2], record.edges[3]);
    // Visibility is restored even when the record holds no place.
    SetVisible(record.word != 0);
    if (record.edges == FourFloatRecord().edges) return true;  // it has no place of its own
    // What has its own size stays at the side of the screen that it was nearer to.
    if (!GetProperty(ui_property::AllowResize)) {
        // The sum of two opposite edges is twice their middle, and clip y grows upwards, so a
        // negative sum means the lower half. Edges of 0.2 and 0.8 lie to the right: the last pixel
        // is kept, and with 719 and a present width of 200 the element begins at 520.
        const bool isRight = record.edges[0] + record.edges[2] > 0, isLow = record.edges[1] + record.edges[3] < 0;
        MoveTo(isRight ? last.x + 1 - GetWidth() : first.x, isLow ? last.y + 1 - GetHeight() : first.y);
        return true;
    }
    MoveTo(first.x, first.y);
    SetSize(last.x - first.x + 1, last.y - first.y + 1);
    // The first move was limited by the old size. With a screen of 800 and an old width of 400, a
    // wanted x of 600 stopped at 400; now that the width is 200, it is reached.
    MoveTo(first.x, first.y);
    return true;
}
