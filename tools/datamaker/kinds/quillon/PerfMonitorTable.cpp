// Performance counters, in the form of enumerations: a member's number is the kind of counter. What the counter is, by
// its name in the enumeration of them, and what people read about it stand in its data:
//
//     ENUMS
//     [
//       Frames [ DATA [ FrameCount "Pictures shown since the start" ] ]
//     ]

#include "client/data/names/PerfMonitorTable.h"

#include "client/data/EnumNames.h"
#include "core/ids/Enumerations.h"
#include "tools/datamaker/kinds/quillon/EnumSource.h"

namespace {

// Those of the base come first.
bool AddCounters(const HeaderGenerator& source, PerfMonitorTable& table) {
    bool isGood = !source.Base() || AddCounters(*source.Base(), table);
    for (const EnumEntry& entry : source.Entries()) {
        if (!entry.dataNode) continue;
        PerfCounterDesc counter{entry.value, 0, entry.name, entry.dataNode->GetChildString(1)};
        isGood &= EnumNameToValue(enumeration::Counters, entry.dataNode->GetChildString(0), counter.id);
        table.counters.push_back(std::move(counter));
    }
    return isGood;
}

const SourceKind perfMonitorTable({".prf"}, [](DataMaker& maker, const Source& source) {
    HeaderGenerator generator;
    PerfMonitorTable table;
    return CompileEnum(maker, source, generator) &&
           (AddCounters(generator, table) || maker.Fail("there is no such performance counter")) && maker.Store(table);
});

}  // namespace
