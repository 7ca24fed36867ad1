/*
 * Keeps child elements as linked nodes, places them in a scrollable grid and draws the lines
 * between them. Children become nodes in MakeNode, LinkNodes reads their links from properties,
 * and LayOutNodes moves them by the current view and brings the scroll bars up to date. Scrolling
 * by bar or wheel ends in SetIntProperty, which limits the view and lays out again. Nodes, links
 * and the selection are plain pointers to children, so OnChildRemoved has to clear them before an
 * element is gone. While a batch is open, AddNode leaves the layout to EndBatch.
 */
#include "client/ui/elements/UITree.h"

#include <algorithm>

#include "client/ui/UIElementType.h"
#include "client/ui/UIManager.h"
#include "client/ui/elements/UIListBox.h"
#include "core/ids/Actions.h"

namespace {

const UIElementType tree("tree", NewElement<UITree>);

constexpr uint32_t Grid = UIName("grid"), OrientHigh = UIName("orient_high");
// Indexed by the axis, like ui_list::View, so the width has to stand first.
constexpr uint32_t NodeSize[] = {UIName("node_width"), UIName("node_height")};  // by axis
constexpr uint32_t NoLines = UIName("no_lines");
constexpr uint32_t LineRed = UIName("line_color_red"), LineGreen = UIName("line_color_green"),
                   LineBlue = UIName("line_color_blue");
constexpr uint32_t StraightConnect = UIName("straight_connect"), StraightAwayPix = UIName("straight_away_pix");

// Of nodes.
constexpr uint32_t GridX = UIName("gridx"), GridY = UIName("gridy");
// Read from the front up to the first that is not set: without "child1", "child2" is not looked
// at. The same holds for the pairs of Parents.
constexpr uint32_t Children[] = {UIName("child1"), UIName("child2"), UIName("child3")};
constexpr uint32_t Parents[][2] = {{UIName("parent1x"), UIName("parent1y")}, {UIName("parent2x"), UIName("parent2y")}};
constexpr uint32_t ParentPoint[] = {UIName("node_parent_connect_x"), UIName("node_parent_connect_y")};
constexpr uint32_t ChildPoint[] = {UIName("node_child_connect_x"), UIName("node_child_connect_y")};
constexpr uint32_t AwayX = UIName("node_away_x"), AwayY = UIName("node_away_y");

constexpr UIAxis TreeAxes[] = {UIAxis::Horizontal, UIAxis::Vertical};
constexpr int32_t LargestCell = 4096;  // places and sizes of the grid beyond it count as that

// Negative values count as 0. The limit also keeps products within 32 bits: at most (4096 + 1) *
// 4096 = 16,781,312 pixels for the whole grid.
int32_t LimitedPlace(int32_t value) {
    return std::clamp(value, 0, LargestCell);
}

// Cell 0 is a place like others, so a property that is missing has to be told from one that is 0.
bool HasInt(const UIElement& element, uint32_t name) {
    return element.HasProperty(UIPropertyTable::Kind::Int, name);
}

}  // namespace

// --- nodes ----------------------------------------------------------------------------------------------------------

UITreeNode* UITree::FindNode(const UIElement* element) {
    // The pointer leads into the vector and holds only until a node is added or removed. Null is
    // allowed and finds nothing, so results of GetElementAt and FindChildById can be passed on
    // unchecked.
    const auto found = std::ranges::find(nodes, element, &UITreeNode::element);
    return element && found != nodes.end() ? &*found : nullptr;
}

// Unique only in a grid, where MakeNode refuses a cell that is taken. Elsewhere several nodes may
// share a place, and the first one is found.
UIElement* UITree::GetElementAt(int32_t gridX, int32_t gridY) const {
    const auto found =
        std::ranges::find_if(nodes, [=](const UITreeNode& node) { return node.x == gridX && node.y == gridY; });
    return found != nodes.end() ? found->element : nullptr;
}

// May be called again for the same element: one that is a node already keeps its entry and its
// links. Places are limited before the cell is checked, so an element at -3 competes for cell 0.
void UITree::MakeNode(UIElement& element) {
    const int32_t x = LimitedPlace(element.GetIntProperty(GridX)), y = LimitedPlace(element.GetIntProperty(GridY));
    const bool hasPlace = HasInt(element, GridX) && HasInt(element, GridY) && !HasElementAt(x, y);
    if (!FindNode(&element) && (hasPlace || !GetProperty(Grid))) nodes.push_back({&element, x, y, {}});
}

// LinkNodes runs over the same properties again and again, and without this test each run would
// add the links, and draw the lines, once more.
void UITree::Link(UITreeNode& parent, UIElement& child) {
    if (std::ranges::find(parent.children, &child) == parent.children.end()) parent.children.push_back(&child);
}

// As the nodes' properties say. Links that are there already stay.
void UITree::LinkNodes() {
    const bool isGrid = GetProperty(Grid);
    // All nodes are gone through, not just a new one, because an older node may name a child or a
    // parent that has only now arrived.
    for (UITreeNode& node : nodes) {
        const UIElement& element = *node.element;
        for (const uint32_t name : Children) {
            const uint32_t id = element.GetIdProperty(name);
            // Outside a grid, parents name their children by id; in a grid, children name their
            // parents by cell.
            if (isGrid || !id) break;
            UIElement* const child = FindChildById(id);
            // FindNode also answers for a child that was not found, so it is only dereferenced
            // when it is a node.
            if (FindNode(child)) Link(node, *child);
        }
        for (const auto& [x, y] : Parents) {
            if (!isGrid || !HasInt(element, x) || !HasInt(element, y)) break;
            UITreeNode* const parent = FindNode(GetElementAt(element.GetIntProperty(x), element.GetIntProperty(y)));
            if (parent) Link(*parent, *node.element);
        }
    }
}

bool UITree::AddNode(UIElement* element, int32_t gridX, int32_t gridY) {
    if (!element) return false;
    if (element->GetParent() != this) element->SetParent(this);
    // If either coordinate is -1, the element keeps the place its own properties give. They have
    // to be set before MakeNode, which reads the place from there.
    if (GetProperty(Grid) && gridX != -1 && gridY != -1) {
        element->SetIntProperty(GridX, gridX);
        element->SetIntProperty(GridY, gridY);
    }
    MakeNode(*element);
    LinkNodes();
    if (!isBatch) LayOutNodes();
    return true;
}

// The link is kept only in the parent's node and not in the properties, so it does not come back
// once either element has been removed. Both must be nodes already.
bool UITree::LinkToParent(const UIElement* element, int32_t gridX, int32_t gridY) {
    const UITreeNode* const node = FindNode(element);
    UITreeNode* const parent = FindNode(GetElementAt(gridX, gridY));
    if (!node || !parent) return false;
    Link(*parent, *node->element);
    // A link moves no node, so drawing again is enough.
    if (!isBatch) Invalidate();
    return true;
}

void UITree::EndBatch() {
    // There is one flag and no count, so batches do not nest: the first EndBatch closes them all.
    isBatch = false;
    LayOutNodes();
}

void UITree::Clear() {
    // Goes through a copy, because taking the parent away changes the list of children.
    for (UIElement* const child : std::vector(GetChildren())) {
        child->SetParent(nullptr);
        UIManager::Get()->DestroyElement(child);
    }
    for (const uint32_t view : ui_list::View)
        SetIntProperty(view, 0);
    LayOutNodes();
}

// Whoever takes a node away, or destroys it.
void UITree::OnChildRemoved(UIElement& child) {
    UIElement::OnChildRemoved(child);
    std::erase_if(nodes, [&child](const UITreeNode& node) { return node.element == &child; });
    // Other nodes may still name the child as theirs, and DrawOverlay would then follow a pointer
    // to an element that may be destroyed.
    for (UITreeNode& node : nodes)
        std::erase(node.children, &child);
    // The selection ends without a message; only SelectNode sends one.
    if (selected == &child) selected = nullptr;
}

void UITree::SelectNode(UIElement* element, bool notifies) {
    // An element that is no child of the tree clears the selection, just as null does. Selecting
    // the same one again does nothing and sends nothing.
    if (element && element->GetParent() != this) element = nullptr;
    if (element == selected) return;
    UIElement* const old = std::exchange(selected, element);
    if (GetProperty(ui_list::SelectedItemStateChange)) {
        if (old) old->SetState(GetIdProperty(ui_list::ItemNormalState));
        if (selected) selected->SetState(GetIdProperty(ui_list::ItemSelectedState));
    }
    // An id of 0 tells listeners that nothing is selected any more.
    if (notifies) SendMessage(ui_list::NewSelection, selected ? selected->GetId() : 0);
    LayOutNodes();
}

bool UITree::SetState(uint32_t newState) {
    const bool isDone = UIElement::SetState(newState);
    // Children that came by other ways than AddNode get their chance to become nodes here; for the
    // others MakeNode changes nothing.
    for (UIElement* const child : GetChildren())
        MakeNode(*child);
    LinkNodes();
    LayOutNodes();
    return isDone;
}

// --- places ---------------------------------------------------------------------------------------------------------

int32_t UITree::View(UIAxis axis) const {
    return GetIntProperty(ui_list::View[static_cast<int>(axis)]);
}

int32_t UITree::ContentSize(UIAxis axis) const {
    int32_t cells = 0;
    // The highest index plus one gives the number of cells. Nodes at 0 and 3 with a width of 64
    // need 4 * 64 = 256 pixels.
    for (const UITreeNode& node : nodes)
        cells = std::max(cells, (axis == UIAxis::Horizontal ? node.x : node.y) + 1);
    const int32_t size = LimitedPlace(GetIntProperty(NodeSize[static_cast<int>(axis)]));
    // Never less than what is visible, so that a mirrored tree starts from the element's far edge.
    // Without a grid it is just the visible size, and there is nothing to scroll.
    return std::max(GetProperty(Grid) ? cells * size : 0, VisibleSize(axis));
}

// A tree grows to the right, to the left, up or down.
void UITree::LayOutNodes() {
    if (GetProperty(Grid)) {
        const bool isHorizontal = GetProperty(ui_list::Horizontal), isHigh = GetProperty(OrientHigh);
        const int32_t width = LimitedPlace(GetIntProperty(NodeSize[0])),
                      height = LimitedPlace(GetIntProperty(NodeSize[1]));
        // Where cell 0 lies in a tree that grows to the left or upwards. With 300 pixels of
        // content and a width of 64 that is 236, and cell 1 follows at 236 - 64 = 172.
        const int32_t right = ContentSize(UIAxis::Horizontal) - width, bottom = ContentSize(UIAxis::Vertical) - height;
        for (const UITreeNode& node : nodes) {
            const int32_t x = width * node.x, y = height * node.y;
            // Only the axis of growth is mirrored: to the left with "orient_high" in a horizontal
            // tree, upwards without it in a vertical one. The view is taken off last, in either
            // direction.
            node.element->MoveTo((isHorizontal && isHigh ? right - x : x) - View(UIAxis::Horizontal),
                                 (!isHorizontal && !isHigh ? bottom - y : y) - View(UIAxis::Vertical));
        }
    }
    // Done without a grid as well, where the nodes themselves are left in place.
    for (const UIAxis axis : TreeAxes)
        controls.Show(axis, {ContentSize(axis), VisibleSize(axis), View(axis)}, isSetByBar);
    Invalidate();
}

void UITree::SetSize(int32_t width, int32_t height) {
    UIElement::SetSize(width, height);
    LayOutNodes();
}

void UITree::ScrollToEnd() {
    for (const UIAxis axis : TreeAxes)
        SetIntProperty(ui_list::View[static_cast<int>(axis)], LastView(axis));
}

bool UITree::SetIdProperty(uint32_t name, uint32_t value) {
    const bool isChanged = UIElement::SetIdProperty(name, value);
    if (isChanged) controls.OnIdProperty(name, value);
    return isChanged;
}

bool UITree::SetIntProperty(uint32_t name, int32_t value) {
    for (const UIAxis axis : TreeAxes) {
        const int index = static_cast<int>(axis);
        // A goal is treated like the view itself: it is limited and stored as the view, so the
        // tree jumps there at once.
        const bool isView = name == ui_list::View[index] || name == ui_list::GoalView[index];
        if (!isView && name != NodeSize[index]) continue;
        const bool isChanged =
            isView ? UIElement::SetIntProperty(ui_list::View[index], std::clamp(value, 0, LastView(axis)))
                   : UIElement::SetIntProperty(name, value);
        // The layout uses the stored values, so it has to come after the base class has set them.
        if (isChanged) LayOutNodes();
        return isChanged;
    }
    return UIElement::SetIntProperty(name, value);
}

bool UITree::SetBoolProperty(uint32_t name, bool value) {
    const bool isChanged = UIElement::SetBoolProperty(name, value);
    if (isChanged && (name == ui_list::Horizontal || name == OrientHigh)) LayOutNodes();
    return isChanged;
}

void UITree::Scroll(const UIScrollControls::Command& command) {
    using Kind = UIScrollControls::Command::Kind;
    const int index = static_cast<int>(command.axis);
    const int32_t last = LastView(command.axis), view = View(command.axis);
    const int32_t line = LimitedPlace(GetIntProperty(NodeSize[index]));
    int32_t wanted = view;
    if (command.kind == Kind::Position) {
        // The position is a share of the furthest view: 0.25 of 400 scrolls to 100.
        wanted = static_cast<int32_t>(static_cast<float>(last) * command.position);
    } else if (command.kind != Kind::Release) {
        // A page leaves one cell of the old view in sight but moves by at least one cell: 300
        // visible pixels with cells of 64 give 236, while 100 would give 36 and so count as 64.
        const int32_t step = command.kind == Kind::Line ? line : std::max(VisibleSize(command.axis) - line, line);
        wanted = command.isForward ? view + step : view - step;
    }
    // LayOutNodes, called from SetIntProperty, hands this on to the controls, so it must be set
    // around that call alone.
    isSetByBar = command.kind == Kind::Position;
    // The wanted view may lie outside the range; SetIntProperty limits it.
    SetIntProperty(ui_list::View[index], wanted);
    isSetByBar = false;
}

void UITree::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    UIElement::OnElementMessage(elementId, sender, message, data);
    // Messages that do not come from scrolling give the kind None and are passed over.
    const UIScrollControls::Command command = controls.Read(elementId, sender, message);
    if (command.kind != UIScrollControls::Command::Kind::None) Scroll(command);
}

void UITree::OnMousePress(int32_t x, int32_t y, uint32_t action, bool& isHandled) {
    UIElement::OnMousePress(x, y, action, isHandled);
    if (IsMoving() || IsResizing()) return;
    if (ui_action::IsWheel(action)) return void(controls.ForwardWheel(action, isHandled));
    if (action != action::CLICK_LEFT && action != action::DOUBLE_CLICK_LEFT) return;
    // Looks through all children, so one that is no node can be selected too. A click beside them
    // leaves the selection as it was.
    const auto found = std::ranges::find_if(GetChildren(), [](const UIElement* child) { return child->IsMouseOver(); });
    if (found != GetChildren().end()) SelectNode(*found, true);
}

// --- lines ----------------------------------------------------------------------------------------------------------

// In the middle of the edge that looks towards the other end, unless the node says otherwise.
platform::Point UITree::ConnectPoint(const UIElement& element, bool isParent) const {
    const uint32_t(&names)[2] = isParent ? ParentPoint : ChildPoint;
    // Both coordinates must be set to count. They are told from the unscrolled tree, hence the
    // view is taken off, while Area() already follows from where LayOutNodes has moved the
    // element.
    if (HasInt(element, names[0]) && HasInt(element, names[1])) {
        const platform::Point view{View(UIAxis::Horizontal), View(UIAxis::Vertical)};
        return platform::Point{element.GetIntProperty(names[0]), element.GetIntProperty(names[1])} - view;
    }
    const platform::PixelRect& area = element.Area();
    const platform::Point middle{area.left + area.Width() / 2, area.top + area.Height() / 2};
    // Trees grow to the right or up, and to the other side with "orient_high".
    const bool isFarEdge = isParent != GetProperty(OrientHigh);
    // Right and bottom lie just outside the area, so the last pixel is one less. In a tree growing
    // to the right, a parent from 10 to 74 is left at 73 and its child is met at its left edge.
    if (GetProperty(ui_list::Horizontal)) return {isFarEdge ? area.right - 1 : area.left, middle.y};
    return {middle.x, isFarEdge ? area.top : area.bottom - 1};
}

void UITree::DrawLink(SurfaceRect& target, platform::Point corner, const UITreeNode& parent,
                      const UIElement& child) const {
    const RGBAColor color{GetFloatProperty(LineRed), GetFloatProperty(LineGreen), GetFloatProperty(LineBlue), 1};
    const platform::Point from = ConnectPoint(*parent.element, true) + corner, to = ConnectPoint(child, false) + corner;
    if (!GetProperty(StraightConnect)) {
        target.DrawLine(color, from.x, from.y, to.x, to.y);
        return;
    }
    const bool isHorizontal = GetProperty(ui_list::Horizontal);
    const int32_t awayX = parent.element->GetIntProperty(AwayX), awayY = parent.element->GetIntProperty(AwayY);
    // How far the line runs from the parent before it turns: the node's own distance plus the one
    // for the whole tree.
    const int32_t away = (isHorizontal ? awayX : awayY) + GetIntProperty(StraightAwayPix);
    // Positive is to the right or down. A horizontal tree goes that way without "orient_high", a
    // vertical one with it.
    const int32_t signedAway = isHorizontal != GetProperty(OrientHigh) ? away : -away;
    const platform::Point bend = isHorizontal ? platform::Point{from.x + signedAway, from.y + awayY}
                                              : platform::Point{from.x + awayX, from.y + signedAway};
    // The turn is level with the child, so the last two parts run straight. In a horizontal tree,
    // from (100, 40) to (160, 90) with 16 away and awayY 0, the line goes by (116, 40) and (116,
    // 90).
    const platform::Point turn = isHorizontal ? platform::Point{bend.x, to.y} : platform::Point{to.x, bend.y};
    target.DrawLine(color, from.x, from.y, bend.x, bend.y);
    target.DrawLine(color, bend.x, bend.y, turn.x, turn.y);
    target.DrawLine(color, turn.x, turn.y, to.x, to.y);
}

void UITree::DrawOverlay(const UIDrawPart& part) {
    UIElement::DrawOverlay(part);
    if (GetProperty(NoLines)) return;
    SurfaceRect target = part.Target();
    for (const UITreeNode& node : nodes) {
        for (const UIElement* const child : node.children) {
            // Both ends have to be visible, so hiding a node also hides the lines to its parents
            // and children.
            if (node.element->IsVisible() && child->IsVisible()) DrawLink(target, part.CornerInTarget(), node, *child);
        }
    }
}
