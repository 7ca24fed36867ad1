#pragma once

// What lies in a chest or the like that the player has opened. The window stands where the chest is seen.

#include "client/gameui/things/ContainerListPanel.h"

class WorldObject;

class ExternalContainerPanel final : public UIPanelController, private GameEventListener {
public:
    explicit ExternalContainerPanel(UIController& parent);
    ~ExternalContainerPanel() override;

    void SetActive(bool on) override;

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnObjectAppeared(InstanceID object) override;
    void OnContainerToggled(WeenieObject& source, InstanceID container, bool isOpen) override;
    void OnObjectLeft(WeenieObject& source, bool isKept) override;

    void ListenTo(WeenieObject& object);
    void PutAt(const WeenieObject& container);
    bool FindOnScreen(const WorldObject& object, platform::Size screen, platform::Point& place) const;
    void Close();

    UIElement* field = nullptr;
    UILink<> area;
    std::unique_ptr<ContainerListPanel> list;
};
