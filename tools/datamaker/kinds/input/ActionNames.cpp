/*
 * Reads the named values of actions.emp into the caller's mapper, so that other sources can turn
 * action names into numbers.
 */
#include "tools/datamaker/kinds/input/ActionNames.h"

bool ReadActionNames(DataMaker& maker, EnumMapper& out) {
    PFileNode document;
    const std::string path = maker.PathOf("actions.emp");
    if (path.empty()) return false;
    const PFileNode* const members =
        PFileParser().ParseFile(document, path.c_str()) ? document.FindChild("members") : nullptr;
    if (!members) return maker.Fail(path + " has no members");
    for (const RefHandle<PFileNode>& member : members->Children()) {
        uint32_t value = 0;
        // A member without a readable number is passed over and fails nothing.
        if (member->ChildCount() && member->GetChild(0)->GetUInt(value)) out.AddValue(member->GetString(), value);
    }
    return true;
}
