// A log-in to the services of standin, as components do it.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "online/component/OEComponent.h"
#include "online/crypto/Constants.h"
#include "platform/Clock.h"
#include "tools/show/Verb.h"

using namespace online;

namespace {

// Prints its contents while it is being read: after the fields of the base message come a compact
// count and then that many names. Nothing is kept, so whatever wants the names must take them
// inside the loop.
class WorldNames final : public ReplyMessage {
public:
    static constexpr uint32_t Type = 0x2E100001, Request = 0x2E000001;

    WorldNames() : ReplyMessage(Type) {}
    void Serialize(OrvelleArchive& archive) override {
        RequestMessage::Serialize(archive);
        uint32_t count = 0;
        archive.SerializeCompact(count);
        // The count comes out of the message itself, so a failed archive ends the loop too; a
        // damaged count could otherwise run it billions of times.
        for (PSString name; count > 0 && !archive.HasFailed(); count--) {
            archive.Fields(name);
            std::printf("  world %s\n", name.CString());
        }
    }
    void OnCompleted(OperationStatus status, IObject&) override {
        if (status != OperationStatus::Finished) std::puts("  no answer");
    }
};

// AddRef and Release count nothing, because the sinks are locals of LogIn and must not be deleted
// through an interface.
template <class Interface>
struct Sink : Interface {
    Result QueryInterface(const InterfaceId&, void**) override { return NoInterface; }
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }
};
struct Results final : Sink<IOEComponentAsyncResultSink> {
    void OnConnectResult(Result result) override {
        std::printf("connected: 0x%08x\n", result);
        // A success leaves the loop in LogIn running; a failed connect ends it.
        isOver = Failed(result);
    }
    void OnDisconnectResult() override { std::puts("disconnected"); }
    bool isOver = false;
};
struct Events final : Sink<IOEComponentEventSink> {
    void OnConnectionLost() override {
        std::puts("the connection is lost");
        isLost = true;
    }
    bool isLost = false;
};

class Component final : public OEComponent<IOEComponent> {
public:
    Component(Protocol protocol, const ComponentSetup& ownSetup) : OEComponent(protocol, ownSetup) {}
};

int LogIn(Verb::Arguments arguments) {
    if (arguments.size() < 3 || arguments.size() > 4) return Verb::Misused;
    const bool isUdp = arguments.size() == 4 && std::strcmp(arguments[3], "udp") == 0;
    if (arguments.size() == 4 && !isUdp) return Verb::Misused;
    // Flushes at each line end, so that a pipe or file shows progress while the loop still runs.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    NetMessage::Register<WorldNames>();
    ComponentSetup setup{TargetId::Endpoint(412), TargetId::Endpoint(411), 0x0E000000, "show", u"showclient", {}};
    if (!setup.serverKey.Resize(sizeof(OnlineServerKey))) return 1;
    std::ranges::copy(std::as_bytes(std::span(OnlineServerKey)), setup.serverKey.Data());
    Results results;
    Events events;
    auto* const component = new Component(isUdp ? Protocol::Clinet : Protocol::Stateless, setup);
    component->Initialize(&results, &events, nullptr, nullptr);
    component->SetTicket(ToWide(std::string_view(arguments[1])).CString(), arguments[2]);
    component->Connect("127.0.0.1", static_cast<uint32_t>(std::atoi(arguments[0])));
    bool hasAsked = false;
    // Both flags are set by the sinks' callbacks, and this loop is what keeps the component going
    // through Update.
    while (!results.isOver && !events.isLost) {
        component->Update();
        // The exchange is evaluated only once connected: the first such pass finds false and
        // queues the request, later passes find true.
        if (component->IsConnected() && !std::exchange(hasAsked, true))
            component->Requests().QueueRequest(Ref(new RequestMessage(WorldNames::Request)));
        platform::Sleep(5);
    }
    // Must come before the sinks leave scope, as the component was given their addresses.
    component->Release();
    return 0;
}

const Verb login("login",
                 "PORT ACCOUNT PASSWORD [udp]: logs in to standin, lists the account's worlds and stays until the "
                 "connection is lost",
                 LogIn);

}  // namespace
