#pragma once

// What is told to those who ask for data objects in the background.

#include "client/data/DataID.h"

enum class RequestStatus : uint32_t {
    Pending = 0,
    Loaded = 1,
    Incomplete = 2,  // loaded, but something that it depends on failed; of a handle: some failed
    Failed = 3,
};

class RequestCallback {
public:
    virtual ~RequestCallback() = default;
    // Once, when all requests of the handle are complete. The caller then fetches its objects and cancels the handle,
    // which until then keeps them.
    virtual void OnComplete(uint32_t handle, RequestStatus status, uint32_t userValue) = 0;
    // For each object.
    virtual void OnObject(const QualifiedDataID& /*id*/, RequestStatus /*status*/, uint32_t /*userValue*/) {}
};
