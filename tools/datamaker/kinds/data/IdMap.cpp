// An id map: numbers that lead to data objects, by the names of their sources, and numbers that have names.
//
//     ids [ 0x40000001 [ groups.imp ] ]
//     names [ 0x40000001 [ "Groups" ] ]

#include "client/data/DIDMapper.h"
#include "tools/datamaker/DataMaker.h"

static bool FillIdMap(DataMaker& maker, PFileNode& document, DIDMapper& map) {
    for (const RefHandle<PFileNode>& node : document.Children()) {
        const bool isIds = node->ValueIs("ids");
        if (!isIds && !node->ValueIs("names")) node->ReportError("\"%s\" has no meaning here", node->GetString());
        for (const RefHandle<PFileNode>& entry : node->Children()) {
            uint32_t key = 0;
            if (!entry->GetUInt(key) || entry->ChildCount() != 1) {
                entry->ReportError("an entry is a number and what it stands for");
                continue;
            }
            const PString value = entry->GetChild(0)->GetString();
            const bool isNew =
                isIds ? map.IDs().Insert(key, maker.IdOf(value.AsView())) : map.Names().Insert(key, value);
            if (!isNew) entry->ReportError("this number is there already");
            map.IDs().GrowIfCrowded();
            map.Names().GrowIfCrowded();
        }
    }
    return true;
}
static const RecordKind<DIDMapper> idMap(FillIdMap);
