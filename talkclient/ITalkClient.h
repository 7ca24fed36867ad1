#pragma once

// What the chat library and the program that loads it are to each other. The library exports CreateTalkClient; its host
// lends it a network and two sinks for what comes back.
//
// The objects on either side count their references and go with the last one. Their tables of operations are the
// border, so the order of the operations stays. Every call is made on the host's thread.

#include <array>
#include <cstdint>

#include "online/Result.h"

struct InterfaceId {
    uint32_t data1;
    uint16_t data2;
    uint16_t data3;
    std::array<uint8_t, 8> data4;
    bool operator==(const InterfaceId&) const = default;
};

class ITalkObject {
public:
    // The object as another of its interfaces, with a reference.
    virtual online::Result QueryInterface(const InterfaceId& id, void** out) = 0;
    // Both answer the new number of references.
    virtual uint32_t AddRef() = 0;
    virtual uint32_t Release() = 0;

protected:
    ~ITalkObject() = default;
};

// Carries datagrams to the chat engine. Those that come from there go to ITalkClient::HandleMessage.
class IChatNetwork : public ITalkObject {
public:
    static constexpr InterfaceId Id{0xDDE25D06, 0x5F1F, 0x4689, {0x99, 0x08, 0xEC, 0x6E, 0x5E, 0xE9, 0x08, 0xFC}};

    virtual online::Result Send(uint32_t length, const uint8_t* bytes) = 0;
    // Sends and receives what waits.
    virtual online::Result Pump() = 0;

protected:
    ~IChatNetwork() = default;
};

// What the chat engine says unasked.
class ITalkEventSink : public ITalkObject {
public:
    virtual void OnNotification(int32_t value, const char16_t* text1, const char16_t* text2, uint32_t payloadLength,
                                const uint8_t* payload) = 0;

protected:
    ~ITalkEventSink() = default;
};

// How requests ended. The contexts are those that the request was sent with.
class ITalkResultSink : public ITalkObject {
public:
    virtual void Reserved3() {}
    virtual void Reserved4() {}
    virtual void OnRequestDone(online::Result result, const char16_t* text1, const char16_t* text2, uintptr_t context1,
                               uintptr_t context2) = 0;
    virtual void OnRequestExDone(online::Result result, int32_t value, const char16_t* text, uintptr_t context1,
                                 uintptr_t context2) = 0;

protected:
    ~ITalkResultSink() = default;
};

class ITalkClient : public ITalkObject {
public:
    static constexpr InterfaceId Id{0x5074E8ED, 0xE207, 0x42BE, {0xBF, 0x96, 0x8A, 0x88, 0x79, 0x46, 0xA3, 0xE8}};

    // One datagram from the chat engine.
    virtual online::Result HandleMessage(uint32_t length, const uint8_t* bytes) = 0;
    // Without a network the library makes one of its own. Success only when all three were given; what was is kept in
    // any case.
    virtual online::Result Initialize(IChatNetwork* network, ITalkEventSink* events, ITalkResultSink* results,
                                      const char16_t* engineText) = 0;
    // Lets go of them.
    virtual online::Result Shutdown() = 0;
    virtual online::Result Update() = 0;
    virtual online::Result SetTime(double seconds) = 0;
    virtual online::Result SetName(const char16_t* name) = 0;
    virtual online::Result Reserved9(uint32_t, uint32_t) = 0;
    virtual online::Result Reserved10(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t) = 0;
    virtual online::Result Reserved11(uint32_t) = 0;
    virtual online::Result Reserved12(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t) = 0;
    // The payload is read before the call returns. Success means that the answer comes to the result sink.
    virtual online::Result SendRequest(uint32_t, uint32_t, uintptr_t context1, uintptr_t context2,
                                       uint32_t payloadLength, const uint8_t* payload) = 0;
    virtual online::Result SendRequestEx(int32_t value, const char16_t* text, uintptr_t context1, uintptr_t context2,
                                         uint32_t payloadLength, const uint8_t* payload) = 0;
    virtual online::Result Reserved15(uint32_t) = 0;
    virtual online::Result Reserved16(uint32_t) = 0;

protected:
    ~ITalkClient() = default;
};

// The library's export: `out` gets an ITalkClient with a reference. A host that reports crashes itself skips the
// library's start-up.
using CreateTalkClientFunction = bool(void** out, int32_t skipCoreStartup, uint32_t debugFlags);
