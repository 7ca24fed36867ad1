#pragma once

// A component with one kind of request, and a host that drives it and notes what it is told.

#include <gtest/gtest.h>
#include <string>

#include "online/component/OEComponent.h"
#include "online/crypto/Constants.h"

// The names of the account's worlds.
class WorldNames final : public online::ReplyMessage {
public:
    static constexpr uint32_t Type = 0x2E100001, Request = 0x2E000001;

    WorldNames() : ReplyMessage(Type) {}
    void Serialize(online::OrvelleArchive& archive) override;
    void OnCompleted(online::OperationStatus status, online::IObject& component) override;

    std::vector<online::PSString> names;
};

class Host;

class TestComponent final : public online::OEComponent<online::IOEComponent> {
public:
    TestComponent(online::Protocol protocol, Host& componentsHost)
        : OEComponent(protocol, MakeSetup()), host(componentsHost) {}
    ~TestComponent() override;
    static online::ComponentSetup MakeSetup();

    Host& host;
};

class Host {
public:
    explicit Host(online::Protocol protocol) : component(new TestComponent(protocol, *this)) {
        online::NetMessage::Register<WorldNames>();
    }
    ~Host() { Release(); }

    online::Result Initialize() { return component->Initialize(&results, &events, nullptr, nullptr); }
    // "" for no ticket. Answers what Connect did.
    online::Result Connect(uint16_t port, const char16_t* account, const char* ticket) {
        EXPECT_EQ(component->SetTicket(account, ticket), online::Ok);
        return component->Connect("127.0.0.1", port);
    }
    online::Result Ask(uint32_t number) {
        const online::Ref request(new online::RequestMessage(WorldNames::Request));
        return component->Requests().QueueRequest(request, {number});
    }
    void Release() {
        if (component) std::exchange(component, nullptr)->Release();
    }

    // Each a word: "in", "out", "lost", a code of a failure, or "1:Lanthorp" for an answer
    void Note(const std::string& what) {
        notes += what + " ";
        if (onNote) onNote(what);
    }
    std::string Take() { return std::exchange(notes, {}); }
    // Updates until the note is there, or the patience is over.
    bool WaitFor(const std::string& what);

    TestComponent* component;
    std::string notes;
    std::function<void(const std::string& what)> onNote;
    bool isGone = false;  // the component

private:
    template <class Interface>
    struct Sink : Interface {
        explicit Sink(Host& sinksHost) : host(sinksHost) {}
        online::Result QueryInterface(const online::InterfaceId&, void**) override { return online::NoInterface; }
        uint32_t AddRef() override { return ++references; }
        uint32_t Release() override { return --references; }
        Host& host;
        uint32_t references = 1;
    };
    struct Results final : Sink<online::IOEComponentAsyncResultSink> {
        using Sink::Sink;
        void OnConnectResult(online::Result result) override;
        void OnDisconnectResult() override { host.Note("out"); }
    };
    struct Events final : Sink<online::IOEComponentEventSink> {
        using Sink::Sink;
        void OnConnectionLost() override { host.Note("lost"); }
    };

public:
    Results results{*this};
    Events events{*this};
};
