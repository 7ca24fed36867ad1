/*
 * Makes a shop's window from the layout when it is first set active and keeps it for a while once
 * hidden. Make asks for frame notices; each one runs Turn while the window is shown, or Release
 * once it has been inactive for more than 120 seconds. Derived classes set the window up in Begin
 * and clear up in End. The id of the open confirmation is kept in question, 0 when there is none.
 */
#include "client/gameui/things/ShopWindow.h"

#include <utility>

#include "client/gameui/common/TypedNumber.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIText.h"
#include "core/GameClock.h"

ShopWindow::ShopWindow(UIController& parent, UIName element) : UIPanelController(parent), name(element) {
    UIPanelController::SetActive(false);
}

// End is not called from here: the derived part is already gone, and a virtual call would reach
// only the empty one of this class.
ShopWindow::~ShopWindow() {
    Withdraw();
    UIElement* own = window;
    if (own) DestroyElement(own);
}

void ShopWindow::SetActive(bool on) {
    if (on && !window) Make();
    const bool wasActive = IsActive();
    // Make leaves no window when the layout has none or Begin fails; the panel then stays
    // inactive.
    UIPanelController::SetActive(on && window);
    // Set only on the change to inactive, so closing a closed window again does not prolong its
    // life.
    if (wasActive && !IsActive()) hiddenSince = GameClock::GameTime();
    if (!IsShown()) Withdraw();
    if (window) window->SetVisible(IsShown());
}

void ShopWindow::Withdraw() {
    amount.Cancel();
    // Cleared before the popup is dismissed, so an answer that comes during the dismissal no
    // longer matches in IsAnswered.
    const uint32_t open = std::exchange(question, 0);
    if (open && GetScreenManager()) GetScreenManager()->Popups().DismissPopup(open);
}

void ShopWindow::Make() {
    window = FindElement(layout::Popups, name);
    if (!window) return;
    ListenToMessage(ui_notice::Frame);
    if (!Begin()) Release();
}

void ShopWindow::Release() {
    End();
    StopListeningToMessage(ui_notice::Frame);
    UIElement* own = window;
    DestroyElement(own);
    window = nullptr;
}

void ShopWindow::OnMessage(uint32_t, uintptr_t) {
    constexpr double Keeping = 120;  // seconds
    if (IsShown()) {
        Turn();
    } else if (!IsActive() && GameClock::GameTime() - hiddenSince > Keeping) {
        Release();
    }
}

void ShopWindow::ShowText(uint32_t part, const StringInfo& text) const {
    if (UIElement* const found = Find(part)) found->SetText(text);
}

void ShopWindow::SetGhosted(uint32_t part, bool on) const {
    if (UIElement* const found = Find(part)) found->SetBoolProperty(ui_property::Ghosted, on);
}

uint32_t ShopWindow::TypedNumber(uint32_t part) const {
    UIElement* const found = Find(part);
    const UIText* const entry = found ? found->AsText() : nullptr;
    uint32_t number = 0;
    return entry && ReadTypedNumber(entry->GetText().ToNarrow().AsView(), number) ? number : 0;
}

StringInfo ShopWindow::NameOf(const WeenieObject& thing, uint32_t count) {
    const StringInfo name = weenie_call::NameOfAmount(&thing, count);
    if (count < 2) return name;
    StringInfo text = InterfaceText("ID_Store_Amount");
    text.SetVariableUInt(StringHash("quantity"), count);
    text.SetVariableStringInfo(StringHash("product"), name);
    return text;
}

void ShopWindow::ShowMessage(const StringInfo& text) {
    if (GetScreenManager()) (void)GetScreenManager()->Popups().ShowPopup(*this, text, PopupKind::Message);
}

void ShopWindow::AskWhether(const StringInfo& text) {
    if (!GetScreenManager()) return;
    PopupQueue& popups = GetScreenManager()->Popups();
    popups.DismissPopup(question);
    question = popups.ShowPopup(*this, text, PopupKind::Confirmation);
}

bool ShopWindow::IsAnswered(uint32_t popup) {
    return popup != 0 && popup == question && std::exchange(question, 0) != 0;
}
