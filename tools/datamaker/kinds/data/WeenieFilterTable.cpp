// Numbers by keys, by which game objects are chosen:
//
//     1 [ 0x40000004 ]
//     2 [ 0x40000008 ]

#include "client/data/WeenieFilterTable.h"

#include "tools/datamaker/DataMaker.h"

// Reads a number under a numeric key from each top-level node. A node that fails is reported and
// the loop goes on, so one run shows the errors of the later nodes too.
static const RecordKind<WeenieFilterTable> filterTable([](DataMaker&, PFileNode& document, WeenieFilterTable& table) {
    for (const RefHandle<PFileNode>& node : document.Children()) {
        uint32_t key = 0, value = 0;
        PFileNode* const only = node->GetSingleChild();
        const bool isPair = only && node->GetUInt(key) && only->GetUInt(value);
        // Insert comes last, so a node that is no pair never reaches the table.
        if (!isPair || !table.filters.Insert(key, value))
            node->ReportError("this is no number with another, or not new");
    }
    return true;
});
