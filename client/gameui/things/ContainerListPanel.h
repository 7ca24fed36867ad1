#pragma once

// What lies in a pack or a chest: a place for each thing, and behind them those that are empty. What is dropped here
// moves, after a question when a stack could be parted.
//
// Three numbers of a thing must not be taken for one another. Its *row* is where it stands in this list. Its *place* is
// where it lies in the container, which has several packs: the row, counted from the pack's first place. Its *index* is
// where the script's answer has it among all of the container's things.
//
// Nothing moves here by itself. The player's script asks the server, and tells what has changed when it has answered.

#include <memory>
#include <vector>

#include "client/gameui/common/AmountQuestion.h"
#include "client/gameui/things/ItemIcon.h"
#include "client/ui/UIController.h"

class UIListBox;

class ContainerListPanel final : public UIPanelController, private GameEventListener {
public:
    using UIPanelController::UIPanelController;
    ~ContainerListPanel() override { Reset(); }

    // Shows one pack of a container in a field that has the list. Answers how many places there are.
    uint32_t Init(InstanceID itsContainer, UIElement* itsField, uint32_t itsFirstPlace, uint32_t itsPack);
    uint32_t SetPlaceCount(uint32_t count);
    void Reset();
    void SetActive(bool on) override;

    InstanceID GetContainer() const { return container; }
    uint32_t FirstPlace() const { return firstPlace; }
    uint32_t PlaceCount() const { return placeCount; }
    uint32_t ItemCount() const { return static_cast<uint32_t>(icons.size()); }

private:
    // What was dropped, and where, while the player is asked how many of it he means.
    struct Move {
        DraggedItem dropped;
        uint32_t target = 0;     // place
        uint32_t stackSize = 0;  // all of it
    };

    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnInventoryChanged(WeenieObject& source, InstanceID ofContainer, uint32_t kind, InstanceID item,
                            uint32_t place) override;
    void OnObjectLeft(WeenieObject& source, bool isKept) override;
    void OnAmountChosen(uint32_t request, uint32_t amount) override;

    WeenieObject* Container() const;
    void Refill();
    void AddPlaces(uint32_t count);
    void ClearIcons();
    void AddIcon(InstanceID item, uint32_t row);
    bool RemoveIcon(InstanceID item);
    void SetPending(InstanceID item, bool on);
    void NumberIcons(size_t from);
    uint32_t FindTarget() const;

    void DropItem(const DraggedItem& dropped);
    void DropMoney();
    void MoveItem(const Move& move, uint32_t amount) const;

    InstanceID container = InstanceID::Null;
    UILink<> field;
    UILink<UIListBox> list;
    uint32_t firstPlace = 0, pack = 0, placeCount = 0;
    std::vector<std::unique_ptr<ItemIcon>> icons;  // by row
    bool isAsking = false;                         // a thing's script, about how it looks
    bool isOutdated = false;                       // which has told of a change
    Move pending;
    AmountQuestion itemAmount, moneyAmount;
    uint32_t moneyTarget = 0;
};
