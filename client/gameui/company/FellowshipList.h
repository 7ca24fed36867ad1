#pragma once

// The members of the player's fellowship, the leader first: a list box with how each is called and fares. A click or a
// key selects one.
//
// Where the others are is marked on the map, unless the player does not want that.

#include <memory>

#include "client/gameui/common/PlayerListener.h"
#include "client/gameui/company/FellowEntry.h"
#include "client/ui/UIController.h"
#include "client/ui/elements/UIListBox.h"

class FellowshipList final : public UIPanelController, private PlayerListener {
public:
    FellowshipList(UIController& parent, UIListBox& shownIn, const FellowshipAdaptor& fellowship, bool isInBrief);
    ~FellowshipList() override;

    // Numbers in the bars.
    void ToggleMeterTexts();

private:
    void OnMessage(uint32_t message, uintptr_t action) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t action) override;
    void OnFellowChanged(WeenieObject& source, InstanceID fellow, const FellowAdaptor& record) override;
    void OnFellowLeft(WeenieObject& source, InstanceID fellow) override;
    void OnFellowLevelChanged(WeenieObject& source, InstanceID fellow, uint32_t level) override;
    void OnFellowHealthChanged(WeenieObject& source, InstanceID fellow, uint32_t health, uint32_t loss) override;
    void OnFellowHealthLimited(WeenieObject& source, InstanceID fellow, uint32_t most) override;
    void OnFellowVigorChanged(WeenieObject& source, InstanceID fellow, uint32_t vigor, uint32_t loss) override;
    void OnFellowVigorLimited(WeenieObject& source, InstanceID fellow, uint32_t most) override;
    void OnFellowCellChanged(WeenieObject& source, InstanceID fellow, uint32_t cell) override;
    void OnFellowshipLed(WeenieObject& source, InstanceID newLeader) override;
    void OnSelectionChanged(WeenieObject& source, InstanceID object) override;
    void OnOptionsChanged(WeenieObject& source) override;

    FellowEntry* Find(InstanceID fellow) const;
    void Add(InstanceID fellow, const FellowAdaptor& record);
    void PutLeaderFirst(InstanceID leader);
    void Renumber();
    void EndBehindLast();
    void ShowShares();
    void Select(const UIElement* item) const;

    static bool ShowsOnMap();
    void ShowOnMap(InstanceID fellow) const;
    static void Mark(const FellowEntry& fellow);
    static void ClearMarks();

    UILink<UIListBox> list;
    const bool isBrief;
    std::vector<std::unique_ptr<FellowEntry>> fellows;  // as the list has them
    InstanceID selected = InstanceID::Null;
};
