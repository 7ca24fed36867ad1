/*
 * Shows the answer to an examination in a window, either on one page or in tabs. A request first
 * brings a placeholder; the answer is kept, cut down to the active sections, and laid out by a new
 * ExaminationPage. Opening the window or changing tabs asks the script again for the wanted
 * sections, and the page changes when the answer comes. Texts that arrive late cause the kept
 * answer to be laid out once more on the next frame.
 */
#include "client/gameui/journal/ExaminationPanel.h"

#include <algorithm>

#include "client/glue/calls/OptionCalls.h"
#include "client/glue/calls/TaleCalls.h"
#include "core/ids/Layouts.h"
#include "platform/win/Keys.h"

namespace {

constexpr SidePanel::Names ExaminationWindow{UIName("ExaminationField"), UIName("ExaminationButton"),
                                             UIName("ExaminationCloseButton")};
constexpr UIName Internal("ExaminationInternal"), WholeList("ExaminationListBox"),
    TabbedList("ExaminationListBoxTabbed"), PageTemplate("ExaminationRowTemplate"),
    PendingTemplate("ExaminationPendingRow"), EmptyTemplate("ExaminationEmptyRow");
constexpr uint32_t OnOnePage = UIName("classic"), InTabs = UIName("tabbed"), TextHasCome = UIName("download_done");
constexpr uint32_t ActiveTab = UIName("active"), InactiveTab = UIName("inactive"), DisabledTab = UIName("disabled");

// Each tab stands for a mask of sections, and their order here is the one in which NextTab steps
// through them.
constexpr struct {
    uint32_t name, sections;
} Tabs[] = {
    {UIName("GeneralTab"), ExaminationRequest::UsualSections},
    {UIName("DetailsTab"), 0x18C},
    {UIName("EffectsTab"), 0x10},
    {UIName("UsageTab"), 0x60},
};
constexpr uint32_t AllSections = 0x3FF;

}  // namespace

ExaminationPanel::ExaminationPanel(UIController& parent) : SidePanel(parent, ExaminationWindow), sections(AllSections) {
    const auto findList = [this](UIName name) {
        UIElement* const element = Need(name);
        return element ? element->AsListBox() : nullptr;
    };
    wholeList = findList(WholeList);
    tabbedList = findList(TabbedList);
    // Clear and ShowPlaceholder use both lists unchecked, so without them nothing is listened to.
    if (!wholeList || !tabbedList) return;
    for (const auto& tab : Tabs)
        ListenToElement(tab.name, ui_message::MousePress);
    ListenToMessage(ui_notice::ActionPressed);
    ListenToMessage(ui_notice::Frame);
    GameEventRegistry::Listen(*this, game_event::ExaminationWanted);
    ListenToPlayer(game_event::OptionsLoaded, game_event::OptionsChanged, game_event::ExaminationAsked,
                   game_event::ExaminationAnswered);
    ShowPlaceholder({});
}

// The base class goes first, since IsShown is asked afterwards. Closing ends the examination and
// empties the window, but request is kept, so opening it again asks for the same sections.
void ExaminationPanel::SetActive(bool on) {
    SidePanel::SetActive(on);
    const WeenieObject* const player = PlayerWeenie();
    if (!player || !wholeList || !tabbedList) return;
    if (IsShown()) {
        ShowPlaceholder(request);
        Ask();
    } else {
        weenie_call::EndExamination(player);
        ShowPlaceholder({});
    }
}

void ExaminationPanel::Ask() const {
    weenie_call::ExamineSections(PlayerWeenie(), sections);
}

// --- tabs -----------------------------------------------------------------------------------------------------------

void ExaminationPanel::OnMessage(uint32_t message, uintptr_t data) {
    if (message == ui_notice::Frame) {
        // However many texts have come since the last frame, the page is laid out once. The flag
        // is cleared before ShowAnswer, so that nothing set during it is lost.
        if (std::exchange(isTextLate, false)) ShowAnswer();
        return;
    }
    const bool isNext = data == action::EXAMINATION_NEXT;
    if (!IsShown() || isOnOnePage || (!isNext && data != action::EXAMINATION_PREVIOUS)) return;
    SelectTab(Tabs[NextTab(isNext)].sections);
    Ask();
}

void ExaminationPanel::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    if (message == TextHasCome) {
        StopListeningToElement(elementId, TextHasCome);
        // One text is enough to have the whole page laid out anew, so its template needs no
        // listening until then. What comes during the layout itself does not ask for another.
        isTextLate |= !isLayingOut;
        return;
    }
    if (ui_action::IsWheel(data)) return;
    SidePanel::OnElementMessage(elementId, sender, message, data);
    const auto tab = std::ranges::find(Tabs, elementId, [](const auto& each) { return each.name; });
    if (tab == std::end(Tabs) || !IsShown() || !sender || sender->GetStateId() == DisabledTab) return;
    SelectTab(tab->sections);
    Ask();
}

// With Control, tabs are opened and shut beside each other.
void ExaminationPanel::SelectTab(uint32_t wanted) {
    if (platform::key::IsDown(platform::key::Control)) {
        // A tab counts as open when any of its sections is: 0x70 without 0x60 leaves 0x10, and
        // choosing 0x60 again brings back 0x70.
        sections = sections & wanted ? sections & ~wanted : sections | wanted;
    } else {
        sections = wanted;
    }
    currentTab = 0;
    // The last tab that shares a section with the wanted ones becomes the current one; with all
    // sections wanted that is the fourth.
    for (size_t i = 0; i < std::size(Tabs); i++) {
        if (Tabs[i].sections & wanted) currentTab = i;
    }
}

// The current one where there is no other.
size_t ExaminationPanel::NextTab(bool isForward) const {
    // Going back is done by count - 1 steps forward, so the unsigned number never falls below 0:
    // with four tabs, 0 goes to (0 + 3) % 4 = 3. Disabled tabs are passed over.
    const size_t count = std::size(Tabs), step = isForward ? 1 : count - 1;
    for (size_t tab = (currentTab + step) % count; tab != currentTab; tab = (tab + step) % count) {
        const UIElement* const element = Field()->FindDescendantById(Tabs[tab].name);
        if (element && element->GetStateId() != DisabledTab) return tab;
    }
    return currentTab;
}

void ExaminationPanel::ShowTabs(uint32_t active, uint32_t available) const {
    for (const auto& tab : Tabs) {
        UIElement* const element = Field()->FindDescendantById(tab.name);
        if (!element) continue;
        // Active comes before available. The disabled state is more than a look: OnElementMessage
        // and NextTab refuse tabs that have it.
        element->SetState(tab.sections & active ? ActiveTab : tab.sections & available ? InactiveTab : DisabledTab);
        element->SetVisible(!isOnOnePage);
    }
}

void ExaminationPanel::CheckMode(const WeenieObject& player) {
    if (std::exchange(isOnOnePage, weenie_call::ExaminesOnOnePage(&player)) == isOnOnePage) return;
    // Both lists are cleared, as the old page stands in the one that the new mode does not use.
    Clear();
    if (UIElement* const internal = Need(Internal)) internal->SetState(isOnOnePage ? OnOnePage : InTabs);
    SelectTab(isOnOnePage ? AllSections : Tabs[0].sections);
    ShowTabs(sections, sections);
    Ask();
}

// --- the page -------------------------------------------------------------------------------------------------------

void ExaminationPanel::OnExaminationAsked(WeenieObject&, const ExaminationRequest& newRequest) {
    // Noted even while the window is shut, so that SetActive can show the right placeholder when
    // it opens.
    request = newRequest;
    if (IsShown()) ShowPlaceholder(request);
}

void ExaminationPanel::OnExaminationAnswered(WeenieObject&, const ExaminationProfile& newAnswer) {
    answer = newAnswer;
    answers++;
    ShowAnswer();
}

void ExaminationPanel::Clear() {
    // The page goes before the lists are flushed, because it refers to an element in one of them
    // and its countdowns run on elements inside that.
    page.reset();
    wholeList->Flush();
    tabbedList->Flush();
}

// A request without a kind is no request, and gets the empty row instead of the pending one.
void ExaminationPanel::ShowPlaceholder(const ExaminationRequest& of) {
    Clear();
    ShowTabs(of.sectionMask, of.sectionMask);
    UIElement* const row = CreateElementFromLayout(layout::Toolbar, of.kind ? PendingTemplate : EmptyTemplate);
    (isOnOnePage ? wholeList : tabbedList)->AddItem(row);
}

// What stands inside of an entry is told by the player's script.
std::vector<ExaminationProperty> ExaminationPanel::EntriesOf(const ExaminationProfile& shown, uint32_t active) {
    std::vector<ExaminationProperty> entries;
    for (const ExaminationProperty& entry : shown.properties) {
        if (!(entry.section & active)) continue;
        if (entry.kind != KindNested) {
            entries.push_back(entry);
            continue;
        }
        // Nested entries are opened one level deep and take the place of the entry that held them;
        // a nested entry inside is left out.
        ExaminationProfile nested;
        weenie_call::GetNested(PlayerWeenie(), entry.GetInt(), entry.elementId, entry.section, nested);
        for (const ExaminationProperty& each : nested.properties) {
            if (each.kind != KindNested) entries.push_back(each);
        }
    }
    return entries;
}

void ExaminationPanel::ShowAnswer() {
    const uint32_t available = answer.sectionsSeen;
    // If none of the asked sections is there, the usual ones are added, so that the page need not
    // stay empty.
    const uint32_t active = answer.request.sectionMask & available
                                ? answer.request.sectionMask
                                : answer.request.sectionMask | ExaminationRequest::UsualSections;
    const uint32_t shown = answers;
    // EntriesOf gets a copy, since asking the script can bring a new answer, and that would
    // overwrite the properties while they are being gone through.
    const std::vector<ExaminationProperty> entries = EntriesOf(ExaminationProfile(answer), active);
    if (shown != answers) return;  // the script has brought another one, which is seen already
    Clear();
    ShowTabs(active, available);

    UIListBox& list = isOnOnePage ? *wholeList : *tabbedList;
    UIElement* const element = CreateElementFromLayout(layout::Toolbar, PageTemplate);
    if (!element) return;
    // The width has to be set before the page is used, as it measures the room on each line by it.
    element->SetSize(list.GetWidth(), element->GetHeight());
    page.emplace(*element);
    isLayingOut = true;
    for (const ExaminationProperty& entry : entries) {
        // Listens by the template's id, so several late texts of one template share one listener.
        if (!page->Add(entry)) ListenToElement(ExaminationPage::TemplateOf(entry), TextHasCome);
    }
    page->End();
    isLayingOut = false;
    list.AddItem(element);
}
