/*
 * Runs loads, stores, removals and other jobs through one loader thread, while the main thread
 * keeps the tables that say who waits for what. A load goes from RequestOne to QueueRequest, waits
 * in waitingLoads, crosses toThread and fromThread, and comes back through CompleteRequest to
 * FinishLoad, which gets the object and requests its dependencies. When the last of these is done,
 * ReleaseWaiters tells the requests that wait and NotifyRequest the handles. OnObject is called on
 * the spot, OnComplete later from Service, by way of completedHandles.
 */
#include "client/data/DataLoader.h"

#include <algorithm>

#include "client/data/DataObjectCache.h"
#include "client/data/Database.h"
#include "core/GameClock.h"

// The first result is taken as it is; after that, a Loaded and a Failed in one handle make
// Incomplete, which then stays. Loaded, Loaded, Failed ends as Incomplete, while two Failed stay
// Failed.
void RequestHandle::Merge(RequestStatus result) {
    const bool isLoaded = result == RequestStatus::Loaded;
    if (status == RequestStatus::Pending) {
        status = result;
    } else if (status == (isLoaded ? RequestStatus::Failed : RequestStatus::Loaded)) {
        status = RequestStatus::Incomplete;
    }
}

// Null when there is none.
static RefHandle<DataRequest> TakeLast(std::vector<RefHandle<DataRequest>>& requests) {
    if (requests.empty()) return {};
    RefHandle<DataRequest> last = std::move(requests.back());
    requests.pop_back();
    return last;
}

// --- making requests ---

RefHandle<RequestHandle> DataLoader::CreateHandle(RequestCallback* callback, uint32_t userValue, uint32_t requests) {
    if (!callback || requests == 0) return {};
    RefHandle<RequestHandle> handle = MakeRef<RequestHandle>();
    handle->id = nextHandle++;
    if (nextHandle == 0) nextHandle = 1;
    handle->callback = callback;
    handle->userValue = userValue;
    handle->pending = requests;
    liveHandles.Insert(handle->id, handle);
    liveHandles.GrowIfCrowded();
    return handle;
}

// The hold counted here outlasts the notification: NotifyRequest empties request->handles but
// leaves holders alone, and CancelHandle takes the hold back. So a finished load can stay filed,
// object and all, for as long as its handle lives.
static void Attach(const RefHandle<RequestHandle>& handle, const RefHandle<DataRequest>& request) {
    handle->requests.push_back(request);
    request->handles.push_back(handle);
    request->holders++;
}

RefHandle<DataRequest> DataLoader::FindOrCreateRequest(const QualifiedDataID& id, uint32_t requestKind) {
    if (const auto* pending = pendingRequests.Find(id)) return *pending;
    RefHandle<DataRequest> request = MakeRef<DataRequest>(DataRequest::Kind::Load, id);
    request->loadKind = requestKind;
    return request;
}

void DataLoader::RequestOne(uint32_t requestKind, const QualifiedDataID& id, const RefHandle<RequestHandle>& handle) {
    const RefHandle<DataRequest> request = FindOrCreateRequest(id, requestKind);
    if (handle) {
        Attach(handle, request);
    } else if (request->holders == 0) {
        request->isUnclaimed = true;
    }
    // A filed load that has already finished answers at once, so OnObject can be called before
    // Request has returned the handle's id. One that is under way needs nothing more than the
    // handle attached above.
    if (request->IsComplete()) {
        NotifyRequest(*request);
    } else if (!request->isFiled) {
        QueueRequest(request);
    }
}

uint32_t DataLoader::Request(uint32_t requestKind, const QualifiedDataID& id, RequestCallback* callback,
                             uint32_t userValue) {
    const RefHandle<RequestHandle> handle = CreateHandle(callback, userValue, 1);
    RequestOne(requestKind, id, handle);
    return handle ? handle->id : 0;
}

uint32_t DataLoader::RequestSet(uint32_t requestKind, const QualifiedDataIDSet& ids, RequestCallback* callback,
                                uint32_t userValue) {
    const RefHandle<RequestHandle> handle = CreateHandle(callback, userValue, ids.Count());
    for (const QualifiedDataID& id : ids) {
        if (!handle || handle->id != 0) RequestOne(requestKind, id, handle);  // the callback may have cancelled it
    }
    return handle ? handle->id : 0;
}

uint32_t DataLoader::RemoveAsync(const QualifiedDataIDSet& ids, RequestCallback* callback, uint32_t userValue) {
    const RefHandle<RequestHandle> handle = CreateHandle(callback, userValue, ids.Count());
    for (const QualifiedDataID& id : ids) {
        // Removals, like stores and background work, are not filed in pendingRequests: they join
        // no load and go to the thread at once, whatever FeedThread's limit or a pause says.
        const auto request = MakeRef<DataRequest>(DataRequest::Kind::Remove, id);
        if (handle) Attach(handle, request);
        GiveToThread(*request);
    }
    return handle ? handle->id : 0;
}

uint32_t DataLoader::StoreAsync(const QualifiedDataID& id, DatFileBuffer bytes, uint64_t fileSetId,
                                RequestCallback* callback, uint32_t userValue) {
    const RefHandle<RequestHandle> handle = CreateHandle(callback, userValue, 1);
    const auto request = MakeRef<DataRequest>(DataRequest::Kind::Store, id);
    request->bytes = std::move(bytes);
    request->fileSetId = fileSetId;
    if (handle) Attach(handle, request);
    GiveToThread(*request);
    return handle ? handle->id : 0;
}

uint32_t DataLoader::RunInBackground(std::function<bool()> work, RequestCallback* callback, uint32_t userValue) {
    const RefHandle<RequestHandle> handle = CreateHandle(callback, userValue, 1);
    const auto request = MakeRef<DataRequest>(DataRequest::Kind::Work, QualifiedDataID());
    request->work = std::move(work);
    if (handle) Attach(handle, request);
    GiveToThread(*request);
    return handle ? handle->id : 0;
}

// --- the life of a load ---

void DataLoader::QueueRequest(const RefHandle<DataRequest>& request) {
    // Filing comes first, since the load may finish within this call, and its dependencies and
    // callbacks must find it in the table.
    pendingRequests.Insert(request->id, request);
    pendingRequests.GrowIfCrowded();
    request->isFiled = true;
    DataObjectCache* const cache = database.GetTypeCache(request->id.type);
    if (request->id.id != 0 && !cache) database.ReportUnknown(request->id);
    if (request->id.id != 0 && cache) {
        request->object = RefHandle<DataObject>::Adopt(cache->Find(request->id.id));
        if (!request->object) {
            waitingLoads.push_back(request);
            return FeedThread();
        }
    }
    request->status = request->object ? RequestStatus::Loaded : RequestStatus::Failed;
    FinishLoad(*request);
}

void DataLoader::FinishLoad(DataRequest& request) {
    if (request.status == RequestStatus::Loaded) FillObject(request);
    // An object that is ready has what it needs.
    const bool needsMore = request.object && !request.object->IsReady();
    if (needsMore && request.loadKind != request_kind::WithoutPostLoad) AddDependencies(request);
    // The load itself counts as one in pending, and that one is taken off last, so dependencies
    // that finish inside AddDependencies cannot complete the request early. With one dependency
    // ready in the cache and one still to be read, pending goes 1, 2, 1, 2, then 1 here, and
    // reaches 0 when the read one is done.
    if (--request.pending == 0) ReleaseWaiters(request);
}

void DataLoader::FillObject(DataRequest& request) {
    DataObjectCache& cache = *database.GetTypeCache(request.id.type);
    // Somebody may have fetched it meanwhile.
    if (!request.object) request.object = RefHandle<DataObject>::Adopt(cache.Find(request.id.id));
    if (!request.object) request.object = database.MakeObject(request.id, cache, request.bytes);
    if (!request.object) request.status = RequestStatus::Failed;
    constexpr size_t MostSpareBuffers = 256;
    constexpr uint32_t LargestSpareBuffer = 64 * 1024;
    // Buffers are kept for FeedThread to hand out again. With at most 256 of at most 64 KB each,
    // no more than 16 MB lies idle; a larger one is let go below.
    const bool isSpare = request.bytes.capacity > 0 && request.bytes.capacity <= LargestSpareBuffer;
    if (isSpare && spareBuffers.size() < MostSpareBuffers) spareBuffers.push_back(std::move(request.bytes));
    request.bytes = {};
}

void DataLoader::AddDependencies(DataRequest& request) {
    QualifiedDataIDSet ids;
    request.object->CollectDependencies(request.loadKind, ids);
    for (const QualifiedDataID& id : ids) {
        if (!request.isFiled) return;  // a callback has cancelled it
        if (id == request.id) continue;
        const RefHandle<DataRequest> dependency = FindOrCreateRequest(id, request.loadKind);
        // If A needs B and B needs A, A is already waiting for B when B comes to this line; B then
        // skips A and completes, and so A can too. The skipped one is neither held nor counted.
        if (!dependency->IsComplete() && WaitsFor(*dependency, request)) continue;  // a ring would wait for ever

        dependency->holders++;
        request.dependencies.push_back(dependency);
        if (dependency->IsComplete()) {
            if (dependency->status != RequestStatus::Loaded) request.status = RequestStatus::Incomplete;
            continue;
        }
        // The count and the waiter must be in place before QueueRequest, which may finish the
        // dependency at once and take the count off again.
        request.pending++;
        dependency->waiters.push_back(RefHandle<DataRequest>::Share(&request));
        if (!dependency->isFiled) QueueRequest(dependency);
    }
}

// Directly or through others.
bool DataLoader::WaitsFor(const DataRequest& request, const DataRequest& other) {
    if (request.dependencies.empty()) return false;
    // A new number for each search makes the earlier marks stale, so nothing has to be cleared,
    // and a dependency reached by several ways is followed once. Complete ones are not followed,
    // as they wait for nothing.
    lastSearch++;
    std::vector<const DataRequest*> open{&request};
    while (!open.empty()) {
        const DataRequest* const each = open.back();
        open.pop_back();
        if (each == &other) return true;
        for (const auto& dependency : each->dependencies) {
            const bool isSeen = std::exchange(dependency->seenInSearch, lastSearch) == lastSearch;
            if (!isSeen && !dependency->IsComplete()) open.push_back(dependency.Get());
        }
    }
    return false;
}

// Dependencies may be many levels deep, so their waiters are not told by recursion.
void DataLoader::ReleaseWaiters(DataRequest& finished) {
    std::vector<RefHandle<DataRequest>> complete;
    for (RefHandle<DataRequest> request = RefHandle<DataRequest>::Share(&finished); request;
         request = TakeLast(complete)) {
        // A failed dependency makes its waiter Incomplete, not Failed, since the waiter has an
        // object of its own. Requests are told from the bottom up: if A waits for B and B for C,
        // the callbacks come for C, then B, then A.
        for (const auto& waiter : std::exchange(request->waiters, {})) {
            if (request->status == RequestStatus::Failed) waiter->status = RequestStatus::Incomplete;
            if (--waiter->pending == 0) complete.push_back(waiter);
        }
        NotifyRequest(*request);
    }
}

void DataLoader::NotifyRequest(DataRequest& request) {
    // A callback may cancel the last handle, which unfiles the request and could delete it in the
    // middle of the loop.
    const RefHandle<DataRequest> keep = RefHandle<DataRequest>::Share(&request);
    // The list is taken out first, because callbacks may attach or cancel handles meanwhile. A
    // handle cancelled by an earlier callback is still in this copy, but has no callback and id 0,
    // and so is passed over.
    for (const auto& handle : std::exchange(request.handles, {})) {
        if (handle->callback) handle->callback->OnObject(request.id, request.status, handle->userValue);
        handle->Merge(request.status);
        if (--handle->pending == 0 && handle->id != 0) completedHandles.push_back(handle);
    }
    DropIfUnused(request);
}

// A load stays filed, and keeps its object, while a handle or another request holds it, or while somebody who gave no
// callback has still to fetch it. What the loader has at hand is looked at when it comes back.
void DataLoader::DropIfUnused(DataRequest& dropped) {
    std::vector<RefHandle<DataRequest>> open;
    for (RefHandle<DataRequest> request = RefHandle<DataRequest>::Share(&dropped); request; request = TakeLast(open)) {
        if (!request->isFiled || request->place == DataRequest::Place::InLoader || request->holders > 0) continue;
        const bool isFetched = request->object && request->object->IsReady();
        if (request->isUnclaimed && request->status != RequestStatus::Failed && !isFetched) continue;
        request->isFiled = false;
        pendingRequests.Erase(request->id);
        // Each dependency loses a holder and is then looked at itself, by way of the list and not
        // by recursion, so a chain of any depth is unfiled from the top down.
        for (auto& dependency : std::exchange(request->dependencies, {})) {
            dependency->holders--;
            open.push_back(std::move(dependency));
        }
        request->object.Release();  // what it has waited for may still know the request
    }
}

RefHandle<DataObject> DataLoader::FindLoaded(const QualifiedDataID& id) const {
    const auto* pending = pendingRequests.Find(id);
    return pending ? (*pending)->object : RefHandle<DataObject>();
}

void DataLoader::OnFetched(const QualifiedDataID& id) {
    const auto* pending = pendingRequests.Find(id);
    if (!pending) return;
    (*pending)->isUnclaimed = false;
    DropIfUnused(**pending);
}

void DataLoader::ForgetLoaded(const QualifiedDataID& id) {
    if (const auto* pending = pendingRequests.Find(id)) (*pending)->object.Release();
}

void DataLoader::MarkMissing(const QualifiedDataID& id) {
    const RefHandle<DataRequest> load = FindWaitingForServer(id);
    if (!load) return;
    database.ReportAbsent(id);
    load->place = DataRequest::Place::Here;
    load->status = RequestStatus::Failed;
    FinishLoad(*load);
}

RefHandle<DataRequest> DataLoader::FindWaitingForServer(const QualifiedDataID& id) const {
    const auto* pending = pendingRequests.Find(id);
    const bool isWaiting = pending && (*pending)->place == DataRequest::Place::AtServer;
    return isWaiting ? *pending : RefHandle<DataRequest>();
}

// --- handles ---

void DataLoader::CancelHandle(uint32_t id) {
    RefHandle<RequestHandle> handle;
    if (!liveHandles.Take(id, handle)) return;
    // Both are cleared before all else, because the handle may still lie in completedHandles or in
    // a loop of NotifyRequest or RequestSet, and these go by id and callback to see that it is
    // cancelled.
    handle->id = 0;
    handle->callback = nullptr;
    for (const auto& request : std::exchange(handle->requests, {})) {
        request->handles.Remove(handle);
        request->holders--;
        DropIfUnused(*request);
    }
}

void DataLoader::CancelAll() {
    while (!liveHandles.IsEmpty())
        CancelHandle(liveHandles.Begin()->key);
    completedHandles.clear();
    // Left are loads without a handle and those the thread has. A request and its dependency refer
    // to each other through dependencies and waiters, so both lists are emptied, or the reference
    // counts would not reach zero. As isFiled is false, CompleteRequest makes nothing of a load
    // that still comes back.
    while (!pendingRequests.IsEmpty()) {
        const RefHandle<DataRequest> request = pendingRequests.Begin()->value;
        pendingRequests.Erase(request->id);
        request->isFiled = false;
        request->waiters.clear();
        request->dependencies.clear();
    }
    waitingLoads.clear();
}

void DataLoader::DropCellLoads() {
    std::vector<RefHandle<DataRequest>> dropped;
    // The loads are gathered first, because dropping them and calling back change the table that
    // is being walked.
    for (const auto& node : pendingRequests) {
        if (GetDataTypeInfo(node.key.type).file == DataFileKind::Cell) dropped.push_back(node.value);
    }
    for (const RefHandle<DataRequest>& request : dropped) {
        if (!request->isFiled) continue;
        request->isFiled = false;  // so that nothing comes of what the thread or the server has at hand
        pendingRequests.Erase(request->id);
        request->object.Release();
        // The request leaves the waiters of its dependencies, so that none of them takes a count
        // off later, when pending is already 0.
        for (const auto& dependency : std::exchange(request->dependencies, {})) {
            dependency->waiters.erase(std::remove(dependency->waiters.begin(), dependency->waiters.end(), request),
                                      dependency->waiters.end());
            dependency->holders--;
            DropIfUnused(*dependency);
        }
        if (request->IsComplete()) continue;
        request->pending = 0;
        request->status = RequestStatus::Failed;
        ReleaseWaiters(*request);
    }
}

bool DataLoader::CallBackOne() {
    if (completedHandles.empty()) return false;
    // The handle leaves the queue before the call, since the callback may itself change the queue.
    // A cancelled handle has no callback, but still uses up one turn.
    const RefHandle<RequestHandle> handle = std::move(completedHandles.front());
    completedHandles.pop_front();
    if (handle->callback) handle->callback->OnComplete(handle->id, handle->status, handle->userValue);
    return true;
}

// --- work on files ---

// Loads wait here until the thread has time for them: so the bytes of a few hundred, and no more, go back and forth in
// memory that is still warm, and who cancels a load in time spares it.
void DataLoader::FeedThread() {
    constexpr uint32_t MostInThread = 256;
    while (!isPaused && inThread < MostInThread && !waitingLoads.empty()) {
        const RefHandle<DataRequest> request = std::move(waitingLoads.front());
        waitingLoads.pop_front();
        if (!request->isFiled) continue;
        request->place = DataRequest::Place::InLoader;
        if (!spareBuffers.empty()) {
            request->bytes = std::move(spareBuffers.back());
            spareBuffers.pop_back();
        }
        GiveToThread(*request);
    }
}

void DataLoader::GiveToThread(DataRequest& request) {
    // The ring carries bare pointers; this reference keeps the request alive until
    // TakeOneFromThread adopts it, even if everybody cancels meanwhile.
    request.AddReference();  // the ring's
    inThread++;
    toThread.Push(&request);
    work.Wake();
}

// What the loader wrote lies in another core's cache. Taken in groups, it is on its way before it is needed.
bool DataLoader::FetchResults() {
    constexpr size_t Group = 8;
    if (inThread > 0 && Id() == 0) EmptyToThread();  // there is no thread that would
    while (arrived.size() < Group) {
        DataRequest* const request = fromThread.Pop();
        if (!request) break;
        __builtin_prefetch(&request->status);
        arrived.push_back(request);
    }
    // The requests themselves were asked for above, so their lengths can be read now. At most 16
    // lines of 64 bytes are fetched ahead for each: two for 100 bytes, 16 for 5000.
    for (const DataRequest* request : arrived) {
        constexpr uint32_t CacheLine = 64, MostBytes = 1024;
        const uint32_t length = std::min(request->bytes.length, MostBytes);
        for (uint32_t at = 0; at < length; at += CacheLine)
            __builtin_prefetch(request->bytes.data.get() + at);
    }
    std::reverse(arrived.begin(), arrived.end());  // they are taken from the end
    return !arrived.empty();
}

bool DataLoader::TakeOneFromThread() {
    if (arrived.empty() && !FetchResults()) return false;
    const RefHandle<DataRequest> request = RefHandle<DataRequest>::Adopt(arrived.back());
    arrived.pop_back();
    // The place is given back before FeedThread counts, and the thread gets its next load before
    // this one is unpacked, so both can work at the same time.
    inThread--;
    FeedThread();
    CompleteRequest(*request);
    return true;
}

void DataLoader::CompleteRequest(DataRequest& request) {
    switch (request.kind) {
        case DataRequest::Kind::Load:
            request.place = DataRequest::Place::Here;
            // The place has to be Here already, or DropIfUnused would pass over a load whose last
            // holder left while it was being read.
            DropIfUnused(request);
            if (!request.isFiled) return;  // cancelled meanwhile
            if (request.isAbsent && database.RequestFromServer(request.id)) {
                request.place = DataRequest::Place::AtServer;
                return;
            }
            if (request.isAbsent) database.ReportAbsent(request.id);
            if (!request.isAbsent && request.status == RequestStatus::Failed) database.ReportUnreadable(request.id);
            return FinishLoad(request);
        case DataRequest::Kind::Store: HandToWaitingLoad(request); break;
        case DataRequest::Kind::Remove:
        case DataRequest::Kind::Work: break;
    }
    request.pending = 0;
    NotifyRequest(request);
}

// What the server sent is stored first; a load that has waited for it goes on with the same bytes.
void DataLoader::HandToWaitingLoad(DataRequest& store) {
    const RefHandle<DataRequest> load = FindWaitingForServer(store.id);
    if (!load) return;
    load->place = DataRequest::Place::Here;
    // This replaces the Failed that the fruitless read left; if storing failed, the load fails
    // too.
    load->status = store.status;
    load->bytes = std::move(store.bytes);
    FinishLoad(*load);
}

// Works on what the request carries and leaves its handles, holders and waiters to the main
// thread; the outcome travels back in status, isAbsent and bytes. For background work, true
// becomes Loaded and false Failed.
void DataLoader::ProcessOnLoaderThread(DataRequest& request) {
    bool isDone = false;
    switch (request.kind) {
        case DataRequest::Kind::Load:
            isDone = database.ReadFromFile(request.id, request.bytes);
            // The file is asked again only after a failed read, to tell an object that is not
            // there, which the server may send, from one that cannot be read.
            request.isAbsent = !isDone && !database.HasInFile(request.id);
            break;
        case DataRequest::Kind::Remove: isDone = database.RemoveFromFile(request.id); break;
        case DataRequest::Kind::Store:
            isDone = database.WriteToFile(request.id, request.fileSetId, request.bytes.Bytes());
            break;
        case DataRequest::Kind::Work: isDone = request.work(); break;
    }
    request.status = isDone ? RequestStatus::Loaded : RequestStatus::Failed;
}

// Once the end is near, nobody waits for loads.
void DataLoader::EmptyToThread() {
    while (DataRequest* request = toThread.Pop()) {
        // Only loads are given up; stores, removals and other jobs are still carried out at the
        // end. A load given up is pushed back too, so that its reference and its place in inThread
        // are returned.
        if (IsStopRequested() && request->kind == DataRequest::Kind::Load) {
            request->status = RequestStatus::Failed;
        } else {
            ProcessOnLoaderThread(*request);
        }
        fromThread.Push(request);
        results.Wake();
    }
}

uint32_t DataLoader::Run() {
    const auto hasWork = [this] { return toThread.HasItems() || IsStopRequested(); };
    while (!IsStopRequested()) {
        EmptyToThread();
        // More often than not the next request is on its way; going to sleep and being woken costs more than a read.
        for (int i = 0; i < 200 && !hasWork(); i++)
            platform::YieldThread();
        work.SleepUnless(hasWork);
    }
    EmptyToThread();
    return 0;
}

// --- the main thread's turn ---

// Results and callbacks take turns, so that an object which its user only looks at is gone before the next ones need
// memory.
void DataLoader::Service(double seconds, bool waits) {
    const double end = GameClock::Now() + seconds;
    bool hasMore = true;
    // The time is looked at only between turns, so a long callback can overrun it, and with 0
    // seconds nothing is done.
    while (hasMore && GameClock::Now() < end) {
        const bool hasResult = TakeOneFromThread();
        // CallBackOne stands first, as the other order would skip it whenever a result had come.
        hasMore = CallBackOne() || hasResult;
        if (hasMore || !waits || inThread == 0) continue;
        platform::YieldThread();
        hasMore = true;
    }
}

void DataLoader::Pause() {
    // Set before the loop, or each result taken would let FeedThread send another load. Results
    // are completed here as usual, so OnObject may be called during Pause, while OnComplete waits
    // for Service.
    isPaused = true;
    while (inThread > 0) {
        if (!TakeOneFromThread()) results.SleepUnless([this] { return fromThread.HasItems(); });
    }
}

void DataLoader::Resume() {
    isPaused = false;
    FeedThread();
}

void DataLoader::Close() {
    CancelAll();  // whom it would call back may be gone by now
    // Keeps FeedThread from handing out loads while the rest is drained below. Each request still
    // in a ring has to come back through TakeOneFromThread, or the ring's reference to it would be
    // kept for ever.
    isPaused = true;
    RequestStop();
    Join();
    // The thread may never have run, and what is finished may lead to more.
    do {
        EmptyToThread();
    } while (TakeOneFromThread());
}
