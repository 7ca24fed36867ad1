/*
 * Turns key maps into packed data and text documents and back. Parse reads the leading nodes
 * through Parts, binds what it can resolve, and then offers the defaults that are newer than the
 * document. WriteDocument splits the old document the same way and rebuilds it around the nodes
 * that still hold. Bindings that are read or added as defaults go through Bind, which keeps a code
 * from being bound twice.
 */
#include "client/input/KeyMap.h"

#include <algorithm>
#include <set>
#include <vector>

#include "client/data/Database.h"
#include "client/input/InputCodes.h"
#include "core/PackFields.h"
#include "core/document/PFileNode.h"
#include "core/document/WholeNumber.h"
#include "core/ids/Enumerations.h"
#include "core/ids/Maps.h"

static const DataClass keyMap(KeyMap::Type, NewDataObject<KeyMap>);

namespace {

// Goes into each written document. A default of version 1 is therefore not offered again to a file
// saved with VERSION 1, and a player who removed that binding does not get it back.
constexpr int32_t CurrentVersion = 1;
constexpr uint32_t GuidParts = 11;

// The nodes of a document by what they are; null when they are missing.
struct Parts {
    // Copies the handles, so the nodes outlive their removal from the root in WriteDocument. The
    // order of the calls is the order in the document: header and version may be absent, while
    // name and guid are simply the next two nodes.
    explicit Parts(const PFileNode& root) : nodes(root.Children().begin(), root.Children().end()) {
        preprocessorHeader = TakeNamed("PREPROC_HEADER");
        version = TakeNamed("VERSION");
        name = Take();
        guid = Take();
    }
    // What follows the guid; empty when the document ends there or sooner.
    std::span<const RefHandle<PFileNode>> Bindings() const { return std::span(nodes).subspan(next); }

    RefHandle<PFileNode> preprocessorHeader, version, name, guid;

private:
    RefHandle<PFileNode> Take() { return next < nodes.size() ? nodes[next++] : RefHandle<PFileNode>(); }
    RefHandle<PFileNode> TakeNamed(const char* value) {
        // Takes the node only if its value matches. Otherwise `next` stays, and the same node is
        // tried as the following part.
        return next < nodes.size() && nodes[next]->ValueIs(value) ? Take() : RefHandle<PFileNode>();
    }

    std::vector<RefHandle<PFileNode>> nodes;
    size_t next = 0;
};

// Adds a node with these children: the one that stood there before, if there was one, so that its comment stays.
void AddPart(PFileNode& root, RefHandle<PFileNode> node, const char* value,
             std::initializer_list<PFileValue> children) {
    if (!node) {
        PFileNode::MakeNew(node);
        node->SetString(value);
    }
    // Old children go first, so the node ends up with just the new values. Its own value is left
    // as it was.
    while (node->ChildCount() > 0)
        node->RemoveChild(node->ChildCount() - 1);
    for (const PFileValue& child : children)
        node->NewChild()->SetValue(child);
    root.AddChild(std::move(node));
}

}  // namespace

RefHandle<EnumMapper> FetchActionNames() {
    return FetchData<EnumMapper>(MapDataID(enumeration::Actions, id_map::Enumerations));
}

bool KeyMapping::Serialize(PackCursor& cursor) {
    return PackFields(cursor, action, inputCode, actionName);
}

bool KeyMap::Serialize(PackCursor& cursor) {
    return DataObject::Serialize(cursor) && PackString(cursor, name) && PackQuad(cursor, guid) &&
           PackFields(cursor, mappings);
}

// The target must be a KeyMap; the cast does not check it.
bool KeyMap::CopyTo(DataObject& target) const {
    auto& copy = static_cast<KeyMap&>(target);
    copy.name = name;
    copy.guid = guid;
    copy.mappings = mappings;
    return true;
}

const KeyMapping* KeyMap::FindMapping(uint32_t inputCode) const {
    const auto* const found = std::find_if(mappings.begin(), mappings.end(),
                                           [&](const KeyMapping& mapping) { return mapping.inputCode == inputCode; });
    return found == mappings.end() ? nullptr : found;
}

// The bindings are cleared before anything is read, so after a failure the map has none. A bad
// version or guid fails the whole document, but a binding that cannot be resolved is only skipped.
bool KeyMap::Parse(PFileNode& root, const EnumMapper& actions, bool& changed, std::span<const KeyMapDefault> defaults) {
    changed = false;
    Clear();
    const Parts parts(root);
    // The guid is taken last, so if it is there, the name is too.
    if (!parts.guid) {
        root.ReportError("ERROR - must have at least 2 parts (name, GUID, mapping(s))\n");
        return false;
    }
    // A document without VERSION counts as version 0 and is offered each default of version 1 or
    // later.
    uint32_t version = 0;
    if (parts.version && !ReadWholeNumber(parts.version->GetChildString(0), version)) {
        parts.version->ReportError("ERROR - invalid version info \"%s\" (it should be a number)\n",
                                   parts.version->GetChildString(0));
        return false;
    }
    name = parts.name->GetChildString(0);
    if (!ReadGuid(*parts.guid)) return false;
    for (const RefHandle<PFileNode>& node : parts.Bindings()) {
        if (node->ChildCount() != 2) continue;
        Bind(actions, node->GetChildString(0), InputCodeByName(node->GetChildString(1).AsView()));
    }
    // Comes after the document's own bindings, so that a default never takes a key the player has
    // used.
    changed = ApplyDefaults(actions, static_cast<int32_t>(version), defaults);
    return true;
}

bool KeyMap::ReadGuid(PFileNode& node) {
    if (node.ChildCount() != GuidParts) {
        node.ReportError("ERROR - GUID must have 11 parts\n");
        return false;
    }
    std::array<uint32_t, GuidParts> numbers{};
    for (uint32_t i = 0; i < GuidParts; i++) {
        const PString text = node.GetChildString(i);
        if (ReadWholeNumber(text, numbers[i])) continue;
        node.ReportError("ERROR - invalid GUID part \"%s\" (it should be a number)\n", text);
        return false;
    }
    guid = {numbers[0], static_cast<uint16_t>(numbers[1]), static_cast<uint16_t>(numbers[2]), {}};
    // Parts 3 to 10 fill the eight bytes of data4, one number for each byte; parts 0 to 2 went
    // into the wider fields.
    std::transform(numbers.begin() + 3, numbers.end(), guid.data4.begin(),
                   [](uint32_t number) { return static_cast<uint8_t>(number); });
    return true;
}

bool KeyMap::Bind(const EnumMapper& actions, const PString& actionName, uint32_t inputCode) {
    const uint32_t action = actions.FindValue(actionName);
    // 0 stands for an unknown action or input name. A code that is already bound keeps its first
    // action, so the order of the calls decides.
    if (action == 0 || inputCode == 0 || FindMapping(inputCode)) return false;
    AddMapping(action, inputCode, actionName);
    return true;
}

bool KeyMap::ApplyDefaults(const EnumMapper& actions, int32_t version, std::span<const KeyMapDefault> defaults) {
    bool isChanged = false;
    for (const KeyMapDefault& each : defaults) {
        // With |= each Bind runs even after an earlier one succeeded; || would stop at the first.
        if (each.version > version) isChanged |= Bind(actions, each.actionName, each.inputCode);
    }
    return isChanged;
}

void KeyMap::WriteDocument(PFileNode& root, const EnumMapper& actions) const {
    // Must be made before the root is emptied, since it holds the old nodes that are put back
    // below.
    const Parts old(root);
    while (root.ChildCount() > 0)
        root.RemoveChild(root.ChildCount() - 1);

    const auto& d = guid.data4;
    if (old.preprocessorHeader) root.AddChild(old.preprocessorHeader);
    AddPart(root, old.version, "VERSION", {CurrentVersion});
    AddPart(root, old.name, "", {name});
    AddPart(root, old.guid, "",
            {guid.data1, uint32_t{guid.data2}, uint32_t{guid.data3}, uint32_t{d[0]}, uint32_t{d[1]}, uint32_t{d[2]},
             uint32_t{d[3]}, uint32_t{d[4]}, uint32_t{d[5]}, uint32_t{d[6]}, uint32_t{d[7]}});

    // Codes whose old node was kept; the last loop adds only the others.
    std::set<uint32_t> written;
    for (const RefHandle<PFileNode>& node : old.Bindings()) {
        const uint32_t action = actions.FindValue(node->GetChildString(0));
        const uint32_t inputCode = InputCodeByName(node->GetChildString(1).AsView());
        // A node that does not resolve to an action and a code falls through and is kept as it
        // stands. A resolved one must still match the map: if the text binds a key to one action
        // and the map now binds it to another, the old node is dropped and a new one comes at the
        // end.
        if (node->ChildCount() == 2 && action != 0 && inputCode != 0) {
            const KeyMapping* const mapping = FindMapping(inputCode);
            // The insert stands last, so a node with the wrong action does not mark its code as
            // written. It also drops a second node for the same code.
            if (!mapping || mapping->action != action || !written.insert(inputCode).second) continue;
        }
        root.AddChild(node);
    }
    for (const KeyMapping& mapping : mappings) {
        if (written.contains(mapping.inputCode)) continue;
        AddPart(root, {}, "", {mapping.actionName, InputNameByCode(mapping.inputCode)});
    }
}
