#pragma once

// Crafts, their recipes, and what lies ready for one. Ingredients lie in slots, which are counted from 1.

#include "client/glue/calls/WeenieCall.h"
#include "client/qualities/records/Adaptors.h"

namespace weenie_call {

// --- crafts ---
inline const WeenieCall<bool(std::vector<CraftSkillAdaptor>& crafts)> GetCrafts{0x11F};
inline const WeenieCall<bool(uint32_t craft, CraftSkillAdaptor& record)> GetCraft{0x11E};
inline const WeenieCall<bool(uint32_t craft, uint32_t& base, uint32_t& current)> GetCraftLevel{0x120};
inline const WeenieCall<uint64_t()> CraftExperience{0x124};
inline const WeenieCall<bool(uint32_t craft)> MayRaiseCraft{0x128};
inline const WeenieCall<bool(uint32_t craft)> CanAffordCraft{0x129};
inline const WeenieCall<void(uint32_t craft)> RaiseCraft{0x12A};

// --- recipes ---
inline const WeenieCall<bool(uint32_t craft, std::vector<RecipeAdaptor>& recipes)> GetRecipes{0x9B};
inline const WeenieCall<bool(uint32_t recipe, RecipeAdaptor& record)> GetRecipe{0x9A};
// Answers the category's number.
inline const WeenieCall<uint32_t(uint32_t recipe, StringInfo& name)> GetRecipeCategory{0x12B};
inline const WeenieCall<void(uint32_t recipe)> OpenRecipe{0x123};
// What so many pieces need, and the slots that it takes, a bit for each.
inline const WeenieCall<bool(uint32_t recipe, uint32_t quantity, uint32_t& slots,
                             std::vector<IngredientAdaptor>& ingredients)>
    GetIngredients{0x121};
// These answer whether it is another one than before.
inline const WeenieCall<bool(uint32_t recipe, uint32_t quantity, uint32_t& difficulty, uint32_t& band)> GetDifficulty{
    0x122};
inline const WeenieCall<bool(uint32_t recipe, uint32_t quantity, uint32_t& cost)> GetCraftCost{0x127};

// --- work ---
// What he has that might be used.
inline const WeenieCall<void(std::vector<InstanceID>& items)> GetCraftItems{0xE9};
inline const WeenieCall<bool(uint32_t recipe, uint32_t slot)> WantsIngredient{0x125};
inline const WeenieCall<uint32_t(uint32_t recipe, uint32_t slot, InstanceID item, uint32_t quantity, uint32_t& fits)>
    CheckIngredient{0x126};
inline const WeenieCall<void(uint32_t recipe, uint32_t slot, InstanceID item, uint32_t quantity)> PlaceIngredient{0x9D};
inline const WeenieCall<void(uint32_t recipe, uint32_t quantity, const FlatTable<uint32_t, InstanceID>& items)> Craft{
    0x9E};

}  // namespace weenie_call
