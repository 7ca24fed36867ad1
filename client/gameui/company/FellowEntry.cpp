/*
 * Shows one fellow in an element made for him, in full or in brief. Each vital has two meters, one
 * for the present amount and one for that amount plus the recent loss, and both share a maximum. A
 * record refreshes vitals and level, while share, number and highlight are set separately.
 */
#include "client/gameui/company/FellowEntry.h"

#include "client/ui/UITexts.h"

// FindMeter reads the element, so that member must be initialised before the meters, which the
// order of declaration in the class decides.
FellowEntry::FellowEntry(UIElement& madeFor, InstanceID fellowId, const FellowAdaptor& record, bool isInBrief)
    : id(fellowId),
      cell(record.cell),
      element(&madeFor),
      isBrief(isInBrief),
      name(record.name),
      health(FindMeter("FellowTemplateHealthMeter", "FellowTemplateHealthText")),
      vigor(FindMeter("FellowTemplateVigorMeter", "FellowTemplateVigorText")),
      healthBefore(FindMeter("FellowTemplatePKDamageMeter", "FellowTemplatePKDamageText")),
      vigorBefore(FindMeter("FellowTemplatePKVigorlossMeter", "FellowTemplatePKVigorlossText")) {
    (void)healthBefore.ShowText(false);
    (void)vigorBefore.ShowText(false);
    if (isBrief) ToggleMeterTexts();
    Update(record);
    // The record brings no share, so the text starts empty.
    SetPercentage(0);
}

// Null when the element or the part is missing, which is why the setters test it.
UIElement* FellowEntry::Part(const char* part) const {
    return element ? element->FindDescendantById(UIName(part)) : nullptr;
}

VitalMeter FellowEntry::FindMeter(const char* meter, const char* text) const {
    return {Part(meter), Part(text)};
}

void FellowEntry::Update(const FellowAdaptor& record) {
    // The maximum goes in first, so a new amount is not set against an old one.
    SetMostHealth(record.mostHealth);
    SetHealth(record.health, record.healthLoss);
    SetMostVigor(record.mostVigor);
    SetVigor(record.vigor, record.vigorLoss);
    SetLevel(record.level);
}

void FellowEntry::SetHealth(uint32_t now, uint32_t loss) {
    health.SetCurrent(now);
    // With 60 left and a loss of 25 this meter stands at 85 and the other at 60. The sum is made
    // in 64 bits, as two large 32-bit values could wrap around.
    healthBefore.SetCurrent(uint64_t{now} + loss);
}

void FellowEntry::SetMostHealth(uint32_t most) {
    health.SetMax(most);
    healthBefore.SetMax(most);
}

void FellowEntry::SetVigor(uint32_t now, uint32_t loss) {
    vigor.SetCurrent(now);
    vigorBefore.SetCurrent(uint64_t{now} + loss);
}

void FellowEntry::SetMostVigor(uint32_t most) {
    vigor.SetMax(most);
    vigorBefore.SetMax(most);
}

void FellowEntry::SetLevel(uint32_t level) {
    // A brief entry shows no level, and no share either.
    UIElement* const text = isBrief ? nullptr : Part("FellowTemplateLevelText");
    if (!text) return;
    StringInfo words = InterfaceText("ID_Fellowship_Level");
    words.SetVariableUInt(StringHash("value"), level);
    text->SetText(words);
}

void FellowEntry::SetPercentage(float share) {
    UIElement* const text = isBrief ? nullptr : Part("FellowTemplatePercentText");
    if (!text) return;
    StringInfo words = LiteralText();
    // A share of 0.25 is shown as 25. Zero or less leaves the text empty.
    if (share > 0) {
        words = InterfaceText("ID_Fellowship_Percentage");
        words.SetVariableFloat(StringHash("value"), static_cast<double>(share) * 100, 0);
    }
    text->SetText(words);
}

void FellowEntry::SetNumber(uint32_t place) {
    UIElement* const text = Part("FellowTemplateNameText");
    if (!text) return;
    StringInfo words = InterfaceText("ID_MiniFellow_Name");
    // Places count from 0, the numbers shown from 1.
    words.SetVariableUInt(StringHash("number"), place + 1);
    words.SetVariableStringInfo(StringHash("name"), name);
    text->SetText(words);
}

void FellowEntry::SetSelected(bool on) {
    constexpr uint32_t Outstanding = UIName("leader"), Usual = UIName("notleader");
    if (UIElement* const text = Part("FellowTemplateNameText")) text->SetState(on ? Outstanding : Usual);
}

void FellowEntry::ToggleMeterTexts() {
    (void)health.ToggleText();
    (void)vigor.ToggleText();
}
