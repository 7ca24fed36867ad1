#pragma once

// The player's journal: his quests, and the story so far.

#include "client/gameui/common/SidePanel.h"
#include "client/gameui/journal/QuestPage.h"
#include "client/gameui/journal/StoryPage.h"

class QuestPanel final : public SidePanel {
public:
    explicit QuestPanel(UIController& parent);

    void SetActive(bool on) override;

private:
    StoryPage story{*this};
    QuestPage quests{*this};
};

// What the journal's pages say of themselves to who does not look at them.
namespace quest_journal {
// The toolbar's button tells that there is something new.
void Mark();
// As a click does.
void OpenTab(uint32_t tab);
}  // namespace quest_journal
