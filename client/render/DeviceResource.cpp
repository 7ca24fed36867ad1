/*
 * Keeps one list of resources and releases their device objects: all at once, by time unused, or
 * until enough bytes are free. Each resource stores its own place in the list, which lets Remove
 * work without a search, so Sort and Remove have to keep these places right. A released resource
 * stays in the list with its flag set, and later walks pass it by.
 */
#include "client/render/DeviceResource.h"

#include <algorithm>

#include "core/GameClock.h"

DeviceResource::DeviceResource() {
    MarkUsed();
    std::vector<DeviceResource*>& all = DeviceResourceList::All();
    index = static_cast<int32_t>(all.size());
    all.push_back(this);
}

DeviceResource::~DeviceResource() {
    DeviceResourceList::Remove(*this);
}

void DeviceResource::MarkUsed() {
    lastUse = GameClock::LocalTime();
}

bool DeviceResource::CopyState(DeviceResource& to) const {
    to.isReleased = isReleased;
    to.isEvictable = isEvictable;
    to.size = size;
    to.lastUse = lastUse;
    return true;
}

// Never destroyed: resources may be static objects and die after it would.
std::vector<DeviceResource*>& DeviceResourceList::All() {
    static auto* const all = new std::vector<DeviceResource*>;
    return *all;
}

uint32_t DeviceResourceList::Count() {
    return static_cast<uint32_t>(All().size());
}

void DeviceResourceList::Remove(DeviceResource& resource) {
    if (resource.index < 0) return;
    std::vector<DeviceResource*>& all = All();
    // The last one moves into the gap: taking A out of A, B, C leaves C, B. The index becomes -1
    // only at the end, because the resource may itself be the last; a second Remove then does
    // nothing.
    DeviceResource* last = all.back();
    all[static_cast<size_t>(resource.index)] = last;
    last->index = resource.index;
    all.pop_back();
    resource.index = -1;
}

bool DeviceResourceList::Release(DeviceResource& resource) {
    if (resource.isReleased || !resource.ReleaseDeviceObject()) return false;
    resource.isReleased = true;
    return true;
}

// Shows every resource to `visit`, until that answers false. What it releases may take others out of the list or add
// some; the walk then begins anew.
template <class Visit>
void DeviceResourceList::Walk(bool oldestFirst, Visit&& visit) {
    std::vector<DeviceResource*>& all = All();
    for (size_t i = 0; i < all.size();) {
        if (i == 0 && oldestFirst) Sort();
        const size_t count = all.size();
        if (!visit(*all[i])) return;
        i = all.size() == count ? i + 1 : 0;
    }
}

void DeviceResourceList::Sort() {
    std::vector<DeviceResource*>& all = All();
    std::sort(all.begin(), all.end(),
              [](const DeviceResource* a, const DeviceResource* b) { return a->lastUse < b->lastUse; });
    for (size_t i = 0; i < all.size(); i++)
        all[i]->index = static_cast<int32_t>(i);
}

void DeviceResourceList::ReleaseAll() {
    Walk(false, [](DeviceResource& resource) {
        (void)Release(resource);
        return true;
    });
}

void DeviceResourceList::ReleaseUnused(double seconds) {
    // At 100 seconds with a limit of 30, a resource last used at 60 goes and one used at 70 stays.
    const double oldest = GameClock::LocalTime() - seconds;
    Walk(false, [oldest](DeviceResource& resource) {
        if (resource.isEvictable && resource.size && resource.lastUse < oldest) (void)Release(resource);
        return true;
    });
}

bool DeviceResourceList::FreeBytes(uint64_t bytes) {
    uint64_t freed = 0;
    Walk(true, [&](DeviceResource& resource) {
        const uint32_t size = resource.size;
        // Release answers false for what is already released, so its bytes are not counted again.
        // What was freed stays released even if the sum falls short.
        if (resource.isEvictable && size && Release(resource)) freed += size;
        return freed < bytes;
    });
    return freed >= bytes;
}
