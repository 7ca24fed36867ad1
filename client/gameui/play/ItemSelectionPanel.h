#pragma once

// What clicks on the land mean, and the keys that select whom the player has to do with. A click asks the world what
// lies under the mouse, and a picture later it is known. Whoever is selected and dies or goes makes room for another
// one.

#include "client/events/GameEventListener.h"
#include "client/ui/UIController.h"
#include "core/InstanceID.h"

class ItemSelectionPanel final : public UIPanelController, private GameEventListener {
public:
    explicit ItemSelectionPanel(UIController& parent);
    ~ItemSelectionPanel() override;

private:
    // What is to be done with what he clicked on, beside selecting it.
    struct Pick {
        bool isPending = false, uses = false, examines = false;
    };

    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnSelectionWanted(uint32_t action) override { SelectBy(action); }
    void OnObjectAppeared(InstanceID object) override;
    void OnObjectLeft(WeenieObject& source, bool isKept) override;
    void OnStateChanged(WeenieObject& source, uint32_t flag) override;
    void OnTargetProposed(WeenieObject& source, InstanceID target) override;
    void OnUsageCursorChanged(WeenieObject& source, bool isShown) override;

    void Follow(WeenieObject& object);
    void TellPointer() const;
    void StartPick();
    void FinishPick();
    void SelectBy(uint32_t action);

    UIElement* field = nullptr;  // all of the screen, behind every window
    InstanceID proposed = InstanceID::Null;
    Pick pick;
};
