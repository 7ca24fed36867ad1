#include "client/input/ActionMap.h"

#include "client/data/text/StringInfo.h"

static const DataClass actionMap(ActionMap::Type, NewDataObject<ActionMap>);

namespace {

template <class Word>
bool PackWords(PackCursor& cursor, Word& word) {
    return PackUInt32(cursor, word);
}
template <class First, class Second>
bool PackWords(PackCursor& cursor, std::pair<First, Second>& words) {
    return PackUInt32(cursor, words.first) && PackUInt32(cursor, words.second);
}
bool PackWords(PackCursor& cursor, ActionHandler& handler) {
    return PackUInt32(cursor, handler.kind) && PackUInt32(cursor, handler.parameter) &&
           PackUInt32(cursor, handler.scale);
}

// Its count and its entries in order. A table that tells a key twice is not read.
template <class Key, class Value>
bool PackTable(PackCursor& cursor, std::map<Key, Value>& table) {
    uint32_t count = static_cast<uint32_t>(table.size());
    if (!PackCount(cursor, count, sizeof(Key) + sizeof(Value))) return false;
    if (!cursor.IsUnPacking()) {
        for (auto& [key, value] : table) {
            Key packed = key;
            PackWords(cursor, packed);
            PackWords(cursor, value);
        }
        return true;
    }
    for (; count > 0; count--) {
        Key key{};
        Value value{};
        if (!PackWords(cursor, key) || !PackWords(cursor, value) || !table.emplace(key, value).second) return false;
    }
    return true;
}

}  // namespace

bool ActionMap::Serialize(PackCursor& cursor) {
    if (cursor.IsUnPacking()) Clear();
    return DataObject::Serialize(cursor) && PackUInt32(cursor, nameTable) && PackTable(cursor, classes) &&
           PackTable(cursor, handlers) && PackTable(cursor, names);
}

void ActionMap::Clear() {
    nameTable = 0;
    classes.clear();
    handlers.clear();
    names.clear();
}

ActionClass ActionMap::GetActionClass(uint32_t action) const {
    const auto found = classes.find(action);
    return found == classes.end() ? ActionClass::None : found->second;
}

const ActionHandler* ActionMap::LookUp(uint32_t action, uint32_t modifierState) const {
    const auto found = handlers.find({action, modifierState});
    return found == handlers.end() ? nullptr : &found->second;
}

bool ActionMap::GetActionNames(uint32_t action, wpstring& first, wpstring& second) const {
    const auto found = names.find(action);
    if (found == names.end()) return false;
    const auto render = [this](uint32_t token, wpstring& out) {
        StringInfo text;
        text.SetRaw(token, nameTable);
        return text.Render(out);
    };
    if (!render(found->second.first, first)) return false;
    if (found->second.second != 0) render(found->second.second, second);
    return true;
}
