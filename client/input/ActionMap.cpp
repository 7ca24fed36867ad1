/*
 * Keeps three tables looked up by action: how long it lasts, its handlers and its names. Serialize
 * reads or writes them together with the string table that the name tokens belong to.
 */
#include "client/input/ActionMap.h"

#include "client/data/text/StringInfo.h"
#include "core/PackFields.h"

static const DataClass actionMap(ActionMap::Type, NewDataObject<ActionMap>);

bool ActionMap::Serialize(PackCursor& cursor) {
    // Unpacking starts from empty tables, so nothing of the former contents stays.
    if (cursor.IsUnPacking()) Clear();
    return DataObject::Serialize(cursor) && PackFields(cursor, nameTable, classes, handlers, names);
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
    // No fallback: a handler set for state 0 is not found under state 1.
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
    // Failing to render the second name does not fail the call.
    if (found->second.second != 0) render(found->second.second, second);
    return true;
}
