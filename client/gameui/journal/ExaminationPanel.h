#pragma once

// What the player looks at closely: a thing, somebody, a skill. His script says what there is to know, in sections; the
// window shows those of the open tabs, or, as he likes it, all on one page.
//
// Whoever wants something to be examined tells the player's script what it is, and then everybody that the examination
// is wanted (game_event::ExaminationWanted).

#include <optional>

#include "client/gameui/common/PlayerListener.h"
#include "client/gameui/common/SidePanel.h"
#include "client/gameui/journal/ExaminationPage.h"
#include "client/ui/elements/UIListBox.h"

class ExaminationPanel final : public SidePanel, private PlayerListener {
public:
    explicit ExaminationPanel(UIController& parent);

    void SetActive(bool on) override;

private:
    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnExaminationWanted() override { SetActive(true); }
    void OnExaminationAsked(WeenieObject& source, const ExaminationRequest& newRequest) override;
    void OnExaminationAnswered(WeenieObject& source, const ExaminationProfile& newAnswer) override;
    void OnOptionsLoaded(WeenieObject& source) override { CheckMode(source); }
    void OnOptionsChanged(WeenieObject& source) override { CheckMode(source); }

    void CheckMode(const WeenieObject& player);
    void SelectTab(uint32_t wanted);
    size_t NextTab(bool isForward) const;
    void Ask() const;

    void Clear();
    void ShowPlaceholder(const ExaminationRequest& of);
    void ShowAnswer();
    static std::vector<ExaminationProperty> EntriesOf(const ExaminationProfile& shown, uint32_t active);
    void ShowTabs(uint32_t active, uint32_t available) const;

    UIListBox *wholeList = nullptr, *tabbedList = nullptr;
    bool isOnOnePage = true;
    uint32_t sections;  // that he wants to see
    size_t currentTab = 0;

    ExaminationRequest request;  // what is examined
    ExaminationProfile answer;
    uint32_t answers = 0;  // so far
    std::optional<ExaminationPage> page;
    bool isLayingOut = false;
    bool isTextLate = false;  // one has come since the page was laid out
};
