#pragma once

// What the chat library and the program that loads it are to each other. The library exports CreateTalkClient; its host
// lends it a network and two sinks for what comes back.
//
// The objects on either side count their references and go with the last one. Their tables of operations are the
// border, so the order of the operations stays. Every call is made on the host's thread.
//
// What the host lends may call the library back from within a call, and may let go of it there.

#include <cstdint>

#include "online/IObject.h"

// Carries datagrams to the chat engine. Those that come from there go to ITalkClient::HandleMessage.
class IChatNetwork : public online::IObject {
public:
    static constexpr online::InterfaceId Id{
        0xDDE25D06, 0x5F1F, 0x4689, {0x99, 0x08, 0xEC, 0x6E, 0x5E, 0xE9, 0x08, 0xFC}};

    virtual online::Result Send(uint32_t length, const uint8_t* bytes) = 0;
    // Sends and receives what waits.
    virtual online::Result Pump() = 0;

protected:
    ~IChatNetwork() = default;
};

// What the chat engine says unasked.
class ITalkEventSink : public online::IObject {
public:
    virtual void OnNotification(int32_t value, const char16_t* text1, const char16_t* text2, uint32_t payloadLength,
                                const uint8_t* payload) = 0;

protected:
    ~ITalkEventSink() = default;
};

// How requests ended. The contexts are those that the request was sent with.
class ITalkResultSink : public online::IObject {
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

class ITalkClient : public online::IObject {
public:
    static constexpr online::InterfaceId Id{
        0x5074E8ED, 0xE207, 0x42BE, {0xBF, 0x96, 0x8A, 0x88, 0x79, 0x46, 0xA3, 0xE8}};

    // One datagram from the chat engine.
    virtual online::Result HandleMessage(uint32_t length, const uint8_t* bytes) = 0;
    // Without a network the library makes one of its own, which knows no engine. Success only when all three are there;
    // what was given is kept in any case.
    virtual online::Result Initialize(IChatNetwork* network, ITalkEventSink* events, ITalkResultSink* results,
                                      const char16_t* engineText) = 0;
    // Lets go of them. Requests that have no answer end as aborted.
    virtual online::Result Shutdown() = 0;
    // Once a frame. Answers what the network's Pump did.
    virtual online::Result Update() = 0;
    // Moves the library's clock on, never back.
    virtual online::Result SetTime(double seconds) = 0;
    virtual online::Result SetName(const char16_t* name) = 0;
    virtual online::Result Reserved9(uint32_t, uint32_t) = 0;
    virtual online::Result Reserved10(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t) = 0;
    virtual online::Result Reserved11(uint32_t) = 0;
    virtual online::Result Reserved12(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t) = 0;
    // The payload is read before the call returns. Success means that the result sink hears once how the request ended:
    // by the engine's answer, or without one after a minute. A failure is all that there is to hear.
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
