// Crafts, their recipes and ingredients, as scripts tell the interface of them.

#include "client/glue/game/RecordNatives.h"
#include "client/qualities/records/Adaptors.h"

namespace {

using namespace record_native;

// Getter and Setter take a pointer to the field, so the type a script gives or gets follows from
// the field's declaration, and changing that changes the script's side too. Each property has its
// getter on an odd number and its setter on the next even one, from 1 and 2 for the id to 15 and
// 16 for the share.
constexpr NativeMethod CraftMethods[] = {
    {1, "GetId", Getter<&CraftSkillAdaptor::id>},
    {2, "SetId", Setter<&CraftSkillAdaptor::id>},
    {3, "GetName", Getter<&CraftSkillAdaptor::name>},
    {4, "SetName", Setter<&CraftSkillAdaptor::name>},
    {5, "GetSecondText", Getter<&CraftSkillAdaptor::secondText>},
    {6, "SetSecondText", Setter<&CraftSkillAdaptor::secondText>},
    {7, "GetIcon", Getter<&CraftSkillAdaptor::icon>},
    {8, "SetIcon", Setter<&CraftSkillAdaptor::icon>},
    {9, "GetBaseRating", Getter<&CraftSkillAdaptor::baseRating>},
    {10, "SetBaseRating", Setter<&CraftSkillAdaptor::baseRating>},
    {11, "GetRaiseCost", Getter<&CraftSkillAdaptor::raiseCost>},
    {12, "SetRaiseCost", Setter<&CraftSkillAdaptor::raiseCost>},
    {13, "GetRating", Getter<&CraftSkillAdaptor::rating>},
    {14, "SetRating", Setter<&CraftSkillAdaptor::rating>},
    {15, "GetShare", Getter<&CraftSkillAdaptor::share>},
    {16, "SetShare", Setter<&CraftSkillAdaptor::share>},
};
const GlueType<CraftSkillAdaptor> craft(6868, "CraftSkillAdaptor");
// Nothing else names this object, and the unnamed namespace keeps it from other files, so its work
// is done by being constructed. Removing it as unused would cut the table off from scripts.
const NativesOf<CraftSkillAdaptor> craftNatives(CraftMethods);

// Each entry carries its own number, which does not follow from its place in the array: the
// numbers begin at 3 and jump from 8 to 13. The getter comes first up to 6, the setter from 7 to
// 22. From least to difficultyGrows there are setters only, so a script can't read those back
// through this table. IsListed answers yes for whatever is not 0, so a stored 2 reads as true,
// while GetIsLocked hands over the field itself.
constexpr NativeMethod RecipeMethods[] = {
    {3, "GetName", Getter<&RecipeAdaptor::name>},
    {4, "SetName", Setter<&RecipeAdaptor::name>},
    {5, "GetSecondText", Getter<&RecipeAdaptor::secondText>},
    {6, "SetSecondText", Setter<&RecipeAdaptor::secondText>},
    {7, "SetCharges", Setter<&RecipeAdaptor::charges>},
    {8, "GetCharges", Getter<&RecipeAdaptor::charges>},
    {13, "SetReadyTime", Setter<&RecipeAdaptor::readyTime>},
    {14, "GetReadyTime", Getter<&RecipeAdaptor::readyTime>},
    {15, "SetIcon", Setter<&RecipeAdaptor::icon>},
    {16, "GetIcon", Getter<&RecipeAdaptor::icon>},
    {17, "SetCraft", Setter<&RecipeAdaptor::craft>},
    {18, "GetCraft", Getter<&RecipeAdaptor::craft>},
    {19, "SetCost", Setter<&RecipeAdaptor::cost>},
    {20, "GetCost", Getter<&RecipeAdaptor::cost>},
    {21, "SetCostGrows", Setter<&RecipeAdaptor::costGrows>},
    {22, "GetCostGrows", Getter<&RecipeAdaptor::costGrows>},
    {23, "GetId", Getter<&RecipeAdaptor::id>},
    {24, "SetId", Setter<&RecipeAdaptor::id>},
    {25, "SetLeast", Setter<&RecipeAdaptor::least>},
    {26, "SetMost", Setter<&RecipeAdaptor::most>},
    {27, "SetUsual", Setter<&RecipeAdaptor::usual>},
    {28, "SetFillsItself", Setter<&RecipeAdaptor::fillsItself>},
    {29, "SetSlotCount", Setter<&RecipeAdaptor::slotCount>},
    {30, "SetHasBand", Setter<&RecipeAdaptor::hasBand>},
    {31, "SetBand", Setter<&RecipeAdaptor::band>},
    {32, "SetDifficulty", Setter<&RecipeAdaptor::difficulty>},
    {33, "SetDifficultyGrows", Setter<&RecipeAdaptor::difficultyGrows>},
    {34, "SetMargin", Member<&RecipeAdaptor::SetMargin>},
    {35, "SetIsLocked", Setter<&RecipeAdaptor::isLocked>},
    {36, "GetIsLocked", Getter<&RecipeAdaptor::isLocked>},
    {37, "SetField17", Setter<&RecipeAdaptor::field17>},
    {38, "GetField17", Getter<&RecipeAdaptor::field17>},
    {39, "IsListed", Plain<[](const RecipeAdaptor& recipe) { return recipe.isListed != 0; }>},
    {40, "SetIsListed", Setter<&RecipeAdaptor::isListed>},
};
const GlueType<RecipeAdaptor> recipeType(170, "RecipeAdaptor");
const NativesOf<RecipeAdaptor> recipeNatives(RecipeMethods);

// SetSwitch takes no value: it stores 1, and GetSwitch then answers true, as it does for whatever
// is not 0. The numbers 3 and 4 have no method.
constexpr NativeMethod IngredientMethods[] = {
    {1, "GetSlot", Getter<&IngredientAdaptor::slot>},
    {2, "SetSlot", Setter<&IngredientAdaptor::slot>},
    {5, "GetName", Getter<&IngredientAdaptor::name>},
    {6, "SetName", Setter<&IngredientAdaptor::name>},
    {7, "GetField2", Getter<&IngredientAdaptor::field2>},
    {8, "SetField2", Setter<&IngredientAdaptor::field2>},
    {9, "GetSwitch", Plain<[](const IngredientAdaptor& ingredient) { return ingredient.isOn != 0; }>},
    {10, "SetSwitch", Plain<[](IngredientAdaptor& ingredient) { ingredient.isOn = 1; }>},
};
const GlueType<IngredientAdaptor> ingredient(165, "IngredientAdaptor");
const NativesOf<IngredientAdaptor> ingredientNatives(IngredientMethods);

}  // namespace
