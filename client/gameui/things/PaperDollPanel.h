#pragma once

// What the player wears: his figure, and around it a place for each thing, with how worn it is. Who clicks on a part of
// the figure selects what he wears there.

#include <array>
#include <map>
#include <memory>

#include "client/gameui/common/ShownFigure.h"
#include "client/gameui/things/ItemIcon.h"
#include "client/gameui/things/PlayerFigure.h"
#include "client/ui/UIController.h"

class PaperDollPanel final : public UIPanelController, private GameEventListener {
public:
    explicit PaperDollPanel(UIController& parent);
    ~PaperDollPanel() override;

    void SetActive(bool on) override;
    void Refresh() override;

private:
    struct Place;
    static const Place Places[];

    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnEquipmentChanged(WeenieObject& source, uint32_t kind, InstanceID item, uint32_t location) override;
    void OnObjectAppeared(InstanceID object) override;
    void OnItemChanged(WeenieObject& source) override;
    void OnLookChanged(WeenieObject& source, const VisualDesc& look) override;
    void OnMountChanged(WeenieObject& source, bool isMounted) override;

    void FillItems();
    void AddItem(InstanceID item, uint32_t location);
    void RemoveItem(InstanceID item, uint32_t location);
    void ShowWear(uint32_t location);
    void PlaceFigure();
    void Drop(const DraggedItem& dropped, uint32_t slot);

    InstanceID player = InstanceID::Null;
    UILink<UIViewport> viewport;
    PlayerFigure figure;
    std::map<uint32_t, std::unique_ptr<ItemIcon>> icons;  // by location
    bool isPicking = false;
    uint32_t picked = 0;     // location
    bool keepsLook = false;  // he rides: his look is that of both
};
