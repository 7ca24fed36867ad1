/*
 * Shows a brief fellowship list in a movable field while the player has a fellowship. News of the
 * fellowship builds a new list, its end drops it, and the toggle button hides or shows the field
 * in between. Whether a list exists decides whether the field may be seen, so the list is set or
 * dropped before SetActive is called.
 */
#include "client/gameui/company/FellowMiniPanel.h"

#include "client/events/GameEventRegistry.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName Field("FellowMiniPanel"), MemberList("FellowMiniPanelListBox");
constexpr uint32_t ToggleButton = UIName("FellowshipMiniButton"), WithFellows = UIName("fellowship");

}  // namespace

FellowMiniPanel::FellowMiniPanel(UIController& parent)
    : UIPanelController(parent), field(FindElement(layout::Popups, Field)) {
    if (!field) return;
    ListenToPlayer(game_event::FellowshipChanged, game_event::FellowshipEnded);
    ListenToElement(ToggleButton, ui_message::MouseReleaseOn);
    ListenToElement(Field, ui_message::LocationChanged);
    FellowMiniPanel::SetActive(false);
}

FellowMiniPanel::~FellowMiniPanel() {
    fellows.reset();
    DestroyElement(field);
}

void FellowMiniPanel::SetActive(bool on) {
    UIPanelController::SetActive(on && fellows);
    if (field) field->SetVisible(IsShown());
}

// Whoever has hidden it wants no other one when somebody joins.
void FellowMiniPanel::OnFellowshipChanged(WeenieObject&, const FellowshipAdaptor& fellowship) {
    if (field->GetStateId() != WithFellows) field->SetState(WithFellows);
    UIElement* const list = field->NeedDescendant(MemberList);
    if (!list || !list->AsListBox()) return;
    const bool isNew = !fellows;
    // The old list empties the box in its destructor, so it must be gone before the new one fills
    // the same box. By assignment alone it would go last and flush the new rows.
    fellows.reset();
    fellows = std::make_unique<FellowshipList>(*this, *list->AsListBox(), fellowship, true);
    if (isNew) SetActive(true);
}

void FellowMiniPanel::OnFellowshipEnded(WeenieObject&) {
    fellows.reset();
    SetActive(false);
}

void FellowMiniPanel::OnElementMessage(uint32_t elementId, UIElement*, uint32_t, uintptr_t) {
    if (elementId == ToggleButton) return SetActive(!IsShown());
    GameEventRegistry::Tell(game_event::LayoutChanged);
}
