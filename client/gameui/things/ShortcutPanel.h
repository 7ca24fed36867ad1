#pragma once

// The bar of shortcuts: a hundred numbered fields in rows of ten, of which one to five are seen. A field stands for a
// skill, a thing or a line for the chat; a click or its key uses it.
//
// The player's script owns the shortcuts. Here is a copy, and every change is told there. The list has more elements
// than fields, so that the last page can fill all rows; those spare ones hold nothing and take nothing.

#include <map>
#include <vector>

#include "client/events/GameEventListener.h"
#include "client/gameui/common/DraggedItem.h"
#include "client/glue/calls/ShortcutCalls.h"
#include "client/ui/UIController.h"

class UIListBox;

class ShortcutPanel final : public UIPanelController, private GameEventListener {
public:
    ShortcutPanel(UIController& parent, UIElement* host);
    ~ShortcutPanel() override;

    void SetActive(bool on) override;

private:
    static constexpr uint32_t Fields = 100, PerRow = 10;

    // Until a skill can be used again. Its meter is looked up each time, as elements come and go.
    struct Wait {
        uint32_t field, ability;
        double total, end;  // seconds
    };

    // --- what happens ---
    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnShortcutsLoaded(WeenieObject&) override { Reload(); }
    void OnOptionsLoaded(WeenieObject&) override { OnOptions(); }
    void OnOptionsChanged(WeenieObject&) override { OnOptions(); }
    void OnAttackToggled(WeenieObject& source, bool isOn) override;
    void OnAbilityTimesChanged(WeenieObject&) override { UpdateWaits(); }
    void OnSkillChanged(WeenieObject& source, uint32_t skill) override;
    void OnAbilityAsked(WeenieObject& source, uint32_t ability, uint32_t request) override;
    void OnAbilityBegun(WeenieObject& source, uint32_t request) override;
    void OnAbilityEnded(WeenieObject& source, uint32_t request) override;
    void OnAbilityToggled(WeenieObject& source, uint32_t ability, bool isOn) override;
    void OnEquipmentChanged(WeenieObject& source, uint32_t kind, InstanceID item, uint32_t location) override;
    void OnInventoryChanged(WeenieObject& source, InstanceID container, uint32_t kind, InstanceID item,
                            uint32_t place) override;
    void OnRecipeRemoved(WeenieObject& source, uint32_t recipe) override;
    void OnObjectAppeared(InstanceID object) override;
    void OnObjectLeft(WeenieObject& source, bool isKept) override;

    void OnAction(uint32_t action);
    void OnOptions();
    void OnKindChanged(uint32_t kind, InstanceID item);
    void OnDropped(const UIDropRecord& drop);
    void OnSkillPicked(const UIElement& node);

    // --- the shortcuts ---
    void Reload();
    void SetShortcut(uint32_t field, const ShortcutInfo& shortcut);
    void ClearShortcut(uint32_t field) { SetShortcut(field, {}); }
    // Takes away what stands for something that is no more.
    void CheckShortcut(uint32_t field);
    void Examine(const ShortcutInfo& shortcut) const;
    static bool ReadShortcut(const UIElement& element, ShortcutInfo& shortcut);

    // --- their elements ---
    UIElement* MakeElement(uint32_t field);
    void ShowItem(uint32_t field);
    // It waits while the server is asked about it, and while nobody has told of it.
    void MarkItem(uint32_t field, bool isAsked);
    void ShowNumber(UIElement& element, uint32_t field) const;
    UIElement* ElementOf(uint32_t field) const;
    template <class Test, class Use>
    void ForEach(Test isMeant, Use use);
    void SetAbilityState(uint32_t ability, uint32_t state, bool isDragable);

    void UpdateWait(uint32_t field);
    void UpdateWaits();
    void ShowMeters();

    // --- the view ---
    void ShowPage(uint32_t page);
    void ShowPageNumber() const;
    void FitRows();
    void FitElements();
    void SnapToRows();
    void SetRows(uint32_t rows, int32_t height);
    void ShowAttack();
    void Attack(bool on);

    UIElement* bar = nullptr;
    UILink<UIListBox> list;
    UILink<> startAttack, stopAttack;
    ShortcutList shortcuts;
    uint32_t firstField = 0;
    bool isAttacking = false;
    bool wantsFit = true;
    bool isRelayout = false;
    std::vector<Wait> waits;
    std::map<uint32_t, uint32_t> requests;  // abilities that are being used
};
