#pragma once

// An asynchronous request for one data object, and the handle by which a caller waits for a set of them.
//
// Requests for the same object are one: it stands in the table of pending requests until nobody needs it, and holds the
// loaded object until somebody fetches it. A request is complete when its own work and everything that its object
// depends on are; only then its handles hear of it.

#include <functional>
#include <vector>

#include "client/data/DataObject.h"
#include "client/data/RequestCallback.h"
#include "client/data/file/DatFile.h"
#include "core/Pooled.h"
#include "core/SmallVector.h"

struct DataRequest;

struct RequestHandle final : LocallyCounted<RequestHandle>, Pooled<RequestHandle> {
    uint32_t id = 0;  // 0 once it is cancelled
    RequestCallback* callback = nullptr;
    uint32_t userValue = 0;
    uint32_t pending = 0;  // requests that are not complete
    RequestStatus status = RequestStatus::Pending;
    SmallVector<RefHandle<DataRequest>, 1> requests;

    void Merge(RequestStatus result);
};

struct DataRequest final : LocallyCounted<DataRequest>, Pooled<DataRequest> {
    enum class Kind : uint8_t { Load, Remove, Store, Work };
    enum class Place : uint8_t { Here, InLoader, AtServer };

    DataRequest(Kind requestKind, const QualifiedDataID& dataId) : kind(requestKind), id(dataId) {}

    bool IsComplete() const { return pending == 0; }

    const Kind kind;
    const QualifiedDataID id;

    // The loader thread's while it has the request.
    RequestStatus status = RequestStatus::Pending;
    DatFileBuffer bytes;
    uint64_t fileSetId = 0;  // of a store: the file to write to; 0: that of the id's type
    bool isAbsent = false;   // no file holds the id
    std::function<bool()> work;

    // The main thread's.
    Place place = Place::Here;  // of a load: who works on it
    bool isFiled = false;       // stands in the table of pending requests
    bool isUnclaimed = false;   // whoever asked gave no callback, and has still to fetch the object
    uint32_t loadKind = request_kind::Ordinary;
    uint32_t pending = 1;       // its own work, and dependencies that are not complete
    uint32_t holders = 0;       // handles that are not cancelled, and requests that depend on this one
    uint32_t seenInSearch = 0;  // the last one that came by
    RefHandle<DataObject> object;
    SmallVector<RefHandle<RequestHandle>, 1> handles;
    std::vector<RefHandle<DataRequest>> waiters;       // those that depend on this one
    std::vector<RefHandle<DataRequest>> dependencies;  // those that this one depends on
};
