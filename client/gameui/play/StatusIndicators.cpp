/*
 * Two signs turn events of the player into element states and a tooltip. The vitae sign stores no
 * number: its state, set when the vitae changes, is what later decides whether a click asks for an
 * examination and whether the overlay may be seen.
 */
#include "client/gameui/play/StatusIndicators.h"

#include <algorithm>
#include <cmath>

#include "client/events/GameEventRegistry.h"
#include "client/gameui/common/Player.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/TaleCalls.h"
#include "client/ui/UITexts.h"

namespace {

constexpr UIName PKStatusField("PKStatusField"), VitaeStatusField("VitaeStatusField"), Overlay("Overlay"),
    NotFull("notfull");
constexpr uint32_t VitaeExamined = FirstKind + 10;

// By the status, from 1 on.
constexpr UIName FightStates[] = {UIName("peace"), UIName("control"), UIName("factional"), UIName("ffa"),
                                  UIName("kvkanywhere")};

}  // namespace

PKStatusIndicator::PKStatusIndicator(UIController& parentController, UIElement& bar)
    : UIPanelController(parentController), sign(bar.NeedDescendant(PKStatusField)) {
    if (WeenieObject* const player = PlayerWeenie()) player->Events().Register(game_event::PlayerKillerChanged, *this);
}

void PKStatusIndicator::OnPlayerKillerChanged(WeenieObject&, uint32_t status) {
    // Status 0 wraps round to the largest unsigned number and fails the test like one that is too
    // high: 1 gives peace, 5 kvkanywhere, 0 and 6 no state.
    if (sign) sign->SetState(status - 1 < std::size(FightStates) ? FightStates[status - 1] : ui_state::Stateless);
}

VitaeStatusIndicator::VitaeStatusIndicator(UIController& parentController, UIElement& bar)
    : UIPanelController(parentController), sign(bar.NeedDescendant(VitaeStatusField)) {
    if (sign) overlay = sign->NeedDescendant(Overlay);
    if (overlay) overlay->SetVisible(false);
    ListenToElement(VitaeStatusField, ui_message::MousePressTop);
    if (WeenieObject* const player = PlayerWeenie()) {
        player->Events().Register(game_event::VitaeChanged, *this);
        player->Events().Register(game_event::ExaminationAsked, *this);
    }
}

bool VitaeStatusIndicator::IsFull() const {
    // A missing sign counts as full, so nothing is offered for it.
    return !sign || sign->GetStateId() != NotFull;
}

void VitaeStatusIndicator::OnVitaeChanged(WeenieObject&, float current, float step, float experience) {
    // One NaN makes the sum NaN, so a single test covers all three; it could not be turned into a
    // whole number.
    if (std::isnan(current + step + experience)) return;
    const bool isFull = !(current < 100);
    StringInfo text = InterfaceText(isFull ? "ID_Indicator_TT_FullVitae" : "ID_Indicator_TT_VitaeStatus");
    if (!isFull) {
        constexpr float Most = 1e9f;
        // Converting a float beyond the range of int32_t is undefined; 1e9 still fits.
        const auto whole = [Most](float value) { return static_cast<int32_t>(std::clamp(value, -Most, Most)); };
        text.SetVariableInt(StringHash("cur"), whole(current));
        text.SetVariableInt(StringHash("inc"), whole(step));
        text.SetVariableInt(StringHash("xp"), whole(experience));
    }
    if (!sign) return;
    sign->SetState(isFull ? ui_state::Stateless : NotFull);
    sign->SetTooltipText(text);
}

void VitaeStatusIndicator::OnExaminationAsked(WeenieObject&, const ExaminationRequest& request) {
    // A request for anything else takes the mark away again.
    if (overlay) overlay->SetVisible(request.kind == VitaeExamined && !IsFull());
}

void VitaeStatusIndicator::OnElementMessage(uint32_t, UIElement* sender, uint32_t, uintptr_t data) {
    if (sender != sign || IsFull() || (data != action::CLICK_LEFT && data != action::CLICK_RIGHT)) return;
    ExaminationRequest request;
    request.kind = VitaeExamined;
    // The selection is dropped before the examination is asked for, and the panels are told last,
    // when the request has been made.
    weenie_call::Select(PlayerWeenie(), InstanceID::Null);
    weenie_call::Examine(PlayerWeenie(), request);
    GameEventRegistry::Tell(game_event::ExaminationWanted);
}
