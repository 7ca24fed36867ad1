/*
 * Turns the callbacks of a talk client into lines of text that a test can compare. Begin hands the
 * two sinks to the client, Say sends a line, and each callback goes through Note, which stores it
 * and then calls onCall. Heard gives the lines out and starts a new list.
 */
#pragma once

// A host of the chat client, which notes what its sinks hear.

#include <functional>
#include <string>
#include <vector>

#include "online/PSString.h"
#include "talkclient/TalkClient.h"

// Lives on the stack; who holds references must let go of them before.
template <class Interface>
struct Lent : Interface {
    online::Result QueryInterface(const online::InterfaceId&, void**) override { return online::NoInterface; }
    uint32_t AddRef() override { return ++references; }
    // Reaching 0 deletes nothing; the count is there for tests to see who still holds on.
    uint32_t Release() override { return --references; }
    uint32_t references = 0;
};

class Host {
public:
    Host() {
        void* made = nullptr;
        if (online::TalkClient::Create(&made, true, 0)) client = online::Ref(static_cast<ITalkClient*>(made));
    }
    ~Host() {
        // Makes the client let go of the sinks, which are members here, before they are destroyed.
        // A test may have released the client already.
        if (client) client->Shutdown();
    }

    bool Begin(IChatNetwork& network) { return client->Initialize(&network, &events, &results, u"ann") == online::Ok; }
    online::Result Say(int32_t room, const char16_t* text, uintptr_t context = 0) {
        return client->SendRequestEx(room, text, context, 0, 0, nullptr);
    }
    std::vector<std::string> Heard() { return std::exchange(heard, {}); }

    struct Events final : Lent<ITalkEventSink> {
        explicit Events(Host& owner) : host(owner) {}
        void OnNotification(int32_t value, const char16_t* text1, const char16_t* text2, uint32_t length,
                            const uint8_t* payload) override {
            // The payload is copied into the line, as its bytes are the client's.
            host.Note("notice", static_cast<uint32_t>(value), text1, text2, {payload, payload + length});
        }
        Host& host;
    };
    struct Results final : Lent<ITalkResultSink> {
        explicit Results(Host& owner) : host(owner) {}
        void OnRequestDone(online::Result result, const char16_t* text1, const char16_t* text2, uintptr_t context1,
                           uintptr_t context2) override {
            host.Note("done", result, text1, text2, std::to_string(context1) + "," + std::to_string(context2));
        }
        void OnRequestExDone(online::Result result, int32_t value, const char16_t* text, uintptr_t context1,
                             uintptr_t context2) override {
            host.Note("said", result, text, u"", std::to_string(context1) + "," + std::to_string(context2));
            // Set after Note, so a function in onCall still sees the value of the call before. The
            // line itself does not show the value.
            host.lastValue = value;
        }
        Host& host;
    };

    std::function<void()> onCall = [] {};  // from within a sink
    int32_t lastValue = 0;
    // Both sinks stand before client, so they are made before it and destroyed after it.
    Events events{*this};
    Results results{*this};
    online::Ref<ITalkClient> client;

private:
    void Note(const char* what, uint32_t number, const char16_t* text1, const char16_t* text2,
              const std::string& rest) {
        // A line reads like "said 80004005 two||4,0": kind, number in hexadecimal, two texts, and
        // the payload or the contexts.
        heard.push_back(online::PSString::Format("%s %x %ls|%ls|%s", what, number, text1, text2, rest).CString());
        // The line is stored by now, so what a nested callback notes comes behind it.
        onCall();
    }
    std::vector<std::string> heard;
};
