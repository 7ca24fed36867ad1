// The members of an enumeration, with the mapper that they add to:
//
//     base [ actions.emp ]
//     members [
//         English [ 0x80000001 ]
//     ]

#include "client/data/EnumMapper.h"

#include "tools/datamaker/DataMaker.h"

// Mistakes are told at the nodes where they stand, and reading goes on, so that one run shows them
// all. The result is true even then.
static bool FillEnumMapper(DataMaker& maker, PFileNode& document, EnumMapper& mapper) {
    for (const RefHandle<PFileNode>& node : document.Children()) {
        if (node->ValueIs("base")) {
            mapper.SetBaseID(maker.IdOf(node->GetChildString(0).AsView()));
        } else if (node->ValueIs("members")) {
            for (const RefHandle<PFileNode>& member : node->Children()) {
                // A member without a number is left out of the mapper. The order of the tests
                // matters: there must be a child before it is asked for its number. A member that
                // the mapper refuses is told as a duplicate.
                uint32_t value = 0;
                if (!member->ChildCount() || !member->GetChild(0)->GetUInt(value))
                    member->ReportError("this needs a value");
                else if (!mapper.AddValue(member->GetString(), value))
                    member->ReportError("this is there already");
            }
        } else {
            node->ReportError("\"%s\" has no meaning here", node->GetString());
        }
    }
    return true;
}
static const RecordKind<EnumMapper> enumMapper(FillEnumMapper);
