// A land (LandPlan.h). In the main data file it leaves its maps, which others name as "lanthorp.land/fog"; its land
// blocks are made where a source for them stands (LandBlocks.cpp).

#include "client/scene/land/BmdData.h"
#include "tools/datamaker/DataMaker.h"
#include "tools/datamaker/kinds/land/LandPlan.h"

static const SourceKind land(
    {".land"},
    [](DataMaker& maker, const Source& source) {
        const auto plan = LandPlan::Of(maker, source.name);
        if (!plan) return false;
        bool isStored = true;
        for (const auto& [name, bytes] : plan->maps) {
            BmdData map;
            map.Resize(static_cast<uint32_t>(plan->blocks.rows), static_cast<uint32_t>(plan->blocks.columns));
            for (uint32_t x = 0; x < map.Rows(); x++) {
                for (uint32_t y = 0; y < map.Columns(); y++)
                    map.SetByte(x, y, bytes[size_t{x} * map.Columns() + y]);
            }
            isStored &= maker.StorePart(name, map) != 0;
        }
        return isStored;
    },
    SourceKind::Results::Kept);
