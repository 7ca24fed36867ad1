#pragma once

// All objects of one type that are in memory, by id.
//
// The cache holds one reference of each. An object with no other is unused and stands in the unused list, oldest first.
// Above the soft limit one old unused object goes each frame; above the hard limit the oldest goes at once.

#include "client/data/DataObject.h"
#include "core/HashTable.h"
#include "core/List.h"

class DataObjectCache {
public:
    DataObjectCache(uint32_t cachedType, DataClass::Create createObject)
        : type(GetDataTypeInfo(cachedType)), create(createObject) {}
    DataObjectCache(const DataObjectCache&) = delete;
    DataObjectCache& operator=(const DataObjectCache&) = delete;
    // Objects that are still in use live on without a cache.
    ~DataObjectCache() { RemoveAll(); }

    const DataTypeInfo& Type() const { return type; }
    uint32_t Count() const { return objects.Count(); }
    uint32_t UnusedCount() const { return unusedCount; }
    bool Contains(DataID id) const { return objects.Contains(id); }

    // With a reference for the caller. Null also when nobody else uses the object: then it has to be made ready.
    DataObject* FindInUse(DataID id) const {
        DataObject* const* found = objects.Find(id);
        if (!found || !(*found)->isPostLoaded) return nullptr;
        (*found)->references++;
        return *found;
    }
    // With a reference for the caller; null when it is not here.
    DataObject* Find(DataID id) {
        DataObject* const* found = objects.Find(id);
        if (!found) return nullptr;
        (*found)->AddReference();
        return *found;
    }
    // Makes a found object ready for its user, once for each time that it comes into use.
    static bool EnsurePostLoaded(DataObject& object) {
        if (!object.isPostLoaded) object.isPostLoaded = object.PostLoad();
        return object.isPostLoaded;
    }
    // Back to an empty object, which is to be filled anew under its users.
    static void Empty(DataObject& object) {
        object.OnUnused();
        object.isPostLoaded = false;
        object.Reset();
    }

    // Takes a reference of its own. False for id 0 and for an id that is here.
    bool Add(DataObject& object);
    // Out of the cache; who uses it keeps it.
    void Remove(DataObject& object);
    void RemoveAll();
    // An empty object to load into; its reference is the caller's.
    DataObject* CreateForLoad();

    // Deletes the unused objects.
    void Flush();
    // Without caching, objects go with their last user. Answers the earlier setting.
    bool SetEnabled(bool on);
    // Once a frame.
    void Trim(double gameTime);
    // The ids of all objects.
    std::vector<DataID> Ids() const;

    // For the objects, as their counts come to one and leave it.
    void OnLastRelease(DataObject& object);
    void TakeFromUnused(DataObject& object);

private:
    DataObject* Detach(DataObject& object);

    const DataTypeInfo& type;
    const DataClass::Create create;
    HashTable<DataID, DataObject*> objects{128};
    IntrusiveList<DataObject> unused;
    uint32_t unusedCount = 0;
    bool isEnabled = true;
};
