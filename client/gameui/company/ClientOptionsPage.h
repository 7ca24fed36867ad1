#pragma once

// How the game looks, sounds and is steered on this computer, whoever plays: the registered options of the preferences,
// with a control for each by its kind.
//
// A new resolution, or whatever else makes the display anew, is tried first. It stays only when the player says that he
// sees it.

#include "client/gameui/company/OptionsPage.h"

class ClientOptionsPage final : public OptionsPage, private PreferenceGroupListener {
public:
    explicit ClientOptionsPage(UIController& parent);
    ~ClientOptionsPage() override;
    void Apply() override;

private:
    void OnGroupChanged(uint32_t group, const OptionList& options) override;
    void OnOptionAnnounced(const Option& option) override;
    void OnPopupAnswered(uint32_t popup, bool isYes) override;
    void EndTrial(bool isSeen);

    uint32_t trial = 0;  // popup
};
