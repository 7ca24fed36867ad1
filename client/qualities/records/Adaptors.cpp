/*
 * Searches from the front and copies out the first match.
 */
#include "client/qualities/records/Adaptors.h"

#include <algorithm>

bool AllegianceProfileAdaptor::GetFirstSetEntry(AllegianceDataAdaptor& out) const {
    // The entries stand as Viewed, Patron, Monarch, so the viewed one wins when several have an
    // object.
    const auto found =
        std::ranges::find_if(entries, [](const auto& entry) { return entry.object != InstanceID::Null; });
    if (found == entries.end()) return false;
    out = *found;
    return true;
}

bool UIShop::FindSale(uint32_t saleId, UIShopSale& out) const {
    for (const UIShopSale& sale : sales) {
        if (sale.key != saleId) continue;
        out = sale;
        return true;
    }
    return false;
}
