#pragma once

// Whom the player knows: the window with the pages of his company.

#include "client/gameui/common/SidePanel.h"
#include "client/gameui/company/AllegiancePage.h"
#include "client/gameui/company/FellowshipPage.h"
#include "client/gameui/company/FriendsPage.h"

class SocialPanel final : public SidePanel {
public:
    explicit SocialPanel(UIController& parent);

private:
    AllegiancePage allegiance{*this};
    FellowshipPage fellowship{*this};
    FriendsPage friends{*this};
};
