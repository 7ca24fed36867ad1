/*
 * Lists a player's quests in two chapters, those under way and those finished, and lets him open a
 * quest to read it or cancel it. Events and clicks change the records and set isDue; the next
 * frame message then brings both list boxes in line with them. The list elements carry the quest's
 * id as a property, by which a click finds its record again. One quest at a time is selected by an
 * event, and is opened and scrolled into view when the lists are shown.
 */
#include "client/gameui/journal/QuestPage.h"

#include <algorithm>

#include "client/gameui/journal/QuestPanel.h"
#include "client/glue/calls/TaleCalls.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIText.h"
#include "core/GameClock.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName UnderWayList("UnderwayQuestListBox"), FinishedList("FinishedQuestListBox"),
    QuestTemplate("QuestTemplate"), QuestDetails("QuestExtraText"), QuestCancel("QuestCancelElement");
constexpr uint32_t QuestCancelButton = UIName("QuestCancelButton"), QuestName = UIName("QuestName"),
                   QuestTime = UIName("QuestTime"), QuestId = UIName("QuestIDToken"),
                   DownloadDone = UIName("download_done");
constexpr uint32_t UnderWayTab = UIName("UnderwayTab"), FinishedTab = UIName("FinishedTab");
constexpr uint32_t ChangedQuest = UIName("changed");

// What has happened to a quest.
enum QuestChange : uint32_t {
    Changed = 0x40000001,
    Listed = 0x40000002,  // the whole journal is told anew
    Added = 0x40000003,
    Removed = 0x40000004,
};

UIListBox* FindList(UIName name) {
    UIElement* const element = UIManager::Get()->FindElement(name);
    return element ? element->AsListBox() : nullptr;
}

void Drop(UIListBox& list, UILink<>& element) {
    if (element) list.DeleteItem(element);
    // Emptying the link lets ShowQuest make a new element when one is wanted again.
    element = {};
}

}  // namespace

QuestPage::QuestPage(UIController& parent)
    : UIPanelController(parent), underWay{FindList(UnderWayList), {}}, finished{FindList(FinishedList), {}} {
    // Without both lists nothing is listened to, so the handlers below can use them untested.
    if (!underWay.list || !finished.list) return;
    for (const uint32_t each : {uint32_t{QuestTemplate}, QuestCancelButton})
        ListenToElement(each, ui_message::MouseReleaseOn);
    ListenToElement(QuestDetails, DownloadDone);
    ListenToMessage(ui_notice::Frame);
    GameEventRegistry::Listen(*this, game_event::PopupAnswered);
    ListenToPlayer(game_event::QuestChanged);
}

QuestPage::~QuestPage() {
    DropQuestion();
}

// What was open when he shuts the journal, is not when he opens it again.
void QuestPage::SetActive(bool on) {
    UIPanelController::SetActive(on);
    // Only the step from seen to unseen matters; calls that change nothing leave the selection
    // alone.
    const bool wasSeen = std::exchange(isSeen, IsShown());
    if (isSeen || !wasSeen || !selected) return;
    CloseSelected();
    selected = 0;
}

// Works on the quest that an event has selected. A click sets selected to 0, so a quest opened by
// hand is not touched.
void QuestPage::CloseSelected() {
    Quest* const quest = Find(selected);
    if (!quest) return;
    quest->isOpen = quest->isChanged = false;
    isDue = true;
}

// --- the quests -----------------------------------------------------------------------------------------------------

bool QuestPage::CanBeCancelled(const gmQuestInfo& quest) {
    return IsUnderWay(quest) && quest.canBeCancelled;
}

QuestPage::Quest* QuestPage::Find(uint32_t questId) {
    for (Chapter* const chapter : {&underWay, &finished}) {
        const auto found =
            std::ranges::find(chapter->quests, questId, [](const Quest& each) { return each.info.questId; });
        if (found != chapter->quests.end()) return &*found;
    }
    return nullptr;
}

// Of those with the same time, the newcomer stands behind.
void QuestPage::Put(const gmQuestInfo& info) {
    Quest* quest = Find(info.questId);
    // A quest that changes chapter is built anew in the other list, and loses its elements and
    // whether it was open. Within a chapter the record keeps its place.
    if (quest && IsUnderWay(quest->info) != IsUnderWay(info)) {
        Remove(info.questId);
        quest = nullptr;
    }
    if (!quest) {
        Quests& quests = ChapterOf(info).quests;
        // The newest come first. Among the times 30, 20, 20, 10 a newcomer with 20 goes before the
        // 10, the first that is older.
        const auto behind = std::ranges::find_if(
            quests, [&info](const Quest& each) { return each.info.bestowalTime < info.bestowalTime; });
        quest = &*quests.emplace(behind);
    }
    quest->info = info;
    // The time left becomes a fixed end, so later delays do not matter: 600 left at 1000 ends at
    // 1600.
    quest->end = GameClock::GameTime() + static_cast<double>(info.GetTimeValue());
    // Makes ShowQuest write the time again, with a new countdown if one is needed.
    quest->isTimeShown = false;
    isDue = true;
}

void QuestPage::Remove(uint32_t questId) {
    for (Chapter* const chapter : {&underWay, &finished}) {
        std::erase_if(chapter->quests, [&](Quest& each) {
            if (each.info.questId != questId) return false;
            // The elements must leave the list box before the record does, since only the record
            // links to them.
            for (UILink<>* const element : {&each.item, &each.details, &each.cancel})
                Drop(*chapter->list, *element);
            return true;
        });
    }
}

void QuestPage::OnQuestChanged(WeenieObject& player, uint32_t kind, const gmQuestInfo& quest) {
    // The quest selected before gives way to the new one, which Show will open.
    CloseSelected();
    selected = quest.questId;
    if (kind == QuestChange::Listed) {
        // What he knows already stays as it is.
        gmQuestInfoList journal;
        weenie_call::GetQuests(&player, journal);
        for (const gmQuestInfo& each : journal) {
            if (!Find(each.questId)) Put(each);
        }
        quest_journal::OpenTab(UnderWayTab);
    } else if (kind == QuestChange::Removed) {
        Remove(quest.questId);
        selected = 0;
    } else if (kind == QuestChange::Changed || kind == QuestChange::Added) {
        Put(quest);
        // Put has just stored this quest, so Find cannot return null here.
        Find(quest.questId)->isChanged = true;
        quest_journal::OpenTab(IsUnderWay(quest) ? UnderWayTab : FinishedTab);
        if (!IsShown()) quest_journal::Mark();
    }
}

// --- what he does ---------------------------------------------------------------------------------------------------

void QuestPage::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t, uintptr_t) {
    if (!sender) return;
    const auto questId = static_cast<uint32_t>(sender->GetIntProperty(QuestId));
    if (elementId == QuestDetails) return FitDetails(*sender);
    if (elementId == QuestCancelButton) return AskToCancel(questId);
    // Show opens the selected quest each time it runs, so without this a click could not close it.
    selected = 0;
    Quest* const quest = Find(questId);
    if (!quest) return;
    quest->isChanged = false;
    quest->isOpen = !quest->isOpen;
    isDue = true;
}

void QuestPage::AskToCancel(uint32_t questId) {
    UIScreenManager* const screens = GetScreenManager();
    if (!screens) return;
    // One question is open at a time, so question and askedQuest always belong together.
    DropQuestion();
    askedQuest = questId;
    question =
        screens->Popups().ShowPopup(*this, InterfaceText("ID_Quest_CancelConfirmationText"), PopupKind::Confirmation);
}

void QuestPage::DropQuestion() {
    UIScreenManager* const screens = question ? GetScreenManager() : nullptr;
    if (screens) screens->Popups().DismissPopup(question);
    question = 0;
}

// Meanwhile the quest may have ended.
void QuestPage::OnPopupAnswered(uint32_t popup, bool isYes) {
    // The event may be about some other popup. 0 means that no question is open, and must not
    // match.
    if (!popup || popup != question) return;
    // Cleared first, as an answered popup needs no dismissing by DropQuestion.
    question = 0;
    const Quest* const quest = Find(askedQuest);
    if (isYes && quest && CanBeCancelled(quest->info)) weenie_call::CancelQuest(PlayerWeenie(), askedQuest);
}

// --- the lists ------------------------------------------------------------------------------------------------------

void QuestPage::OnMessage(uint32_t, uintptr_t) {
    // Several changes before a frame lead to a single pass over the lists.
    if (!std::exchange(isDue, false)) return;
    Show(underWay);
    Show(finished);
}

void QuestPage::Show(Chapter& chapter) {
    // Counts list items, not quests: an open quest with details and a cancel element takes places
    // 0 to 2, and the next begins at 3.
    int32_t place = 0, selectedPlace = -1;
    for (Quest& quest : chapter.quests) {
        if (selected && quest.info.questId == selected) {
            quest.isOpen = true;
            selectedPlace = place;
        }
        ShowQuest(*chapter.list, quest, place);
    }
    chapter.list->EndBatch();
    // Comes after EndBatch, because items were inserted without layout.
    if (selectedPlace >= 0) chapter.list->EnsureVisible(selectedPlace, true);
}

// An open quest has its details and a way to end it behind itself in the list.
void QuestPage::ShowQuest(UIListBox& list, Quest& quest, int32_t& place) {
    // Keeps an element, makes it or drops it, and moves place on only if it is in the list.
    // Elements already there are not moved, which works because quests keep their order.
    const auto show = [&](UILink<>& element, UIName name, bool isWanted) {
        if (!isWanted) return Drop(list, element);
        if (!element) {
            element = CreateElementFromLayout(layout::Toolbar, name);
            if (!element) return;
            element->SetIntProperty(QuestId, static_cast<int32_t>(quest.info.questId));
            list.InsertItemNoLayout(element, place);
        }
        place++;
    };
    show(quest.item, QuestTemplate, true);
    StringInfo details;
    // The text is asked for only when the quest is open; if there is none, there is no details
    // element either.
    show(quest.details, QuestDetails, quest.isOpen && quest.info.GetStatusText(details));
    show(quest.cancel, QuestCancel, quest.isOpen && CanBeCancelled(quest.info));
    if (quest.details) quest.details->SetText(details);
    UIElement* const cancel = quest.cancel ? quest.cancel->FindDescendantById(QuestCancelButton) : nullptr;
    // The click comes from the button inside the element, so the button needs the id itself.
    if (cancel) cancel->SetIntProperty(QuestId, static_cast<int32_t>(quest.info.questId));
    if (!quest.item) return;

    quest.item->SetBoolProperty(ui_property::Highlighted, quest.isOpen);
    UIElement* const name = quest.item->FindDescendantById(QuestName);
    UIElement* const time = quest.item->FindDescendantById(QuestTime);
    for (UIElement* const each : {name, time}) {
        if (each) each->SetState(quest.isChanged ? ChangedQuest : ui_state::Normal);
    }
    if (name) name->SetText(quest.info.name);
    // Runs once after each Put; from then on a countdown keeps the text up to date by itself.
    if (time && !std::exchange(quest.isTimeShown, true)) ShowTime(quest, *time);
}

void QuestPage::ShowTime(Quest& quest, UIElement& text) {
    // The old countdown ends in any case, even if a fixed text follows.
    quest.countdown.reset();
    if (quest.info.IsMaxedOut()) return text.SetText(InterfaceText("ID_Quest_QuestMaxed"));
    if (quest.info.GetTimeValue() <= 0) return text.SetText(InterfaceText("ID_Quest_TimeNone"));
    quest.countdown = std::make_unique<DurationText>();
    quest.countdown->Start(text, quest.end, {.months = 1, .days = 1, .minutes = 60});
}

// Its text has come.
void QuestPage::FitDetails(UIElement& element) {
    UIText* const text = element.AsText();
    if (!text) return;
    // The height below is that of the laid out text, so this comes first.
    text->LayOutText();
    element.SetSize(element.GetWidth(), text->GetContentSize().height);
    // The element does not say which list holds it, so both are laid out.
    for (const Chapter* const chapter : {&underWay, &finished})
        chapter->list->LayOutItems();
}
