#pragma once

// The presence service's own library, which others make. It is loaded by its name, and shows one object with several
// interfaces: whoever has one of them can ask it for the others.
//
// The tables of operations are the border, so their order stays; what has a number for a name is not called. Requests
// are given a sink, which the library does not look into: the event that tells the request's end brings it back.

#include <cstdint>

#include "online/IObject.h"

class VaskRequestSink;

constexpr online::InterfaceId VaskInterface(uint8_t number) {
    return {0xEEEEEE00u | number, 0x85EA, 0x40F7, {0x81, 0x57, 0xCD, 0x07, 0xA1, 0x38, 0xB4, 0x9F}};
}

// Some bytes: a ticket, or what goes with a text.
struct VaskBlock {
    uint32_t size = 0;
    const uint8_t* bytes = nullptr;
};

// Room for a ticket. Where it is too small, the library tells how large it must be.
struct VaskRoom {
    uint32_t size = 0;
    uint8_t* bytes = nullptr;
};

// Somebody among the player's friends.
struct VaskFriend {
    const char16_t* name;
    uint32_t presence;
    const char16_t* characterName;  // may be missing
};

// How a request ended, or what happened unasked. It belongs to the library and is read in place.
struct VaskEvent {
    uint32_t reserved = 0;
    bool hasData = true;  // without them all below counts as missing
    uint32_t id = 0;
    uint32_t unread[4] = {};
    // Of a request's end: its sink and its result. Otherwise two more of the event's words.
    uintptr_t first = 0, second = 0;
    // Numbers, or where texts and lists lie, as the event's kind tells.
    uintptr_t a = 0, b = 0, c = 0, d = 0;
};

class IVaskEventSink {
public:
    virtual online::Result OnEvent(const VaskEvent& event) = 0;

protected:
    ~IVaskEventSink() = default;
};

class IVaskClient : public online::IObject {
public:
    static constexpr online::InterfaceId Id = VaskInterface(0x21);
    static constexpr online::Result Started = 0x8000000A;  // what it does will end with an event

    virtual online::Result Init(const online::InterfaceId& product, const char16_t* version, uint32_t locale,
                                const char16_t* key, uint16_t productNumber) = 0;
    virtual online::Result Connect(const char16_t* host, uint16_t port) = 0;
    virtual online::Result Disconnect() = 0;
    virtual online::Result Reserved6() { return online::NotImplemented; }
    virtual online::Result Reserved7() { return online::NotImplemented; }
    // Tells the sink what has come, before it returns. Nothing is told at any other time.
    virtual online::Result DispatchQueue(IVaskEventSink* sink) = 0;

protected:
    ~IVaskClient() = default;
};

class IVaskFriends : public online::IObject {
public:
    static constexpr online::InterfaceId Id = VaskInterface(0x24);

    virtual online::Result GetFriendsList(VaskRequestSink* sink) = 0;
    virtual online::Result FriendAdd(const char16_t* name, VaskRequestSink* sink) = 0;
    virtual online::Result FriendDelete(const char16_t* name, VaskRequestSink* sink) = 0;
    virtual online::Result GetIgnoredList(VaskRequestSink* sink) = 0;
    virtual online::Result IgnoredAdd(const char16_t* name, VaskRequestSink* sink) = 0;
    virtual online::Result IgnoredDelete(const char16_t* name, VaskRequestSink* sink) = 0;
    virtual online::Result Flags(uint32_t, uint32_t, uint32_t flags, VaskRequestSink* sink) = 0;
    virtual online::Result Reserved10() { return online::NotImplemented; }
    virtual online::Result SetLocation(uint32_t number, const char16_t* text, VaskRequestSink* sink) = 0;

protected:
    ~IVaskFriends() = default;
};

class IVaskRooms : public online::IObject {
public:
    static constexpr online::InterfaceId Id = VaskInterface(0x25);

    virtual online::Result Reserved3() { return online::NotImplemented; }
    virtual online::Result Reserved4() { return online::NotImplemented; }
    virtual online::Result Reserved5() { return online::NotImplemented; }
    virtual online::Result Reserved6() { return online::NotImplemented; }
    virtual online::Result Reserved7() { return online::NotImplemented; }
    virtual online::Result Reserved8() { return online::NotImplemented; }
    virtual online::Result Reserved9() { return online::NotImplemented; }
    virtual online::Result Reserved10() { return online::NotImplemented; }
    virtual online::Result Reserved11() { return online::NotImplemented; }
    virtual online::Result Reserved12() { return online::NotImplemented; }
    virtual online::Result Reserved13() { return online::NotImplemented; }
    virtual online::Result Reserved14() { return online::NotImplemented; }
    virtual online::Result Reserved15() { return online::NotImplemented; }
    virtual online::Result Reserved16() { return online::NotImplemented; }
    virtual online::Result Reserved17() { return online::NotImplemented; }
    virtual online::Result Reserved18() { return online::NotImplemented; }
    virtual online::Result Reserved19() { return online::NotImplemented; }
    virtual online::Result Reserved20() { return online::NotImplemented; }
    // The block goes with the text to all who hear it, and is read before the call returns.
    virtual online::Result SendToRoomEx(uint32_t room, const char16_t* text, const VaskBlock& note,
                                        VaskRequestSink* sink) = 0;
    virtual online::Result SendToUserEx(const char16_t* user, const char16_t* text, const VaskBlock& note,
                                        VaskRequestSink* sink) = 0;

protected:
    ~IVaskRooms() = default;
};

class IVaskCalls : public online::IObject {
public:
    static constexpr online::InterfaceId Id = VaskInterface(0x29);

    // Asks the service's people for help. Either text may be missing.
    virtual online::Result CallCreate(uint32_t number, const char16_t* user, const char16_t* text,
                                      const VaskBlock& note, uint32_t locale, VaskRequestSink* sink) = 0;

protected:
    ~IVaskCalls() = default;
};

class IVaskTicket : public online::IObject {
public:
    static constexpr online::InterfaceId Id{
        0xC4EF31F6, 0x6D0A, 0x4E84, {0xA6, 0x7B, 0xCF, 0x97, 0xA2, 0x2C, 0x57, 0xA2}};

    virtual online::Result Reserved3() { return online::NotImplemented; }
    virtual online::Result GetTicket(VaskRoom& room) = 0;
    virtual online::Result Reserved5() { return online::NotImplemented; }
    virtual online::Result SetTicket(const VaskBlock& ticket) = 0;
    virtual online::Result Authenticate(const VaskBlock& ticket, VaskRequestSink* sink) = 0;
    virtual online::Result Cancel(VaskRequestSink* sink) = 0;

protected:
    ~IVaskTicket() = default;
};

// Held from the beginning to the end, so that the library stays whole, and never called.
inline constexpr online::InterfaceId VaskHeldInterfaces[] = {
    VaskInterface(0x23),
    VaskInterface(0x22),
    VaskInterface(0x26),
    VaskInterface(0x27),
    {0xEB60BA8A, 0x54A6, 0x4A6D, {0x94, 0x32, 0x83, 0x37, 0xDF, 0xFF, 0x76, 0x12}},
};

// What the library exports makes the factory that makes its object.
class IVaskFactory : public online::IObject {
public:
    static constexpr online::InterfaceId Id{1, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
    static constexpr online::InterfaceId ObjectClass{
        0x76633332, 0x52A2, 0x4460, {0xB0, 0x89, 0x35, 0x41, 0xA8, 0x44, 0x3C, 0x9A}};

    virtual online::Result CreateInstance(online::IObject* outer, const online::InterfaceId& id, void** out) = 0;
    virtual online::Result LockServer(int32_t lock) = 0;

protected:
    ~IVaskFactory() = default;
};

// DllGetClassObject.
using VaskGetClassObject = online::Result(const online::InterfaceId& objectClass, const online::InterfaceId& id,
                                          void** out);
