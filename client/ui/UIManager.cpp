/*
 * Owns the elements of the interface and runs its frame: UIManager::Update deletes what was
 * queued, settles hover, tooltip and drag, ticks the elements and redraws the layers. Elements are
 * held in `elements` and found by id through `elementsById`; UIManager::Forget clears the
 * manager's other pointers to one that dies. Input enters through UIManager::OnActionPress and
 * UIManager::OnActionRelease, which hand it to the mouse, the key pointer or the active element
 * and broadcast the keys that nobody took. Tooltips and dragged elements get layers of their own,
 * which the mouse passes through.
 */
#include "client/ui/UIManager.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/input/DirectInputManager.h"
#include "client/services/CrashReporter.h"
#include "client/ui/UIElementType.h"
#include "core/GameClock.h"
#include "core/ids/Actions.h"
#include "core/ids/Maps.h"
#include "platform/win/Keys.h"

using platform::PixelRect;
using platform::Point;

namespace {

constexpr float InFront = -1;  // of all screens
constexpr uint32_t SharesKeys = UIName("shares_keys");
// Tab begins to talk where one can, and leads through what there is elsewhere, also when another key begins to talk.
// Texts get it as a character.
constexpr bool LeadsOn(uint32_t action) {
    return action == action::CHAT || action == action::LEAD_ON;
}

PixelRect ScreenRectangle() {
    const RenderDevice* const device = RenderDevice::Get();
    if (!device) return {};
    return {0, 0, static_cast<int32_t>(device->GetBackBufferWidth()),
            static_cast<int32_t>(device->GetBackBufferHeight())};
}

void OnDeviceChange() {
    if (UIManager::Get()) UIManager::Get()->RelayoutAll();
}

}  // namespace

UIManager::UIManager(const UIStage& where) : stage(where), scenes(where.models) {
    current = this;
    RenderDevice::AddDeviceChangeCallback(OnDeviceChange);
}

UIManager::~UIManager() {
    RenderDevice::RemoveDeviceChangeCallback(OnDeviceChange);
    // Deleting from the top takes whole trees, which can empty several slots at a time. The slots
    // stay as null, so the index holds.
    for (size_t i = 0; i < elements.size(); i++) {
        if (elements[i]) Delete(*elements[i]->GetTopAncestor());
    }
    scenes.ReleaseAll();
    current = nullptr;
}

void UIManager::Update() {
    // The order counts: deletion comes first so that the later steps do not meet what was queued
    // before, and the hover test precedes the tooltip and TryDrag, which read `tooltipOwner` and
    // `underMouse`.
    DeleteQueued();
    if (isHoverTestDue) TestHover();
    UpdateTooltip();
    // The window stands in when the source has been deleted, since Forget sets `dragSource` to
    // null. If the one chosen is hidden, or both are gone, the drag ends.
    const UIElement* const origin = dragSource ? dragSource : dragWindow;
    if (dragged && !(origin && origin->IsVisibleInTree())) CancelDrag();
    TryDrag();
    BroadcastMessage(ui_notice::Frame);
    TickElements();
    // What the player does now shows in the picture of this frame.
    if (DirectInputManager* const input = GetInputManager()) input->Poll();
    scenes.RestoreAll();
    Redraw();
}

// --- elements -------------------------------------------------------------------------------------------------------

UIElement* UIManager::CreateLayout(DataID layoutId, UIName element, UILayer* layer) {
    const RefHandle<UILayout> layout = FetchData<UILayout>(layoutId);
    const UIElementDesc* const description = layout ? layout->FindElement(element) : nullptr;
    if (description) return CreateElement(*description, layer);
    CrashReporter::DebugPrint("The layout %s has no %s", UILayout::LogNameOf(layoutId), element.ForLog());
    return nullptr;
}

UIElement* UIManager::CreateLayoutByName(uint32_t layoutKey, UIName element, UILayer* layer) {
    UIElement* const made = CreateLayout(MapDataID(layoutKey, id_map::Layouts), element, layer);
    if (made) made->SetPlaced();
    return made;
}

UIElement* UIManager::CreateElement(const UIElementDesc& description, UILayer* layer) {
    return Create(description, layer, nullptr);
}

UIElement* UIManager::CreateElement(const UIElementDesc& description, std::unique_ptr<UILayer> layer) {
    return Create(description, nullptr, std::move(layer));
}

UIElement* UIManager::Create(const UIElementDesc& description, UILayer* layer, std::unique_ptr<UILayer> ownLayer) {
    const UIElementDesc* const resolved = description.Resolve();
    const UIElementType::Create create = resolved ? UIElementType::Find(resolved->type) : nullptr;
    if (!create) {
        CrashReporter::DebugPrint("An element of the layout %s is of a kind that nobody knows (%08x, %08x)",
                                  UILayout::LogNameOf(description.owner ? description.owner->GetID() : 0),
                                  description.id, resolved ? resolved->type : description.type);
        return nullptr;
    }
    elements.push_back(create(description));
    UIElement& made = *elements.back();
    // The index in `elements`, by which Delete finds the owning pointer; DeleteQueued corrects it
    // after closing gaps.
    made.place = elements.size() - 1;
    std::vector<UIElement*>* namesakes = elementsById.Find(description.id);
    if (!namesakes) {
        elementsById.Insert(description.id, {});
        elementsById.GrowIfCrowded();
        namesakes = elementsById.Find(description.id);
    }
    namesakes->push_back(&made);

    if (ownLayer) {
        made.GiveLayer(std::move(ownLayer));
    } else if (layer) {
        made.AttachToLayer(layer);
    }
    const uint32_t state = description.initialState ? description.initialState : resolved->initialState;
    made.SetState(state ? state : ui_state::Stateless);
    for (UIElement* const child : std::vector(made.children)) {
        if (!child->IsPlaced()) child->SetPlaced();
    }
    made.SetVisible(!made.GetProperty(ui_property::Hide));
    (void)made.SaveLocation(made.savedLocation);
    return &made;
}

void UIManager::DestroyElement(UIElement* element) {
    // Null and elements already queued are ignored. The element is hidden now but deleted at the
    // next DeleteQueued, so code that is still running in it, such as a handler that closes its
    // own window, can return.
    if (!element || std::exchange(element->isQueued, true)) return;
    element->SetVisible(false);
    doomed.push_back(element);
}

void UIManager::DeleteQueued() {
    // Ends because Forget takes the deleted element out of `doomed`; whatever its deletion queues
    // is deleted in the same loop.
    while (!doomed.empty())
        Delete(*doomed.back());
    const auto isGone = [](const std::unique_ptr<UIElement>& each) { return !each; };
    const auto firstGone = std::ranges::find_if(elements, isGone);
    if (firstGone == elements.end()) return;
    // Closes the gaps that Delete leaves. With slots 1 and 3 of five empty, the elements from 2
    // and 4 move to 1 and 2, and those from the first gap on are numbered again; a stale `place`
    // would make Delete take another element.
    const auto from = static_cast<size_t>(firstGone - elements.begin());
    elements.erase(std::remove_if(firstGone, elements.end(), isGone), elements.end());
    for (size_t i = from; i < elements.size(); i++)
        elements[i]->place = i;
}

// At once, and with all that is in it.
void UIManager::Delete(UIElement& element) {
    // The pointer leaves its slot before the destructor runs at the end of the scope, so loops
    // over `elements` meet null there and not a half-destroyed element. The slot itself stays,
    // which keeps the other indices valid until DeleteQueued.
    const std::unique_ptr<UIElement> last = std::move(elements[element.place]);
}

// What is destroyed is known to nobody any more.
void UIManager::Forget(UIElement& element) {
    if (std::vector<UIElement*>* const namesakes = elementsById.Find(element.GetId())) std::erase(*namesakes, &element);
    if (element.isQueued) std::erase(doomed, &element);
    std::erase(activatable, &element);
    // A new member that points to an element has to join this list, or it dangles once the element
    // is deleted.
    for (UIElement** each : {&underMouse, &pressedWindow, &active, &resizing, &dragged, &dragSource, &dragWindow,
                             &tooltip, &tooltipOwner}) {
        if (*each == &element) *each = nullptr;
    }
}

UIElement* UIManager::FindElement(uint32_t id) const {
    const std::vector<UIElement*>* const found = elementsById.Find(id);
    // Of several with one id, the one made first. Forget leaves an emptied list in the table,
    // hence the second check.
    return found && !found->empty() ? found->front() : nullptr;
}

UIElement* UIManager::FindElementUnder(uint32_t id, const UIElement* topAncestor) const {
    const std::vector<UIElement*>* const found = elementsById.Find(id);
    if (!found) return nullptr;
    const auto each = std::ranges::find(*found, topAncestor, &UIElement::GetTopAncestor);
    return each == found->end() ? nullptr : *each;
}

std::vector<UIElement*> UIManager::GetElementsOf(const UIMessageListener& owner) const {
    std::vector<UIElement*> found;
    for (const std::unique_ptr<UIElement>& each : elements) {
        if (each && each->owner == &owner && !each->isQueued) found.push_back(each.get());
    }
    return found;
}

void UIManager::TickElements() {
    const size_t count = elements.size();  // newcomers have played in this frame
    // By index and not by iterator, because OnMessage may create elements and so move the vector's
    // storage.
    for (size_t i = 0; i < count; i++) {
        if (elements[i]) elements[i]->OnMessage(ui_notice::Frame, 0);
    }
}

// --- layers ---------------------------------------------------------------------------------------------------------

std::unique_ptr<UILayer> UIManager::CreateLayer(UILayer::Kind kind, const PixelRect& rect, float depth) {
    // The constructor is private to UILayer and its friends, so std::make_unique cannot be used.
    // The layer starts out invisible, and Restack passes over it until SetVisible.
    std::unique_ptr<UILayer> made(new UILayer(*this, kind, rect, depth));
    InsertLayer(*made);
    return made;
}

void UIManager::InsertLayer(UILayer& layer) {
    // `layers` runs from the greatest depth to the smallest, so from back to front. A new layer
    // goes before its equals, that is behind them: a 3 put into 5, 3, 3, 0 takes the second place.
    const auto place = std::ranges::find_if(layers, [&](const UILayer* each) { return each->depth <= layer.depth; });
    layers.insert(place, &layer);
    Restack(layer.depth);
}

// The overlay draws the newest of one depth first, so the one in front is told first.
void UIManager::Restack(float depth) {
    for (auto each = layers.rbegin(); each != layers.rend(); ++each) {
        if ((*each)->depth == depth && (*each)->isVisible) stage.overlay.Add((*each)->Shown(), depth);
    }
}

void UIManager::MoveLayerLast(UILayer& layer) {
    RemoveLayer(layer);
    layer.depth = 0;
    // The end of depth 0 is its front: the layer comes to lie behind those of negative depth, such
    // as PutInFront makes, and before the rest.
    const auto firstInFront = std::ranges::find_if(layers, [](const UILayer* each) { return each->depth < 0; });
    layers.insert(firstInFront, &layer);
    Restack(0);
}

void UIManager::AddTopLevel(UIElement& root) {
    if (root.parent || !root.layer || root.isTopLevel) return;
    root.isTopLevel = true;
    UIRegion::InsertByZ(root.layer->roots, root);
    root.Invalidate();
}

void UIManager::RemoveTopLevel(UIElement& root) {
    if (!root.isTopLevel) return;
    root.Invalidate();
    root.isTopLevel = false;
    if (root.layer) std::erase(root.layer->roots, &root);
}

void UIManager::Redraw() {
    for (UILayer* const each : layers)
        each->Redraw();
}

void UIManager::RelayoutAll() {
    BroadcastMessage(ui_notice::BeforeRelayout);
    for (UILayer* const layer : std::vector(layers)) {
        layer->Invalidate({0, 0, layer->Area().Width(), layer->Area().Height()});
        for (UIElement* const root : std::vector(layer->roots))
            root->Relayout();
    }
    // SetCursor does nothing for a cursor that equals `shownCursor`, so that is emptied first and
    // the picture is set again.
    SetCursor(std::exchange(shownCursor, {}));
    BroadcastMessage(ui_notice::AfterRelayout);
}

// --- messages -------------------------------------------------------------------------------------------------------

void UIManager::SendElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    if (observer) observer(elementId, message, data);
    listeners.Tell(elementId, message,
                   [&](UIMessageListener& listener) { listener.OnElementMessage(elementId, sender, message, data); });
}

void UIManager::BroadcastMessage(uint32_t message, uintptr_t data) {
    listeners.Tell(0, message, [&](UIMessageListener& listener) { listener.OnMessage(message, data); });
}

// --- the mouse ------------------------------------------------------------------------------------------------------

// From the front to the back, until `call` answers false.
template <class Call>
void UIManager::ForEachRoot(Call call) {
    // Layers and roots are copied, since `call` may add or reorder them. Each root gets the cursor
    // in its layer's own pixels.
    const std::vector<UILayer*> order = layers;
    for (auto layer = order.rbegin(); layer != order.rend(); ++layer) {
        if (!(*layer)->takesMouse) continue;
        const Point point = cursorPlace - (*layer)->Area().Corner();
        for (UIElement* const root : std::vector((*layer)->roots)) {
            if (!call(*root, point)) return;
        }
    }
}

void UIManager::TestHover() {
    isHoverTestDue = false;
    // Starts the delay of the tooltip anew; as presses come here too, they also put it off.
    lastMoveTime = GameClock::GameTime();
    UIRegion::Hit hit;
    ForEachRoot([&](UIElement& root, Point point) {
        root.HitTest(point, true, hit);
        return true;
    });
    underMouse = hit.top;
    if (!underMouse || !underMouse->HasCursor()) RestoreDefaultCursor();
    if (hit.tooltipOwner == tooltipOwner) return;
    tooltipOwner = hit.tooltipOwner;
    HideTooltip();
}

std::vector<UIElement*> UIManager::GetRoots() const {
    std::vector<UIElement*> roots;
    for (auto layer = layers.rbegin(); layer != layers.rend(); ++layer) {
        if ((*layer)->takesMouse) roots.insert(roots.end(), (*layer)->roots.begin(), (*layer)->roots.end());
    }
    return roots;
}

UIElement* UIManager::FindElementAt(Point point) const {
    for (UIElement* const root : GetRoots()) {
        const UILayer* const layer = root->GetRootLayer();
        if (UIElement* const found = root->FindAt(point - layer->Area().Corner())) return found;
    }
    return nullptr;
}

void UIManager::MoveCursor(Point newPlace) {
    cursorPlace = newPlace;
    if (DirectInputManager* const input = GetInputManager()) input->MoveCursor(newPlace);
    OnCursorMoved();
}

void UIManager::OnCursorMoved() {
    if (DirectInputManager* const input = GetInputManager()) {
        input->SetCursorX(cursorPlace.x);
        input->SetCursorY(cursorPlace.y);
    }
    BroadcastMessage(ui_notice::CursorMoved);
    stage.cursor.SetPosition(cursorPlace.x, cursorPlace.y);
    if (dragged && dragged->ownLayer) dragged->ownLayer->MoveTo(cursorPlace + dragOffset);
    // Tested once in Update and not for each move, since one movement can arrive as an X and a Y.
    // TryDrag therefore still sees what was under the mouse at the last test, so an element can be
    // caught even when the cursor has already jumped off it.
    isHoverTestDue = true;
    TryDrag();
}

void UIManager::OnActionPress(uint32_t action, float value) {
    if (action == action::CURSOR_X || action == action::CURSOR_Y) {
        (action == action::CURSOR_X ? cursorPlace.x : cursorPlace.y) = static_cast<int32_t>(value);
        OnCursorMoved();
        return;
    }
    if (!ui_action::IsWheel(action) && !IsButtonHeld(action)) heldButtons.push_back(action);
    if (ui_action::IsMouse(action)) return OnMousePress(action);
    const bool isPage = !active && (action == action::PAGE_UP || action == action::PAGE_DOWN);
    const bool isForActive = ui_action::IsForActive(action) || LeadsOn(action);
    // Pages go to the key pointer while nothing is active; keys for the active element go to
    // TakeKey. A press taken there ends here. One that is not is noted in `unclaimed`, so that its
    // release goes to the listeners as well.
    if (isPage ? keyPointer.OnActionPress(action) : isForActive && TakeKey(action)) return;
    std::erase(unclaimed, action);
    unclaimed.push_back(action);
    BroadcastMessage(ui_notice::ActionPressed, action);
}

// The first case that fits takes the release: the mouse, a press that nobody took, a finished line
// of text, the key pointer, the active element, and at last the listeners. Unclaimed keys come
// before the key pointer and the active element because those did not take the press.
void UIManager::OnActionRelease(uint32_t action) {
    if (input_action::IsOfCursor(action) || ui_action::IsWheel(action)) return;
    std::erase(heldButtons, action);
    if (ui_action::IsMouse(action)) {
        OnMouseRelease(action);
    } else if (std::erase(unclaimed, action) > 0) {
        BroadcastMessage(ui_notice::ActionReleased, action);  // whatever has become active since: he walks no farther
    } else if (action == action::ACCEPT && std::exchange(isLineDone, false)) {
        // As it leaves the text, the keyboard forgets what is held there: so the button is pressed only now.
        UIElement* const button = FindButtonBehindText();
        // `isLineDone` was set by TakeKey when the text left ACCEPT to the button behind it. The
        // button gets press and release together, and nothing happens if it cannot be activated.
        if (!button || !button->Activate() || !button->OnActionPress(action)) return;
        button->OnActionRelease(action);
    } else if (keyPointer.OnActionRelease(action)) {
        return;
    } else if (!(active && ui_action::IsForActive(action) && active->OnActionRelease(action))) {
        BroadcastMessage(ui_notice::ActionReleased, action);
    }
}

bool UIManager::IsButtonHeld(uint32_t action) const {
    return std::ranges::find(heldButtons, action) != heldButtons.end();
}

void UIManager::OnMousePress(uint32_t action) {
    TestHover();  // it was moved in this very frame, or something has come or gone under it
    BroadcastMessage(ui_notice::ButtonPressed, action);
    pressTime = GameClock::GameTime();
    pressPlace = cursorPlace;
    // Who looks around with the wheel writes on.
    if (!ui_action::IsWheel(action)) {
        // Remembered for TryDrag, which lets nothing be dragged out of another window than the
        // pressed one.
        pressedWindow = underMouse ? underMouse->GetTopAncestor() : nullptr;
        if (active && !active->IsMouseOverTop()) active->Deactivate();
    }
    bool isHandled = false;
    ForEachRoot([&](UIElement& root, Point point) {
        root.DispatchPress(point, action, isHandled);
        // Front to back until one has handled it, so a window in front can keep the press from
        // those behind.
        return !isHandled;
    });
    TestHover();
    HideTooltip();
}

void UIManager::OnMouseRelease(uint32_t action) {
    if (isHoverTestDue) TestHover();
    BroadcastMessage(ui_notice::ButtonReleased, action);
    bool isHandled = false;
    ForEachRoot([&](UIElement& root, Point point) {
        root.DispatchRelease(point, action, isHandled);
        return !isHandled;
    });
    // Drop reads `underMouse`, so it has to be fresh. The dragged element lies on a layer without
    // mouse, so the test finds what is below it.
    TestHover();
    if (dragged) Drop();
}

void UIManager::SetCursor(const UICursorImage& cursor, bool isDefault) {
    if (isDefault) defaultCursor = cursor;
    if (cursor.image == 0 || cursor == shownCursor) return;
    shownCursor = cursor;
    const UIImage picture(cursor.image);
    if (picture) (void)stage.cursor.SetImageSurface(cursor.hotX, cursor.hotY, *picture.Pixels());
    cursorSize = {picture.Width(), picture.Height()};
    stage.cursor.SetPosition(cursorPlace.x, cursorPlace.y);
}

// --- dragging -------------------------------------------------------------------------------------------------------

// What the mouse only comes across while it is held stays where it is.
void UIManager::TryDrag() {
    if (dragged || resizing || !underMouse || !IsButtonHeld(action::CLICK_LEFT)) return;
    if (underMouse->GetTopAncestor() != pressedWindow) return;
    const UIElement* wanted = underMouse;
    while (wanted && !wanted->GetProperty(ui_property::Dragable))
        wanted = wanted->GetParent();
    // The press must have hit the nearest dragable ancestor too. Where there is none, BeginDrag is
    // still called and sends NotDragable to the elements on the way up.
    if (wanted && !wanted->GetVisibleScreenRect().Contains(pressPlace)) return;
    (void)BeginDrag(underMouse, underMouse->GetScreenPlace() - pressPlace);
}

bool UIManager::BeginDrag(UIElement* element, Point offset) {
    constexpr double Patience = 0.3;  // seconds
    constexpr int32_t FarEnough = 4;  // pixels
    if (!element || !IsButtonHeld(action::CLICK_LEFT) || !ScreenRectangle().Contains(pressPlace)) return false;
    const Point way = cursorPlace - pressPlace;
    // A drag starts after the time or the distance, whichever comes first: 0.1 seconds after the
    // press, a way of 3 and -4 pixels is enough, one of 3 and -3 is not.
    if (GameClock::GameTime() - pressTime < Patience && std::abs(way.x) < FarEnough && std::abs(way.y) < FarEnough)
        return false;
    UIElement* const source = element->GetParent();
    if (!element->GetProperty(ui_property::Dragable)) {
        element->SendMessage(ui_message::NotDragable);
        return dragged || BeginDrag(source, offset);  // somebody may have given another one to drag
    }
    if (!element->GetRootLayer() || !source) return false;
    UIElement* copy = element;
    // BeginDragOut has to put another element into `copy`. Leaving the original there counts as a
    // refusal, since CancelDrag destroys what was dragged.
    if (!source->BeginDragOut(copy) || copy == element) return false;

    // Ends an earlier drag and clears `pressedWindow`, so TryDrag cannot start a second one before
    // the next press. It has to come before the fields below are set, as it empties them.
    CancelDrag();
    // Keeps the cursor on the copy, even if that is smaller than the original: at a width of 32,
    // an offset of -50 becomes -32.
    dragOffset = {std::clamp(offset.x, -copy->GetWidth(), 0), std::clamp(offset.y, -copy->GetHeight(), 0)};
    PutInFront(*copy, cursorPlace + dragOffset);
    dragged = copy;
    dragSource = source;
    dragWindow = source->GetTopAncestor();
    return true;
}

// On a layer that the mouse does not see.
void UIManager::PutInFront(UIElement& root, Point place) {
    std::unique_ptr<UILayer> layer =
        CreateLayer(UILayer::Kind::Picture, PixelRect::Of(place, root.Area().Extent()), InFront);
    layer->takesMouse = false;
    // The layer has the element's place on the screen, so within it the element starts at 0, 0.
    // GiveLayer must precede AddTopLevel, which declines a root without a layer.
    static_cast<UIRegion&>(root).area = PixelRect::Of({}, root.Area().Extent());
    root.GiveLayer(std::move(layer));
    AddTopLevel(root);
}

void UIManager::Drop() {
    UIElement* const what = dragged;
    const bool isAccepted = underMouse && underMouse->AcceptDrop(what);
    // Told before CancelDrag, which hides `what` and queues it for deletion. The source is null if
    // it was deleted during the drag.
    if (dragSource) dragSource->OnDragEnded(what, isAccepted);
    CancelDrag();
}

void UIManager::CancelDrag() {
    dragSource = dragWindow = nullptr;
    pressedWindow = nullptr;  // the hand is empty until the next press, whatever closes up under it
    DestroyElement(std::exchange(dragged, nullptr));
}

// --- the keyboard ---------------------------------------------------------------------------------------------------

bool UIManager::TakeKey(uint32_t action) {
    const auto isToTalk = [](const UIElement* each) {
        return each->GetProperty(ui_property::TalkLine) && each->IsVisibleInTree();
    };
    if (action == action::CHAT && std::ranges::any_of(activatable, isToTalk)) return false;
    // A question stays one, wherever the player has clicked meanwhile.
    const auto isAsked = [](const UIElement* each) {
        return each->GetProperty(ui_property::ActivateOnShow) && each->IsActivatable() && each->IsVisibleInTree();
    };
    // Where nothing is active yet, the first visible question in the order of `activatable` is
    // activated and then gets this very key.
    const auto asked = active ? activatable.end() : std::ranges::find_if(activatable, isAsked);
    if (asked != activatable.end()) (*asked)->Activate();
    if (LeadsOn(action))
        return active && !active->AsText() && ActivateNeighbour(!platform::key::IsDownNow(platform::key::Shift));
    if (!active) return keyPointer.OnActionPress(action);

    if (active->OnActionPress(action)) return true;
    // What the active element leaves moves on to a neighbour: RIGHT and DOWN forwards, the others
    // backwards. ACCEPT moves nowhere and is claimed when a button follows the text;
    // OnActionRelease presses it.
    if (action != action::ACCEPT) return ActivateNeighbour(action == action::RIGHT || action == action::DOWN);
    isLineDone = FindButtonBehindText();
    return isLineDone;
}

// Which is for what was typed.
UIElement* UIManager::FindButtonBehindText() const {
    UIElement* const next = active && active->AsText() ? FindNeighbour(true) : nullptr;
    return next && !next->AsText() ? next : nullptr;
}

void UIManager::OnActivationChanged(UIElement& element, bool isActive) {
    if (!isActive) {
        // Compared first, so that a late word from an element that has been replaced does not
        // clear its successor.
        if (active == &element) active = nullptr;
        return;
    }
    if (active && active != &element) active->Deactivate();
    active = &element;
}

void UIManager::UpdateActivatable(UIElement& element) {
    // Taken out first, so calling this again after a property has changed moves or removes the
    // element without doubling it. It goes behind its equals: an order of 2 put into 1, 2, 2, 5
    // lands before the 5.
    std::erase(activatable, &element);
    if (!element.GetProperty(ui_property::Activatable)) return;
    const int32_t order = element.GetIntProperty(ui_property::ActivateOrder);
    const auto isLater = [order](const UIElement* each) {
        return each->GetIntProperty(ui_property::ActivateOrder) > order;
    };
    activatable.insert(std::ranges::find_if(activatable, isLater), &element);
}

bool UIManager::ActivateNeighbour(bool isNext) {
    UIElement* const neighbour = FindNeighbour(isNext);
    return neighbour && neighbour->Activate();
}

// Of the same window, round and round. Those that share the keys are one.
UIElement* UIManager::FindNeighbour(bool isNext) const {
    if (!active) return nullptr;
    const UIElement* const window = active->GetTopAncestor();
    const auto isInWindow = [window](UIElement& each) {
        const UIElement* const its = each.GetTopAncestor();
        return its == window || (its->GetProperty(SharesKeys) && window->GetProperty(SharesKeys));
    };
    std::vector<UIElement*> order;
    for (UIElement* const each : activatable) {
        const bool isThere = isInWindow(*each) && each->IsActivatable() && each->IsVisibleInTree();
        // The active element is kept even when it is hidden or cannot be activated, because the
        // step is counted from it.
        if (isThere || each == active) order.push_back(each);
    }
    const auto here = std::ranges::find(order, active);
    if (here == order.end() || order.size() < 2) return nullptr;
    const auto place = static_cast<size_t>(here - order.begin());
    // Going back adds size - 1, as an unsigned place cannot fall below zero: of three, from place
    // 0, (0 + 2) % 3 is 2, the last.
    return order[(place + (isNext ? 1 : order.size() - 1)) % order.size()];
}

// --- tooltips -------------------------------------------------------------------------------------------------------

void UIManager::UpdateTooltip() {
    constexpr double LongestDisplay = 10;  // seconds
    const double now = GameClock::GameTime();
    if (tooltip) {
        if (now - tooltipTime >= LongestDisplay || !tooltipsEnabled.GetValue() || IsTooltipCovered()) HideTooltip();
    } else if (tooltipOwner && lastMoveTime >= 0 &&
               now - lastMoveTime >= static_cast<double>(tooltipDelay.GetValue())) {
        ShowTooltip();
    }
}

void UIManager::ShowTooltip() {
    // RefreshTooltip comes here with a tooltip already shown, which is replaced.
    HideTooltip();
    if (!tooltipsEnabled.GetValue() || !tooltipOwner || IsButtonHeld(action::CLICK_LEFT) || IsTooltipCovered()) return;
    tooltip = MakeTooltip(*tooltipOwner);
    if (!tooltip) return;
    const PixelRect screen = ScreenRectangle();
    // On a screen 800 wide, a tooltip of 200 wanted at 732 moves to 600. The bound of 0 is applied
    // last, so one larger than the screen keeps its upper left corner in view.
    const auto within = [](int32_t wanted, int32_t room) { return std::max(std::min(wanted, room), 0); };
    PutInFront(*tooltip, {within(cursorPlace.x + cursorSize.width, screen.right - tooltip->GetWidth()),
                          within(cursorPlace.y + cursorSize.height, screen.bottom - tooltip->GetHeight())});
    tooltipTime = GameClock::GameTime();
}

// By another window, which may have opened while the mouse rests.
bool UIManager::IsTooltipCovered() const {
    // The tooltip cannot cover itself, since its layer takes no mouse and FindElementAt passes it
    // over.
    UIElement* const top = tooltipOwner ? FindElementAt(cursorPlace) : nullptr;
    UIElement* const window = top ? top->GetTopAncestor() : nullptr;
    return window && window != tooltipOwner->GetTopAncestor() &&
           !window->GetProperty(ui_property::MouseEventPassthrough);
}

// As large as its text; what is around the text keeps its size.
UIElement* UIManager::MakeTooltip(const UIElement& owner) {
    StringInfo text = owner.GetTooltipText();
    if (!text.IsValid()) text.SetRaw(owner.GetTokenProperty(ui_property::TooltipEntry), owner.GetStringTableId());
    const UIElementDesc* const looks =
        owner.GetLayout() ? owner.GetLayout()->FindElement(owner.GetIdProperty(ui_property::TooltipId)) : nullptr;
    UIElement* const made = looks && text.IsValid() ? CreateElement(*looks) : nullptr;
    if (!made) return nullptr;
    UIElement* const paper = made->FindDescendantById(made->GetIdProperty(ui_property::TooltipTextId));
    if (!paper) {
        DestroyElement(made);
        return nullptr;
    }
    if (paper->AsText()) {
        platform::Size size = paper->MeasureText(text);
        size.height = std::max(size.height, paper->GetIntProperty(ui_property::MinHeight));
        // A tooltip of 120 by 40 around a paper of 100 by 20 becomes 80 by 70 for a text of 60 by
        // 50.
        made->SetSize(made->GetWidth() - paper->GetWidth() + size.width,
                      made->GetHeight() - paper->GetHeight() + size.height);
        paper->SetText(text);
    }
    return made;
}

void UIManager::HideTooltip() {
    DestroyElement(std::exchange(tooltip, nullptr));
}

void UIManager::RefreshTooltip(const UIElement& owner) {
    if (tooltip && tooltipOwner == &owner) ShowTooltip();
}

void UIManager::OnHidden(UIElement& element) {
    if (tooltipOwner != &element) return;
    // Without this, UpdateTooltip would show a tooltip again for an element that is no longer
    // seen.
    tooltipOwner = nullptr;
    HideTooltip();
}
