#pragma once

// Trade with another player: what he offers, what the player offers, and who accepts. The server decides all of it; the
// window shows what has become so, and passes on what the player wants.

#include <array>
#include <memory>
#include <vector>

#include "client/gameui/common/AmountQuestion.h"
#include "client/gameui/common/PlayerListener.h"
#include "client/gameui/things/ItemIcon.h"
#include "client/ui/UIController.h"

class SecureTradePanel final : public UIPanelController, private PlayerListener {
public:
    explicit SecureTradePanel(UIController& parent);
    ~SecureTradePanel() override;

    void SetActive(bool on) override;

private:
    struct Offer {
        UILink<> row;
        std::unique_ptr<ItemIcon> icon;
    };
    enum Side : uint8_t { Self, Other };

    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnTradeAsked(WeenieObject& source, InstanceID asker, InstanceID asked, const wpstring& name) override;
    void OnPopupAnswered(uint32_t popup, bool isYes) override;
    void OnTradeOpened(WeenieObject& source) override;
    void OnTradeEnded(WeenieObject& source, InstanceID who, uint32_t reason) override;
    void OnTradeAccepted(WeenieObject& source, InstanceID who) override;
    void OnTradeDeclined(WeenieObject& source, InstanceID who) override;
    void OnTradeEmptied(WeenieObject& source) override;
    void OnTradeReset(WeenieObject& source) override;
    void OnTradeItemAdded(WeenieObject& source, InstanceID owner, InstanceID item, uint32_t amount) override;
    void OnTradeItemRemoved(WeenieObject& source, InstanceID owner, InstanceID item) override;
    void OnAmountChosen(uint32_t request, uint32_t amount) override;

    Side SideOf(InstanceID who) const { return who == self ? Self : Other; }
    UIElement* Find(Side side, uint32_t name) const;
    UIListBox* ListOf(Side side) const;
    void Mark(Side side, uint32_t state) const;
    void FreeButton(uint32_t button) const;
    void Empty();
    void Close();
    void OfferItem(const DraggedItem& dropped);
    void OfferMoney();

    UIElement* field = nullptr;
    InstanceID self = InstanceID::Null, partner = InstanceID::Null;
    StringInfo partnerName;
    uint32_t question = 0;  // popup: whether he trades with the partner. It stays known until the trade ends
    std::array<std::vector<Offer>, 2> offers;  // by side
    InstanceID pending = InstanceID::Null;     // while he is asked how many of it he offers
    AmountQuestion amount, moneyAmount;
    bool isClosing = false;  // the partner has ended it, which the player reads for a while
    double closeTime = 0;
};
