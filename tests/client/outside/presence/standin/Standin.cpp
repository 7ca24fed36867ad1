/*
 * Plays a presence library whose behaviour is set by the test. Through TheStandin both sides share
 * one object: the test sets the answer and queues events, and reads back the calls and sinks. A
 * client comes in by DllGetClassObject, whose factory hands out the interfaces of a single
 * Library. No request completes by itself: the test must queue an event that names the recorded
 * sink, and DispatchQueue passes it on.
 */
#include "tests/client/outside/presence/standin/Standin.h"

#include <utility>

#define STANDIN_EXPORT extern "C" [[gnu::visibility("default")]]

STANDIN_EXPORT PresenceStandin* TheStandin() {
    static PresenceStandin standin;
    return &standin;
}

namespace {

using online::Result;

// Cuts each unit down to one char, which keeps ASCII text intact. A null pointer is written as
// "none".
std::string Narrow(const char16_t* text) {
    return text ? std::string(text, text + std::char_traits<char16_t>::length(text)) : "none";
}

struct Library final : IVaskClient, IVaskFriends, IVaskRooms, IVaskCalls, IVaskTicket {
    // Each interface is a different base with its own address inside the object, so the cast has
    // to happen before the pointer goes into the void slot. An id that is none of the four below
    // gets IVaskClient.
    Result QueryInterface(const online::InterfaceId& id, void** out) override {
        *out = static_cast<IVaskClient*>(this);
        if (id == IVaskFriends::Id) *out = static_cast<IVaskFriends*>(this);
        if (id == IVaskRooms::Id) *out = static_cast<IVaskRooms*>(this);
        if (id == IVaskCalls::Id) *out = static_cast<IVaskCalls*>(this);
        if (id == IVaskTicket::Id) *out = static_cast<IVaskTicket*>(this);
        return AddRef(), online::Ok;
    }
    // The count is kept where a test can see it. It frees nothing, as the object is static.
    uint32_t AddRef() override { return ++TheStandin()->references; }
    uint32_t Release() override { return --TheStandin()->references; }

    Result Note(const std::string& call) {
        TheStandin()->calls += call + "; ";
        return online::Ok;
    }
    // The way of every request that takes a sink. The sink is recorded even if the answer is a
    // refusal, and without a reference of its own, so a test may only use it while someone else
    // holds it.
    Result Ask(const std::string& call, VaskRequestSink* sink) {
        TheStandin()->sinks.push_back(sink);
        Note(call);
        return TheStandin()->answer;
    }
    Result Init(const online::InterfaceId&, const char16_t*, uint32_t, const char16_t*, uint16_t) override {
        return online::Ok;
    }
    Result Connect(const char16_t* host, uint16_t port) override {
        Note("connect " + Narrow(host) + " " + std::to_string(port));
        return TheStandin()->answer;
    }
    Result Disconnect() override { return Note("disconnect"); }
    Result DispatchQueue(IVaskEventSink* sink) override {
        // The queue is emptied before the first event is delivered. An event added by a handler
        // therefore waits for the next dispatch and does not disturb this loop.
        for (const VaskEvent& each : std::exchange(TheStandin()->events, {}))
            sink->OnEvent(each);
        return online::Ok;
    }
    Result GetFriendsList(VaskRequestSink* sink) override { return Ask("friends", sink); }
    Result FriendAdd(const char16_t* name, VaskRequestSink* sink) override { return Ask("add " + Narrow(name), sink); }
    Result FriendDelete(const char16_t*, VaskRequestSink* sink) override { return Ask("delete", sink); }
    Result GetIgnoredList(VaskRequestSink* sink) override { return Ask("ignored", sink); }
    Result IgnoredAdd(const char16_t*, VaskRequestSink* sink) override { return Ask("ignore", sink); }
    Result IgnoredDelete(const char16_t*, VaskRequestSink* sink) override { return Ask("heed", sink); }
    Result Flags(uint32_t, uint32_t, uint32_t flags, VaskRequestSink* sink) override {
        return Ask("flags " + std::to_string(flags), sink);
    }
    Result SetLocation(uint32_t number, const char16_t* text, VaskRequestSink* sink) override {
        return Ask("location " + std::to_string(number) + " " + Narrow(text), sink);
    }
    Result SendToRoomEx(uint32_t room, const char16_t* text, const VaskBlock&, VaskRequestSink* sink) override {
        return Ask("room " + std::to_string(room) + " " + Narrow(text), sink);
    }
    Result SendToUserEx(const char16_t* user, const char16_t* text, const VaskBlock&, VaskRequestSink* sink) override {
        return Ask("tell " + Narrow(user) + " " + Narrow(text), sink);
    }
    Result CallCreate(uint32_t, const char16_t* user, const char16_t* text, const VaskBlock&, uint32_t,
                      VaskRequestSink* sink) override {
        return Ask("help " + Narrow(user) + " " + Narrow(text), sink);
    }
    // Tells the size needed in any case. With room for fewer than 3 bytes it writes none and
    // fails, so the caller can ask again with the size it was told; otherwise it writes "abc".
    Result GetTicket(VaskRoom& room) override {
        const bool fits = room.size >= 3;
        room.size = 3;
        for (uint8_t i = 0; fits && i < 3; i++)
            room.bytes[i] = static_cast<uint8_t>('a' + i);
        return fits ? online::Ok : 0xC1120002;
    }
    Result SetTicket(const VaskBlock&) override { return online::Ok; }
    Result Authenticate(const VaskBlock& ticket, VaskRequestSink* sink) override {
        return Ask("show " + std::string(ticket.bytes, ticket.bytes + ticket.size), sink);
    }
    Result Cancel(VaskRequestSink*) override { return Note("cancel"); }
} library;

// A static object with a fixed count, so releasing it has no effect.
struct Factory final : IVaskFactory {
    Result QueryInterface(const online::InterfaceId&, void**) override { return online::NoInterface; }
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }
    Result CreateInstance(online::IObject*, const online::InterfaceId& id, void** out) override {
        return library.QueryInterface(id, out);
    }
    Result LockServer(int32_t) override { return online::Ok; }
} factory;

}  // namespace

STANDIN_EXPORT Result DllGetClassObject(const online::InterfaceId&, const online::InterfaceId&, void** out) {
    *out = &factory;
    return online::Ok;
}
