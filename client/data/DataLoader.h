#pragma once

// The database's work in the background: requests, what they depend on, the handles that wait for them, and the thread
// that reads and writes files. That thread does nothing else; unpacking, caching and callbacks happen on the main
// thread, in Service.

#include <deque>

#include "client/data/DataRequest.h"
#include "client/data/PendingRing.h"
#include "core/HashTable.h"
#include "core/Sleeper.h"
#include "core/Thread.h"

class Database;

class DataLoader : private Thread {
public:
    explicit DataLoader(Database& owner) : database(owner) {}

    uint32_t Request(uint32_t requestKind, const QualifiedDataID& id, RequestCallback* callback, uint32_t userValue);
    uint32_t RequestSet(uint32_t requestKind, const QualifiedDataIDSet& ids, RequestCallback* callback,
                        uint32_t userValue);
    uint32_t RemoveAsync(const QualifiedDataIDSet& ids, RequestCallback* callback, uint32_t userValue);
    uint32_t StoreAsync(const QualifiedDataID& id, DatFileBuffer bytes, uint64_t fileSetId, RequestCallback* callback,
                        uint32_t userValue);
    uint32_t RunInBackground(std::function<bool()> work, RequestCallback* callback, uint32_t userValue);
    void CancelHandle(uint32_t id);
    void CancelAll();
    // Loads of the cell file's types that have begun fail, whoever waits for them.
    void DropCellLoads();
    void MarkMissing(const QualifiedDataID& id);

    // What a request has loaded and keeps for whoever fetches it; null when there is none.
    RefHandle<DataObject> FindLoaded(const QualifiedDataID& id) const;
    // Somebody has come for the object.
    void OnFetched(const QualifiedDataID& id);
    // The object is of no use any more.
    void ForgetLoaded(const QualifiedDataID& id);

    using Thread::Start;
    // For that long at most, in seconds. One who waits stays as long as the thread has work.
    void Service(double seconds, bool waits);
    void Pause();
    void Resume();
    void Close();

private:
    RefHandle<RequestHandle> CreateHandle(RequestCallback* callback, uint32_t userValue, uint32_t requests);
    RefHandle<DataRequest> FindOrCreateRequest(const QualifiedDataID& id, uint32_t requestKind);
    void RequestOne(uint32_t requestKind, const QualifiedDataID& id, const RefHandle<RequestHandle>& handle);
    void QueueRequest(const RefHandle<DataRequest>& request);
    void FinishLoad(DataRequest& request);
    void FillObject(DataRequest& request);
    void AddDependencies(DataRequest& request);
    bool WaitsFor(const DataRequest& request, const DataRequest& other);
    void ReleaseWaiters(DataRequest& finished);
    void NotifyRequest(DataRequest& request);
    void DropIfUnused(DataRequest& dropped);
    bool CallBackOne();

    void FeedThread();
    void GiveToThread(DataRequest& request);
    bool FetchResults();
    bool TakeOneFromThread();
    void CompleteRequest(DataRequest& request);
    void HandToWaitingLoad(DataRequest& store);
    // The load of an object that the server has still to send; null when there is none.
    RefHandle<DataRequest> FindWaitingForServer(const QualifiedDataID& id) const;

    // On the thread.
    uint32_t Run() override;
    void OnStopRequested() override { work.Wake(); }
    void EmptyToThread();
    void ProcessOnLoaderThread(DataRequest& request);

    Database& database;
    HashTable<QualifiedDataID, RefHandle<DataRequest>> pendingRequests{32};
    HashTable<uint32_t, RefHandle<RequestHandle>> liveHandles{32};
    std::deque<RefHandle<RequestHandle>> completedHandles;
    uint32_t nextHandle = 1;
    uint32_t lastSearch = 0;  // through dependencies

    std::deque<RefHandle<DataRequest>> waitingLoads;  // for the thread to have time
    bool isPaused = false;                            // then it gets none of them
    uint32_t inThread = 0;                            // requests that have not come back
    PendingRing<DataRequest> toThread{1024};
    PendingRing<DataRequest> fromThread{1024};
    Sleeper work;                             // wakes the thread
    Sleeper results;                          // wakes the main thread when it can do nothing without them
    std::vector<DataRequest*> arrived;        // back from the thread, the oldest last
    std::vector<DatFileBuffer> spareBuffers;  // for the next loads: memory that changes threads is dear
};
