// How a thing moves in each of its states. Values go by their numbers, and those that are not told have their defaults:
//
//     state
//     [
//       element [ 1 ]  mode [ 0x40000001 ]
//       values [ 3 [ 40 ] 5 [ 2.5 ] ]
//       secondary [ 7 [ 5 [ 1.5 ] ] ]               # values that take the others' place under a key
//       primary [ 2 [ values [ 5 [ 4 ] ] nested [ 9 [ 5 [ 3 ] ] ] ] ]
//     ]
//     factors [ 0.1 0.75 ]

#include "client/qualities/motion/MIDesc.h"

#include "tools/datamaker/DataMaker.h"

namespace {

void ReadValues(const PFileNode& block, MotionValues& values) {
    constexpr uint32_t Switch = MotionValues::Measures + 1;
    for (const RefHandle<PFileNode>& node : block.Children()) {
        uint32_t number = 0, word = 0;
        float value = 0;
        PFileNode* const only = node->GetSingleChild();
        bool isGood = only && node->GetUInt(number);
        if (isGood && number == Switch) {
            isGood = only->GetUInt(word);
            values.SetSwitch(word);
        } else {
            isGood = isGood && only->GetFloat(value) && values.SetValue(number, value);
        }
        if (!isGood) node->ReportError("values have numbers from 1 to %u", Switch);
    }
}

// `read` is called for each key, with the node of its value.
template <class Table, class Read>
void ReadTable(const PFileNode& block, Table& table, Read&& read) {
    for (const RefHandle<PFileNode>& node : block.Children()) {
        uint32_t key = 0;
        if (!node->GetUInt(key) || !table.Insert(key, {})) {
            node->ReportError("this is no key, or not new");
        } else {
            read(*node, *table.Find(key));
        }
    }
}

void ReadEntry(const PFileNode& block, MotionValuesEntry& entry) {
    for (const RefHandle<PFileNode>& node : block.Children()) {
        if (node->ValueIs("values")) {
            ReadValues(*node, entry.values);
        } else if (node->ValueIs("nested")) {
            ReadTable(*node, entry.nested, ReadValues);
        } else {
            node->ReportError("an entry has values, and nested ones");
        }
    }
}

void ReadState(const PFileNode& block, MIDesc& desc) {
    MotionStateKey key;
    MotionValuesRecord& record = desc.records.emplace_back();
    for (const RefHandle<PFileNode>& node : block.Children()) {
        PFileNode* const only = node->GetSingleChild();
        if (node->ValueIs("values")) {
            ReadValues(*node, record.base);
        } else if (node->ValueIs("secondary")) {
            ReadTable(*node, record.bySecondary, ReadValues);
        } else if (node->ValueIs("primary")) {
            ReadTable(*node, record.byPrimary, ReadEntry);
        } else if (!only || !(node->ValueIs("element") ? only->GetUInt(key.element)
                                                       : node->ValueIs("mode") && only->GetUInt(key.mode))) {
            node->ReportError("this tells nothing of a state");
        }
    }
    if (!desc.index.Insert(key, static_cast<uint32_t>(desc.records.size()) - 1))
        block.ReportError("this state is there already");
}

const RecordKind<MIDesc> miDesc([](DataMaker&, PFileNode& document, MIDesc& desc) {
    for (const RefHandle<PFileNode>& node : document.Children()) {
        if (node->ValueIs("state")) {
            ReadState(*node, desc);
        } else if (!node->ValueIs("factors") || node->ChildCount() != 2 || !node->GetChild(0)->GetFloat(desc.factorA) ||
                   !node->GetChild(1)->GetFloat(desc.factorB)) {
            node->ReportError("there are states, and two factors");
        }
    }
    return true;
});

}  // namespace
