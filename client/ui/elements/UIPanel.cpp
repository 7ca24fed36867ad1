/*
 * Switches between pages by means of their tabs. A tab makes its page when it is placed and shows
 * it exactly while its own state is open. On opening it sends a message, which the panel hears and
 * answers by closing the other open tabs. So a tab knows nothing of its neighbours, and the panel
 * never touches the pages themselves.
 */
#include "client/ui/elements/UIPanel.h"

#include "client/ui/UIElementType.h"
#include "client/ui/UIManager.h"
#include "core/ids/Actions.h"

namespace {

const UIElementType panel("panel", NewElement<UIPanel>);
const UIElementType page("panel_page", NewElement<UIPanelPage>);

constexpr uint32_t Page = UIName("page");

template <class Call>
void ForEachPage(const UIElement& panel, Call call) {
    // Walks over a copy, because a call may change the panel's children on the way.
    for (UIElement* const each : std::vector(panel.GetChildren())) {
        if (each->GetTypeId() == ui_type::PanelPage) call(*each);
    }
}

}  // namespace

UIPanel::~UIPanel() {
    // Comes before the tabs are closed, so that nothing they send reaches a panel that is being
    // destroyed.
    StopListeningToElements();
    ForEachPage(*this, [](UIElement& each) { each.SetState(ui_state::Closed); });
}

void UIPanel::SetPlaced() {
    ForEachPage(*this, [this](UIElement& each) { ListenToElement(each.GetId(), ui_message::Opened); });
    UIElement::SetPlaced();
}

// Other panels may have tabs of the same names.
void UIPanel::OnElementMessage(uint32_t, UIElement* sender, uint32_t message, uintptr_t) {
    if (message != ui_message::Opened || !sender || sender->GetParent() != this) return;
    ForEachPage(*this, [sender](UIElement& each) {
        // Tabs that are ghosted or under the cursor keep their state; only an open one has a page
        // to give up.
        if (&each != sender && each.GetStateId() == ui_state::Open) each.SetState(ui_state::Closed);
    });
}

void UIPanelPage::SetPlaced() {
    const uint32_t wanted = GetIdProperty(Page);
    // Made once, however often the tab is placed. The page needs the tab's parent, since it
    // becomes the tab's sibling and not its child.
    if (!content && GetParent() && wanted) {
        content = UIManager::Get()->CreateLayout(GetLayout()->GetID(), UIName(wanted), GetRootLayer());
        if (content) {
            content->SetParent(GetParent());
            content->SetPlaced();
            content->Relayout();
            // The tab may already be open by its layout, before there was a page for SetState to
            // show.
            content->SetVisible(GetStateId() == ui_state::Open);
        }
    }
    UIElement::SetPlaced();
}

bool UIPanelPage::SetState(uint32_t newState) {
    if (!UIElement::SetState(newState)) return false;
    // A tab without a page changes its look but sends neither message, so the panel does not close
    // the others for it.
    if (!content) return true;
    content->SetVisible(newState == ui_state::Open);
    if (newState == ui_state::Open) SendMessage(ui_message::Opened);
    if (newState == ui_state::Closed) SendMessage(ui_message::Closed);
    return true;
}

void UIPanelPage::SetMouseOverTop(bool on, bool& isHandled) {
    UIElement::SetMouseOverTop(on, isHandled);
    // Only closed and rollover are exchanged, so that the cursor does not disturb an open or
    // ghosted tab.
    if (on) {
        Change(ui_state::Closed, ui_state::Rollover);
    } else {
        Change(ui_state::Rollover, ui_state::Closed);
    }
}

void UIPanelPage::OnMousePress(int32_t x, int32_t y, uint32_t action, bool& isHandled) {
    UIElement::OnMousePress(x, y, action, isHandled);
    if (IsMoving() || IsResizing() || action != action::CLICK_LEFT) return;
    // A click goes the way of the accept action, so both obey the same rule for open and ghosted
    // tabs.
    OnActionPress(action::ACCEPT);
}

bool UIPanelPage::OnActionPress(uint32_t action) {
    if (action != action::ACCEPT) return false;
    if (GetStateId() != ui_state::Open && GetStateId() != ui_state::Ghosted) SetState(ui_state::Open);
    // The action counts as taken even when the tab was open already or is ghosted.
    return true;
}

bool UIPanelPage::Activate() {
    if (!UIElement::Activate()) return false;
    // Being active looks the same as being under the cursor.
    Change(ui_state::Closed, ui_state::Rollover);
    return true;
}

bool UIPanelPage::Deactivate() {
    if (!UIElement::Deactivate()) return false;
    Change(ui_state::Rollover, ui_state::Closed);
    return true;
}
