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
    {7, "SetField2", Setter<&RecipeAdaptor::word2>},
    {8, "GetField2", Getter<&RecipeAdaptor::word2>},
    {13, "SetReadyTime", Member<&RecipeAdaptor::SetReadyTime>},
    {14, "GetReadyTime", Member<&RecipeAdaptor::GetReadyTime>},
    {15, "SetIcon", SetWord<Second, 2>},
    {16, "GetIcon", GetWord<Second, 2>},
    {17, "SetCraft", SetWord<Second, 3>},
    {18, "GetCraft", GetWord<Second, 3>},
    {19, "SetField14", SetWord<Second, 4>},
    {20, "GetField14", GetWord<Second, 4>},
    {21, "SetField15", SetWord<Second, 5>},
    {22, "GetField15", GetWord<Second, 5>},
    {23, "GetId", Getter<&RecipeAdaptor::id>},
    {24, "SetId", Setter<&RecipeAdaptor::id>},
    {25, "SetField3", SetWord<First, 0>},
    {26, "SetField4", SetWord<First, 1>},
    {27, "SetField5", SetWord<First, 2>},
    {28, "SetField6", SetWord<First, 3>},
    {29, "SetField7", SetWord<First, 4>},
    {30, "SetField8", SetWord<First, 5>},
    {31, "SetField9", SetWord<First, 6>},
    {32, "SetField10", SetWord<First, 7>},
    {33, "SetField11", SetWord<First, 8>},
    {34, "SetSource", Member<&RecipeAdaptor::SetSource>},
    {35, "SetField16", SetWord<Second, 6>},
    {36, "GetField16", GetWord<Second, 6>},
    {37, "SetField17", SetWord<Second, 7>},
    {38, "GetField17", GetWord<Second, 7>},
    {39, "IsListed", Member<&RecipeAdaptor::IsListed>},
    {40, "SetIsListed", SetWord<Second, 8>},
};
const GlueType<RecipeAdaptor> recipeType(170, "RecipeAdaptor");
const NativesOf<RecipeAdaptor> recipeNatives(RecipeMethods);

constexpr NativeMethod IngredientMethods[] = {
    {1, "GetSlot", Getter<&IngredientAdaptor::word1>},
    {2, "SetSlot", Setter<&IngredientAdaptor::word1>},
    {5, "GetName", Getter<&IngredientAdaptor::text>},
    {6, "SetName", Setter<&IngredientAdaptor::text>},
    {7, "GetField2", Getter<&IngredientAdaptor::word2>},
    {8, "SetField2", Setter<&IngredientAdaptor::word2>},
    {9, "GetSwitch", Plain<[](const IngredientAdaptor& ingredient) { return ingredient.word3 != 0; }>},
    {10, "SetSwitch", Plain<[](IngredientAdaptor& ingredient) { ingredient.word3 = 1; }>},
};
const GlueType<IngredientAdaptor> ingredient(165, "IngredientAdaptor");
const NativesOf<IngredientAdaptor> ingredientNatives(IngredientMethods);

}  // namespace
