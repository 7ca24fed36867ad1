#pragma once

// The everyday road to data objects, by their ids. Where there is no database, there are no objects.

#include "client/data/DataObject.h"

// Null when the object cannot be had; the log says why.
RefHandle<DataObject> GetDataObject(const QualifiedDataID& id);
RefHandle<DataObject> MapAndGetDataObject(uint32_t key, uint32_t map, uint32_t type);
// From an id map's key to the map, and from a key there to an id. 0 when there is none.
DataID MapDataID(uint32_t key, uint32_t map);

// As its own class, of whose type the object must be. One that could not be made ready, because it lacks something, is
// answered all the same.
template <class T>
RefHandle<T> FetchData(DataID id) {
    return RefHandle<T>::Adopt(static_cast<T*>(GetDataObject(QualifiedDataID(id, T::Type)).Detach()));
}
// Null when the object is not ready.
template <class T>
RefHandle<T> FetchReadyData(DataID id) {
    RefHandle<T> object = FetchData<T>(id);
    if (object && !object->IsReady()) object.Release();
    return object;
}

// Objects are loaded for the running game, and not for a tool.
bool DatabaseIsRuntime();
// They come from data files.
bool DatabaseIsDatFile();
// Nobody sets it.
constexpr bool DatabaseSecondFlag() {
    return false;
}
