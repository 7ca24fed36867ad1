#pragma once

// The player's friends, who is there and who is not, and how he wants to be seen by them. The presence service keeps
// the list.

#include "client/gameui/common/PlayerListener.h"
#include "client/qualities/records/InterfaceRecords.h"
#include "client/ui/UIController.h"
#include "client/ui/elements/UIListBox.h"

class UIMenu;

class FriendsPage final : public UIPanelController, private PlayerListener {
public:
    explicit FriendsPage(UIController& parent);

private:
    using Friends = std::vector<BraskenUserStatus>;  // in the order in which they came

    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnFriendsListed(WeenieObject& player, const Friends& friends) override;
    void OnFriendAdded(WeenieObject& player, const wpstring& name) override;
    void OnFriendRemoved(WeenieObject& player, const wpstring& name) override;
    void OnFriendChanged(WeenieObject& player, const BraskenUserStatus& status) override;
    void OnSelectionChanged(WeenieObject& player, InstanceID object) override;
    void OnOwnStatusChanged(WeenieObject& player, uint32_t status) override;

    void Rebuild();
    void AddRow(const BraskenUserStatus& person);
    void UpdateButtons();
    // The row in which he stands, or -1.
    int32_t RowOf(const wpstring& name) const;
    wpstring SelectedFriend() const;
    void Remove() const;
    void SetOwnStatus() const;

    UILink<> page, addButton, removeButton;
    UILink<UIListBox> list;
    UILink<UIMenu> statusMenu;
    Friends online, offline;
    bool isFilling = false;  // the menu's choice is not the player's
};
