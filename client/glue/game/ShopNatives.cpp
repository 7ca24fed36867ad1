// Shops and their sales, as scripts tell the interface of them.

#include "client/glue/game/RecordNatives.h"
#include "client/qualities/records/Adaptors.h"

namespace {

using namespace record_native;

template <size_t index>
constexpr NativeFunction SetText = Plain<[](UIShop& shop, const StringInfo& text) { shop.texts[index] = text; }>;

constexpr NativeMethod ShopMethods[] = {
    {1, "SetField1", Setter<&UIShop::word1>},
    {2, "SetName", SetText<0>},
    {3, "SetDescription", SetText<1>},
    {4, "SetSortLabel", SetText<2>},
    {5, "SetField2", Setter<&UIShop::word2>},
    {6, "AddSale",
     Plain<[](UIShop& shop, const UIShopSale& sale) { InsertByNumber(shop.sales, sale, &UIShopSale::key); }>},
    {7, "SetFirstSale", Setter<&UIShop::word3>},
    {8, "SetSaleCount", Setter<&UIShop::word4>},
};
const GlueType<UIShop> shopType(6870, "UIShop");
const NativesOf<UIShop> shopNatives(ShopMethods);

template <uint32_t state>
constexpr NativeFunction SetState = Plain<[](UIShopSale& sale) { sale.value6 = state; }>;

constexpr NativeMethod SaleMethods[] = {
    {1, "SetObject", Setter<&UIShopSale::object>},
    {2, "SetIcon", Setter<&UIShopSale::value1>},
    {3, "SetIconDesc", Setter<&UIShopSale::icon>},
    {4, "SetField2", Setter<&UIShopSale::value2>},
    {5, "SetName", Setter<&UIShopSale::name>},
    {6, "SetDescription", Setter<&UIShopSale::description>},
    {7, "SetCostIcon", Setter<&UIShopSale::value3>},
    {8, "SetCost", Plain<[](UIShopSale& sale, float cost) { sale.value4 = std::bit_cast<uint32_t>(cost); }>},
    {9, "SetStock", Plain<[](UIShopSale& sale, int32_t stock) { sale.value5 = static_cast<uint32_t>(stock); }>},
    {10, "SetKey", Setter<&UIShopSale::key>},
    {11, "SetState1", SetState<1>},
    {12, "SetState2", SetState<2>},
    {13, "SetState3", SetState<3>},
};
const GlueType<UIShopSale> saleType(6871, "UIShopSale", GlueAbilities::Of<UIShopSale>());
const NativesOf<UIShopSale> saleNatives(SaleMethods);

}  // namespace
