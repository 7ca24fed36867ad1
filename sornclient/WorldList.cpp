/*
 * Walks through the worlds of one answer: the entries are copied into items once, and Next, Skip
 * and Reset move a shared position over them.
 */
#include "sornclient/WorldList.h"

#include <algorithm>

namespace online {

WorldEnumerator::WorldEnumerator(const std::vector<WorldEntry>& worlds) {
    // An item that cannot be made is left out, and GetCount then counts without it.
    for (const WorldEntry& each : worlds)
        if (Ref<WorldItem> item(new WorldItem(each)); item) items.push_back(std::move(item));
}

Result WorldEnumerator::Next(uint32_t count, IWorldItem** out, uint32_t* fetched) {
    if (!out || !fetched) return NullPointer;
    // With three items and the position at 2, Next(5) gives one item, sets fetched to 1 and
    // answers Fewer. Each item carries a reference that the caller must release.
    for (*fetched = 0; *fetched < count && next < items.size(); ++*fetched)
        out[*fetched] = Ref(items[next++]).Detach();
    return *fetched < count ? Fewer : Ok;
}

Result WorldEnumerator::Skip(uint32_t count) {
    // Stops at the end, and is Ok even when fewer were left to skip.
    next = std::min(next + count, items.size());
    return Ok;
}

Result WorldEnumerator::Reset() {
    next = 0;
    return Ok;
}

}  // namespace online
