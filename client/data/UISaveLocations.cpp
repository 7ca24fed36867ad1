/*
 * Keeps records in a table of tables, by the outer key and then by the inner one.
 */
#include "client/data/UISaveLocations.h"

bool UISaveLocations::Set(uint32_t outerKey, uint32_t innerKey, const FourFloatRecord& location) {
    // The inner table is made at the first use of its outer key.
    if (!tables.Contains(outerKey)) tables.Insert(outerKey, Table());
    return tables.Find(outerKey)->Insert(innerKey, location);
}

bool UISaveLocations::Get(uint32_t outerKey, uint32_t innerKey, FourFloatRecord& location) const {
    const Table* const table = tables.Find(outerKey);
    return table && table->Lookup(innerKey, location);
}
