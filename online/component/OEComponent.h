#pragma once

// The base of components. ComponentBase does the work; OEComponent gives it the face that a component shows:
//
//     class SornClient final : public OEComponent<ISornClient> { ... };

#include <memory>

#include "online/component/IOEComponent.h"
#include "online/component/SinkListHost.h"
#include "online/component/Transport.h"

namespace online {

// How a component talks to its server.
enum class Protocol : uint8_t {
    Stateless,  // posts
    Clinet,     // a lasting connection
};

class ComponentBase : public SharedHeapObject, public SinkListHost, private TransportOwner {
public:
    static constexpr InterfaceId MessagesId{
        0xFB112426, 0x744A, 0x4A8A, {0x90, 0xFB, 0xDA, 0xA7, 0xC8, 0xAA, 0x59, 0xCF}};

    uint32_t AddRef() override;
    uint32_t Release() override;

    MessageSystem& Messages() { return transport->Messages(); }
    RequestTracker& Requests() { return transport->Requests(); }
    bool IsConnected() const { return isConnected; }
    // See Transport.
    uint32_t CountReceived() const { return transport->CountReceived(); }

protected:
    ComponentBase(Protocol protocol, ComponentSetup componentSetup);
    virtual ~ComponentBase();

    Result DoInitialize(IOEComponentAsyncResultSink* results, IOEComponentEventSink* events, const char16_t* iniPath,
                        const char16_t* iniSection);
    Result DoSetTicket(const char16_t* account, const char* ticket);
    Result DoConnect(const char* host, uint32_t port);
    // Derived components do their own regular work before this.
    virtual Result OnUpdate() { return transport->Update(); }
    Result DoUpdate();
    Result DoDisconnect();
    Result DoClearCredentials();

    // Of a kind with a proof, if any, in the place of what there was. OutOfMemory when none could be made; there is
    // none then.
    Result SetAuthenticator(uint32_t kind, const PSWideString& account, const SmartBuffer& proof);

    const ComponentSetup setup;
    Ref<IOEComponentAsyncResultSink> resultSink;
    Ref<IOEComponentEventSink> eventSink;

private:
    class Holder;

    Result FindIniFile(const char16_t* iniPath, const char16_t* iniSection, PSWideString& path) const;
    void OnConnected(Result result) override;
    void OnDisconnected() override;
    void OnConnectionLost() override;

    platform::SharedCount owners{1};
    std::unique_ptr<Transport> transport;
    Ref<OEAuthenticator> authenticator;
    bool isConnected = false;
};

template <class Interface>
class OEComponent : public Interface, public ComponentBase {
public:
    using ComponentBase::ComponentBase;

    Result QueryInterface(const InterfaceId& id, void** out) override {
        if (!out) return NullPointer;
        void* const found = FindOwnInterface(id);
        if (!found) return FindInterface(id, out);
        AddRef();
        *out = found;
        return Ok;
    }
    uint32_t AddRef() override { return ComponentBase::AddRef(); }
    uint32_t Release() override { return ComponentBase::Release(); }
    Result Initialize(IOEComponentAsyncResultSink* results, IOEComponentEventSink* events, const char16_t* iniPath,
                      const char16_t* iniSection) override {
        return DoInitialize(results, events, iniPath, iniSection);
    }
    Result SetTicket(const char16_t* account, const char* ticket) override { return DoSetTicket(account, ticket); }
    Result Connect(const char* host, uint32_t port) override { return DoConnect(host, port); }
    Result Update() override { return DoUpdate(); }
    Result Disconnect() override { return DoDisconnect(); }
    Result ClearCredentials() override { return DoClearCredentials(); }
    IOEComponentAsyncResultSink* GetResultSink() override { return resultSink.Get(); }
    IOEComponentEventSink* GetEventSink() override { return eventSink.Get(); }

protected:
    // Components with further interfaces of their own ask for these first.
    virtual void* FindOwnInterface(const InterfaceId& id) {
        if (id == IObject::Id || id == Interface::Id) return static_cast<Interface*>(this);
        return id == MessagesId ? &Messages() : nullptr;
    }
};

}  // namespace online
