#pragma once

// The animals that follow the player: what they are called, how they behave, and whether somebody attacks them. He
// gives them orders together, and each a way to behave and a name.
//
// A way to behave that he has chosen is asked for again and again until the game says that it holds.

#include "client/gameui/common/PlayerListener.h"
#include "client/ui/UIController.h"
#include "client/ui/elements/UIListBox.h"

class PetPanel final : public UIPanelController, private PlayerListener {
public:
    explicit PetPanel(UIController& parent);
    ~PetPanel() override;

    // Without animals it stays hidden.
    void SetActive(bool on) override;

private:
    struct Pet {
        InstanceID id;
        wpstring name;
        uint32_t mode;    // as the game has said
        uint32_t wanted;  // as he has chosen
        UIElement* row;
        double attackedAt = 0;  // game time; 0 while it is safe
    };

    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnPetAdded(WeenieObject& player, InstanceID id, const StringInfo& name, uint32_t icon, uint32_t mode) override;
    void OnPetRemoved(WeenieObject& player, InstanceID id) override;
    void OnPetNamed(WeenieObject& player, InstanceID id, const StringInfo& name) override;
    void OnPetModeChanged(WeenieObject& player, InstanceID id, uint32_t mode) override;
    void OnPetEndangered(WeenieObject& player, InstanceID id) override;
    void OnSelectionChanged(WeenieObject& player, InstanceID object) override;
    void OnOptionsChanged(WeenieObject&) override { ShowOrHide(); }

    Pet* Find(InstanceID id);
    Pet* PetOf(UIElement* element);
    bool Remove(InstanceID id);
    void ShowOrHide();
    static void ShowName(const Pet& pet);
    static void ShowMode(Pet& pet, uint32_t mode);
    void Press(UIElement* row, uintptr_t action);
    void BeginNaming(const Pet& pet);
    void EndNaming(UIText& entry);
    void StopNaming(const Pet& pet);
    void ChooseNextMode(Pet& pet, int step);
    void Command(uint32_t button) const;

    UIElement* field = nullptr;
    UIListBox* list = nullptr;
    std::vector<Pet> pets;
    InstanceID selected = InstanceID::Null;
    double lastTick = 0;
};
