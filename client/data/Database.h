#pragma once

// The resource database: every data object by its id.
//
// Get answers at once, from the cache or by reading the file. Request loads in the background, together with all that
// the object depends on: a loader thread does the work on files and nothing else; unpacking, caching and callbacks
// happen on the main thread in Service, once a frame and within a time budget.
//
// This class knows requests, caches and id maps. Which files there are is told by a derived class (ClientDatabase); its
// file operations are called on both threads.

#include <array>
#include <deque>
#include <memory>

#include "client/data/DataObjectCache.h"
#include "client/data/DataRequest.h"
#include "client/data/PendingRing.h"
#include "core/Sleeper.h"
#include "core/Thread.h"

class Database {
public:
    // There is one at a time.
    Database();
    Database(const Database&) = delete;
    Database& operator=(const Database&) = delete;
    virtual ~Database();

    // With a reference for the caller. Null for an unknown type, a missing or a bad object.
    RefHandle<DataObject> Get(uint32_t requestKind, const QualifiedDataID& id) {
        DataObjectCache* const cache = GetTypeCache(id.type);
        if (!cache) return {};
        if (DataObject* object = cache->FindInUse(id.id)) return RefHandle<DataObject>::Adopt(object);
        return BringIntoUse(requestKind, id, *cache);
    }
    // What is in memory, loaded or not.
    RefHandle<DataObject> GetCachedObject(const QualifiedDataID& id);
    bool Exists(const QualifiedDataID& id) { return HasInFile(id); }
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
    // Nobody calls back any more; objects that no other handle waits for are let go.
    void CancelHandle(uint32_t handle);
    void CancelAll();
    // The server has no such object.
    void MarkMissing(const QualifiedDataID& id);

    // Id maps: the root map leads from a map's key to the map, which leads from a key to an id. 0 when there is none.
    DataID MapDataID(uint32_t key, uint32_t map);
    DataID SetRootMapID(DataID id) { return std::exchange(rootMap, id); }

    // Once a frame.
    void Service();

    // Null for a type without a class.
    DataObjectCache* GetTypeCache(uint32_t type) const {
        const uint32_t place = type - FirstType;
        return place < caches.size() ? caches[place].get() : nullptr;
    }
    // Type 0 means all.
    void FlushCaches(uint32_t type = 0);
    void SetCachingEnabled(bool on, uint32_t type = 0);
    // True when no cache of a type in the cell file holds anything any more.
    bool FlushCellCaches();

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
    void StartLoader() { (void)loader.Start(); }
    // Waits until the loader has done all that it was given, and completes it, so that a file may be replaced. Loads
    // that come meanwhile are given to it by ResumeLoader.
    void PauseLoader();
    void ResumeLoader();
    // Stores and removals are finished, loads dropped, and nobody is called back. Derived classes call it before their
    // files go.
    void Close();

private:
    friend Database* GetDatabase();

    static constexpr uint32_t FirstType = 0x40000000;
    static inline Database* current = nullptr;

    class Loader : public Thread {
    public:
        explicit Loader(Database& owner) : database(owner) {}

        void Wake() { work.Wake(); }

    private:
        uint32_t Run() override;
        void OnStopRequested() override { Wake(); }

        Database& database;
        Sleeper work;
    };

    RefHandle<DataObject> BringIntoUse(uint32_t requestKind, const QualifiedDataID& id, DataObjectCache& cache);
    RefHandle<DataObject> LoadNow(const QualifiedDataID& id, DataObjectCache& cache);
    static RefHandle<DataObject> MakeObject(const QualifiedDataID& id, DataObjectCache& cache,
                                            const DatFileBuffer& bytes);
    static bool UnPack(DataObject& object, const DatFileBuffer& bytes);

    RefHandle<RequestHandle> CreateHandle(RequestCallback* callback, uint32_t userValue, uint32_t requests);
    RefHandle<DataRequest> FindOrCreateRequest(const QualifiedDataID& id, uint32_t requestKind);
    void RequestOne(uint32_t requestKind, const QualifiedDataID& id, const RefHandle<RequestHandle>& handle);
    void QueueRequest(const RefHandle<DataRequest>& request);
    void StartLoad(DataRequest& request);
    void FinishLoad(DataRequest& request);
    void FillObject(DataRequest& request);
    void AddDependencies(DataRequest& request);
    bool WaitsFor(const DataRequest& request, const DataRequest& other);
    void ReleaseWaiters(DataRequest& finished);
    void NotifyRequest(DataRequest& request);
    void DropIfUnused(DataRequest& dropped);
    bool CallBackOne();

    void GiveToLoader(DataRequest& request);
    bool FetchResults();
    bool TakeOneFromLoader();
    void CompleteRequest(DataRequest& request);
    void HandToWaitingLoad(DataRequest& store);
    // The load of an object that the server has still to send; null when there is none.
    RefHandle<DataRequest> FindWaitingForServer(const QualifiedDataID& id) const;
    // On the loader thread.
    void EmptyToLoader();
    void ProcessOnLoaderThread(DataRequest& request);

    std::array<std::unique_ptr<DataObjectCache>, 0x63> caches;
    HashTable<QualifiedDataID, RefHandle<DataRequest>> pendingRequests{32};
    HashTable<uint32_t, RefHandle<RequestHandle>> liveHandles{32};
    std::deque<RefHandle<RequestHandle>> completedHandles;
    uint32_t nextHandle = 1;
    uint32_t lastSearch = 0;  // through dependencies
    DataID rootMap = 0;
    DependencyObserver* dependencyObserver = nullptr;
    std::vector<QualifiedDataID> comingIntoUse;  // objects that are made ready now, each for the one before

    PendingRing<DataRequest> toLoader{1024};
    PendingRing<DataRequest> fromLoader{1024};
    Sleeper results;                          // wakes the main thread when it can do nothing without them
    std::vector<DataRequest*> arrived;        // back from the loader, the oldest last
    uint32_t inLoader = 0;                    // requests that have not come back
    std::vector<DatFileBuffer> spareBuffers;  // for the next loads: memory that changes threads is dear
    bool isLoaderPaused = false;
    std::vector<RefHandle<DataRequest>> postponedLoads;
    Loader loader{*this};
};

// Null when there is none.
inline Database* GetDatabase() {
    return Database::current;
}

// The everyday road to data. Null when there is no database or no such object.
inline RefHandle<DataObject> GetDataObject(const QualifiedDataID& id) {
    return GetDatabase() ? GetDatabase()->Get(request_kind::Ordinary, id) : RefHandle<DataObject>();
}
RefHandle<DataObject> MapAndGetDataObject(uint32_t key, uint32_t map, uint32_t type);
DataID MapDataID(uint32_t key, uint32_t map);

// As its own class, of whose type the object must be.
template <class T>
RefHandle<T> FetchData(DataID id) {
    return RefHandle<T>::Adopt(static_cast<T*>(GetDataObject(QualifiedDataID(id, T::Type)).Detach()));
}
