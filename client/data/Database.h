#pragma once

// The resource database: every data object by its id.
//
// Get answers at once, from the cache or by reading the file. Request loads in the background (DataLoader), together
// with all that the object depends on. What cannot be had is told in the log, once for each id.
//
// This class knows requests, caches and id maps. Which files there are is told by a derived class (ClientDatabase); its
// file operations are called on both threads.

#include <array>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "client/data/DataObjectCache.h"
#include "client/data/FetchData.h"
#include "client/data/RequestCallback.h"

class DataLoader;
struct DatFileBuffer;

class Database {
public:
    // There is one at a time. `isRuntime` tells the running game from a tool.
    explicit Database(bool isRuntime = true);
    Database(const Database&) = delete;
    Database& operator=(const Database&) = delete;
    virtual ~Database();

    // With a reference for the caller. Null for an unknown type, a missing or a bad object.
    RefHandle<DataObject> Get(uint32_t requestKind, const QualifiedDataID& id) {
        DataObjectCache* const cache = GetTypeCache(id.type);
        DataObject* const object = cache ? cache->FindInUse(id.id) : nullptr;
        return object ? RefHandle<DataObject>::Adopt(object) : BringIntoUse(requestKind, id, cache);
    }
    // What is in memory, loaded or not.
    RefHandle<DataObject> GetCachedObject(const QualifiedDataID& id);
    // An object that no file has, in place of the one that has its id. It stays as long as the database.
    void Keep(RefHandle<DataObject> object);
    bool Exists(const QualifiedDataID& id) { return HasInFile(id); }
    // Whether pictures are there in their full size.
    virtual bool HasHighResolution() const { return false; }
    bool AllExist(const QualifiedDataIDSet& ids);
    // Reads an object anew that is in memory. One that cannot be read leaves the cache, and its users keep it as it is
    // then.
    bool Reload(const QualifiedDataID& id);
    void ReloadAllOfType(uint32_t type);

    // All answer the handle's number by which to cancel, or 0 without a callback.
    uint32_t Request(uint32_t requestKind, const QualifiedDataID& id, RequestCallback* callback = nullptr,
                     uint32_t userValue = 0);
    uint32_t RequestSet(uint32_t requestKind, const QualifiedDataIDSet& ids, RequestCallback* callback = nullptr,
                        uint32_t userValue = 0);
    uint32_t RemoveAsync(const QualifiedDataIDSet& ids, RequestCallback* callback = nullptr, uint32_t userValue = 0);
    uint32_t StoreAsync(const QualifiedDataID& id, DatFileBuffer bytes, uint64_t fileSetId = 0,
                        RequestCallback* callback = nullptr, uint32_t userValue = 0);
    // Work on the files, on the loader's thread, after all that it was given before. False is a failure.
    uint32_t RunInBackground(std::function<bool()> work, RequestCallback* callback = nullptr, uint32_t userValue = 0);
    // Nobody calls back any more; objects that no other handle waits for are let go.
    void CancelHandle(uint32_t handle);
    void CancelAll();
    // The server has no such object.
    void MarkMissing(const QualifiedDataID& id);

    // Id maps: the root map leads from a map's key to the map, which leads from a key to an id. 0 when there is none.
    DataID MapDataID(uint32_t key, uint32_t map);
    DataID SetRootMapID(DataID id) { return std::exchange(rootMap, id); }

    // Once a frame. Takes no time that a player would notice; while he only waits, as before a loading screen, it takes
    // more, and stays as long as there is something to load.
    virtual void Service(bool playerOnlyWaits = false);

    // Null for a type without a class.
    DataObjectCache* GetTypeCache(uint32_t type) const {
        const uint32_t place = type - data_type::First;
        return place < caches.size() ? caches[place].get() : nullptr;
    }
    // Type 0 means all.
    void FlushCaches(uint32_t type = 0);
    void SetCachingEnabled(bool on, uint32_t type = 0);
    // True when no cache of a type in the cell file holds anything any more.
    bool FlushCellCaches();
    // The cell file of a region; false when it cannot be had. Whoever has none has its records elsewhere.
    [[nodiscard]] virtual bool OpenCellDat(uint32_t /*number*/) { return true; }
    // Before the cell file gives way to another: nothing of it answers any more, and no load that has begun. Users keep
    // the objects that they hold.
    void ForgetCellData();

    void SetDependencyObserver(DependencyObserver* observer) { dependencyObserver = observer; }
    void OnObjectCached(const DataObject& object);

protected:
    // On files, on either thread. A file set of 0 means the file that serves the id's type.
    virtual bool HasInFile(const QualifiedDataID& id) = 0;
    virtual bool ReadFromFile(const QualifiedDataID& id, DatFileBuffer& out) = 0;
    virtual bool WriteToFile(const QualifiedDataID& id, uint64_t fileSetId, std::span<const uint8_t> bytes) = 0;
    virtual bool RemoveFromFile(const QualifiedDataID& id) = 0;
    // Asks somebody else for what no file holds. True when an answer will come, by StoreAsync or MarkMissing.
    virtual bool RequestFromServer(const QualifiedDataID& /*id*/) { return false; }

    void CreateTypeCaches();
    void StartLoader();
    // Waits until the loader has done all that it was given, and completes it, so that a file may be replaced. Other
    // loads wait until ResumeLoader.
    void PauseLoader();
    void ResumeLoader();
    // Stores and removals are finished, loads dropped, and nobody is called back. Derived classes call it before their
    // files go.
    void Close();

private:
    friend class DataLoader;
    friend Database* GetDatabase();
    friend bool DatabaseIsRuntime();

    static inline Database* current = nullptr;

    RefHandle<DataObject> BringIntoUse(uint32_t requestKind, const QualifiedDataID& id, DataObjectCache* cache);
    RefHandle<DataObject> LoadNow(const QualifiedDataID& id, DataObjectCache& cache);
    RefHandle<DataObject> MakeObject(const QualifiedDataID& id, DataObjectCache& cache, const DatFileBuffer& bytes);
    bool UnPack(const QualifiedDataID& id, DataObject& object, const DatFileBuffer& bytes);
    bool ReadOrReport(const QualifiedDataID& id, DatFileBuffer& out);

    void Report(const QualifiedDataID& id, const char* reason);
    void ReportUnknown(const QualifiedDataID& id);
    void ReportAbsent(const QualifiedDataID& id);
    void ReportUnreadable(const QualifiedDataID& id) { Report(id, "the data file is damaged there"); }

    std::array<std::unique_ptr<DataObjectCache>, data_type::End - data_type::First> caches;
    std::map<DataID, RefHandle<DataObject>> kept;
    const bool isRuntime;
    DataID rootMap = 0;
    DependencyObserver* dependencyObserver = nullptr;
    std::vector<QualifiedDataID> comingIntoUse;  // objects that are made ready now, each for the one before
    std::set<QualifiedDataID> reported;
    const std::unique_ptr<DataLoader> loader;
};

// Null when there is none.
inline Database* GetDatabase() {
    return Database::current;
}
