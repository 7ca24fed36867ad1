// How a thing moves in each of its states. What is not told has its default (client/qualities/motion/MotionValues.h):
//
//     state
//     [
//       element [ Peace Fight ]  mode [ Ground ]      # names of motion_states.emp, or numbers; each with each
//       values [ speed_ahead [ 2.5 ] gravity [ 0 ] ]  # by these names, or as 5 and 22
//       secondary [ 7 [ speed_ahead [ 1.5 ] ] ]       # values that take the others' place under a key
//       primary [ 2 [ values [ speed_ahead [ 4 ] ] nested [ 9 [ speed_ahead [ 3 ] ] ] ] ]
//     ]
//     factors [ 0.1 0.75 ]                            # of its height: where water slows it, and where it swims

#include "client/qualities/motion/MIDesc.h"

#include "client/data/EnumNames.h"
#include "core/ids/Enumerations.h"
#include "tools/datamaker/DataMaker.h"

namespace {

// Gravity takes the number after the last measure, 22 in the text. It is no measure: ReadValues
// hands its word to SetPulled rather than SetValue.
constexpr uint32_t Switch = MotionValues::Measures + 1;

struct ValueName {
    const char* name;
    uint32_t number;
};
constexpr ValueName Names[] = {
    {"lift", MotionValues::Lift},
    {"damping", MotionValues::Damping},
    {"speed_ahead", MotionValues::SpeedAhead},
    {"speed_back", MotionValues::SpeedBack},
    {"speed_aside", MotionValues::SpeedAside},
    {"speed_up", MotionValues::SpeedUp},
    {"turn_standing", MotionValues::TurnStanding},
    {"turn_running", MotionValues::TurnRunning},
    {"acceleration_ahead", MotionValues::AccelerationAhead},
    {"acceleration_back", MotionValues::AccelerationBack},
    {"acceleration_aside", MotionValues::AccelerationAside},
    {"acceleration_turn", MotionValues::AccelerationTurn},
    {"acceleration_up", MotionValues::AccelerationUp},
    {"braking_ahead", MotionValues::BrakingAhead},
    {"braking_back", MotionValues::BrakingBack},
    {"braking_aside", MotionValues::BrakingAside},
    {"braking_turn", MotionValues::BrakingTurn},
    {"jump_speed", MotionValues::JumpSpeed},
    {"hover_height", MotionValues::HoverHeight},
    {"gravity", Switch},
};

// Names are tried first; anything else must be a number, so both can stand in one block.
bool ReadNumber(PFileNode& node, uint32_t& number) {
    const auto found = std::ranges::find_if(Names, [&](const ValueName& each) { return node.ValueIs(each.name); });
    if (found == std::end(Names)) return node.GetUInt(number);
    number = found->number;
    return true;
}

// Each entry needs a single child, its value. A bad entry is reported at its node and the loop
// goes on, so one run tells the mistakes of the whole block.
void ReadValues(const PFileNode& block, MotionValues& values) {
    for (const RefHandle<PFileNode>& node : block.Children()) {
        uint32_t number = 0, word = 0;
        float value = 0;
        PFileNode* const only = node->GetSingleChild();
        bool isGood = only && ReadNumber(*node, number);
        if (isGood && number == Switch) {
            isGood = only->GetUInt(word);
            values.SetPulled(word);
        } else {
            // SetValue has a say, too: a number that it refuses is reported like a value that is
            // no float.
            isGood = isGood && only->GetFloat(value) && values.SetValue(number, value);
        }
        if (!isGood) node->ReportError("there are %u values, with names or numbers", Switch);
    }
}

// A state that is neither name nor number is reported but still added, so the list has as many
// entries as the block has children.
std::vector<uint32_t> ReadStates(const PFileNode& block, uint32_t names) {
    std::vector<uint32_t> states;
    for (const RefHandle<PFileNode>& node : block.Children()) {
        uint32_t state = 0;
        if (!EnumNameToValue(names, node->GetString(), state) && !node->GetUInt(state))
            node->ReportError("no state is called so");
        states.push_back(state);
    }
    return states;
}

// `read` is called for each key, with the node of its value.
template <class Table, class Read>
void ReadTable(const PFileNode& block, Table& table, Read&& read) {
    for (const RefHandle<PFileNode>& node : block.Children()) {
        uint32_t key = 0;
        // The key goes in with an empty value, which is then looked up and filled in place. When a
        // key is repeated, that is reported and its block is not read.
        if (!node->GetUInt(key) || !table.Insert(key, {})) {
            node->ReportError("this is no key, or not new");
        } else {
            read(*node, *table.Find(key));
        }
    }
}

// What stands under one primary key: values of its own, and a table of further values by a second
// key. In the example above, key 2 has speed_ahead 4, and 3 under nested key 9.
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

// Makes one record for the block, however many states it names. Elements [ Peace Fight ] with mode
// [ Ground ] give two index entries that share one record. Without these lists, element and mode
// are 0; an empty list leaves the record without an entry.
void ReadState(const PFileNode& block, MIDesc& desc) {
    std::vector<uint32_t> elements{0}, modes{0};
    MotionValuesRecord& record = desc.records.emplace_back();
    for (const RefHandle<PFileNode>& node : block.Children()) {
        if (node->ValueIs("values")) {
            ReadValues(*node, record.base);
        } else if (node->ValueIs("secondary")) {
            ReadTable(*node, record.bySecondary, ReadValues);
        } else if (node->ValueIs("primary")) {
            ReadTable(*node, record.byPrimary, ReadEntry);
        } else if (node->ValueIs("element")) {
            elements = ReadStates(*node, enumeration::MotionElements);
        } else if (node->ValueIs("mode")) {
            modes = ReadStates(*node, enumeration::MotionModes);
        } else {
            node->ReportError("this tells nothing of a state");
        }
    }
    // Only now, since element and mode may be told after the values. The record is the last one,
    // so its number is the size less one.
    for (const uint32_t element : elements) {
        for (const uint32_t mode : modes) {
            if (!desc.index.Insert({element, mode}, static_cast<uint32_t>(desc.records.size()) - 1))
                block.ReportError("this state is there already");
        }
    }
}

// The reader returns true even after mistakes; those are told at their nodes. The condition on
// factors also reads them, the wading depth first, so 0.1 and 0.75 go to wading and swimming.
const RecordKind<MIDesc> miDesc([](DataMaker&, PFileNode& document, MIDesc& desc) {
    for (const RefHandle<PFileNode>& node : document.Children()) {
        if (node->ValueIs("state")) {
            ReadState(*node, desc);
        } else if (!node->ValueIs("factors") || node->ChildCount() != 2 ||
                   !node->GetChild(0)->GetFloat(desc.wadingDepth) || !node->GetChild(1)->GetFloat(desc.swimmingDepth)) {
            node->ReportError("there are states, and two factors");
        }
    }
    return true;
});

}  // namespace
