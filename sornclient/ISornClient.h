#pragma once

// What the log-in library and the program that loads it are to each other. The library exports CreateSornClient and
// IsVersionCompatible; its host makes a component and drives it:
//
//     SetCredentials, Connect  ->  OnConnectResult
//     RequestWorldList         ->  OnWorldListResult     the worlds that the account may enter
//     RequestServerInfo        ->  OnServerInfoResult    where a server lies, and a ticket for it
//
// Each request is answered once, within Update, or when the component goes. The tables of operations are the border, so
// their order stays.

#include "online/SmartBuffer.h"
#include "online/component/IOEComponent.h"

namespace online {

class IWorldItem : public IObject {
public:
    static constexpr InterfaceId Id{0x933E1D42, 0x9757, 0x4CB1, {0xA2, 0xCB, 0x53, 0xB2, 0x24, 0x08, 0xFA, 0x1B}};

    // The texts stay as long as the item.
    virtual const char16_t* GetName() = 0;
    virtual const char* GetText() = 0;
    virtual int32_t GetValue() = 0;  // marks, see world_mark

protected:
    ~IWorldItem() = default;
};

namespace world_mark {
constexpr int32_t Open = 4, Special = 8;
}

class IWorldEnumerator : public IObject {
public:
    static constexpr InterfaceId Id{0x49E7E7A1, 0xBAD2, 0x4F4C, {0xAD, 0xD0, 0x07, 0x5E, 0x58, 0x86, 0x97, 0x93}};
    static constexpr Result Fewer = 1;

    // The next items, each with a reference. Fewer when there were not so many.
    virtual Result Next(uint32_t count, IWorldItem** items, uint32_t* fetched) = 0;
    virtual Result Skip(uint32_t count) = 0;
    virtual Result Reset() = 0;
    virtual uint32_t GetCount() = 0;  // of all

protected:
    ~IWorldEnumerator() = default;
};

// The context is the request's. What is handed over lasts for the call; a list can be kept with a reference. Failures
// come without it.
class ISornClientAsyncResultSink : public IOEComponentAsyncResultSink {
public:
    static constexpr InterfaceId Id{0x6713B964, 0x522B, 0x4970, {0xA7, 0xC6, 0x3B, 0xC4, 0x69, 0x17, 0xA9, 0xCC}};

    virtual void OnWorldListResult(Result result, IWorldEnumerator* worlds, int32_t context) = 0;
    virtual void OnServerInfoResult(Result result, const char16_t* host, const char* ticket,
                                    const char16_t* subscriptionName, int32_t context) = 0;

protected:
    ~ISornClientAsyncResultSink() = default;
};

using ISornClientEventSink = IOEComponentEventSink;

class ISornClient : public IOEComponent {
public:
    static constexpr InterfaceId Id{0x98327BB0, 0x5483, 0x4636, {0xAC, 0xA3, 0x02, 0x10, 0xEE, 0xD3, 0x32, 0xE4}};

    virtual Result SetCredentials(const char16_t* userName, const char16_t* password) = 0;
    // The context must not be 0.
    virtual Result RequestWorldList(const char* subscriptionName, int32_t context) = 0;
    // Of the service with an id such as those in server_kind, in a world.
    virtual Result RequestServerInfo(const char* subscriptionName, const char16_t* worldId, const char* serviceId,
                                     int32_t context) = 0;
    // With which secrets travel over a lasting connection; otherwise `out` stays.
    virtual void GetServerPublicKey(SmartBuffer* out) = 0;

protected:
    ~ISornClient() = default;
};

namespace server_kind {
constexpr const char* Patch = "{0BD30E02-9160-4eed-B9E4-ADE295DE3820}";  // which is in no world
constexpr const char* Game = "{F7B12179-EBE6-411f-9DF8-65DD50307D5A}";
constexpr const char16_t* NoWorld = u"{00000000-0000-0000-0000-000000000000}";
}  // namespace server_kind

// Results beside those of components. Requests that are open when the connection ends get NotConnected, those that end
// with the component Aborted.
namespace sorn_result {
constexpr Result NotAnswered = 0x80041014;  // in time
constexpr Result NoSubscription = 0x8004D003, NoHandler = 0x8004D007, ServerOffline = 0x8004D010;
}  // namespace sorn_result

// The library's exports.
using CreateSornClientFunction = Result(void** out, const InterfaceId& id, uint32_t debugFlagsToClear);
using IsVersionCompatibleFunction = bool(uint32_t major, uint32_t minor, uint32_t build, uint32_t revision);

}  // namespace online
