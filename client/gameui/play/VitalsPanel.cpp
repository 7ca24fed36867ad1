/*
 * Shows the player's vitals as meters and lets a click switch their numbers on and off. The
 * player's events bring new values, which OnVitalChanged sends to the right meter by the number of
 * their kind. The focus depends on isHero: until OnHeroChanged sets it, the meter is hidden and
 * both its clicks and its values are ignored. Tooltips are rewritten at each switch, since they
 * name what the next click does.
 */
#include "client/gameui/play/VitalsPanel.h"

#include <algorithm>

#include "client/events/GameEventRegistry.h"
#include "client/gameui/common/Player.h"
#include "client/ui/UITexts.h"

namespace {

constexpr UIName HealthField("HealthField"), VigorField("VigorField"), FocusField("FocusField"), Hero("hero"),
    NotHero("not_hero");

VitalMeter FindMeter(const UIElement& root, const char* meter, const char* text) {
    return {root.NeedDescendant(UIName(meter)), root.NeedDescendant(UIName(text))};
}

}  // namespace

// The focus must stay third: OnHeroChanged takes it by its index.
const VitalsPanel::Field VitalsPanel::Fields[] = {
    {HealthField, "ID_Vital_TT_Health", &VitalsPanel::health},
    {VigorField, "ID_Vital_TT_Vigor", &VitalsPanel::vigor},
    {FocusField, "ID_Vital_TT_Focus", &VitalsPanel::focus},
};

VitalsPanel::VitalsPanel(UIController& parentController, UIElement& bar)
    : UIPanelController(parentController),
      root(&bar),
      health(FindMeter(bar, "HealthMeter", "HealthText")),
      vigor(FindMeter(bar, "VigorMeter", "VigorText")),
      focus(FindMeter(bar, "FocusMeter", "FocusText")),
      experience(FindMeter(bar, "ExperienceMeter", "ExperienceText")),
      healthLoss(FindMeter(bar, "PKMeter", "PKText")),
      vigorLoss(FindMeter(bar, "PKVigorlossMeter", "PKVigorlossText")) {
    // Hidden until an event gives them something to show: a loss above zero, or a hero.
    for (VitalMeter* const each : {&healthLoss, &vigorLoss, &focus}) {
        each->SetVisible(false);
        (void)each->ShowText(false);
    }
    for (const Field& each : Fields) {
        ListenToElement(each.name, ui_message::MousePressTop);
        // The focus gets its tooltip from OnHeroChanged, as only a hero can click it.
        if (each.name != FocusField) ExplainClick(each, (this->*each.meter).IsTextShown());
    }
    if (WeenieObject* const player = PlayerWeenie()) {
        player->Events().Register(game_event::VitalChanged, *this);
        player->Events().Register(game_event::HeroChanged, *this);
    }
}

void VitalsPanel::ExplainClick(const Field& field, bool isTextShown) {
    UIElement* const element = root ? root->FindDescendantById(field.name) : nullptr;
    if (!element) return;
    StringInfo text = InterfaceText(field.tooltip);
    text.SetVariableToken(StringHash("value"), StringHash(isTextShown ? "ID_Vital_TT_Hide" : "ID_Vital_TT_Show"));
    element->SetTooltipText(text);
}

void VitalsPanel::OnElementMessage(uint32_t elementId, UIElement*, uint32_t, uintptr_t data) {
    // The constructor listens to no elements but those in Fields, so a row is found.
    const auto pressed = std::ranges::find(Fields, elementId, &Field::name);
    if (data != action::CLICK_LEFT || (elementId == FocusField && !isHero)) return;
    ExplainClick(*pressed, (this->*pressed->meter).ToggleText());
}

void VitalsPanel::OnVitalChanged(WeenieObject&, uint32_t kind, uint64_t value, uint64_t maximum) {
    constexpr uint32_t First = 0x40000001, Focus = First + 3;
    // In the order of the kinds, counted from First: 0x40000003 is index 2, the experience.
    VitalMeter* const meters[] = {&health, &vigor, &experience, &focus, &healthLoss, &vigorLoss};
    // The subtraction is unsigned, so a kind below First wraps to a huge number and fails the same
    // test as one beyond the end.
    if (kind - First >= std::size(meters) || (kind == Focus && !isHero)) return;
    VitalMeter& meter = *meters[kind - First];
    meter.Set(value, maximum);
    // A loss is seen only as long as there is one.
    if (&meter == &healthLoss || &meter == &vigorLoss) meter.SetVisible(value > 0);
}

void VitalsPanel::OnHeroChanged(WeenieObject&, bool hero, uint64_t value, uint64_t maximum) {
    isHero = hero;
    focus.SetMeterState(isHero ? Hero : NotHero);
    focus.SetVisible(isHero);
    (void)focus.ShowText(isHero);
    // The event brings the values along, because those that came before he was a hero were
    // dropped. For others the meter is set to a full 1 of 1.
    focus.Set(isHero ? value : 1, isHero ? maximum : 1);
    // The numbers were just switched on above, so the tooltip has to offer hiding them.
    if (isHero) return ExplainClick(Fields[2], true);
    if (UIElement* const field = root ? root->FindDescendantById(FocusField) : nullptr) field->ClearTooltipText();
}
