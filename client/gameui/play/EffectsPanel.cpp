/*
 * Shows a row with an icon for each effect on the player and lets a time bar run down in it.
 * Rebuild compares the effects that the game tells of with rows, drops what no longer matches and
 * has Add insert what is new; the order of rows and of the list must stay the same. The bars run
 * by themselves, for the panel acts on events and clicks and not on frames. A click selects an
 * effect and asks for its examination, and an examination asked for elsewhere moves the selection
 * too.
 */
#include "client/gameui/play/EffectsPanel.h"

#include <algorithm>
#include <limits>

#include "client/events/GameEventRegistry.h"
#include "client/gameui/common/Player.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/TaleCalls.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIListBox.h"
#include "client/ui/elements/UIMeter.h"
#include "core/GameClock.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName EffectTemplate("EffectTemplate"), IconField("IconField"), EffectTimeMeter("EffectTimeMeter"),
    Alert("Alert");
namespace effect_state {
constexpr UIName Active("active"), Pulsed("pulsed"), Selected("selected"), Unselected("unselected"),
    SelectedAlert("selected_alert"), UnselectedAlert("unselected_alert"), Full("full"), Mid("mid"), Low("low");
}  // namespace effect_state
// Marks a request as being about an effect, so that its subjectId is an effect's id.
// OnExaminationAsked tells by it whether a row is meant.
constexpr uint32_t EffectExamined = FirstKind + 1;

// An effect that lacks either time is treated as endless: it goes to the end of the list and gets
// no running bar.
bool HasTimes(const EffectUINode& effect) {
    return effect.startTime != EffectUINode::NoTime && effect.duration != EffectUINode::NoTime;
}

// From a part of the way to nothing, in so many seconds.
void RunMeter(UIElement& meter, double part, double seconds) {
    meter.SetFloatProperty(ui_meter::SmoothMovementDuration, static_cast<float>(seconds));
    meter.SetFloatProperty(ui_meter::Position, static_cast<float>(part));
    meter.SetFloatProperty(ui_meter::GoalPosition, 0);
}

}  // namespace

EffectsPanel::EffectsPanel(UIController& parentController, UIListBox& effects)
    : UIPanelController(parentController), list(&effects) {
    ListenToElement(EffectTemplate, ui_message::MousePress);
    if (WeenieObject* const player = PlayerWeenie()) {
        player->Events().Register(game_event::ExaminationAsked, *this);
        player->Events().Register(game_event::EffectsChanged, *this);
        player->Events().Register(game_event::EffectEnding, *this);
    }
    Rebuild();
}

// An effect that was renewed gets another row.
void EffectsPanel::Rebuild() {
    if (!list) return;
    std::vector<EffectUINode> effects;
    (void)weenie_call::GetEffects(PlayerWeenie(), effects);
    const auto endOf = [](const EffectUINode& effect) {
        return HasTimes(effect) ? effect.startTime + effect.duration : std::numeric_limits<double>::max();
    };
    std::erase_if(rows, [&](const Row& row) {
        // A renewed effect keeps its id but not its end. One that began at 100 for 60 seconds ends
        // at 160; begun again at 130 it ends at 190, so the old row goes here, and the loop below
        // finds no row with that id and adds one. A row that still matches keeps its element and
        // its running bar.
        const auto isShown = [&](const EffectUINode& each) { return each.id == row.effect && endOf(each) == row.end; };
        if (row.element && std::ranges::any_of(effects, isShown)) return false;
        if (row.element) (void)list->DeleteItem(row.element);
        return true;
    });
    for (const EffectUINode& each : effects) {
        if (std::ranges::find(rows, each.id, &Row::effect) == rows.end()) Add(each, endOf(each));
    }
    list->EndBatch();
    // Add gives the icon of a new row no state for selected or unselected; it gets it here.
    Select(selected);
}

void EffectsPanel::Add(const EffectUINode& effect, double end) {
    UIElement* const element = CreateElementFromLayout(layout::Status, EffectTemplate);
    if (!element) return;
    // The first row that ends later gives the place. With ends of 160 and 190, a new one of 170
    // goes to place 1, and another of 190 behind its equal. The place in rows serves as the place
    // in the list, so both must be inserted at the same spot.
    const auto later = std::ranges::find_if(rows, [end](const Row& each) { return each.end > end; });
    (void)list->InsertItemNoLayout(element, static_cast<int32_t>(later - rows.begin()));
    rows.insert(later, {effect.id, end, element});
    element->SetTooltipText(LiteralText(effect.name));
    if (UIElement* const icon = element->FindDescendantById(IconField))
        (void)icon->AddStateImage(effect.icon, image_mode::BlendTiles, ui_state::Stateless);
    // ShowTime divides by the part of the time that is left, so an effect whose time is up must
    // not reach it.
    if (HasTimes(effect) && end > GameClock::GameTime()) ShowTime(*element, effect, GameClock::GameTime());
}

// The bar changes its colour when half of the time is left, or five minutes, and again for the last quarter or minute.
void EffectsPanel::ShowTime(UIElement& element, const EffectUINode& effect, double now) {
    element.SetState(effect.IsPulsed() ? effect_state::Pulsed : effect_state::Active);
    auto* const meter = dynamic_cast<UIMeter*>(element.FindDescendantById(EffectTimeMeter));
    if (effect.IsPulsed() || !meter) return;
    const double passed = (now - effect.startTime) / effect.duration, left = 1 - passed;
    // Whichever leaves less time decides. An effect of 1200 seconds turns to Mid at 0.75, with 300
    // seconds left, and to Low at 0.95, with 60 left; one of 100 seconds turns at 0.5 and 0.75.
    const struct {
        uint32_t state;
        double begin;  // as a part of all its time
    } bands[] = {
        {effect_state::Full, 0},
        {effect_state::Mid, 1 - std::min(300 / effect.duration, 0.5)},
        {effect_state::Low, 1 - std::min(60 / effect.duration, 0.25)},
    };
    UIElement* const fill = meter->FindChildById(ui_fill::Left);
    // Bands that have begun set the fill at once, and the last of them wins. The others become
    // thresholds, as parts of the run still to come: with 300 of 1200 seconds gone, Mid lies at
    // (0.75 - 0.25) / 0.75, about 0.67, which is 600 of the 900 seconds left.
    for (const auto& [state, begin] : bands) {
        if (begin > passed) {
            meter->AddStateThreshold(state, static_cast<float>((begin - passed) / left));
        } else if (fill) {
            fill->SetState(state);
        }
    }
    RunMeter(*meter, left, left * effect.duration);
}

void EffectsPanel::OnEffectEnding(WeenieObject&, uint32_t effect) {
    const auto row = std::ranges::find(rows, effect, &Row::effect);
    if (row == rows.end() || !row->element) return;
    if (UIElement* const icon = row->element->FindDescendantById(IconField)) icon->SetBoolProperty(Alert, true);
    // Must follow the setting of Alert, which ShowIcon reads to choose the state.
    ShowIcon(*row->element, effect == selected);
    row->element->SetState(effect_state::Active);
    UIElement* const meter = row->element->FindDescendantById(EffectTimeMeter);
    const double left = row->end - GameClock::GameTime();
    if (!meter || row->end == std::numeric_limits<double>::max()) return;
    if (UIElement* const fill = meter->FindChildById(ui_fill::Left)) fill->SetState(effect_state::Low);
    // The bar starts full again and runs out over the seconds that remain, whatever part of the
    // whole duration they are.
    if (left > 0) RunMeter(*meter, 1, left);
}

// --- the one that the player looks at -------------------------------------------------------------------------------

void EffectsPanel::ShowIcon(UIElement& element, bool isSelected) {
    UIElement* const icon = element.FindDescendantById(IconField);
    if (!icon) return;
    const bool isAlert = icon->GetProperty(Alert);
    icon->SetState(isSelected ? (isAlert ? effect_state::SelectedAlert : effect_state::Selected)
                              : (isAlert ? effect_state::UnselectedAlert : effect_state::Unselected));
}

void EffectsPanel::Select(uint32_t effect) {
    selected = effect;
    for (const Row& each : rows) {
        if (each.element) ShowIcon(*each.element, each.effect == effect);
    }
}

void EffectsPanel::OnElementMessage(uint32_t, UIElement* sender, uint32_t, uintptr_t data) {
    const auto pressed = std::ranges::find_if(rows, [sender](const Row& each) { return each.element == sender; });
    if (pressed == rows.end() || (data != action::CLICK_LEFT && data != action::CLICK_RIGHT)) return;
    ExaminationRequest request;
    request.kind = EffectExamined;
    request.subjectId = pressed->effect;
    Select(pressed->effect);
    // The selected object is let go before the effect is examined. From here on the row is not
    // read any more, as calls out of the panel may lead back to Rebuild, which changes rows.
    weenie_call::Select(PlayerWeenie(), InstanceID::Null);
    weenie_call::Examine(PlayerWeenie(), request);
    GameEventRegistry::Tell(game_event::ExaminationWanted);
}

void EffectsPanel::OnExaminationAsked(WeenieObject&, const ExaminationRequest& request) {
    // An examination of anything else passes 0, for none, and the marked row loses its mark.
    Select(request.kind == EffectExamined ? request.subjectId : 0);
}
