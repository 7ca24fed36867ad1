/*
 * Brings an element from state to state and makes it look and behave as its description says.
 * SetState plays the leaving transitions first, if there are some, and OnTransitionsDone comes
 * back to it later; EnterState then applies properties, starts media, brings the children into
 * line and starts the entering transitions. Listeners may call SetState again in the midst of
 * this, so the steps check whether their state still stands. Descriptions are read through chains
 * of references. Messages, making and deletion go through the UIManager, which has to outlive the
 * elements.
 */
#include "client/ui/UIElement.h"

#include <algorithm>
#include <array>

#include "client/services/CrashReporter.h"
#include "client/ui/UIManager.h"

using platform::PixelRect;
using platform::Point;

namespace {

constexpr uint32_t MostNestedStates = 16;  // of elements whose states lead to each other
uint32_t nestedStates = 0;
// The number of the latest SynchronizeChildren of any element; a larger one is a later one.
uint32_t childPasses = 0;

// What is told for a state, and what for all of them.
std::array<const UIStateDesc*, 2> StatesOf(const UIElementDesc& description, uint32_t state) {
    const UIStateDesc* const own = description.FindState(state);
    return {own, state == ui_state::Stateless ? nullptr : description.FindState(ui_state::Stateless)};
}

// Neither the state nor the record is checked, so this is for descriptions that do refer to
// another one; ChainOf stops before the base.
uint32_t ReferentOf(const UIElementDesc& description) {
    const auto& told = description.FindState(ui_state::Stateless)->properties;
    return std::ranges::find(told, ui_property::Referent, &UIPropertyRecord::name)->value;
}

// A description, the one that it refers to, and so on to one that stands for itself. It is known that there is one.
using Chain = SmallVector<const UIElementDesc*, 4>;
// If A refers to B and B to C, this gives A, B, C, and BaseFirst gives C, B, A. One that stands
// for itself gives a chain of one.
Chain ChainOf(const UIElementDesc& description) {
    Chain chain;
    const UIElementDesc* const base = description.Resolve();
    for (const UIElementDesc* each = &description; each != base; each = each->owner->FindElement(ReferentOf(*each)))
        chain.push_back(each);
    chain.push_back(base);
    return chain;
}
Chain BaseFirst(const UIElementDesc& description) {
    Chain chain = ChainOf(description);
    std::reverse(chain.begin(), chain.end());
    return chain;
}

}  // namespace

UIElement::UIElement(const UIElementDesc& elementDescription) {
    TakeDescription(elementDescription);
    z = DesignRect().z;
}

UIElement::~UIElement() {
    UIManager& manager = *UIManager::Get();
    // Whoever holds the link sees null from now on instead of an element that is gone.
    if (link) *link = nullptr;
    transitions.Stop();
    EndMove();
    outline.reset();
    EndResize();
    manager.Forget(*this);
    if (parent) {
        std::erase(parent->children, this);
        parent->OnChildRemoved(*this);
    }
    if (layer) std::erase(layer->roots, this);
    // Each child takes itself off this list in its destructor, and that brings the loop to its
    // end.
    while (!children.empty())
        manager.Delete(*children.front());
}

// The description is held by a plain pointer. The handle to its layout and, for a copied one, the
// shared copy keep alive what it points into.
void UIElement::TakeDescription(const UIElementDesc& newDescription) {
    layout = RefHandle<UILayout>::Share(newDescription.owner);
    usedCopy = newDescription.copy.lock();
    description = &newDescription;
    resolved = description->Resolve();
}

UIElement* UIElement::FindChildById(uint32_t id) const {
    const auto found = std::ranges::find_if(children, [id](const UIElement* each) { return each->GetId() == id; });
    return found == children.end() ? nullptr : *found;
}

// Goes down each branch before the next sibling, so of several with one id the first in that order
// is found.
UIElement* UIElement::FindDescendantById(uint32_t id) const {
    for (UIElement* const each : children) {
        if (each->GetId() == id) return each;
        if (UIElement* const found = each->FindDescendantById(id)) return found;
    }
    return nullptr;
}

UIElement* UIElement::NeedDescendant(UIName name) const {
    UIElement* const found = FindDescendantById(name);
    if (!found) {
        CrashReporter::DebugPrint("An element of the layout %s has no %s",
                                  UILayout::LogNameOf(layout ? layout->GetID() : 0), name.ForLog());
    }
    return found;
}

// A sender in the same window is heard. One in another window is heard only if this element does
// not ask for unique messages and its own window has no element with the sender's id.
bool UIElement::Hears(UIElement& sender) {
    UIElement* const window = GetTopAncestor();
    return sender.GetTopAncestor() == window ||
           (!GetProperty(ui_property::UniqueMessages) && !UIManager::Get()->FindElementUnder(sender.GetId(), window));
}

// --- states ---------------------------------------------------------------------------------------------------------

bool UIElement::SetState(uint32_t newState) {
    // While a state is being left, the one to come counts: on the way from 1 to 2, asking for 2
    // again changes nothing.
    const bool isUnderWay = transitions.IsRunning();
    // What has left a state towards that very one enters it anew.
    if (isUnderWay ? stateAfterTransitions == newState : state == newState && !isLeaveDone) return true;
    if (!resolved) return false;
    // Its parent has dropped it and it was only playing its last transitions; a new state does not
    // bring it back but ends it at once.
    if (std::exchange(isDestroyedAfterTransitions, false)) {
        UIManager::Get()->DestroyElement(this);
        return true;
    }
    transitions.Stop();
    stateAfterTransitions = 0;
    // OnTransitionsDone sets the flag for its own call alone, so that the transitions which have
    // just ended do not start again.
    if (!std::exchange(isLeaveDone, false)) {
        transitions.Start(resolved->FindStateOrStateless(state), UITransition::Trigger::Leave, newState, *this);
        if (transitions.IsRunning()) {
            // Until they end, the element keeps its old state; OnTransitionsDone then asks for
            // this one.
            stateAfterTransitions = newState;
            return true;
        }
    }
    // States that lead to each other through messages or children could otherwise nest until the
    // stack is full. The count runs over all elements, and a 17th level is refused.
    if (nestedStates == MostNestedStates) return false;
    nestedStates++;
    EnterState(newState);
    nestedStates--;
    return true;
}

void UIElement::OnTransitionsDone() {
    if (std::exchange(isDestroyedAfterTransitions, false)) {
        UIManager::Get()->DestroyElement(this);
    } else if (const uint32_t next = std::exchange(stateAfterTransitions, 0)) {
        isLeaveDone = true;
        SetState(next);
    }
}

void UIElement::EnterState(uint32_t newState) {
    const uint32_t previous = state;
    // The state is still the previous one while properties are applied. A listener may call
    // SetState meanwhile, so a difference afterwards means that a newer state stands and this call
    // gives up.
    ApplyProperties(newState);
    if (state != previous) return;  // they have led on to another one
    state = newState;
    StartMedia();
    if (state != newState) return;
    SynchronizeChildren();
    const UIStateDesc* const entered = resolved->FindState(newState);
    if (entered && entered->flags & UIStateDesc::ChildrenFollow) {
        const std::vector<UIElement*> followers = children;
        for (UIElement* each : followers) {
            if (state == newState) each->SetState(newState);
        }
    }
    if (state != newState) return;  // somebody has heard of a child, and led on to another one
    transitions.Start(resolved->FindStateOrStateless(newState), UITransition::Trigger::Enter, previous, *this);
}

// The first record of a name counts: what the state says goes before what holds in all states, and what a reference
// says before what it stands for. Fonts take their colours, and texts their fonts, when they are told, so those come
// last, wherever they stand.
void UIElement::ApplyProperties(uint32_t newState) {
    using enum UIPropertyRecord::Kind;
    SmallVector<const UIPropertyRecord*, 16> told;
    for (const UIElementDesc* const from : ChainOf(*description)) {
        for (const UIStateDesc* const each : StatesOf(*from, newState)) {
            if (!each) continue;
            for (const UIPropertyRecord& record : each->properties) {
                if (std::ranges::find(told, record.name, &UIPropertyRecord::name) == told.end())
                    told.push_back(&record);
            }
        }
    }
    const auto apply = [&](auto isDue) {
        for (const UIPropertyRecord* const each : told) {
            if (isDue(each->kind)) Apply(*each);
        }
    };
    apply([](UIPropertyRecord::Kind kind) { return kind != DataId && kind != Token; });
    apply([](UIPropertyRecord::Kind kind) { return kind == DataId; });
    apply([](UIPropertyRecord::Kind kind) { return kind == Token; });
}

void UIElement::Apply(const UIPropertyRecord& record) {
    using enum UIPropertyRecord::Kind;
    switch (record.kind) {
        case Id: SetIdProperty(record.name, record.value); break;
        case Int: SetIntProperty(record.name, static_cast<int32_t>(record.value)); break;
        // The 32 bits are read as they stand: 0x3F800000 is 1.0, not 1065353216.
        case Float: SetFloatProperty(record.name, std::bit_cast<float>(record.value)); break;
        case Bool: SetBoolProperty(record.name, record.value != 0); break;
        case Text: SetTextProperty(record.name, record.text); break;
        case Token: SetTokenProperty(record.name, record.value); break;
        case DataId: SetDataIdProperty(record.name, record.value); break;
    }
}

void UIElement::StartMedia() {
    // The other way round than properties: what stands at the end of the chain goes first. Media
    // of several descriptions are not joined; the first list that is not empty is played alone.
    for (const UIElementDesc* const from : BaseFirst(*description)) {
        for (const UIStateDesc* const each : StatesOf(*from, state)) {
            if (each && !each->media.empty()) return media.Start(each, *this);
        }
    }
    media.Start(nullptr, *this);
}

// The description may serve other elements, too, so the first change makes a copy for this one. A
// state that only the referred description tells is not enough: the answer is false.
bool UIElement::AddStateImage(DataID imageId, uint32_t mode, uint32_t inState) {
    if (!description->FindState(inState)) return false;
    if (!ownDescription) {
        // What points into the old one ends.
        media.Start(nullptr, *this);
        transitions.Stop();
        ownDescription = description->MakeCopy();
        TakeDescription(*ownDescription);
    }
    // Found for certain, as the copy has the states that were checked above.
    const auto changed = std::ranges::find(ownDescription->states, inState, &UIStateDesc::id);
    changed->media.push_back(UIMediaImage{.image = imageId, .imageMode = mode});
    if (inState == state || inState == ui_state::Stateless) SetImage(imageId, mode);
    return true;
}

// --- children -------------------------------------------------------------------------------------------------------

void UIElement::SetDescription(const UIElementDesc& newDescription) {
    // One that cannot be resolved leaves everything as it is. Otherwise media and children are
    // taken anew, while the state and the properties already set stay.
    if (!newDescription.Resolve()) return;
    media.Start(nullptr, *this);
    transitions.Stop();
    // Only after media and transitions have let go of the old description, into which they point.
    TakeDescription(newDescription);
    ownDescription.reset();
    StartMedia();
    SynchronizeChildren();
}

// Those that the state wants are there afterwards, and others that were there for an earlier state alone are not.
// Making one may lead to another state, and then that one's children stand already.
void UIElement::SynchronizeChildren() {
    // Children get the number as their childPass, and lastPass tells this call whether a nested
    // one has begun. If this is 7 and a nested one 8, this one returns and leaves the rest to 8.
    const uint32_t pass = lastPass = ++childPasses;
    for (const UIElementDesc* const from : BaseFirst(*description)) {
        for (const UIStateDesc* const shown : StatesOf(*from, state)) {
            if (!shown) continue;
            for (const UIElementDesc& wanted : shown->children) {
                TakeChild(wanted, pass);
                if (lastPass != pass) return;
            }
        }
    }
    const std::vector<UIElement*> present = children;
    for (UIElement* const each : present) {
        // Children that were not made from the description are not its to drop. The walk goes over
        // a copy, as DropChild shortens the list.
        if (each->isMadeByParent && each->childPass < pass) DropChild(*each);
    }
    Relayout();
    if (!isPlaced) return;
    for (UIElement* const each : std::vector(children)) {
        if (!each->isPlaced) each->SetPlaced();
    }
}

void UIElement::TakeChild(const UIElementDesc& wanted, uint32_t pass) {
    const UIElementDesc* const stands = wanted.Resolve();
    if (UIElement* const there = FindChildById(wanted.id)) {
        // Wanted already in this pass by an earlier description or state of the chain, which wins,
        // or by a newer pass.
        if (there->childPass >= pass) return;
        if (stands && there->isMadeByParent && there->GetTypeId() == stands->type) {
            there->childPass = pass;
            // One with a copy of its own keeps that, so images added by AddStateImage stay.
            if (there->description != &wanted && !there->ownDescription) there->SetDescription(wanted);
            return;
        }
        // Same id, but of no use here: another type, say, or not made from a description. It
        // leaves the list first, so that the id is free for the new one.
        there->SetParent(nullptr);
        UIManager::Get()->DestroyElement(there);
    }
    UIElement* const made = stands ? UIManager::Get()->CreateElement(wanted, GetRootLayer()) : nullptr;
    if (!made) return;
    made->isMadeByParent = true;
    made->childPass = pass;
    made->SetParent(this);
}

void UIElement::DropChild(UIElement& child) {
    const UIStateDesc* const left = child.resolved->FindStateOrStateless(child.state);
    // The child's own state is left, with the parent's state as the one that is entered.
    child.transitions.Start(left, UITransition::Trigger::Leave, state, child);
    if (child.transitions.IsRunning()) {
        // It stays in the list until its transitions have run; OnTransitionsDone destroys it then.
        child.isDestroyedAfterTransitions = true;
        return;
    }
    child.SetParent(nullptr);
    UIManager::Get()->DestroyElement(&child);
}

// --- properties -----------------------------------------------------------------------------------------------------

bool UIElement::SetIdProperty(uint32_t name, uint32_t value) {
    return properties.Set(Kind::Id, name, value);
}

bool UIElement::SetIntProperty(uint32_t name, int32_t value) {
    const bool hasChanged = properties.Set(Kind::Int, name, static_cast<uint32_t>(value));
    if (hasChanged && name == ui_property::ActivateOrder) UIManager::Get()->UpdateActivatable(*this);
    return hasChanged;
}

bool UIElement::SetFloatProperty(uint32_t name, float value) {
    return properties.Set(Kind::Float, name, std::bit_cast<uint32_t>(value));
}

bool UIElement::SetBoolProperty(uint32_t name, bool value) {
    if (!properties.Set(Kind::Bool, name, value)) return false;
    if (name == ui_property::Activatable) UIManager::Get()->UpdateActivatable(*this);
    if (name == ui_property::Hide) SetVisible(!value);
    if (name == ui_property::MouseInvisible) SetMouseVisible(!value);
    if (name == ui_property::SizeImageToOwner) {
        imagePlacing.isStretched = value;
        Invalidate();
    }
    return true;
}

bool UIElement::SetTokenProperty(uint32_t name, uint32_t value) {
    return properties.Set(Kind::Token, name, value);
}

bool UIElement::SetDataIdProperty(uint32_t name, DataID value) {
    return properties.Set(Kind::DataId, name, value);
}

bool UIElement::SetTextProperty(uint32_t name, const PString& value) {
    return properties.SetText(name, value);
}

bool UIElement::SetInt64Property(uint32_t name, uint64_t value) {
    return properties.Set(Kind::Int64, name, value);
}

bool UIElement::SetWideTextProperty(uint32_t name, const wpstring& value) {
    return properties.SetWideText(name, value);
}

float UIElement::GetFloatProperty(uint32_t name, float absent) const {
    return std::bit_cast<float>(Read(Kind::Float, name, std::bit_cast<uint32_t>(absent)));
}

PString UIElement::GetTextProperty(uint32_t name) const {
    const PString* const text = properties.FindText(name);
    return text ? *text : PString();
}

wpstring UIElement::GetWideTextProperty(uint32_t name) const {
    const wpstring* const text = properties.FindWideText(name);
    return text ? *text : wpstring();
}

void UIElement::CopyPropertiesTo(UIElement& target) const {
    for (const auto& [name, kind, value] : std::vector(properties.begin(), properties.end())) {
        // What the target has already, say from its own state, goes before what is copied.
        if (target.properties.Find(kind, name)) continue;
        switch (kind) {
            case Kind::Id: target.SetIdProperty(name, static_cast<uint32_t>(value)); break;
            case Kind::Int: target.SetIntProperty(name, static_cast<int32_t>(value)); break;
            case Kind::Float: target.SetFloatProperty(name, std::bit_cast<float>(static_cast<uint32_t>(value))); break;
            case Kind::Bool: target.SetBoolProperty(name, value != 0); break;
            case Kind::Token: target.SetTokenProperty(name, static_cast<uint32_t>(value)); break;
            case Kind::DataId: target.SetDataIdProperty(name, static_cast<DataID>(value)); break;
            case Kind::Text: target.SetTextProperty(name, GetTextProperty(name)); break;
            case Kind::Int64: target.SetInt64Property(name, value); break;
            case Kind::WideText: break;  // belongs to this element alone
        }
    }
    for (const UIElement* each : children) {
        UIElement* const counterpart = target.FindChildById(each->GetId());
        if (!counterpart) return;
        each->CopyPropertiesTo(*counterpart);
    }
}

// --- looks ----------------------------------------------------------------------------------------------------------

void UIElement::SetImage(DataID imageId, uint32_t mode) {
    // An image that is empty is tried again even under the same id.
    if (image.Id() == imageId && image && imagePlacing.mode == mode) return;
    imagePlacing.mode = mode;
    // A negative alpha means that none was chosen yet, so the property gives the first one.
    if (imagePlacing.alpha < 0) imagePlacing.alpha = GetFloatProperty(ui_property::AlphaValue);
    image = UIImage(imageId);
    Invalidate();
}

void UIElement::SetCompositeImage(const IconDesc& layers) {
    UIImage made(layers);
    if (!made) return;
    image = std::move(made);
    imagePlacing.mode = image_mode::Copy;
    Invalidate();
}

void UIElement::CopyImageFrom(const UIElement& source) {
    if (source.image && source.image.Pixels() != image.Pixels()) {
        image = source.image;
        imagePlacing = source.imagePlacing;
        Invalidate();
    }
    for (const UIElement* each : source.children) {
        if (UIElement* const counterpart = FindChildById(each->GetId())) counterpart->CopyImageFrom(*each);
    }
}

void UIElement::SetCursor(const UICursorImage& newCursor) {
    cursor = newCursor;
    // A cursor taken while the mouse is elsewhere waits for SetMouseOverTop.
    if (IsMouseOverTop() && HasCursor()) UIManager::Get()->SetCursor(cursor);
}

void UIElement::RestoreCursor() {
    SetCursor(savedCursor);
    // SetCursor shows nothing new for an empty cursor, so the one that was shown has to give way
    // to the default here.
    if (!HasCursor() && IsMouseOver()) UIManager::Get()->RestoreDefaultCursor();
}

void UIElement::SetTooltipText(const StringInfo& text) {
    tooltipText = text;
    UIManager::Get()->RefreshTooltip(*this);
}

// --- the mouse and the keyboard -------------------------------------------------------------------------------------

void UIElement::OnMouseMove(int32_t, int32_t, bool&) {
    if (IsMouseOverTop()) SendMessage(ui_message::MouseMoveTop);
    SendMessage(ui_message::MouseMove);
}

void UIElement::SetMouseOver(bool on, bool& isHandled) {
    UIRegion::SetMouseOver(on, isHandled);
    SendMessage(ui_message::MouseOver, on);
}

void UIElement::SetMouseOverTop(bool on, bool& isHandled) {
    UIRegion::SetMouseOverTop(on, isHandled);
    if (on && HasCursor()) UIManager::Get()->SetCursor(cursor);
    SendMessage(ui_message::MouseOverTop, on);
}

void UIElement::OnMousePress(int32_t, int32_t, uint32_t action, bool& isHandled) {
    if (IsMouseOverTop()) SendMessage(ui_message::MousePressTop, action);
    SendMessage(ui_message::MousePress, action);
    // A window keeps it from what lies behind, on its bare ground, too.
    const bool isOfWindow = parent ? !parent->GetParent() : IsMouseOverTop();
    // A root counts only where it is itself on top, its direct children wherever they hear the
    // press; deeper elements leave isHandled alone.
    if (isOfWindow && !GetProperty(ui_property::MouseEventPassthrough)) isHandled = true;
}

void UIElement::OnMouseRelease(int32_t, int32_t, uint32_t action, bool&) {
    if (IsMouseOverTop()) SendMessage(ui_message::MouseReleaseTop, action);
    SendMessage(ui_message::MouseRelease, action);
}

bool UIElement::Activate() {
    if (!IsVisibleInTree()) return false;
    isActive = true;
    UIManager::Get()->OnActivationChanged(*this, true);
    return true;
}

bool UIElement::Deactivate() {
    isActive = false;
    UIManager::Get()->OnActivationChanged(*this, false);
    return true;
}

// --- messages -------------------------------------------------------------------------------------------------------

void UIElement::SendMessage(uint32_t message, uintptr_t data) {
    UIManager::Get()->SendElementMessage(GetId(), this, message, data);
}

void UIElement::OnMessage(uint32_t message, uintptr_t) {
    if (message == ui_notice::Frame) {
        // Transitions come before media, so that a state which they lead to has its media run in
        // the same frame.
        if (transitions.Run(*this)) OnTransitionsDone();
        media.Run(*this);
    } else if (message == ui_notice::CursorMoved) {
        if (IsResizing()) {
            ResizeStep();
        } else if (isMoving) {
            MoveStep();
        }
    }
}

void UIElement::OnDrawStart() {
    if (GetProperty(ui_property::NotifyOnDraw)) SendMessage(ui_message::DrawStart);
}

void UIElement::OnDrawDone() {
    if (GetProperty(ui_property::NotifyOnDraw)) SendMessage(ui_message::DrawDone);
}

// --- drag and drop --------------------------------------------------------------------------------------------------

UIElement* UIElement::Clone() const {
    // Made from the description alone: state, properties, image and size are brought over by
    // BeginDragOut.
    return UIManager::Get()->CreateElement(*description);
}

bool UIElement::BeginDragOut(UIElement*& element) {
    if (GetProperty(ui_property::DisallowDragOut) || (dragOutFilter && !dragOutFilter(*element))) return false;
    UIElement* const copy = element->Clone();
    if (!copy) return false;
    copy->SetPlaced();
    // The state comes first, as entering it applies what the description tells; then the
    // original's other properties, its image and its size go on top.
    copy->SetState(element->GetStateId());
    element->CopyPropertiesTo(*copy);
    copy->CopyImageFrom(*element);
    copy->SetSize(element->GetWidth(), element->GetHeight());
    element = copy;
    // Listeners get the address of the caller's pointer, which names the copy by now; one that
    // sets it to null refuses the drag.
    SendMessage(ui_message::StartDragItem, reinterpret_cast<uintptr_t>(&element));
    if (!element) UIManager::Get()->DestroyElement(copy);  // somebody refused
    return element != nullptr;
}

bool UIElement::WouldAccept(UIElement& dragged) {
    return !dragInFilter || dragInFilter(dragged);
}

bool UIElement::AcceptDrop(UIElement* dragged) {
    if (!dragged || dragged == this) return false;
    // Passed upwards until a container takes it; a container whose filter refuses ends the search
    // with false.
    if (!GetProperty(ui_property::Container) || GetProperty(ui_property::DisallowDragIn))
        return parent && parent->AcceptDrop(dragged);
    if (!WouldAccept(*dragged)) return false;
    const UIDropRecord record{dragged, true};
    SendMessage(ui_message::StopDragItem, reinterpret_cast<uintptr_t>(&record));
    return true;
}

bool UIElement::OnDragEnded(UIElement* dragged, bool isAccepted) {
    // AcceptDrop has told of an accepted drop already, so only one that failed is told here.
    if (isAccepted) return dragged != nullptr;
    const UIDropRecord record{dragged, false};
    SendMessage(ui_message::StopDragItem, reinterpret_cast<uintptr_t>(&record));
    return true;
}
