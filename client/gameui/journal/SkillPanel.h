#pragma once

// What the player has learned: his skills, and his crafts.

#include "client/gameui/common/SidePanel.h"
#include "client/gameui/journal/CraftSkillPage.h"
#include "client/gameui/journal/SkillTreePage.h"

class SkillPanel final : public SidePanel {
public:
    explicit SkillPanel(UIController& parent);

private:
    CraftSkillPage crafts{*this};
    SkillTreePage skills;
};
