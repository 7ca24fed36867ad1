// Shops and their sales, as scripts tell the interface of them.

#include "client/glue/game/RecordNatives.h"
#include "client/qualities/records/Adaptors.h"

namespace {

using namespace record_native;

// AddSale puts a sale behind all whose key is not greater: among keys 10, 20 and 30, another 20
// lands between 20 and 30, so equal keys keep the order of adding. The place is chosen at that
// moment, so SetKey must come before AddSale. The first sale and the sale count are set
// separately; adding a sale changes neither.
constexpr NativeMethod ShopMethods[] = {
    {1, "SetField1", Setter<&UIShop::id>},
    {2, "SetName", Setter<&UIShop::name>},
    {3, "SetDescription", Setter<&UIShop::description>},
    {4, "SetSortLabel", Setter<&UIShop::sortLabel>},
    {5, "SetField2", Setter<&UIShop::picture>},
    {6, "AddSale",
     Plain<[](UIShop& shop, const UIShopSale& sale) { InsertByNumber(shop.sales, sale, &UIShopSale::key); }>},
    {7, "SetFirstSale", Setter<&UIShop::firstSale>},
    {8, "SetSaleCount", Setter<&UIShop::saleCount>},
};
const GlueType<UIShop> shopType(6870, "UIShop");
const NativesOf<UIShop> shopNatives(ShopMethods);

// The state is fixed by the row, so scripts pass no value. Each call replaces the state set
// before, so a sale has one at a time.
template <SaleState state>
constexpr NativeFunction SetState = Plain<[](UIShopSale& sale) { sale.state = state; }>;

constexpr NativeMethod SaleMethods[] = {
    {1, "SetObject", Setter<&UIShopSale::object>},      {2, "SetIcon", Setter<&UIShopSale::image>},
    {3, "SetIconDesc", Setter<&UIShopSale::icon>},      {4, "SetField2", Setter<&UIShopSale::entity>},
    {5, "SetName", Setter<&UIShopSale::name>},          {6, "SetDescription", Setter<&UIShopSale::description>},
    {7, "SetCostIcon", Setter<&UIShopSale::costIcon>},  {8, "SetCost", Setter<&UIShopSale::cost>},
    {9, "SetStock", Setter<&UIShopSale::stock>},        {10, "SetKey", Setter<&UIShopSale::key>},
    {11, "SetState1", SetState<SaleState::Restricted>}, {12, "SetState2", SetState<SaleState::Expired>},
    {13, "SetState3", SetState<SaleState::Sold>},
};
const GlueType<UIShopSale> saleType(6871, "UIShopSale", GlueAbilities::Of<UIShopSale>());
const NativesOf<UIShopSale> saleNatives(SaleMethods);

}  // namespace
