/*
 * Builds the options page of one character from a table of sections and boxes, and carries values
 * between the controls and the player's object. The constructor makes a checkbox for each row,
 * adds a slider to the first section and a drop-down to the last, registers for events and loads
 * the values. Reload copies the player's values into the controls, and Apply writes them back,
 * tells the listeners and has the options kept. Boxes and rows are matched by position alone, so
 * both must stay in the same order.
 */
#include "client/gameui/company/CharacterOptionsPage.h"

#include "client/events/GameEventRegistry.h"
#include "client/gameui/common/Player.h"
#include "client/glue/calls/OptionCalls.h"

namespace {

using namespace weenie_call;

// One checkbox. Either get and set are both given, or both are null and the box stands for the bit
// radarKind in the radar's mask.
struct BoxRow {
    const char* name;
    // The default as the box shows it, so isInverted does not apply to it: the melting
    // confirmation is on by default, which means that MeltsAtOnce is false.
    bool start;
    const WeenieCall<bool()>* get;  // null: a kind of the radar's, by its bit
    const WeenieCall<void(bool)>* set;
    uint32_t radarKind = 0;
    bool isInverted = false;
};
struct Section {
    const char* title;
    std::vector<BoxRow> boxes;
};

// Built on the first call and then kept. The constructor puts the damage range into the first
// section and the shortcut height into the last, so a section added at either end would take those
// controls over.
const std::vector<Section>& Sections() {
    static const std::vector<Section> sections = {
        {"ID_Options_Combat",
         {{"ID_Option_AutoTargetText", true, &SelectsTargets, &SetSelectsTargets},
          {"ID_Option_DamageNumbersText", true, &ShowsDamage, &SetShowsDamage},
          {"ID_Option_ThirdPartyDamageText", false, &ShowsDamageOfOthers, &SetShowsDamageOfOthers},
          {"ID_Option_ShowPKDamage", true, &ShowsDamageOfPlayers, &SetShowsDamageOfPlayers}}},
        {"ID_Options_RadarFilter",
         {{"ID_Option_RadarShowMonsters", true, nullptr, nullptr, 0x1},
          {"ID_Option_RadarShowNPCs", true, nullptr, nullptr, 0x2},
          {"ID_Option_RadarShowPCs", true, nullptr, nullptr, 0x4},
          {"ID_Option_RadarShowPortals", true, nullptr, nullptr, 0x8},
          {"ID_Option_RadarShowLifestones", true, nullptr, nullptr, 0x10},
          {"ID_Option_RadarShowItems", false, nullptr, nullptr, 0x20},
          {"ID_Option_RadarShowCoordinates", true, &ShowsCoordinates, &SetShowsCoordinates}}},
        {"ID_Options_Social",
         {{"ID_Option_AcceptAllegianceText", true, &AcceptsAllegiance, &SetAcceptsAllegiance},
          {"ID_Option_AcceptFellowshipText", true, &AcceptsFellowship, &SetAcceptsFellowship},
          {"ID_Option_AcceptTradeText", true, &AcceptsTrade, &SetAcceptsTrade}}},
        {"ID_Options_MiscGameplay",
         {{"ID_Option_ShortcutNumbersText", true, &ShowsShortcutNumbers, &SetShowsShortcutNumbers},
          {"ID_Option_ShortcutLocked", false, &AreShortcutsLocked, &SetAreShortcutsLocked},
          {"ID_Option_ShortcutInstaScroll", false, &ScrollsShortcutsAtOnce, &SetScrollsShortcutsAtOnce},
          {"ID_Option_GoldMeltingConfirmation", true, &MeltsAtOnce, &SetMeltsAtOnce, 0, true},
          {"ID_Option_LatencyIndicatorGraph", false, &ShowsLatencyGraph, &SetShowsLatencyGraph},
          {"ID_Option_ShowFellowsOnMap", true, &ShowsFellowsOnMap, &SetShowsFellowsOnMap},
          {"ID_Option_ShowPetUI", true, &ShowsPets, &SetShowsPets},
          {"ID_Option_ClassicExamination", false, &ExaminesOnOnePage, &SetExaminesOnOnePage}}},
    };
    return sections;
}

// Each box with its row, in the order of the table.
template <class Call>
void ForEachBox(const std::vector<OptionCheckbox*>& boxes, Call call) {
    // There is no check for the end of the boxes: the constructor must have made one for each row
    // before this runs.
    auto box = boxes.begin();
    for (const Section& section : Sections()) {
        for (const BoxRow& row : section.boxes)
            call(**box++, row);
    }
}

}  // namespace

CharacterOptionsPage::CharacterOptionsPage(UIController& parent)
    : OptionsPage(parent, {UIName("CharacterPage"), UIName("CharacterList"), UIName("CharacterTab")}) {
    // The leading colons choose the table above, because inside the class the plain name means the
    // base's list of trees.
    for (const Section& section : ::Sections()) {
        OptionTree& tree = AddSection(section.title);
        for (const BoxRow& row : section.boxes) {
            OptionCheckbox& box = tree.Add(std::make_unique<OptionCheckbox>(*this));
            box.SetLabelToken(row.name);
            box.SetDefault(row.start);
            boxes.push_back(&box);
        }
    }
    range = &OptionsPage::Sections().front()->Add(std::make_unique<OptionSlider>(*this));
    range->SetLabelToken("ID_Option_ThirdPartyDamageRange");
    range->SetDefault(1);
    rows = &OptionsPage::Sections().back()->Add(std::make_unique<OptionDropDown>(*this));
    rows->SetLabelToken("ID_Option_ShortcutHeight");
    constexpr const char* Heights[] = {"ID_Option_ShortcutHeight1", "ID_Option_ShortcutHeight2",
                                       "ID_Option_ShortcutHeight3", "ID_Option_ShortcutHeight4",
                                       "ID_Option_ShortcutHeight5"};
    // The number of a choice is the count of rows itself, 1 to 5, so Reload and Apply pass it on
    // without translating.
    for (uint32_t i = 0; i < std::size(Heights); i++)
        rows->AddChoice(i + 1, Heights[i]);
    rows->SetDefault(1);

    GameEventRegistry::Listen(*this, game_event::ShortcutRowsChanged);
    // Without a player the page still gets its controls and defaults, but it hears none of his
    // events, and Reload returns at once.
    if (WeenieObject* const player = PlayerWeenie()) {
        player->Events().Register(game_event::OptionsLoaded, *this);
        player->Events().Register(game_event::OptionSwitched, *this);
    }
    Reload();
}

void CharacterOptionsPage::Reload() {
    const WeenieObject* const player = PlayerWeenie();
    if (!player) return;
    const uint32_t radar = RadarKinds(player);
    ForEachBox(boxes, [&](OptionCheckbox& box, const BoxRow& row) {
        // The comparison flips the value only for inverted rows. If MeltsAtOnce is false, false !=
        // true gives a checked box; Apply turns that back, as true != true stores false.
        box.SetStored((row.get ? (*row.get)(player) : (radar & row.radarKind) != 0) != row.isInverted);
    });
    const float distance = DamageRange(player);
    range->SetStored(distance < 0 ? 1 : distance);  // nobody has told one: as far as one sees
    rows->SetStored(ShortcutRows(player));
    UpdateButtons();
}

void CharacterOptionsPage::Apply() {
    WeenieObject* const player = PlayerWeenie();
    if (!player) return;
    ForEachBox(boxes, [player](OptionCheckbox& box, const BoxRow& row) {
        box.Store([&](bool isOn) {
            if (row.set) {
                (*row.set)(player, isOn != row.isInverted);
            } else {
                // Read again for each box, because the one before may have changed the mask. If
                // 0x1 and 0x2 are both switched off in 0x3, the first leaves 0x2 and the second 0;
                // with a mask read once, the second would write 0x1 and bring the first back.
                const uint32_t radar = RadarKinds(player);
                SetRadarKinds(player, isOn ? radar | row.radarKind : radar & ~row.radarKind);
            }
        });
    });
    range->Store([player](float part) { SetDamageRange(player, part); });
    rows->Store([player](uint32_t count) { SetShortcutRows(player, count); });
    // Fired once, after the last value is set, so that a listener who reads the options finds all
    // of them new.
    player->Events().Fire(game_event::OptionsChanged, *player);
    KeepOptions(player);
    UpdateButtons();
}

// The new count is set and kept at once, without waiting for Apply. Only the drop-down is brought
// up to date, since a full Reload would touch every other control, too.
void CharacterOptionsPage::OnShortcutRowsChanged(uint32_t count) {
    SetShortcutRows(PlayerWeenie(), count);
    KeepOptions(PlayerWeenie());
    rows->SetStored(count);
    rows->ShowValue();
    UpdateButtons();
}
