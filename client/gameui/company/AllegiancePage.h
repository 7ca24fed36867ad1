#pragma once

// To whom the player has sworn, and who has sworn to him: a tree of patrons and vassals below a monarch. One member is
// seen at a time, with his patron above and his vassals below him, and the player can walk from each to the next.
//
// The server tells of a member when it is asked, and of what changes there until another one is wanted, or none.

#include <vector>

#include "client/gameui/common/PlayerListener.h"
#include "client/qualities/records/Adaptors.h"
#include "client/ui/UIController.h"
#include "client/ui/elements/UIListBox.h"

class AllegiancePage final : public UIPanelController, private PlayerListener {
public:
    explicit AllegiancePage(UIController& parent);
    ~AllegiancePage() override;

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnAllegianceChanged(WeenieObject& player, const AllegianceProfileAdaptor& allegiance) override;
    void OnOathOffered(WeenieObject& player, InstanceID patron, const wpstring& name) override;
    void OnOathWithdrawn(WeenieObject& player, InstanceID patron, uint32_t) override;
    void OnSelectionChanged(WeenieObject& player, InstanceID object) override;
    void OnPopupAnswered(uint32_t popup, bool isYes) override;

    bool IsSeen() const;
    void RequestAnew();
    void Request(InstanceID member) const;
    // He may be asked about the one who is there.
    void View(InstanceID member);

    void ShowNone();
    void Show(const AllegianceProfileAdaptor& allegiance);
    void AddMember(const AllegianceDataAdaptor& member, bool isOnline, const AllegianceDataAdaptor& patron);
    UIElement* AddVassal(const AllegianceDataAdaptor& vassal, bool isOnline);
    void AddMessage(const StringInfo& message);
    UIElement* AddRow(UIName name);
    void SetPartText(UIName name, const StringInfo& text, uint32_t state = 0) const;

    uint32_t Ask(const char* token, const StringInfo& name);
    void Dismiss(uint32_t& question);
    // With the one who is viewed.
    bool IsBound() const;
    void UpdateButtons() const;
    UIElement* Part(UIName name) const { return page ? page->FindDescendantById(name) : nullptr; }

    UILink<> page;
    UILink<UIListBox> list;
    const InstanceID self;
    InstanceID selected = InstanceID::Null;
    InstanceID viewed;                           // a member
    InstanceID viewedPatron = InstanceID::Null;  // whose vassal that is
    InstanceID ownPatron = InstanceID::Null;
    StringInfo viewedName;
    InstanceID askedAbout = InstanceID::Null;  // whether he leaves or sends away this one
    std::vector<InstanceID> superiors;         // of the member, up to the monarch
    bool hasAllegiance = false;
    bool isSelfShown = false;  // among the vassals
    uint32_t swearQuestion = 0, breakQuestion = 0;
};
