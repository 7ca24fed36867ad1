#pragma once

// What the client lends the chat library: a way to the chat engine through the game connection, and ears for what it
// answers. The library and the application share it.

#include "client/net/NetBlob.h"
#include "core/PString.h"
#include "talkclient/ITalkClient.h"

// Hears what others say in the rooms where the player is.
class TalkListener {
public:
    virtual ~TalkListener() = default;
    virtual void OnRoomMessage(int32_t room, const wpstring& speaker, const wpstring& text,
                               std::span<const uint8_t> parameters) = 0;
};

// Waits for the end of a request. Its address is the request's first context and carries a reference.
class TalkRequest : public RefCounted {
public:
    virtual void OnDone(online::Result result) = 0;
};

class TalkSink final : public IChatNetwork, public ITalkEventSink, public ITalkResultSink {
public:
    // The listener must outlive the chat library's work.
    explicit TalkSink(TalkListener* roomListener) : listener(roomListener) {}
    TalkSink(const TalkSink&) = delete;
    TalkSink& operator=(const TalkSink&) = delete;

    online::Result QueryInterface(const online::InterfaceId&, void**) override { return online::NotImplemented; }
    uint32_t AddRef() override;
    uint32_t Release() override;

    // Whether the game connection takes it.
    online::Result Send(uint32_t length, const uint8_t* bytes) override;
    // The game connection moves its messages by itself.
    online::Result Pump() override { return online::Ok; }

    void OnNotification(int32_t value, const char16_t* text1, const char16_t* text2, uint32_t payloadLength,
                        const uint8_t* payload) override;
    void OnRequestDone(online::Result, const char16_t*, const char16_t*, uintptr_t, uintptr_t) override {}
    void OnRequestExDone(online::Result result, int32_t value, const char16_t* text, uintptr_t request,
                         uintptr_t context) override;

private:
    ~TalkSink() = default;

    platform::SharedCount references{1};
    TalkListener* const listener;
};

// How the game connection carries the chat engine's datagrams.
std::vector<uint8_t> WrapTalkMessage(std::span<const uint8_t> message);
// Empty when the bytes hold no such message, or not all of it.
std::span<const uint8_t> UnwrapTalkMessage(std::span<const uint8_t> bytes);
