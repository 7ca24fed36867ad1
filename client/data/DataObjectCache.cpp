#include "client/data/DataObjectCache.h"

#include "client/data/Database.h"
#include "core/GameClock.h"

void DataObjectCache::RemoveAll() {
    while (!objects.IsEmpty())  // an object that goes may take others with it
        Remove(*objects.Begin()->value);
}

void DataObjectCache::TakeFromUnused(DataObject& object) {
    unused.Unlink(&object);
    unusedCount--;
}

// Out of table and list, with the cache's reference handed to the caller.
DataObject* DataObjectCache::Detach(DataObject& object) {
    if (object.references == 1) TakeFromUnused(object);
    objects.Erase(object.id);
    object.cache = nullptr;
    return &object;
}

bool DataObjectCache::Add(DataObject& object) {
    if (object.id == 0 || !objects.Insert(object.id, &object)) return false;
    if (objects.Count() > objects.BucketCount()) objects.GrowToNextPrime();  // finding is all that this table does
    object.cache = this;
    object.references++;
    if (Database* database = GetDatabase()) database->OnObjectCached(object);
    return true;
}

void DataObjectCache::Remove(DataObject& object) {
    Detach(object)->Release();
}

DataObject* DataObjectCache::CreateForLoad() {
    if (!type.RecyclesObjects() || unusedCount <= type.softLimit) return create();
    DataObject* const object = Detach(*unused.first);
    object->Reset();
    return object;
}

void DataObjectCache::Flush() {
    while (unused.first)
        Remove(*unused.first);
}

bool DataObjectCache::SetEnabled(bool on) {
    if (!on) Flush();
    return std::exchange(isEnabled, on);
}

void DataObjectCache::Trim(double gameTime) {
    constexpr double KeptSeconds = 30;
    if (unusedCount > type.softLimit && unused.first->releaseTime + KeptSeconds < gameTime) Remove(*unused.first);
}

void DataObjectCache::OnLastRelease(DataObject& object) {
    const bool isKept = isEnabled && object.keepWhenUnused;
    if (isKept) {
        object.references++;  // it lets go of others now, and must not be let go itself meanwhile
        object.OnUnused();
        object.isPostLoaded = false;
        if (--object.references > 1) return;  // somebody has taken it
    }
    object.releaseTime = GameClock::GameTime();
    unused.Append(&object);
    unusedCount++;
    if (!isKept) return Remove(object);
    if (unusedCount > type.hardLimit) Remove(*unused.first);
}

std::vector<DataID> DataObjectCache::Ids() const {
    std::vector<DataID> ids;
    for (const auto& node : objects)
        ids.push_back(node.key);
    return ids;
}
