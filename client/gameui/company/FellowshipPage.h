#pragma once

// The player's fellowship: who belongs to it and by which rules they go together. Without one, he can found one here.

#include <memory>

#include "client/gameui/company/FellowshipList.h"

class UIMenu;

class FellowshipPage final : public UIPanelController, private PlayerListener {
public:
    explicit FellowshipPage(UIController& parent);
    ~FellowshipPage() override;

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnFellowshipChanged(WeenieObject& player, const FellowshipAdaptor& fellowship) override;
    void OnFellowshipEnded(WeenieObject& player) override;
    void OnFellowshipOffered(WeenieObject& player, InstanceID leader, uint32_t, const wpstring& name) override;
    void OnFellowshipOfferWithdrawn(WeenieObject& player, InstanceID leader) override;
    void OnFellowshipLed(WeenieObject& player, InstanceID leader) override;
    void OnPopupAnswered(uint32_t popup, bool isYes) override;

    UIElement* Part(UIName name) const { return page ? page->FindDescendantById(name) : nullptr; }
    UIMenu* GetLootMenu() const;
    void Found() const;
    void ShowNone();
    void EnableLeader(bool isLeader) const;
    void DropQuestion();

    UILink<> page;
    std::unique_ptr<FellowshipList> fellows;
    uint32_t question = 0;  // whether he joins
};
