#pragma once

// The player's quests: those under way, and those that are over. A quest that is pressed opens, and tells more of
// itself.
//
// What has changed is shown with the next frame, once for all changes.

#include <list>
#include <memory>

#include "client/gameui/common/DurationText.h"
#include "client/gameui/common/PlayerListener.h"
#include "client/qualities/records/gmQuestInfo.h"
#include "client/ui/UIController.h"
#include "client/ui/elements/UIListBox.h"

class QuestPage final : public UIPanelController, private PlayerListener {
public:
    explicit QuestPage(UIController& parent);
    ~QuestPage() override;

    void SetActive(bool on) override;

private:
    struct Quest {
        gmQuestInfo info;
        double end = 0;          // of the time that it has, or until it can be had again
        bool isChanged = false;  // since he looked last
        bool isOpen = false;
        bool isTimeShown = false;
        UILink<> item, details, cancel;  // elements of the list, as far as they are shown
        std::unique_ptr<DurationText> countdown;
    };
    // The latest first.
    using Quests = std::list<Quest>;
    struct Chapter {
        UIListBox* list = nullptr;
        Quests quests;
    };

    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnQuestChanged(WeenieObject& player, uint32_t kind, const gmQuestInfo& quest) override;
    void OnPopupAnswered(uint32_t popup, bool isYes) override;

    static bool IsUnderWay(const gmQuestInfo& quest) { return quest.status == gmQuestInfo::InProgress; }
    static bool CanBeCancelled(const gmQuestInfo& quest);
    Chapter& ChapterOf(const gmQuestInfo& quest) { return IsUnderWay(quest) ? underWay : finished; }
    Quest* Find(uint32_t questId);
    // A new one, or what has become of one that is there.
    void Put(const gmQuestInfo& info);
    void Remove(uint32_t questId);
    void CloseSelected();

    void AskToCancel(uint32_t questId);
    void DropQuestion();

    void Show(Chapter& chapter);
    // Moves the place behind what is shown.
    static void ShowQuest(UIListBox& list, Quest& quest, int32_t& place);
    static void ShowTime(Quest& quest, UIElement& text);
    void FitDetails(UIElement& element);

    Chapter underWay, finished;
    uint32_t selected = 0;  // which is open, and in sight, when the lists are shown
    bool isDue = false;     // they must be shown anew
    bool isSeen = false;    // as was known last
    uint32_t question = 0, askedQuest = 0;
};
