/*
 * Shows the account's characters as a list with a ring of figures, and lets the player enter,
 * make, delete or restore one. OnContextChanged builds both anew from the character set in the
 * screen context and keeps row n of the list for place n of the ring. The list's selection
 * governs: OnSelection turns the ring and sets the buttons by it. isBusy locks the screen while a
 * question is open, a request awaits the server or another screen is due, and OnContextChanged
 * lifts it. Presses on figures are answered over several frames through PickCharacter.
 */
#include "client/gameui/shell/CharacterSelectionScreen.h"

#include <algorithm>
#include <utility>

#include "client/events/GameEventRegistry.h"
#include "client/gameui/shell/ShellNames.h"
#include "client/net/GlueMessages.h"
#include "client/scene/WorldView.h"
#include "client/services/IProgram.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/elements/UIListBox.h"
#include "client/ui/elements/UIText.h"
#include "client/ui/elements/UIViewport.h"
#include "core/ids/Actions.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName Background("BackgroundField"), EnterField("EnterButtonField"), Logo("VantorViewport"),
    CharacterViewport("Viewport"), CharacterList("CharacterListBox"), CharacterErrorText("ErrorMsg"),
    DeleteRestore("DeleteRestoreField"), Row("list_box_item"), DeletedRow("deleted_list_box_item");
constexpr uint32_t EnterButton = UIName("EnterButton"), CreateButton = UIName("CreateButton"),
                   DeleteButton = UIName("DeleteButton"), RestoreButton = UIName("RestoreButton"),
                   OptionsButton = UIName("OptionsButton"), CreditsButton = UIName("CreditsButton"),
                   QuitButton = UIName("QuitButton");
constexpr uint32_t DownloadDone = UIName("download_done"), ClickSelect = UIName("click_select"),
                   CharacterMusic = UIName("music"), Pedestal = UIName("armdid"), Nobody = UIName("nologininfo"),
                   CharacterId = UIName("character_id"), DeleteState = UIName("delete"),
                   RestoreState = UIName("restore");

constexpr uint32_t Done = 1;
constexpr uint32_t AnyNumberOfPlaces = 20, MostPlaces = 50;

struct ResultText {
    uint32_t result;
    const char* token;
};
constexpr ResultText ResultTexts[] = {
    {Done, "ID_Character_Err_OK"},       {2, "ID_Character_Err_Pending"},      {3, "ID_Character_Err_NameInUse"},
    {5, "ID_Character_Err_Corrupt"},     {6, "ID_Character_Err_DatabaseDown"}, {7, "ID_Character_Err_AdminPriv"},
    {8, "ID_Character_Err_NoMoreSlots"},
};

// As the server wants it in a message.
struct PackedName final : PackObj {
    explicit PackedName(const wpstring& text) : name(text) {}
    bool Serialize(PackCursor& cursor) override { return PackField(cursor, name); }

    wpstring name;
};

}  // namespace

// The constructor listens for MouseReleaseOn from exactly these names, and OnElementMessage looks
// the handler up here without a check for the end. Listening for that message from a name missing
// here would break the lookup.
const CharacterSelectionScreen::Button CharacterSelectionScreen::Buttons[] = {
    {EnterButton, &CharacterSelectionScreen::Enter},         {CreateButton, &CharacterSelectionScreen::Create},
    {DeleteButton, &CharacterSelectionScreen::Delete},       {RestoreButton, &CharacterSelectionScreen::Restore},
    {OptionsButton, &CharacterSelectionScreen::OpenOptions}, {CreditsButton, &CharacterSelectionScreen::OpenCredits},
    {QuitButton, &CharacterSelectionScreen::Quit},
};

CharacterSelectionScreen::CharacterSelectionScreen(UIScreenManager& screens, IProgram& ofProgram)
    : UIScreen(screens), program(ofProgram) {
    UIElement* const background = FindElement(layout::Characters, Background);
    (void)FindElement(layout::Characters, EnterField);
    (void)FindElement(layout::Characters, Logo);
    viewport = dynamic_cast<UIViewport*>(FindElement(layout::Characters, CharacterViewport));
    UIElement* const listed = background ? background->NeedDescendant(CharacterList) : nullptr;
    list = listed ? listed->AsListBox() : nullptr;
    // The ring exists only where the viewport and its scene were found, so code that has checked
    // ring uses viewport without asking again.
    if (UIScene* const scene = viewport ? UIManager::Get()->Scenes().SceneFor(viewport->GetSceneId()) : nullptr)
        ring.emplace(*scene);

    GameEventRegistry::Listen(*this, game_event::PopupAnswered, game_event::CharacterAdded,
                              game_event::CharacterDeleted);
    for (const Button& each : Buttons)
        ListenToElement(each.name, MouseReleaseOn);
    for (const uint32_t each : {uint32_t{CharacterViewport}, uint32_t{Row}, uint32_t{DeletedRow}})
        ListenToElement(each, ui_message::MousePressTop);
    for (const uint32_t each : {uint32_t{Row}, uint32_t{DeletedRow}})
        ListenToElement(each, DownloadDone);
    ListenToElement(CharacterList, ui_list::NewSelection);
    ListenToMessage(ui_notice::Frame);
    ListenToMessage(ui_notice::ActionPressed);

    GetScreenContext()->newcomers.clear();  // the next one begins anew
    // Busy first: without a character set or a list OnContextChanged returns early, and the
    // buttons stay locked until it runs with both.
    SetBusy(true);
    OnContextChanged();
    ShowFigures();
    const DataID music = background ? background->GetDataIdProperty(CharacterMusic) : 0;
    if (music) GetScreenContext()->PlayMusic(music);
}

// The figures go before the scene that they stand in.
CharacterSelectionScreen::~CharacterSelectionScreen() {
    ring.reset();
    if (viewport) viewport->UnloadScene();
}

// --- elements -------------------------------------------------------------------------------------------------------

UIElement* CharacterSelectionScreen::Find(uint32_t name) const {
    for (UIElement* const root : GetElements()) {
        if (root->GetId() == name) return root;
        if (UIElement* const found = root->FindDescendantById(name)) return found;
    }
    return nullptr;
}

void CharacterSelectionScreen::Ghost(uint32_t button, bool on) {
    if (UIElement* const found = Find(button)) found->SetBoolProperty(ui_property::Ghosted, on);
}

void CharacterSelectionScreen::SetBusy(bool on) {
    isBusy = on;
    // These four are ghosted here but not freed, since whether they may be used depends on the
    // selection and on free places. OnContextChanged and OnSelection free them once isBusy is off.
    if (on) {
        for (const uint32_t each : {CreateButton, EnterButton, DeleteButton, RestoreButton})
            Ghost(each, true);
    }
    Ghost(OptionsButton, on);
    Ghost(CreditsButton, on);
    if (viewport) viewport->SetBoolProperty(ClickSelect, !on);
}

wpstring CharacterSelectionScreen::InterfaceWords(const char* token) {
    return InterfaceText(token).ToString();
}

void CharacterSelectionScreen::Say(const wpstring& text) {
    if (UIElement* const paper = Find(CharacterErrorText)) paper->SetText(LiteralText(text));
}

void CharacterSelectionScreen::SayResult(uint32_t result) {
    const auto known = std::ranges::find(ResultTexts, result, &ResultText::result);
    StringInfo text = InterfaceText(known == std::end(ResultTexts) ? "ID_Character_Err_Unknown" : known->token);
    text.SetVariableUInt(StringHash("response"), result);
    Say(text.ToString());
}

// --- the list -------------------------------------------------------------------------------------------------------

void CharacterSelectionScreen::OnContextChanged() {
    ScreenContext& context = *GetScreenContext();
    if (!context.HasCharacterSet() || !list) return;
    const CharacterSet& set = context.GetCharacterSet();
    // Read before Flush takes the rows away, as the id is kept in the row.
    const InstanceID before = GetSelectedId();
    Say(brought);  // whoever leaves the world gets a new list, too
    // The character asked about is gone, so the question goes, too. The exchange sets question to
    // 0 before DismissPopup runs, so OnPopupAnswered would ignore an answer that came of it.
    if (question && set.FindEntry(toDelete) < 0) GetScreenManager()->Popups().DismissPopup(std::exchange(question, 0));
    SetBusy(question != 0);

    const auto count = static_cast<uint32_t>(set.entries.size());
    // A negative limit gives 20 places, 60 is cut to 50, and 8 stays 8. If the account already has
    // 10 characters at a limit of 8, the ring gets 10 places.
    const uint32_t limit =
        set.slotLimit < 0 ? AnyNumberOfPlaces : std::min(static_cast<uint32_t>(set.slotLimit), MostPlaces);
    if (ring) ring->Build(std::max(limit, count), viewport->GetDataIdProperty(Pedestal));
    list->Flush();
    for (const CharacterEntry& each : set.entries) {
        // Entries without an id get no row and no figure, though count includes them.
        if (each.id != InstanceID::Null) AddRow(each);
    }
    list->EndBatch();
    // Once the limit is reached, max(limit, count) is count, so the comparison comes to count >=
    // limit: 5 of 8 leaves the button free, 8 of 8 and 10 of 8 ghost it. SetBusy does not free
    // this button, so it has to happen here.
    Ghost(CreateButton,
          isBusy || count >= std::max(limit, count) || !GetScreenManager()->HasScreen(screen_name::MakeCharacter));

    // Whom another screen chose, or who was chosen before.
    auto index = static_cast<int32_t>(std::exchange(context.selectedCharacter, 0));
    // An index of 0 means the first row as well as no choice made, and only then is the former id
    // searched for. Finding it at row 3 sets index to 3 and ends the loop; finding it nowhere
    // leaves the first row. An index beyond the list falls back to 0, too.
    for (int32_t i = 0; index == 0 && i < list->Count(); i++) {
        if (list->GetItem(i)->GetInt64Property(CharacterId) == static_cast<uint64_t>(before)) index = i;
    }
    list->SelectIndex(index < list->Count() ? index : 0, false);
    // Called outright, so that the buttons and the ring fit the new rows even if the selected
    // index is the same as before or the list is empty.
    OnSelection();
    if (ring) ring->TurnTo(list->GetSelectedIndex(), true);
}

void CharacterSelectionScreen::AddRow(const CharacterEntry& character) {
    UIElement* const row = CreateElementFromLayout(layout::Characters, character.waitsForDeletion ? DeletedRow : Row);
    if (!row) return;
    row->SetInt64Property(CharacterId, static_cast<uint64_t>(character.id));
    row->SetText(LiteralText(character.name.IsEmpty() ? wpstring(u"GARBAGE!") : character.name));
    // list->Count() is the number of the row about to be added, so this must come before
    // AddItemNoLayout. Skipped entries thus leave no gap, and PickCharacter can take the number of
    // a place for that of a row.
    if (ring) ring->Put(static_cast<uint32_t>(list->Count()), character.visual, viewport->GetDataIdProperty(Nobody));
    (void)list->AddItemNoLayout(row);
}

InstanceID CharacterSelectionScreen::GetSelectedId() const {
    const UIElement* const row = list ? list->GetSelectedItem() : nullptr;
    return row ? InstanceID{row->GetInt64Property(CharacterId)} : InstanceID::Null;
}

// The pointer goes into the context's set and must not be kept beyond a change of it. Null comes
// back when nothing is selected and also when the set no longer has the selected id.
const CharacterEntry* CharacterSelectionScreen::GetSelected() const {
    const CharacterSet& set = GetScreenContext()->GetCharacterSet();
    const InstanceID id = GetSelectedId();
    const int32_t index = id == InstanceID::Null ? -1 : set.FindEntry(id);
    return index < 0 ? nullptr : &set.entries[static_cast<size_t>(index)];
}

void CharacterSelectionScreen::OnSelection() {
    if (ring) ring->TurnTo(list->GetSelectedIndex(), false);
    const CharacterEntry* const selected = GetSelected();
    const bool isWaiting = selected && selected->waitsForDeletion;
    if (UIElement* const field = Find(DeleteRestore)) field->SetState(isWaiting ? RestoreState : DeleteState);
    Ghost(EnterButton, isBusy || !selected || isWaiting);
    Ghost(DeleteButton, isBusy || !selected || isWaiting);
    Ghost(RestoreButton, isBusy || !isWaiting);
}

// --- what the player does -------------------------------------------------------------------------------------------

void CharacterSelectionScreen::OnMessage(uint32_t message, uintptr_t data) {
    switch (message) {
        case ui_notice::ActionPressed:
            if (data == action::ACCEPT && !isBusy) Enter();
            break;
        default:
            ShowFigures();
            if (pressedButton) PickCharacter();
            if (ring) ring->Update();
            break;
    }
}

// They stand in the land, and not on the way there.
void CharacterSelectionScreen::ShowFigures() {
    const WorldView& world = GetScreenManager()->GetSceneView();
    const bool isThere = !world.HasScene() || !world.IsSceneEffectActive();
    if (viewport && viewport->IsVisible() != isThere) viewport->SetVisible(isThere);
}

UIScene* CharacterSelectionScreen::FindScene() const {
    return viewport ? UIManager::Get()->Scenes().SceneFor(viewport->GetSceneId()) : nullptr;
}

void CharacterSelectionScreen::LookUnderMouse() const {
    const platform::Point mouse = UIManager::Get()->GetCursorPlace();
    if (UIScene* const scene = FindScene()) scene->RequestPick({mouse.x, mouse.y, mouse.x + 1, mouse.y + 1}, 1);
}

// A picture later it is known who stands there. A button that is held goes on until it meets somebody.
void CharacterSelectionScreen::PickCharacter() {
    const UIScene* const scene = FindScene();
    // pressedButton stays set through these returns, so the press is taken up again in a later
    // frame.
    if (!scene || !ring || !list || isBusy || scene->IsPicking()) return;
    const int32_t picked = ring->FindPicked();
    const bool hasMet = picked >= 0 && picked < list->Count();
    // A place beyond the rows is empty and counts as nobody. While the button is held a new look
    // is asked for, so a figure that the mouse is drawn onto is taken, too; after the release the
    // press is spent, whether it met somebody or not.
    if (!hasMet && UIManager::Get()->IsButtonHeld(pressedButton)) return LookUnderMouse();
    const bool enters = std::exchange(pressedButton, 0) == action::DOUBLE_CLICK_LEFT;
    if (!hasMet) return;
    list->SelectIndex(picked, true);
    if (!enters) return;
    ring->TurnTo(picked, true);
    Enter();
}

void CharacterSelectionScreen::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message,
                                                uintptr_t data) {
    if (message == MouseReleaseOn) {
        // Until a button is pressed, OnContextChanged shows this text again whenever it rebuilds
        // the list.
        brought.Clear();
        const auto pressed = std::ranges::find(Buttons, elementId, &Button::name);
        return (this->*pressed->press)();
    }
    if (message == ui_list::NewSelection) return OnSelection();
    if (message == DownloadDone) {
        if (UIText* const name = sender->AsText()) name->TruncateToFit(InterfaceText("ID_Ellipsis"));
        return;
    }
    // A press of the mouse.
    if (elementId == CharacterViewport) {
        if (isBusy || (data != action::CLICK_LEFT && data != action::DOUBLE_CLICK_LEFT)) return;
        pressedButton = static_cast<uint32_t>(data);
        // Asked for at once, so that PickCharacter, which waits while a pick is under way, reads
        // the answer to this press and not to an earlier look.
        LookUnderMouse();
    } else if (data == action::DOUBLE_CLICK_LEFT && list && !isBusy) {
        list->SelectItem(sender, true);
        if (ring) ring->TurnTo(list->GetSelectedIndex(), true);
    }
}

// The accept key leads here without regard to whether EnterButton is ghosted, so the character's
// state is checked again, each case with its own words. If the message cannot be sent, the player
// stays on this screen and is told so.
void CharacterSelectionScreen::Enter() {
    const CharacterEntry* const character = GetSelected();
    if (!character) return Say("ID_Character_Err_NoChacter");
    if (character->id == InstanceID::Null) return Say("ID_Character_Err_InvalidID");
    if (character->name.IsEmpty()) return Say("ID_Character_Err_NoName");
    if (character->waitsForDeletion) return Say("ID_Character_Err_EnterWDel");
    if (!SendEnterWorld(character->id, GetScreenContext()->GetAccount())) return Say("ID_Character_Err_Unknown");
    Leave(screen_name::Play);
}

void CharacterSelectionScreen::Leave(UIName screen) {
    GetScreenContext()->Select(GetSelectedId());  // who comes back finds the same one chosen
    SetBusy(true);
    GetScreenManager()->Popups().ShowPopup(*this, InterfaceText("ID_Wait_PleaseWait"), PopupKind::Wait);
    GetScreenManager()->RequestScreen(screen);
}

void CharacterSelectionScreen::Create() {
    Leave(screen_name::MakeCharacter);
}

void CharacterSelectionScreen::OpenOptions() {
    Leave(screen_name::Keyboard);
}

void CharacterSelectionScreen::OpenCredits() {
    Leave(screen_name::Credits);
}

void CharacterSelectionScreen::Quit() {
    program.Quit();
}

void CharacterSelectionScreen::Delete() {
    const CharacterEntry* const character = GetSelected();
    if (!character) return Say("ID_Character_Err_NoChacter");
    StringInfo text = InterfaceText("ID_CharSelect_DeleteConfirm");
    text.SetVariableLiteral(StringHash("name"), character->name);
    // The id is kept instead of the pointer, since a new set may come while the question is open;
    // OnContextChanged then looks for this id.
    toDelete = character->id;
    SetBusy(true);
    question = GetScreenManager()->Popups().ShowPopup(*this, text, PopupKind::Confirmation);
}

void CharacterSelectionScreen::OnPopupAnswered(uint32_t popup, bool isYes) {
    if (popup != question || question == 0) return;
    // Cleared before OnContextChanged, which keeps the screen busy as long as question is not 0.
    // Once the request has gone out, the screen stays busy until an answer or a new list arrives.
    question = 0;
    const InstanceID character = std::exchange(toDelete, InstanceID::Null);
    if (isYes && SendDeleteCharacter(GetScreenContext()->GetAccount(), character)) return;  // the server answers
    // The words come after the rebuild, because OnContextChanged writes the brought text into the
    // same field and would replace them.
    OnContextChanged();
    if (isYes) Say("ID_Character_Err_Unknown");
}

void CharacterSelectionScreen::Restore() {
    const CharacterEntry* const character = GetSelected();
    if (!character) return Say("ID_Character_Err_NoChacter");
    PackedName name(character->name);
    if (!SendRestoreCharacter(character->id, name, GetScreenContext()->GetAccount()))
        return Say("ID_Character_Err_Unknown");
    // Busy only once the request is out; after a failed one no answer would come to free the
    // buttons.
    SetBusy(true);
}

// --- what the server answers ----------------------------------------------------------------------------------------

void CharacterSelectionScreen::OnCharacterAdded(uint32_t result, const CharacterEntry& character, uint32_t) {
    // The flag goes into the context's set first, since OnContextChanged chooses the row's layout
    // and the usable buttons by it.
    if (result == Done) GetScreenContext()->SetWaitsForDeletion(character.id, character.waitsForDeletion);
    OnContextChanged();
    SayResult(result);
}

// Then comes a new list. Without one, nothing has changed.
void CharacterSelectionScreen::OnCharacterDeleted(uint32_t result, uint32_t) {
    if (result == Done) return;
    OnContextChanged();
    SayResult(result);
}
