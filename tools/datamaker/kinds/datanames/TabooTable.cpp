// Words that players may not use in names, in lists by number:
//
//     0x40000001 [ "*rascal*" lord ]
//
// "*" stands for any characters.

#include "client/data/names/TabooTable.h"

#include "platform/CodePage.h"
#include "tools/datamaker/DataMaker.h"

static const RecordKind<TabooTable> tabooTable([](DataMaker&, PFileNode& document, TabooTable& table) {
    for (const RefHandle<PFileNode>& list : document.Children()) {
        uint32_t key = 0;
        TabooTable::Patterns patterns;
        for (const RefHandle<PFileNode>& word : list->Children()) {
            wpstring pattern(platform::FromUtf8(word->GetString().AsView()));
            pattern.ToLower();
            patterns.Append(std::move(pattern));
        }
        if (!list->GetUInt(key) || !table.lists.Insert(key, std::move(patterns)))
            list->ReportError("a list has a number of its own");
    }
    return true;
});
