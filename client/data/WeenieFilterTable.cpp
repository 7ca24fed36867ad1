/*
 * Registers the class under its type, with the function that makes its objects.
 */
#include "client/data/WeenieFilterTable.h"

static const DataClass weenieFilterTable(WeenieFilterTable::Type, NewDataObject<WeenieFilterTable>);
