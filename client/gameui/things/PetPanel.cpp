/*
 * Keeps a list row for each pet and lets the player command, select and rename pets and set how
 * they behave. Game events change the vector of pets and the rows together, and ShowOrHide then
 * fits the panel to them. A mode chosen with the buttons is shown at once but only noted as
 * wanted; the frame tick sends it until the game reports the same mode. Renaming begins with a
 * right click on a row, and StopNaming is the one way back to a plain label. Pointers into the
 * vector end when it changes, so ids are copied before calls that may change it.
 */
#include "client/gameui/things/PetPanel.h"

#include <algorithm>
#include <array>

#include "client/events/GameEventRegistry.h"
#include "client/gameui/things/PanelNames.h"
#include "client/glue/calls/OptionCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/TradeCalls.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIText.h"
#include "core/GameClock.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName PetField("PetPanel"), PetList("PetPanelListBox"), PetRowTemplate("PetTemplate");
constexpr uint32_t AttackButton = UIName("AttackButton"), ReturnButton = UIName("ReturnButton"),
                   HealButton = UIName("HealButton"), BuffButton = UIName("BuffButton"), NextMode = UIName("NextMode"),
                   PreviousMode = UIName("PreviousMode");
// The orders that go to all pets together; they are hidden while the panel has nothing to show.
constexpr uint32_t Commands[] = {AttackButton, ReturnButton, HealButton, BuffButton};
constexpr uint32_t WithoutPets = UIName("nopets"), PetId = UIName("petid"), PetName = UIName("Name"),
                   PetIcon = UIName("Icon"), Mode = UIName("Mode"), Safe = UIName("safe"), Unsafe = UIName("unsafe"),
                   Unselected = UIName("unselected");

// In the order in which the buttons go through them.
struct ModeRow {
    uint32_t mode, state;
};
constexpr std::array Modes = {
    ModeRow{32, UIName("Aggressive")},         ModeRow{4096, UIName("Opportunistic")},
    ModeRow{8192, UIName("Courageous")},       ModeRow{0x40000001, UIName("Protective")},
    ModeRow{0x40000003, UIName("Assisting")},  ModeRow{0x40000004, UIName("Defensive")},
    ModeRow{0x40000002, UIName("Supporting")}, ModeRow{0x40000006, UIName("Cooperative")},
    ModeRow{0x40000005, UIName("Idle")},
};
constexpr uint32_t OtherMode = UIName("Unique");

// "Rex (dog)" is only "Rex " here.
wpstring WithoutRemark(const wpstring& name) {
    std::u16string text(name.AsView());
    // The search starts at 1, so a name that is nothing but a remark, such as "(dog)", is kept
    // whole instead of becoming empty.
    const size_t begin = text.find(u'(', 1);
    const size_t end = begin == std::u16string::npos ? begin : text.find(u')', begin);
    if (end == std::u16string::npos) return name;
    const std::u16string remark = text.substr(begin, end + 1 - begin);
    // The same remark is removed wherever it comes again, but a different one stays: "Rex (dog)
    // (dog)" loses both, "Rex (dog) (old)" keeps "(old)".
    for (size_t at = begin; at != std::u16string::npos; at = text.find(remark, at))
        text.erase(at, remark.size());
    return wpstring(text);
}

UIText* NameIn(const UIElement* row) {
    UIElement* const name = row ? row->FindDescendantById(PetName) : nullptr;
    return name ? name->AsText() : nullptr;
}

}  // namespace

PetPanel::PetPanel(UIController& parent) : UIPanelController(parent), field(FindElement(layout::Popups, PetField)) {
    UIElement* const found = field ? field->NeedDescendant(PetList) : nullptr;
    list = found ? found->AsListBox() : nullptr;
    // Nothing is listened to without the list, so the event handlers use field and list unchecked.
    if (!list) return;
    ListenToPlayer(game_event::PetAdded, game_event::PetRemoved, game_event::PetNamed, game_event::PetModeChanged,
                   game_event::PetEndangered, game_event::SelectionChanged, game_event::OptionsChanged);
    ListenToElement(PetField, ui_message::LocationChanged);
    ListenToElement(PetField, ui_message::SetShowState);
    for (const uint32_t button : {NextMode, PreviousMode, AttackButton, ReturnButton, HealButton, BuffButton})
        ListenToElement(button, ui_message::MouseReleaseOn);
    // The rows carry the id of their template, so this one registration covers them all.
    ListenToElement(PetRowTemplate, ui_message::MousePress);
    ListenToMessage(ui_notice::Frame);
    ShowOrHide();
}

PetPanel::~PetPanel() {
    // Listening ends first, so that messages from the field being destroyed no longer arrive here.
    StopListeningToElements();
    GameEventRegistry::Tell(game_event::LayoutChanged);
    DestroyElement(field);
}

void PetPanel::SetActive(bool on) {
    // The same two conditions as in ShowOrHide, so a call from outside cannot open an empty panel.
    UIPanelController::SetActive(on && !pets.empty() && weenie_call::ShowsPets(PlayerWeenie()));
    if (field) field->SetVisible(IsShown());
}

void PetPanel::ShowOrHide() {
    const bool isShown = !pets.empty() && weenie_call::ShowsPets(PlayerWeenie());
    field->SetState(isShown ? ui_state::Stateless : WithoutPets);
    constexpr int32_t RowHeight = 20, Around = 110;
    // Three pets make 20 * 3 + 110 = 170.
    const int32_t height = RowHeight * static_cast<int32_t>(pets.size()) + Around;
    if (field->GetHeight() != height) field->SetSize(field->GetWidth(), height);
    for (const uint32_t button : Commands) {
        if (UIElement* const element = field->FindDescendantById(button)) element->SetVisible(isShown);
    }
    SetActive(isShown);
}

// --- who follows him ------------------------------------------------------------------------------------------------

PetPanel::Pet* PetPanel::Find(InstanceID id) {
    // The pointer leads into the vector and is good only until a pet is added or removed.
    const auto found = std::ranges::find(pets, id, &Pet::id);
    return found == pets.end() ? nullptr : &*found;
}

// In whose row the element is.
PetPanel::Pet* PetPanel::PetOf(UIElement* element) {
    // Climbs from a button or text to the row around it, which carries the id of the pet. Outside
    // a row the climb ends at null.
    while (element && element->GetId() != PetRowTemplate)
        element = element->GetParent();
    return element ? Find(InstanceID{element->GetInt64Property(PetId)}) : nullptr;
}

// An older row for the same id is removed first, so an id occurs at most once in pets. Mode and
// wanted start out equal, which means that no request is waiting.
void PetPanel::OnPetAdded(WeenieObject& player, InstanceID id, const StringInfo& name, uint32_t icon, uint32_t mode) {
    if (id == InstanceID::Null) return;
    (void)Remove(id);
    UIElement* const row = CreateElementFromLayout(layout::Popups, PetRowTemplate);
    if (!row) return;
    row->SetInt64Property(PetId, static_cast<uint64_t>(id));
    // A row that the list refuses has no other owner and is destroyed here.
    if (!list->AddItem(row)) return UIManager::Get()->DestroyElement(row);
    pets.push_back({.id = id, .name = {}, .mode = mode, .wanted = mode, .row = row});
    ShowMode(pets.back(), mode);
    // The pet must already be in pets, because the name is set by way of Find.
    OnPetNamed(player, id, name);
    UIElement* const picture = row->FindDescendantById(PetIcon);
    if (picture && icon) picture->SetImage(icon, image_mode::Blend);
    row->SetState(id == weenie_call::Selected(&player) ? SelectedState : Unselected);
    ShowOrHide();
}

void PetPanel::OnPetRemoved(WeenieObject&, InstanceID id) {
    if (Remove(id)) ShowOrHide();
}

// It is forgotten first: its name may be just being written.
bool PetPanel::Remove(InstanceID id) {
    const Pet* const pet = Find(id);
    if (!pet) return false;
    // Copied out, because the erase ends the Pet behind the pointer. If deleting the row then
    // deactivates its name, EndNaming finds no pet and sends nothing.
    UIElement* const row = pet->row;
    pets.erase(pets.begin() + (pet - pets.data()));
    list->DeleteItem(row);
    return true;
}

void PetPanel::OnPetNamed(WeenieObject&, InstanceID id, const StringInfo& name) {
    Pet* const pet = Find(id);
    if (!pet) return;
    // EndNaming compares what was typed with this shortened name.
    pet->name = WithoutRemark(name.ToString());
    ShowName(*pet);
}

void PetPanel::ShowName(const Pet& pet) {
    if (UIText* const name = NameIn(pet.row)) name->SetText(LiteralText(pet.name));
}

void PetPanel::OnPetEndangered(WeenieObject&, InstanceID id) {
    Pet* const pet = Find(id);
    if (!pet) return;
    pet->attackedAt = GameClock::GameTime();
    if (UIText* const name = NameIn(pet->row)) name->SetState(Unsafe);
}

// --- how they behave ------------------------------------------------------------------------------------------------

// Until the game knows what he has chosen, it does not choose for him.
void PetPanel::OnPetModeChanged(WeenieObject&, InstanceID id, uint32_t mode) {
    Pet* const pet = Find(id);
    if (!pet) return;
    // Worked out before mode is overwritten. With mode 32 and wanted 4096, a report of 32 changes
    // nothing on screen, and the request for 4096 goes on.
    const bool isAsked = pet->mode != pet->wanted;
    pet->mode = mode;
    if (!isAsked) ShowMode(*pet, mode);
}

void PetPanel::ShowMode(Pet& pet, uint32_t mode) {
    // Showing a mode also makes it the wanted one, so a mode that differs from the pet's own
    // becomes a request at the next tick.
    pet.wanted = mode;
    const auto* const row = std::ranges::find(Modes, mode, &ModeRow::mode);
    UIElement* const sign = pet.row->FindDescendantById(Mode);
    if (sign) sign->SetState(row == Modes.end() ? OtherMode : row->state);
}

void PetPanel::ChooseNextMode(Pet& pet, int step) {
    constexpr auto Count = static_cast<int>(Modes.size());
    // Counts on from the chosen mode, not the confirmed one, so quick clicks each go a step
    // further.
    const auto* const row = std::ranges::find(Modes, pet.wanted, &ModeRow::mode);
    // A mode outside the table starts just before the first row or just after the last, so
    // forwards gives row 0 and backwards row 8.
    const int before = row != Modes.end() ? static_cast<int>(row - Modes.begin()) : step > 0 ? -1 : Count;
    // Count is added to keep the remainder from going negative: back from row 0 gives (0 - 1 + 9)
    // % 9 = 8.
    ShowMode(pet, Modes[static_cast<size_t>((before + step + Count) % Count)].mode);
}

void PetPanel::OnMessage(uint32_t, uintptr_t) {
    constexpr double Pause = 5;  // seconds
    const double now = GameClock::GameTime();
    // While hidden, lastTick stands still, so the first frame after a long absence does the work
    // at once.
    if (!IsShown() || now - lastTick <= Pause) return;
    lastTick = now;
    for (size_t i = 0; i < pets.size(); i++) {  // the answer may come at once
        // A copy, because the call below may change pets before it returns; the loop reads the
        // size anew for the same reason.
        const Pet pet = pets[i];
        // Ticks are a little over five seconds apart, so the warning goes between five and about
        // ten seconds after the last attack while the panel is shown.
        if (pet.attackedAt != 0 && now - pet.attackedAt > Pause) {
            pets[i].attackedAt = 0;
            if (UIText* const name = NameIn(pet.row)) name->SetState(Safe);
        }
        if (pet.mode != pet.wanted) weenie_call::SetPetMode(PlayerWeenie(), pet.id, pet.wanted);
    }
}

// --- what he does ---------------------------------------------------------------------------------------------------

void PetPanel::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    // Listening goes by id, so elements with these ids outside this panel are turned away here.
    if (!sender || sender->GetTopAncestor() != field) return;
    switch (elementId) {
        case uint32_t{PetField}:
            if (message == ui_message::SetShowState) {
                // Something else may show the field; without pets it is closed again.
                if (data && pets.empty()) SetActive(false);
            } else
                GameEventRegistry::Tell(game_event::LayoutChanged);
            return;
        case uint32_t{PetRowTemplate}: return Press(sender, data);
        case NextMode:
        case PreviousMode:
            if (Pet* const pet = PetOf(sender)) ChooseNextMode(*pet, elementId == NextMode ? 1 : -1);
            return;
        case PetName:
            if (message == Deactivated && sender->AsText()) return EndNaming(*sender->AsText());
            // The return key does not send the name itself. It takes the focus away, and EndNaming
            // does the rest on Deactivated.
            if (data == u'\r' || data == u'\n') sender->Deactivate();
            return;
        default: return Command(elementId);
    }
}

void PetPanel::Command(uint32_t button) const {
    const WeenieObject* const player = PlayerWeenie();
    switch (button) {
        case AttackButton: weenie_call::LetPetsAttack(player, weenie_call::Selected(player)); return;
        case ReturnButton: weenie_call::CallPetsBack(player); return;
        case HealButton: weenie_call::LetPetsHeal(player); return;
        case BuffButton: weenie_call::LetPetsStrengthen(player); return;
        default: return;
    }
}

void PetPanel::Press(UIElement* row, uintptr_t action) {
    const Pet* const pet = PetOf(row);
    if (!pet || ui_action::IsWheel(action)) return;
    const InstanceID id = pet->id;
    weenie_call::Select(PlayerWeenie(), id);
    // Selecting may have changed pets, so the old pointer is not used again.
    const Pet* const still = Find(id);
    // Naming begins only after the selection, whose handler may stop the naming of another pet and
    // with it the listening that both share.
    if (still && action == action::CLICK_RIGHT) BeginNaming(*still);
}

void PetPanel::OnSelectionChanged(WeenieObject&, InstanceID object) {
    if (const Pet* const before = Find(selected)) {
        // The old row is cleared before the new one is marked, so a pet that is selected twice in
        // a row ends up marked.
        before->row->SetState(Unselected);
        // Selecting the same pet again does not break off its naming.
        if (object != selected) StopNaming(*before);
    }
    const Pet* const now = Find(object);
    if (now) now->row->SetState(SelectedState);
    // Only pets are remembered; any other object counts as none.
    selected = now ? object : InstanceID::Null;
}

void PetPanel::BeginNaming(const Pet& pet) {
    UIText* const name = NameIn(pet.row);
    if (!name) return;
    name->SetBoolProperty(Editable, true);
    // EndNaming is given only the text, so the text itself carries the id.
    name->SetInt64Property(PetId, static_cast<uint64_t>(pet.id));
    ListenToElement(PetName, Deactivated);
    ListenToElement(PetName, CharacterInput);
    name->Activate();
    name->SelectAll();
}

// The old name stays until the game says that it has another one.
void PetPanel::EndNaming(UIText& entry) {
    const Pet* const pet = Find(InstanceID{entry.GetInt64Property(PetId)});
    if (!pet) return;
    const InstanceID id = pet->id;
    const wpstring typed = entry.GetText();
    const bool isNew = typed.CompareCase(pet->name, false) != 0;
    // The typed text and the comparison are taken before this, because it puts the old name back
    // into the row.
    StopNaming(*pet);
    if (isNew) weenie_call::RenamePet(PlayerWeenie(), id, typed);
}

void PetPanel::StopNaming(const Pet& pet) {
    UIText* const name = NameIn(pet.row);
    // Editable marks that naming is under way, so a call without it changes nothing.
    if (!name || !name->GetProperty(Editable)) return;
    // Listening stops before Deactivate; otherwise Deactivated would lead to EndNaming and send a
    // name that was broken off.
    StopListeningToElement(PetName, Deactivated);
    StopListeningToElement(PetName, CharacterInput);
    name->Deactivate();
    name->SetBoolProperty(Editable, false);
    ShowName(pet);
}
