// An id map: numbers that lead to data objects, by the names of their sources, and numbers that have names. The
// enumeration that is called as the map is, fonts.emp for fonts.imp, names its numbers:
//
//     ids [ Title [ title.font ]  0x41000002 [ small.font ] ]
//     names [ 0x40000001 [ "Groups" ] ]

#include "client/data/DIDMapper.h"
#include "client/data/EnumMapper.h"
#include "client/data/FetchData.h"
#include "tools/datamaker/DataMaker.h"

namespace {

// The enumeration is asked for only where a name stands.
class MapKeys {
public:
    explicit MapKeys(std::string_view map) : enumeration(std::string(map.substr(0, map.rfind('.'))) + ".emp") {}

    bool Find(DataMaker& maker, PFileNode& node, uint32_t& key) {
        if (node.GetUInt(key)) return true;
        if (!names) names = FetchData<EnumMapper>(maker.IdOf(enumeration));
        return names && names->NameToValue(node.GetString(), key);
    }

private:
    const std::string enumeration;
    RefHandle<EnumMapper> names;
};

const SourceKind idMap({".imp"}, [](DataMaker& maker, const Source& source) {
    PFileNode* const document = maker.Document();
    if (!document) return false;
    DIDMapper map;
    MapKeys keys(source.name);
    for (const RefHandle<PFileNode>& node : document->Children()) {
        const bool isIds = node->ValueIs("ids");
        if (!isIds && !node->ValueIs("names")) node->ReportError("\"%s\" has no meaning here", node->GetString());
        for (const RefHandle<PFileNode>& entry : node->Children()) {
            uint32_t key = 0;
            if (!keys.Find(maker, *entry, key) || entry->ChildCount() != 1) {
                entry->ReportError("an entry is a number, or its name, and what it stands for");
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
    return maker.Store(map);
});

}  // namespace
