/*
 * Shows one member of an allegiance at a time, lets the player walk to others, and handles the
 * swearing and breaking of oaths. Request asks the server for a member; the answer arrives in
 * OnAllegianceChanged, and Show rebuilds the rows from it and records whom the player sees and how
 * they are related. UpdateButtons derives from these fields, the selection and the open questions
 * which oath button can be pressed. Questions are popups, whose ids stay in swearQuestion and
 * breakQuestion until they are answered or dismissed.
 */
#include "client/gameui/company/AllegiancePage.h"

#include <algorithm>

#include "client/events/GameEventRegistry.h"
#include "client/gameui/common/ShownName.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/SocialCalls.h"
#include "client/qualities/records/CharacterTexts.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIText.h"
#include "core/ids/Layouts.h"
#include "core/ids/PlayTexts.h"

namespace {

constexpr UIName SwearButton("SwearButton"), BreakButton("BreakButton"), HomeButton("HomeButton"), UpButton("UpButton"),
    DownButton("DownButton"), AllegianceTab("AllegianceTab"), MemberName("MemberNameText"),
    MemberMisc("MemberMiscText");
constexpr uint32_t SocialField = UIName("SocialField"), MemberId = UIName("iid");
constexpr uint32_t Pending = UIName("pending"), WithAllegiance = UIName("allegiance"),
                   WithoutAllegiance = UIName("noallegiance"), Self = UIName("self");
constexpr uint32_t DeclinedOath = 5509;  // as the game's rules call it

StringInfo TextWith(const char* token, const StringInfo& value) {
    StringInfo text = InterfaceText(token);
    text.SetVariableStringInfo(StringHash("value"), value);
    return text;
}

// Of those whose level is known, all that is known is told.
void SetFigure(StringInfo& text, const AllegianceDataAdaptor& member) {
    text.SetVariableUInt(StringHash("level"), member.level);
    text.SetVariableStringInfo(StringHash("speciesgender"), RaceAndSexStringId(member.race, member.sex));
}

StringInfo TitleAndName(const char* token, const AllegianceDataAdaptor& member) {
    StringInfo text = TextWith(token, member.name);
    text.SetVariableStringInfo(StringHash("title"), member.title);
    return text;
}

void SetTextOf(const UIElement& row, UIName part, const StringInfo& text, uint32_t state) {
    UIElement* const element = row.FindDescendantById(part);
    if (!element) return;
    element->SetState(state);
    element->SetText(text);
}

// A long name needs more lines than a row begins with.
void FitToTexts(UIElement& row) {
    // The height gained so far, by which each following part moves down. If the name needs 40 in a
    // box of 16 and the second part fits, grown becomes 24, the second part moves down by 24, and
    // the row ends 24 taller.
    int32_t grown = 0;
    for (const UIName part : {MemberName, MemberMisc}) {
        UIElement* const element = row.FindDescendantById(part);
        UIText* const text = element ? element->AsText() : nullptr;
        if (!text) continue;
        (void)text->LayOutText();
        // Measured after the layout, so that it concerns the text just set. A text that fits adds
        // 0, and its box is not made smaller.
        const int32_t more = std::max(text->GetContentSize().height - text->GetHeight(), 0);
        text->MoveTo(text->GetX(), text->GetY() + grown);
        text->SetSize(text->GetWidth(), text->GetHeight() + more);
        grown += more;
    }
    row.SetSize(row.GetWidth(), row.GetHeight() + grown);
}

}  // namespace

// self is fixed for the page's lifetime, so the player must be known before the page is made.
// Otherwise self stays null and ListenToPlayer registers nothing.
AllegiancePage::AllegiancePage(UIController& parent)
    : UIPanelController(parent),
      page(UIManager::Get()->FindElement(UIName("AllegiancePage"))),
      self(PlayerWeenie() ? PlayerWeenie()->GetID() : InstanceID::Null),
      viewed(self) {
    // Without these three nothing is listened to, and ShowNone relies on page being there.
    if (!page || !page->NeedDescendant(SwearButton) || !page->NeedDescendant(BreakButton)) return;
    ListenToElement(SocialField, ui_message::SetShowState);
    ListenToElement(AllegianceTab, ui_message::Opened);
    ListenToElement(AllegianceTab, ui_message::Closed);
    for (const UIName button : {SwearButton, BreakButton, HomeButton, UpButton, DownButton})
        ListenToElement(button, ui_message::MouseReleaseOn);
    GameEventRegistry::Listen(*this, game_event::PopupAnswered);
    ListenToPlayer(game_event::AllegianceChanged, game_event::OathOffered, game_event::OathWithdrawn,
                   game_event::SelectionChanged);
    // Comes before the request, so the page has a defined state until an answer arrives.
    ShowNone();
    RequestAnew();
}

AllegiancePage::~AllegiancePage() {
    Dismiss(swearQuestion);
    Dismiss(breakQuestion);
}

// --- which member is seen --------------------------------------------------------------------------------------------

bool AllegiancePage::IsSeen() const {
    // Both must hold: an open tab in a hidden window does not count as seen.
    const UIElement* const tab = UIManager::Get()->FindElement(AllegianceTab);
    const UIElement* const window = UIManager::Get()->FindElement(SocialField);
    return tab && tab->GetStateId() == ui_state::Open && window && window->IsVisible();
}

void AllegiancePage::RequestAnew() {
    // Opening, closing, showing and hiding all lead here. When seen, the page asks again for the
    // member last viewed; when not, the null id says that none is wanted.
    Request(IsSeen() ? viewed : InstanceID::Null);
    UpdateButtons();
}

void AllegiancePage::Request(InstanceID member) const {
    weenie_call::ViewMember(PlayerWeenie(), member);
    // Pending lasts until Show or ShowNone sets another state, so it is set only when a real
    // member was asked for.
    if (page && hasAllegiance && member != InstanceID::Null) page->SetState(Pending);
}

void AllegiancePage::View(InstanceID member) {
    if (breakQuestion) return;
    Request(member);
    UpdateButtons();
}

void AllegiancePage::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t, uintptr_t) {
    if (elementId == SocialField || elementId == AllegianceTab) return RequestAnew();
    if (elementId == SwearButton) weenie_call::OfferOath(PlayerWeenie());
    if (elementId == HomeButton) View(self);
    if (elementId == UpButton) View(viewedPatron);
    // The down buttons of all vassal rows share one element id, so the member is read from the
    // property that AddVassal put on the button pressed.
    if (elementId == DownButton && sender) View(static_cast<InstanceID>(sender->GetInt64Property(MemberId)));
    if (elementId != BreakButton || breakQuestion) return;
    breakQuestion = Ask("ID_Allegiance_BreakText", viewedName);
    // Kept apart from viewed, which a late answer from the server may change while the question is
    // open. The oath is broken with the one the question named.
    askedAbout = viewed;
    UpdateButtons();
}

void AllegiancePage::OnAllegianceChanged(WeenieObject&, const AllegianceProfileAdaptor& allegiance) {
    Show(allegiance);
    // Even an update that arrives unseen is taken in first; then the server is told again that
    // none is wanted.
    if (!IsSeen()) Request(InstanceID::Null);
}

void AllegiancePage::OnSelectionChanged(WeenieObject&, InstanceID object) {
    selected = object;
    UpdateButtons();
}

// --- what is told of him ---------------------------------------------------------------------------------------------

void AllegiancePage::ShowNone() {
    hasAllegiance = false;
    // UpdateButtons keeps the swear button ghosted as long as a patron is set, so clearing this
    // makes swearing possible again.
    ownPatron = InstanceID::Null;
    Dismiss(breakQuestion);
    page->SetState(WithoutAllegiance);
    UpdateButtons();
}

void AllegiancePage::SetPartText(UIName name, const StringInfo& text, uint32_t state) const {
    UIElement* const element = Part(name);
    if (!element) return;
    if (state) element->SetState(state);
    element->SetText(text);
}

void AllegiancePage::Show(const AllegianceProfileAdaptor& allegiance) {
    const AllegianceDataAdaptor& member = allegiance.entries[AllegianceProfileAdaptor::Viewed];
    const AllegianceDataAdaptor& monarch = allegiance.entries[AllegianceProfileAdaptor::Monarch];
    // Cleared before the early return, so that an empty answer does not leave the former member's
    // patron and superiors for IsBound to judge by.
    viewedPatron = InstanceID::Null;
    viewedName = {};
    superiors.clear();
    if (member.object == InstanceID::Null) return ShowNone();

    superiors = allegiance.ids;
    hasAllegiance = true;
    // exchange stores the new member but returns the old one, so this tells a fresh update of the
    // same member from a step to another. Only the former keeps its scroll position.
    const bool isSame = std::exchange(viewed, member.object) == member.object;
    viewedName = member.name;
    page->SetState(WithAllegiance);
    ShowName(Part(UIName("AllegianceName")), allegiance.name);
    StringInfo size = InterfaceText("ID_Allegiance_Size");
    size.SetVariableUInt(StringHash("value"), allegiance.size);
    SetPartText(UIName("AllegianceSize"), size);
    SetPartText(UIName("MonarchName"), TextWith("ID_Allegiance_MonarchName", monarch.name),
                monarch.object == self ? Self : ui_state::Stateless);

    UIElement* const found = Part(UIName("MemberListBox"));
    list = found ? found->AsListBox() : nullptr;
    if (!list) return;
    const int32_t view = isSame ? list->GetIntProperty(ui_list::View[1]) : 0;  // he may be reading on
    list->Flush();
    AddMember(member, allegiance.entryFlags.value[AllegianceProfileAdaptor::Viewed],
              allegiance.entries[AllegianceProfileAdaptor::Patron]);
    // AddVassal only ever turns this on, so it must start out false for each new list.
    isSelfShown = false;
    UIElement* last = nullptr;
    size_t place = 0;
    // The flags run beside the list by position, and a vassal beyond their end counts as offline:
    // with three vassals and two flags, the third has place 2 and gets false.
    for (const auto* each = allegiance.list.First(); each; each = each->next, place++)
        last = AddVassal(each->value, place < allegiance.listFlags.size() && allegiance.listFlags[place]);
    if (!last) AddRow(UIName("NoVassalsElement"));
    // Which row is the last is known only after the loop, so its graphic gets the end state here.
    if (UIElement* const line = last ? last->FindDescendantById(UIName("ConnectGraphic")) : nullptr)
        line->SetState(UIName("end"));
    AddMessage(allegiance.message);
    list->EndBatch();
    // Read before Flush emptied the list, and put back only once the new rows are in.
    list->SetIntProperty(ui_list::View[1], view);
    // The bond may have ended while the question was open, which leaves nothing to ask. This has
    // to follow AddMember, which sets the patrons that IsBound compares.
    if (viewed == askedAbout && !IsBound()) Dismiss(breakQuestion);
    UpdateButtons();
}

// list must be set; Show makes sure of that before it adds the first row.
UIElement* AllegiancePage::AddRow(UIName name) {
    UIElement* const row = CreateElementFromLayout(layout::Toolbar, name);
    if (row) list->AddItemNoLayout(row);
    return row;
}

void AllegiancePage::AddMember(const AllegianceDataAdaptor& member, bool isOnline,
                               const AllegianceDataAdaptor& patron) {
    // Stored before the row is made, so that IsBound has its answer even when the layout lacks the
    // row.
    viewedPatron = patron.object;
    // Only a profile of the player himself tells who his patron is; profiles of others leave the
    // value as it was.
    if (member.object == self) ownPatron = patron.object;
    UIElement* const row = AddRow(UIName("MemberElement"));
    if (!row) return;
    // Level 0 marks a member whose level, race and sex are not known; the text chosen then has no
    // place for them.
    const bool isKnown = member.level != 0;
    StringInfo name =
        TitleAndName(isKnown ? "ID_Allegiance_TitleAndNameLevelSpeciesGender" : "ID_Allegiance_TitleAndName", member);
    if (isKnown) SetFigure(name, member);
    const uint32_t state = isOnline ? UIName("activememberonline") : UIName("activememberoffline");
    SetTextOf(*row, MemberName, name, member.object == self ? Self : state);
    SetTextOf(*row, MemberMisc,
              patron.object == InstanceID::Null ? InterfaceText("ID_Allegiance_NoPatron")
                                                : TextWith("ID_Allegiance_PatronName", patron.name),
              patron.object != InstanceID::Null && patron.object == self ? Self : ui_state::Stateless);
    FitToTexts(*row);
    // Home leads to the player and up leads to the patron, so each is ghosted where there is
    // nowhere to go.
    if (UIElement* const home = Part(HomeButton)) home->SetBoolProperty(ui_property::Ghosted, member.object == self);
    if (UIElement* const up = Part(UpButton))
        up->SetBoolProperty(ui_property::Ghosted, patron.object == InstanceID::Null);
}

UIElement* AllegiancePage::AddVassal(const AllegianceDataAdaptor& vassal, bool isOnline) {
    UIElement* const row = AddRow(UIName("VassalElement"));
    if (!row) return nullptr;
    const bool isSelf = vassal.object == self;
    isSelfShown |= isSelf;
    const uint32_t state = isOnline ? UIName("online") : UIName("offline");
    SetTextOf(*row, MemberName, TitleAndName("ID_Allegiance_TitleAndName", vassal), isSelf ? Self : state);
    const bool isKnown = vassal.level != 0;
    StringInfo more = InterfaceText(isKnown ? "ID_Allegiance_VassalLevelSpeciesGenderXp" : "ID_Allegiance_XpUp");
    more.SetVariableUInt64(StringHash("value"), vassal.experience);
    if (isKnown) SetFigure(more, vassal);
    SetTextOf(*row, MemberMisc, more, ui_state::Stateless);
    FitToTexts(*row);
    if (UIElement* const down = row->FindDescendantById(DownButton))
        down->SetInt64Property(MemberId, static_cast<uint64_t>(vassal.object));
    return row;
}

void AllegiancePage::AddMessage(const StringInfo& message) {
    UIElement* const row = AddRow(UIName("MotDTextElement"));
    UIText* const text = row ? row->AsText() : nullptr;
    if (!text) return;
    // A message counts only when it yields words and is literal or has a token. Otherwise
    // ID_NoMotD is shown, so the row is there in both cases.
    const bool isThere = !message.ToString().IsEmpty() && (message.IsLiteral() || message.GetToken());
    StringInfo words;
    words.Set(StringHash(isThere ? "ID_MotD" : "ID_NoMotD"), string_table::Allegiance);
    if (isThere) words.SetVariableStringInfo(StringHash("MESSAGE"), message);
    text->SetText(words);
    // The row takes its height from the content, which fits the new words only after this layout.
    text->LayOutText();
    row->SetSize(row->GetWidth(), text->GetContentSize().height);
}

// --- oaths -----------------------------------------------------------------------------------------------------------

uint32_t AllegiancePage::Ask(const char* token, const StringInfo& name) {
    UIScreenManager* const screens = GetScreenManager();
    // 0 stands for no open question, and is also the result without a screen manager.
    return screens ? screens->Popups().ShowPopup(*this, TextWith(token, name), PopupKind::Confirmation) : 0;
}

void AllegiancePage::Dismiss(uint32_t& question) {
    // The id is forgotten first, even if no screen manager is there to close the popup, so
    // OnPopupAnswered ignores a late answer to it. With 0 nothing happens.
    const uint32_t open = std::exchange(question, 0);
    UIScreenManager* const screens = open ? GetScreenManager() : nullptr;
    if (screens) screens->Popups().DismissPopup(open);
}

void AllegiancePage::OnOathOffered(WeenieObject&, InstanceID, const wpstring& name) {
    // One oath is asked about at a time; a further offer leaves the open popup as it is.
    if (!swearQuestion) swearQuestion = Ask("ID_Allegiance_SwearText", LiteralText(name));
    UpdateButtons();
}

void AllegiancePage::OnOathWithdrawn(WeenieObject&, InstanceID, uint32_t) {
    Dismiss(swearQuestion);
    UpdateButtons();
}

void AllegiancePage::OnPopupAnswered(uint32_t popup, bool isYes) {
    // 0 is turned away first, since it would equal the id of a question that is not open.
    if (!popup || (popup != swearQuestion && popup != breakQuestion)) return;
    // Settled before the id is cleared, as the comparison needs it. The clearing in turn must come
    // before View below, which does nothing while breakQuestion is set.
    const bool isOath = popup == swearQuestion;
    (isOath ? swearQuestion : breakQuestion) = 0;
    UpdateButtons();
    const WeenieObject* const player = PlayerWeenie();
    if (isOath && isYes) weenie_call::AcceptOath(player);
    if (isOath && !isYes) weenie_call::DeclineOath(player, DeclinedOath);
    if (isOath || !isYes) return;
    // Whoever leaves his patron was listed among the vassals there and returns to himself. Whoever
    // sends a member away goes to that member's patron, which for a direct vassal is again
    // himself.
    const InstanceID next = isSelfShown ? self : viewedPatron;
    weenie_call::BreakOath(player, askedAbout);
    View(next);
}

// He can leave his patron, send away a vassal, and whoever stands below him.
bool AllegiancePage::IsBound() const {
    // A vassal's vassal is found only through superiors, since viewedPatron is then the one in
    // between. With nobody viewed and no patron the first comparison is null against null and
    // true, so UpdateButtons checks for a null viewed itself.
    return viewed == ownPatron || viewedPatron == self || std::ranges::find(superiors, self) != superiors.end();
}

void AllegiancePage::UpdateButtons() const {
    UIElement* const swear = Part(SwearButton);
    UIElement* const breaks = Part(BreakButton);
    if (!swear || !breaks) return;
    // Either open question ghosts both buttons, so no second oath matter begins before the first
    // is answered.
    const bool isAsked = swearQuestion || breakQuestion;
    breaks->SetBoolProperty(ui_property::Ghosted,
                            viewed == self || isAsked || viewed == InstanceID::Null || !hasAllegiance || !IsBound());
    // Swearing needs a player without a patron and a selected player character other than himself.
    swear->SetBoolProperty(ui_property::Ghosted, isAsked || ownPatron != InstanceID::Null || selected == self ||
                                                     !IsPlayerCharacter(selected));
}
