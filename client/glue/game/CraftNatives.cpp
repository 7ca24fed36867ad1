// Crafts, their recipes and ingredients, as scripts tell the interface of them.

#include "client/glue/game/RecordNatives.h"
#include "client/qualities/records/Adaptors.h"

namespace {

using namespace record_native;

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
const NativesOf<CraftSkillAdaptor> craftNatives(CraftMethods);

constexpr auto First = &RecipeAdaptor::firstWords;
constexpr auto Second = &RecipeAdaptor::secondWords;

constexpr NativeMethod RecipeMethods[] = {
    {3, "GetName", Getter<&RecipeAdaptor::name>},
    {4, "SetName", Setter<&RecipeAdaptor::name>},
    {5, "GetSecondText", Getter<&RecipeAdaptor::secondText>},
    {6, "SetSecondText", Setter<&RecipeAdaptor::secondText>},
    {7, "SetCharges", Setter<&RecipeAdaptor::charges>},
    {8, "GetCharges", Getter<&RecipeAdaptor::charges>},
    {13, "SetReadyTime", Member<&RecipeAdaptor::SetReadyTime>},
    {14, "GetReadyTime", Member<&RecipeAdaptor::GetReadyTime>},
    {15, "SetIcon", SetWord<Second, RecipeAdaptor::Icon>},
    {16, "GetIcon", GetWord<Second, RecipeAdaptor::Icon>},
    {17, "SetCraft", SetWord<Second, RecipeAdaptor::Craft>},
    {18, "GetCraft", GetWord<Second, RecipeAdaptor::Craft>},
    {19, "SetCost", SetWord<Second, RecipeAdaptor::Cost>},
    {20, "GetCost", GetWord<Second, RecipeAdaptor::Cost>},
    {21, "SetCostGrows", SetWord<Second, RecipeAdaptor::CostGrows>},
    {22, "GetCostGrows", GetWord<Second, RecipeAdaptor::CostGrows>},
    {23, "GetId", Getter<&RecipeAdaptor::id>},
    {24, "SetId", Setter<&RecipeAdaptor::id>},
    {25, "SetLeast", SetWord<First, RecipeAdaptor::Least>},
    {26, "SetMost", SetWord<First, RecipeAdaptor::Most>},
    {27, "SetUsual", SetWord<First, RecipeAdaptor::Usual>},
    {28, "SetFillsItself", SetWord<First, RecipeAdaptor::FillsItself>},
    {29, "SetSlotCount", SetWord<First, RecipeAdaptor::SlotCount>},
    {30, "SetHasBand", SetWord<First, RecipeAdaptor::HasBand>},
    {31, "SetBand", SetWord<First, RecipeAdaptor::Band>},
    {32, "SetDifficulty", SetWord<First, RecipeAdaptor::Difficulty>},
    {33, "SetDifficultyGrows", SetWord<First, RecipeAdaptor::DifficultyGrows>},
    {34, "SetMargin", Member<&RecipeAdaptor::SetMargin>},
    {35, "SetIsLocked", SetWord<Second, RecipeAdaptor::IsLocked>},
    {36, "GetIsLocked", GetWord<Second, RecipeAdaptor::IsLocked>},
    {37, "SetField17", SetWord<Second, 7>},
    {38, "GetField17", GetWord<Second, 7>},
    {39, "IsListed", Member<&RecipeAdaptor::IsListed>},
    {40, "SetIsListed", SetWord<Second, RecipeAdaptor::Listed>},
};
const GlueType<RecipeAdaptor> recipeType(170, "RecipeAdaptor");
const NativesOf<RecipeAdaptor> recipeNatives(RecipeMethods);

constexpr NativeMethod IngredientMethods[] = {
    {1, "GetSlot", Getter<&IngredientAdaptor::slot>},
    {2, "SetSlot", Setter<&IngredientAdaptor::slot>},
    {5, "GetName", Getter<&IngredientAdaptor::name>},
    {6, "SetName", Setter<&IngredientAdaptor::name>},
    {7, "GetField2", Getter<&IngredientAdaptor::word2>},
    {8, "SetField2", Setter<&IngredientAdaptor::word2>},
    {9, "GetSwitch", Plain<[](const IngredientAdaptor& ingredient) { return ingredient.word3 != 0; }>},
    {10, "SetSwitch", Plain<[](IngredientAdaptor& ingredient) { ingredient.word3 = 1; }>},
};
const GlueType<IngredientAdaptor> ingredient(165, "IngredientAdaptor");
const NativesOf<IngredientAdaptor> ingredientNatives(IngredientMethods);

}  // namespace
