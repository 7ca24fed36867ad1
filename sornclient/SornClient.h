#pragma once

// The component that hosts get from the log-in library.

#include "online/component/OEComponent.h"
#include "sornclient/ISornClient.h"
#include "sornclient/RequestDispatcher.h"

namespace online {

class SornClient final : public OEComponent<ISornClient> {
public:
    static constexpr InterfaceId ComponentId{
        0xAB74473C, 0x0575, 0x4BD8, {0xB7, 0x99, 0x95, 0xBA, 0xC6, 0x7F, 0xC4, 0x74}};

    // What the library exports: starts the online libraries, and makes a component that talks to its service as the
    // launcher's ini file says.
    static Result Create(void** out, const InterfaceId& id, uint32_t debugFlagsToClear);

    explicit SornClient(Protocol clientsProtocol);
    ~SornClient() override;

    // By itself it reads the launcher's ini file, where there is one.
    Result Initialize(IOEComponentAsyncResultSink* results, IOEComponentEventSink* events, const char16_t* iniPath,
                      const char16_t* iniSection) override;
    Result SetCredentials(const char16_t* userName, const char16_t* password) override;
    Result RequestWorldList(const char* subscriptionName, int32_t context) override;
    Result RequestServerInfo(const char* subscriptionName, const char16_t* worldId, const char* serviceId,
                             int32_t context) override;
    void GetServerPublicKey(SmartBuffer* out) override;

private:
    void* FindOwnInterface(const InterfaceId& id) override;
    Result OnUpdate() override;
    template <class Handler>
    Result SendRequest(const Ref<LoginMessage>& message, int32_t context);

    const Protocol protocol;
    const Ref<RequestDispatcher> dispatcher;
};

}  // namespace online
