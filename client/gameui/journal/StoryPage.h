#pragma once

// The acts of the story that the player has come to, and their scenes. One that he has seen can be seen again.

#include <map>

#include "client/gameui/common/PlayerListener.h"
#include "client/qualities/records/gmActInfo.h"
#include "client/ui/UIController.h"
#include "client/ui/elements/UIListBox.h"

class StoryPage final : public UIPanelController, private PlayerListener {
public:
    explicit StoryPage(UIController& parent);

    void SetActive(bool on) override;

private:
    struct Act {
        bool isOpen = false;
        bool isChanged = false;  // since he looked last
    };

    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnActChanged(WeenieObject& source, uint32_t kind, uint32_t act) override;

    void ShowActs();
    void ShowAct(const gmActInfo& act);
    void PlayAgain(uint32_t actId, uint32_t sceneId) const;

    UIListBox* list = nullptr;
    gmActInfoList acts;
    std::map<uint32_t, Act> states;  // by the acts' ids
    uint32_t current = 0;
    bool isDue = false;   // the list must be shown anew
    bool isSeen = false;  // as was known last
};
