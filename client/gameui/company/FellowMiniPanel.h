#pragma once

// The player's fellows in brief, over the land.

#include <memory>

#include "client/gameui/company/FellowshipList.h"

class FellowMiniPanel final : public UIPanelController, private PlayerListener {
public:
    explicit FellowMiniPanel(UIController& parent);
    ~FellowMiniPanel() override;

    // It is seen only while he has a fellowship.
    void SetActive(bool on) override;

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnFellowshipChanged(WeenieObject& player, const FellowshipAdaptor& fellowship) override;
    void OnFellowshipEnded(WeenieObject& player) override;

    UIElement* field;
    std::unique_ptr<FellowshipList> fellows;
};
