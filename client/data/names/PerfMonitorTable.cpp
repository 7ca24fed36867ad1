/*
 * Registers the table of performance counters and packs it, one description after another.
 */
#include "client/data/names/PerfMonitorTable.h"

#include "core/PackFields.h"

static const DataClass perfMonitorTable(PerfMonitorTable::Type, NewDataObject<PerfMonitorTable>);

bool PerfCounterDesc::Serialize(PackCursor& cursor) {
    // This order is the stored format.
    return PackFields(cursor, kind, id, name, help);
}

bool PerfMonitorTable::Serialize(PackCursor& cursor) {
    return DataObject::Serialize(cursor) && PackField(cursor, counters);
}
