#pragma once

// The player's crafts, the categories of one of them, and the recipes of one of those. He goes from each to the next
// and back. What he chooses is examined; recipes are opened, or dragged into his shortcuts.

#include <vector>

#include "client/gameui/common/PlayerListener.h"
#include "client/qualities/records/Adaptors.h"
#include "client/qualities/records/ExaminationProfile.h"
#include "client/ui/UIController.h"
#include "client/ui/elements/UIListBox.h"

class CraftSkillPage final : public UIPanelController, private PlayerListener {
public:
    explicit CraftSkillPage(UIController& parent);

private:
    enum class View : uint8_t { Crafts, Categories, Recipes };
    struct Recipe {
        RecipeAdaptor record;
        uint32_t category;
    };

    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnExaminationAsked(WeenieObject& player, const ExaminationRequest& request) override;
    void OnRecipesChanged(WeenieObject& player) override;

    void GoForward(uint32_t id);
    void GoBack();
    void Press(uint32_t elementId, uint32_t id, bool isDouble);
    void DragRecipe(uint32_t id) const;

    void SelectCraft(uint32_t id);
    void SelectCategory(uint32_t id);
    void SelectRecipe(uint32_t id);
    void ReadRecipes();

    void SetView(View newView);
    void ShowCrafts();
    void ShowCategories();
    void ShowRecipes();
    void ShowCraft(const CraftSkillAdaptor& craft, UIElement& element) const;
    void ShowCategory(const IdAndText& shown, UIElement& element) const;
    void ShowRecipe(const RecipeAdaptor& shown, UIElement& element) const;
    void ShowSelected() const;
    void Mark(UIListBox* list, uint32_t id);

    UIElement* Part(uint32_t name) const { return page->FindDescendantById(name); }
    UIListBox* EmptyList(uint32_t name) const;

    UIElement *page = nullptr, *dragged = nullptr;
    View view = View::Crafts;
    uint32_t craft = 0, category = 0, recipe = 0;  // 0 for none
    std::vector<Recipe> recipes;                   // of the craft
    std::vector<IdAndText> categories;             // of the recipes, by their ids
    UILink<> marked;
};
