/*
 * Appends an id unless a linear search finds it already listed.
 */
#include "client/qualities/records/InterfaceRecords.h"

#include <algorithm>

bool SkillUINode::AddOnce(IdList& ids, uint32_t id) {
    if (std::ranges::find(ids, id) != ids.end()) return false;
    ids.push_back(id);
    return true;
}
