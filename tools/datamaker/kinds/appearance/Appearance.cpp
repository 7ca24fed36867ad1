// How things look. Members go by the names that their records give them, as tools/datamaker/RecordText.h tells.
//
// A visual description:
//
//     parent [ villager.vd ]
//     scale [ 1 1 1.05 ]
//     whole [ applies [ villager.apr [ Beard [ 0.7 ] ] ] ]
//     parts [ 0x41000001 [ applies [ clothes.apr [ Helmet [ 1 ] ] ] ] ]
//
// Each part is a setup (data_a), the movements that it knows (data_b), and the place of its parent where it hangs:
//
//     parts [ 0x41000001 [ data_a [ guard.set ] data_b [ people.animmap ] ]
//             0x41000002 [ parent [ 0x41000001 ] place [ 1 ] data_a [ spear.set ] ] ]
//
// An appearance table, whose levels stand in the order of their thresholds:
//
//     levels [ Beard [ short [ threshold [ 0 ] scalars [ scalar [ weight [ 1 ] ] ] ] ] ]

#include "client/qualities/appearance/AppearanceTable.h"
#include "client/qualities/appearance/VisualDesc.h"
#include "tools/datamaker/DataMaker.h"
#include "tools/datamaker/RecordText.h"

template <class Record>
static bool Fill(DataMaker& maker, PFileNode& document, Record& record) {
    RecordText([&maker](std::string_view name) { return maker.IdOf(name); },
               {enumeration::AppearanceKeys, enumeration::PartTypes})
        .Read(document, record);
    return true;
}

static const RecordKind<VisualDesc> visualDesc(Fill<VisualDesc>);
static const RecordKind<AppearanceTable> appearanceTable(Fill<AppearanceTable>);
