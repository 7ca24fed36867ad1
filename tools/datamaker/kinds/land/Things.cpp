/*
 * Turns a document of things into a list of Thing records, one for each top-level node, named
 * after that node. ReadThings loads a source into a document of its own, while the registered kind
 * takes the one that the maker holds; both hand it to ReadAll. ReadAll binds keywords to members
 * or to the small readers above it, and runs that table over the nodes. The first failure ends the
 * reading, and what was appended until then stays in the caller's list.
 */
#include "tools/datamaker/kinds/land/Things.h"

#include "tools/datamaker/kinds/land/TextFields.h"

namespace {

bool ReadSpot(Thing& thing, PFileNode& node) {
    std::vector<float> numbers;
    if (!ReadField(node, numbers) || numbers.size() < 2 || numbers.size() > 4) return false;
    // Missing numbers become zero: at [ 1657 1280 ] gives heading 0 and above 0. A fifth number
    // was refused before this, so nothing is cut off here.
    numbers.resize(4);
    thing.spots.push_back({numbers[0], numbers[1], numbers[2], numbers[3]});
    return true;
}

bool ReadLight(Thing& thing, PFileNode& node) {
    // The count is tested first, so the five children exist when they are read.
    return node.ChildCount() == 5 && ReadValue(*node.GetChild(0), thing.lightColor) &&
           ReadValue(*node.GetChild(1), thing.lightRange) && ReadValue(*node.GetChild(2), thing.lightPlace.x) &&
           ReadValue(*node.GetChild(3), thing.lightPlace.y) && ReadValue(*node.GetChild(4), thing.lightPlace.z);
}

bool ReadLift(Thing& thing, PFileNode& node) {
    return node.ChildCount() == 3 && ReadValue(*node.GetChild(0), thing.lifts.x) &&
           ReadValue(*node.GetChild(1), thing.lifts.y) && ReadValue(*node.GetChild(2), thing.lifts.z);
}

bool ReadThingPaint(Thing& thing, PFileNode& node) {
    return node.ChildCount() == 2 && ReadValue(*node.GetChild(0), thing.paint) &&
           ReadValue(*node.GetChild(1), thing.paintShare);
}

bool ReadEffect(Thing& thing, PFileNode& node) {
    // The effect is appended before it is checked, so a failed read leaves it half filled in the
    // thing.
    Thing::Effect& effect = thing.effects.emplace_back();
    effect.name = node.GetChildString(0).Text();
    return node.ChildCount() == 4 && ReadValue(*node.GetChild(1), effect.place.x) &&
           ReadValue(*node.GetChild(2), effect.place.y) && ReadValue(*node.GetChild(3), effect.place.z);
}

bool ReadAll(DataMaker& maker, PFileNode& document, std::vector<Thing>& things) {
    constexpr KeywordRules needed{.isRequired = true};
    Fields<Thing> fields(maker);
    fields.Add("high", &Thing::high, needed)
        .Add("wide", &Thing::wide, needed)
        .Add("long", &Thing::length)
        .Add("trunk", &Thing::trunk)
        .Add("looks", &Thing::looks, needed)
        .Add("rooms", &Thing::rooms)
        .Add("plays", &Thing::plays)
        .Add("echo", &Thing::echo)
        .AddWith("at", ReadSpot, {.isRepeatable = true})
        .AddWith("gives", ReadEffect, {.isRepeatable = true})
        .AddWith("lifts", ReadLift)
        .AddWith("paint", ReadThingPaint)
        .AddWith("light", ReadLight);
    for (const RefHandle<PFileNode>& node : document.Children()) {
        Thing& thing = things.emplace_back();
        thing.name = node->GetString().Text();
        // Rooms alone are their own source. With both strings equal, HasOnlyRooms is true for
        // them.
        if (thing.name.ends_with(".rooms")) thing.rooms = thing.name.c_str();
        if (!fields.Read(*node, thing)) return false;
    }
    return true;
}

// The list itself makes nothing: it is read by those who place things, and by those who make them.
const SourceKind thingList({".things"}, [](DataMaker& maker, const Source&) {
    std::vector<Thing> things;
    PFileNode* const document = maker.Document();
    // The list is read only to find its errors, and is dropped at the end.
    return document && ReadAll(maker, *document, things);
});

}  // namespace

bool ReadThings(DataMaker& maker, const std::string& source, std::vector<Thing>& things) {
    PFileNode document;
    return maker.ReadDocument(source, document) && ReadAll(maker, document, things);
}
