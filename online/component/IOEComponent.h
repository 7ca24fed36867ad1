#pragma once

// What every component of the online libraries offers to its host, and what the host is told. Components with more to
// do derive their own interfaces from these, whose operations follow. The tables of operations are the border, so their
// order stays.
//
// All calls are made on the host's thread, and so are those to its sinks, from within the component's operations. A
// sink may call the component, and may release it.

#include "online/IObject.h"

namespace online {

class IOEComponentAsyncResultSink : public IObject {
public:
    virtual void OnConnectResult(Result result) = 0;
    virtual void OnDisconnectResult() = 0;

protected:
    ~IOEComponentAsyncResultSink() = default;
};

class IOEComponentEventSink : public IObject {
public:
    virtual void OnConnectionLost() = 0;

protected:
    ~IOEComponentEventSink() = default;
};

class IOEComponent : public IObject {
public:
    // Both sinks are needed. Without a path or section the component's own defaults count.
    virtual Result Initialize(IOEComponentAsyncResultSink* resultSink, IOEComponentEventSink* eventSink,
                              const char16_t* iniPath, const char16_t* iniSection) = 0;
    // The ticket may be missing.
    virtual Result SetTicket(const char16_t* account, const char* ticket) = 0;
    virtual Result Connect(const char* host, uint32_t port) = 0;
    virtual Result Update() = 0;
    virtual Result Disconnect() = 0;
    virtual Result ClearCredentials() = 0;
    // Without a reference.
    virtual IOEComponentAsyncResultSink* GetResultSink() = 0;
    virtual IOEComponentEventSink* GetEventSink() = 0;

protected:
    ~IOEComponent() = default;
};

}  // namespace online
