// Crafts, their recipes and ingredients, as scripts tell the interface of them.

#include "client/glue/game/RecordNatives.h"
#include "client/qualities/records/Adaptors.h"

namespace {

using namespace record_native;

constexpr NativeMethod CraftMethods[] = {
    {1, "GetId", Getter<&CraftSkillAdaptor::word1>},
    {2, "SetId", Setter<&CraftSkillAdaptor::word1>},
    {3, "GetName", Getter<&CraftSkillAdaptor::firstText>},
    {4, "SetName", Setter<&CraftSkillAdaptor::firstText>},
    {5, "GetSecondText", Getter<&CraftSkillAdaptor::secondText>},
    {6, "SetSecondText", Setter<&CraftSkillAdaptor::secondText>},
    {7, "GetField2", Getter<&CraftSkillAdaptor::word2>},
    {8, "SetField2", Setter<&CraftSkillAdaptor::word2>},
    {9, "GetField3", Getter<&CraftSkillAdaptor::word3>},
    {10, "SetField3", Setter<&CraftSkillAdaptor::word3>},
    {11, "GetRaiseCost", Getter<&CraftSkillAdaptor::value>},
    {12, "SetRaiseCost", Setter<&CraftSkillAdaptor::value>},
    {13, "GetField4", Getter<&CraftSkillAdaptor::word4>},
    {14, "SetField4", Setter<&CraftSkillAdaptor::word4>},
    {15, "GetFactor", Getter<&CraftSkillAdaptor::factor>},
    {16, "SetFactor", Setter<&CraftSkillAdaptor::factor>},
};
const GlueType<CraftSkillAdaptor> craft(6868, "CraftSkillAdaptor");
const NativesOf<CraftSkillAdaptor> craftNatives(CraftMethods);

constexpr auto First = &RecipeAdaptor::firstWords;
constexpr auto Second = &RecipeAdaptor::secondWords;

constexpr NativeMethod RecipeMethods[] = {
    {3, "GetName", Getter<&RecipeAdaptor::firstText>},
    {4, "SetName", Setter<&RecipeAdaptor::firstText>},
    {5, "GetSecondText", Getter<&RecipeAdaptor::secondText>},
    {6, "SetSecondText", Setter<&RecipeAdaptor::secondText>},
    {7, "SetField2", Setter<&RecipeAdaptor::word2>},
    {8, "GetField2", Getter<&RecipeAdaptor::word2>},
    // The first two of the second words are one number.
    {13, "SetNumber", Plain<[](RecipeAdaptor& recipe, double number) {
         std::memcpy(recipe.secondWords.data(), &number, sizeof(number));
     }>},
    {14, "GetNumber", Plain<[](const RecipeAdaptor& recipe) {
         double number;
         std::memcpy(&number, recipe.secondWords.data(), sizeof(number));
         return number;
     }>},
    {15, "SetField12", SetWord<Second, 2>},
    {16, "GetField12", GetWord<Second, 2>},
    {17, "SetField13", SetWord<Second, 3>},
    {18, "GetField13", GetWord<Second, 3>},
    {19, "SetField14", SetWord<Second, 4>},
    {20, "GetField14", GetWord<Second, 4>},
    {21, "SetField15", SetWord<Second, 5>},
    {22, "GetField15", GetWord<Second, 5>},
    {23, "GetId", Getter<&RecipeAdaptor::word1>},
    {24, "SetId", Setter<&RecipeAdaptor::word1>},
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
    {39, "GetSwitch", Plain<[](const RecipeAdaptor& recipe) { return recipe.secondWords[8] != 0; }>},
    {40, "SetSwitch", SetWord<Second, 8>},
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
