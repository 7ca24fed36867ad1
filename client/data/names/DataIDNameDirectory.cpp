/*
 * Registers the directory of names with the function that creates it.
 */
#include "client/data/names/DataIDNameDirectory.h"

static const DataClass dataIdNameDirectory(DataIDNameDirectory::Type, NewDataObject<DataIDNameDirectory>);
