#pragma once

// Work after a recipe. The player lays what it takes into the window's slots, says how many he wants, and has it made.
// Things stay in his packs meanwhile: a slot only names one of them, and is empty again as soon as that no longer fits.
//
// What fits, what it costs and how hard it is, the player's script knows (client/glue/calls/CraftCalls.h).

#include "client/gameui/common/PlayerListener.h"
#include "client/qualities/records/Adaptors.h"
#include "client/ui/UIController.h"
#include "client/ui/elements/UIListBox.h"

class CraftPanel final : public UIPanelController, private PlayerListener {
public:
    explicit CraftPanel(UIController& parent);
    ~CraftPanel() override;

    void SetActive(bool on) override;

private:
    static constexpr uint32_t MostSlots = 32;  // counted from 1

    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnRecipeOpened(WeenieObject& player, uint32_t id) override;
    void OnIngredientPlaced(WeenieObject& player, uint32_t, uint32_t slot, InstanceID item, uint32_t ofQuantity,
                            bool isRefused) override;
    void OnCraftDone(WeenieObject& player, uint32_t, bool staysOpen) override;
    void OnCraftSkillChanged(WeenieObject& player, const CraftSkillAdaptor& skill) override;
    void OnMountChanged(WeenieObject& player, bool isNowMounted) override;
    void OnEquipmentChanged(WeenieObject& player, uint32_t kind, InstanceID item, uint32_t location) override;
    void OnInventoryChanged(WeenieObject& player, InstanceID container, uint32_t kind, InstanceID item,
                            uint32_t place) override;
    void OnItemChanged(WeenieObject& item) override;
    void OnObjectLeft(WeenieObject& source, bool isKept) override;

    // --- the recipe ---
    bool IsTooHard() const;
    uint32_t GetBand() const;
    void ShowName() const;
    void ShowCost() const;
    void ShowCharges() const;
    void ShowCraftButton() const;
    void Resize() const;
    void Reset();

    // --- how many ---
    void SetQuantity(int32_t newQuantity);
    void ReadQuantity();
    void ShowQuantity() const;
    void AskForQuantity();

    // --- slots ---
    void UpdateSlots();
    UIElement* RowOf(uint32_t slot) const;
    UIElement* MakeRow(uint32_t slot);
    uint32_t SlotOf(InstanceID item) const;  // 0 for what lies in none
    void Drop(InstanceID item);
    void Place(UIElement& row, uint32_t slot, InstanceID item) const;
    void Fill(uint32_t slot, InstanceID item);
    void Clear(uint32_t slot);
    void ClearAll();
    bool Fits(uint32_t slot, InstanceID item);
    void CheckItem(InstanceID item);
    void CheckAll();
    void FillAll();

    void Make();
    void SetBusy(bool on);

    UIElement* Part(UIName name) const { return field->NeedDescendant(name); }

    UIElement* field = nullptr;
    UIListBox* list = nullptr;  // a row for each slot, by their numbers
    RecipeAdaptor recipe;
    int32_t quantity = 0;
    int32_t skillLevel = 0;
    FlatTable<uint32_t, InstanceID> items{MostSlots};  // by their slots
    double typedUntil = 0;                             // he still writes a number until then; 0 when he does not
    bool isMounted = false;
    bool isBusy = false;   // the server has an order
    double busyUntil = 0;  // no answer is awaited longer
};
