/*
 * Takes a name for the new character, asks the server to make him and shows what came of it.
 * Create checks the character and sends him off; OnCharacterAdded takes the answer and either goes
 * on through OnMade or shows an error and lets the player try again. isAsked keeps input out
 * during the wait, while isAnswerAwaited decides whether an answer is heeded. The name lives in
 * the character given by the caller, who has to keep him alive longer than the panel.
 */
#include "client/gameui/shell/NameConfirmationPanel.h"

#include <algorithm>

#include "client/events/GameEventRegistry.h"
#include "client/gameui/shell/ShellNames.h"
#include "client/net/GlueMessages.h"
#include "client/qualities/records/CharacterTexts.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/elements/UIText.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName NamingField("GenerationConfirmationField"), Name("NameEntry"),
    Message("GenerationConfirmationErrorMsg");
constexpr uint32_t Buttons = UIName("ButtonField"), ForPlayers = UIName("nonadminclient"),
                   Highlighted = UIName("highlighted"), NamingCreateButton = UIName("CreateButton"),
                   NamingEnterButton = UIName("EnterButton"), AdminButton = UIName("AdminButton"),
                   CancelButton = UIName("CancelButton"), NameTyped = UIName("character_input");
constexpr uintptr_t ReturnKey = 13;

constexpr uint32_t NamingDone = 1, NamingPending = 2, Refused = 5;
constexpr const char* Unknown = "ID_Character_Err_Unknown";

struct Answer {
    uint32_t code;
    const char* token;
};
// Done and Refused have no entry here: the first leads to another screen, the second is looked up
// in Reasons.
constexpr Answer Answers[] = {
    {NamingPending, "ID_Character_Err_Pending"}, {3, "ID_Character_Err_NameInUse"}, {4, "ID_Character_Err_NameBanned"},
    {6, "ID_Character_Err_DatabaseDown"},        {7, "ID_Character_Err_AdminPriv"}, {8, "ID_Character_Err_NoMoreSlots"},
};
// Of a refusal: why.
constexpr Answer Reasons[] = {
    {0, "ID_Character_Err_Corrupt"},
    {200, "ID_Character_Err_NameBanned"},
    {51017, "ID_Character_Err_Vask_Generic_Error"},
    {51018, "ID_Character_Err_NameInUse"},
    {51019, "ID_Character_Err_NameBanned"},
};

template <size_t Count>
const char* TokenOf(const Answer (&answers)[Count], uint32_t code, const char* otherwise) {
    const auto* const found = std::ranges::find(answers, code, &Answer::code);
    return found == std::end(answers) ? otherwise : found->token;
}

}  // namespace

NameConfirmationPanel::NameConfirmationPanel(UIController& parent, CharacterGen& newcomers, gmCharGenResult& newcomer)
    : UIPanelController(parent), rules(newcomers), character(newcomer) {
    field = FindElement(layout::NameCharacter, NamingField);
    // Without the field nothing is listened to; the methods below test field and name before they
    // use them.
    if (!field) return;
    if (UIElement* const buttons = field->FindDescendantById(Buttons)) buttons->SetState(ForPlayers);
    UIElement* const entry = field->NeedDescendant(Name);
    name = entry ? entry->AsText() : nullptr;
    if (name) {
        name->SetCharacterFilter([](char16_t character) { return NameCharacters::OfPlayer().IsTyped(character); });
        name->SetText(LiteralText(character.name));
        name->Activate();
    }
    for (const uint32_t button : {NamingCreateButton, NamingEnterButton, AdminButton})
        ListenToElement(button, MouseReleaseOn);
    ListenToElement(Name, NameTyped);
    GameEventRegistry::Listen(*this, game_event::CharacterAdded);
}

// Whoever goes back to his looks keeps the name.
NameConfirmationPanel::~NameConfirmationPanel() {
    if (name) character.name = name->GetText();
    UIElement* own = field;
    if (own) DestroyElement(own);
}

void NameConfirmationPanel::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t, uintptr_t data) {
    if (elementId == AdminButton) {
        character.scratch.value = sender->GetProperty(Highlighted);
    } else if (isAsked) {
        return;
    } else if (elementId == Name && data != ReturnKey) {
        // The filter keeps a forbidden letter out of the entry, so the player is told why it does
        // not appear. Codes below the space, such as 8 for backspace, just clear the message.
        const bool isLost = data >= u' ' && !NameCharacters::OfPlayer().IsTyped(static_cast<char16_t>(data));
        Say(isLost ? InterfaceText("ID_Character_Err_Letter") : LiteralText({}));
    } else {
        // Return in the entry arrives here as well and counts as the wish to enter the world at
        // once, like the enter button.
        Create(elementId != NamingCreateButton);
    }
}

const char* NameConfirmationPanel::FindFault() const {
    const uint32_t race = character.race, sex = character.sex;
    const auto& rights = GetScreenContext()->GetCharacterSet().raceRights;
    if (character.name.IsEmpty()) return "ID_Character_Err_NoName";
    if (!race) return "ID_Character_Err_NoRace";
    // Each of these race bits needs a right of its own: 0x10 asks for rights[0], 0x8 for
    // rights[1].
    if (race & 0x10 && !rights[0]) return "ID_Character_Err_DoesNotHaveVeyrandExpansion";
    if (race & 0x8 && !rights[1]) return "ID_Character_Err_CanNotMakeSkarns";
    return sex ? nullptr : "ID_Character_Err_NoGender";
}

void NameConfirmationPanel::Create(bool wantsToEnter) {
    character.name = name ? name->GetText() : wpstring();
    character.CheckText(rules);
    if (const char* const fault = FindFault()) {
        Say(InterfaceText(fault));
        return SetBusy(false);
    }
    // If it cannot be sent, no flag is set, so he can press again at once.
    if (!SendCreateCharacter(GetScreenContext()->GetAccount(), character, false)) return Say(InterfaceText(Unknown));
    entersThen = wantsToEnter;
    isAnswerAwaited = true;
    Say(InterfaceText("ID_Wait_PleaseWait"));
    SetBusy(true);
}

void NameConfirmationPanel::SetBusy(bool on) {
    // Ghosted buttons do not stop Return in the entry; isAsked does that in OnElementMessage.
    isAsked = on;
    for (const uint32_t button : {NamingCreateButton, NamingEnterButton, CancelButton, AdminButton}) {
        UIElement* const found = field ? field->FindDescendantById(button) : nullptr;
        if (found) found->SetBoolProperty(ui_property::Ghosted, on);
    }
    if (!on && name) name->Activate();
}

void NameConfirmationPanel::OnCharacterAdded(uint32_t result, const CharacterEntry& made, uint32_t detail) {
    if (!isAnswerAwaited) return;
    // Pending frees the buttons below, but keeps this set, so that the final answer is still
    // taken.
    isAnswerAwaited = result == NamingPending;  // another one follows
    if (result == NamingDone) return OnMade(made);
    // Result 5 is explained by detail: 5 with 51018 gives the same text as result 3. Other results
    // are looked up on their own, and one without an entry, say 9, gives Unknown.
    StringInfo why = InterfaceText(result == Refused ? TokenOf(Reasons, detail, "ID_Character_Err_Weenie_Generic_Error")
                                                     : TokenOf(Answers, result, Unknown));
    PString reason;
    reason.Format("%u", detail);
    why.SetVariableUInt(StringHash("response"), result);
    why.SetVariableLiteral(StringHash("weenieError"), reason.ToWide());
    Say(why);
    SetBusy(false);
}

void NameConfirmationPanel::OnMade(const CharacterEntry& made) {
    GetScreenContext()->Select(made.id);
    // On both ways out the buttons stay ghosted, so that nothing is pressed while the screens
    // change.
    if (!entersThen) return GetScreenManager()->RequestScreen(screen_name::Characters);
    if (SendEnterWorld(made.id, GetScreenContext()->GetAccount()))
        return GetScreenManager()->RequestScreen(screen_name::Play);
    Say(InterfaceText(Unknown));
    SetBusy(false);
}

void NameConfirmationPanel::Say(const StringInfo& text) {
    if (UIElement* const paper = field ? field->FindDescendantById(Message) : nullptr) paper->SetText(text);
}
