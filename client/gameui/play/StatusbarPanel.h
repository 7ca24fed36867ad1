#pragma once

// The strip that always tells the player how he is: his bars, what lies on him, and a few signs.

#include "client/gameui/play/EffectsPanel.h"
#include "client/gameui/play/StatusIndicators.h"
#include "client/gameui/play/VitalsPanel.h"

class StatusbarPanel final : public UIPanelController {
public:
    explicit StatusbarPanel(UIController& parentController);
    ~StatusbarPanel() override;

    // Labels over the land keep away from it.
    void SetActive(bool on) override;

private:
    UILink<> root;
    std::vector<std::unique_ptr<UIPanelController>> parts;
};
