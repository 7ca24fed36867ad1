/*
 * Asks the player for an amount in a small popup and reports the answer as an event. OnAmountAsked
 * stores the request number, the maximum and the id of an object to watch, then shows the field at
 * the mouse. The OK button leads to Accept, which either tells AmountChosen or puts up an error
 * and keeps the question open. Cancelling, a closed container or a new question leads to End
 * instead, which tells no one. A request number of 0 stands for no open question, and both
 * SetActive and End depend on that.
 */
#include "client/gameui/things/StackSplitPanel.h"

#include <algorithm>

#include "client/events/GameEventRegistry.h"
#include "client/gameui/common/TypedNumber.h"
#include "client/gameui/things/PanelNames.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/objects/WeenieObject.h"
#include "client/render/RenderDevice.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIText.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName SplitField("StackableField"), SplitLabel("Label"), Entry("AmountEntry"), Error("ErrorText");
constexpr uint32_t OkButton = UIName("StackOkButton"), SplitCancelButton = UIName("StackCancelButton"),
                   SplitToggleButton = UIName("AmountToggleButton"), Highlighted = UIName("highlighted");

}  // namespace

StackSplitPanel::StackSplitPanel(UIController& parent)
    : UIPanelController(parent), field(FindElement(layout::Popups, SplitField)) {
    // The entry is looked for only if the popup itself was found, and it takes nothing but digits,
    // so a sign or a point can't be typed.
    UIElement* const entry = field ? field->NeedDescendant(Entry) : nullptr;
    if (UIText* const text = entry ? entry->AsText() : nullptr) text->SetCharacterFilter(UIText::DigitFilter);
    for (const uint32_t button : {OkButton, SplitCancelButton, SplitToggleButton})
        ListenToElement(button, Released);
    GameEventRegistry::Listen(*this, game_event::AmountAsked, game_event::AmountCancelled);
    SetActive(false);
}

StackSplitPanel::~StackSplitPanel() {
    // End has to come before the field is destroyed, because it hides the field through SetActive
    // and takes this listener off the container's events.
    End();
    DestroyElement(field);
}

void StackSplitPanel::SetActive(bool on) {
    // Being switched on from outside is not enough: without an open question the panel stays
    // hidden.
    UIPanelController::SetActive(on && request != 0);
    if (field) field->SetVisible(IsShown());
}

void StackSplitPanel::OnAmountAsked(uint32_t newRequest, const StringInfo& label, uint32_t initial, uint32_t newMaximum,
                                    InstanceID newWatched, InstanceID) {
    // An older question is dropped before the members are overwritten. End finds the old container
    // through watched, so a later call would unregister from the new one and leave the old one
    // listening.
    End();
    // A request numbered 0 is turned down, as it would look like no question at all.
    if (!field || newRequest == 0) return;
    request = newRequest;
    maximum = newMaximum;
    watched = newWatched;
    Say(LiteralText({}));
    if (UIElement* const name = field->FindDescendantById(SplitLabel)) name->SetText(label);
    if (UIElement* const toggle = field->FindDescendantById(SplitToggleButton))
        toggle->SetBoolProperty(Highlighted, false);
    PutAtMouse();
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    // The container may be unknown here. The question is then asked all the same, but no closing
    // or leaving of the container can end it.
    if (WeenieObject* const container = objects ? objects->GetWeenieObject(watched) : nullptr) {
        container->Events().Register(game_event::ContainerToggled, *this);
        container->Events().Register(game_event::ObjectLeft, *this);
    }
    SetActive(true);
    ShowNumber(initial);  // what cannot be seen takes no keys
}

void StackSplitPanel::PutAtMouse() {
    const RenderDevice* const device = RenderDevice::Get();
    if (!device) return;
    const platform::Point mouse = UIManager::Get()->GetCursorPlace();
    // Centres the field on the mouse and keeps it on the screen. With a size of 200 and a room of
    // 800, a mouse at 50 gives -50, raised to 0, and a mouse at 790 gives 690, lowered to 600. The
    // inner max keeps the upper bound from falling below 0 when the field is larger than the
    // screen, since std::clamp needs its bounds in order.
    const auto within = [](int32_t middle, int32_t size, uint32_t room) {
        return std::clamp(middle - size / 2, 0, std::max(static_cast<int32_t>(room) - size, 0));
    };
    field->MoveTo(within(mouse.x, field->GetWidth(), device->GetBackBufferWidth()),
                  within(mouse.y, field->GetHeight(), device->GetBackBufferHeight()));
}

void StackSplitPanel::ShowNumber(uint32_t amount) {
    UIElement* const entry = field->FindDescendantById(Entry);
    if (!entry) return;
    PString text;
    text.Format("%u", amount);
    entry->SetText(LiteralText(text.ToWide()));
    TakeKeys();
}

// Whoever types a number need not delete the one that is there.
void StackSplitPanel::TakeKeys() {
    UIElement* const entry = field->FindDescendantById(Entry);
    UIText* const typed = entry ? entry->AsText() : nullptr;
    if (!typed) return;
    typed->Activate();
    typed->SelectAll();
}

// The typed text stays as it is, but selected, so that the next key replaces it.
void StackSplitPanel::AskAgain(const StringInfo& why) {
    Say(why);
    TakeKeys();
}

void StackSplitPanel::Say(const StringInfo& text) {
    if (UIElement* const paper = field ? field->FindDescendantById(Error) : nullptr) paper->SetText(text);
}

// The constructor listens to three buttons, so what reaches the last branch is the cancel button.
void StackSplitPanel::OnElementMessage(uint32_t elementId, UIElement*, uint32_t, uintptr_t) {
    if (request == 0) return;
    if (elementId == OkButton) {
        Accept();
    } else if (elementId == SplitToggleButton) {
        ToggleHalf();
    } else {
        End();
    }
}

void StackSplitPanel::Accept() {
    const UIElement* const entry = field->FindDescendantById(Entry);
    uint32_t amount = 0;
    const PString typed = entry ? const_cast<UIElement*>(entry)->AsText()->GetText().ToNarrow() : PString();
    if (!ReadTypedNumber(typed.AsView(), amount)) return AskAgain(InterfaceText("ID_Stack_UIntPlease"));
    // The maximum itself is allowed: with 20, an entry of 20 passes and 21 is asked again.
    if (amount > maximum) {
        StringInfo text = InterfaceText("ID_Stack_MaxQuantity");
        text.SetVariableUInt(StringHash("size"), maximum);
        return AskAgain(text);
    }
    // End resets request, so the number is copied first. The panel is closed before the answer is
    // told, so that a listener can ask its next question at once without having it closed from
    // here.
    const uint32_t answered = request;
    End();
    GameEventRegistry::Tell(game_event::AmountChosen, answered, amount);
}

void StackSplitPanel::ToggleHalf() {
    const UIElement* const toggle = field->FindDescendantById(SplitToggleButton);
    // A highlighted toggle gives half, rounded down, and otherwise the whole: a maximum of 7 gives
    // 3 or 7, a maximum of 1 gives 0 or 1.
    ShowNumber(toggle && toggle->GetProperty(Highlighted) ? maximum / 2 : maximum);
    Say(LiteralText({}));
}

void StackSplitPanel::End() {
    // Calling this with nothing open does nothing, so the handlers and the destructor need not
    // check first.
    if (request == 0) return;
    request = 0;
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    // The container is looked up again by its id, as it may have gone since the question was
    // asked.
    WeenieObject* const container = objects ? objects->GetWeenieObject(watched) : nullptr;
    if (container) container->Events().UnregisterAll(*this);
    watched = InstanceID::Null;
    SetActive(false);
}

void StackSplitPanel::OnAmountCancelled(uint32_t cancelled) {
    if (cancelled == request) End();
}

void StackSplitPanel::OnContainerToggled(WeenieObject&, InstanceID, bool isOpen) {
    if (!isOpen) End();
}

void StackSplitPanel::OnObjectLeft(WeenieObject&, bool) {
    End();
}
