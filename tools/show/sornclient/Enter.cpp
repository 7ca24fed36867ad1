// The way into a world as the launcher goes it: through the log-in library, up to the ticket that the game client
// takes.

#include <cstdio>
#include <cstdlib>

#include "online/Debug.h"
#include "platform/Clock.h"
#include "platform/CodePage.h"
#include "platform/Process.h"
#include "platform/Registry.h"
#include "sornclient/ISornClient.h"
#include "tools/show/Verb.h"

using namespace online;

namespace {

constexpr char Subscription[] = "zr2";

// The code must match a row exactly. One that is not listed is told only as failure or success.
const char* Meaning(Result result) {
    static constexpr struct {
        Result result;
        const char* text;
    } Rows[] = {
        {0x80041001, "the connection has ended"},
        {0x80041003, "the service does not answer"},
        {0x80041006, "the service speaks another version"},
        {0x80041008, "there is no such service"},
        {0x80041012, "the service does not answer"},
        {0x8004100E, "the name or the password is wrong"},
        {sorn_result::NotAnswered, "there was no answer in time"},
        {sorn_result::NoSubscription, "the account may not enter there"},
        {sorn_result::ServerOffline, "the game server is offline"},
    };
    for (const auto& row : Rows)
        if (row.result == result) return row.text;
    return Failed(result) ? "it failed" : "well";
}

// The host: asks for what comes next whenever an answer is there.
class Visit final : public ISornClientAsyncResultSink, public ISornClientEventSink {
public:
    // An empty name means that no world was asked for; the list of worlds then supplies one.
    explicit Visit(const char* wantedWorld) : world(wantedWorld) {}

    // Only the result sink can be asked for here. The event sink is handed over directly when the
    // client is initialized.
    Result QueryInterface(const InterfaceId& id, void** out) override {
        if (id != ISornClientAsyncResultSink::Id) return NoInterface;
        *out = static_cast<ISornClientAsyncResultSink*>(this);
        return Ok;
    }
    // The visit lives on the stack of Enter, so references are not counted and a release never
    // destroys it.
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }

    // The first link of the chain: log-in, list of worlds, game server. Each answer sends the next
    // request, and a failure at any link ends the visit through Tell.
    void OnConnectResult(Result result) override {
        Tell("log-in", result);
        if (!Failed(result)) Tell(client->RequestWorldList(Subscription, 1));
    }
    void OnDisconnectResult() override {}
    void OnConnectionLost() override { std::puts("the connection is lost"); }

    void OnWorldListResult(Result result, IWorldEnumerator* worlds, int32_t) override {
        Tell("worlds", result);
        if (Failed(result)) return;
        IWorldItem* item = nullptr;
        // Items are fetched one at a time until Next returns something other than Ok. The loop's
        // step releases each item, which is why its name is copied into a string first.
        for (uint32_t fetched = 0; worlds->Next(1, &item, &fetched) == Ok; item->Release()) {
            const std::string name = platform::ToUtf8(item->GetName());
            std::printf("  %s%s\n", name.c_str(), item->GetValue() & world_mark::Open ? "" : " (closed)");
            // Without a wanted world, the first name in the list is taken; later names find the
            // field filled.
            if (world.empty()) world = name;
        }
        // The name in use is sent even if the list did not contain it, so the service has the last
        // word on it.
        Tell(client->RequestServerInfo(Subscription, platform::FromUtf8(world).c_str(), server_kind::Game, 1));
    }
    // The ticket goes where the game client looks for it, and nowhere else.
    void OnServerInfoResult(Result result, const char16_t* host, const char* ticket, const char16_t* subscriptionName,
                            int32_t) override {
        Tell(("game server of " + world).c_str(), result);
        // This is the last answer of the chain, so the visit is over whether it succeeded or not.
        isOver = true;
        if (Failed(result)) return;
        // The terminating zero is stored with the text: a ticket of 10 characters makes 11 bytes.
        const platform::RegistryValue value{.bytes = std::string(ticket) + '\0'};
        isIn = platform::WriteRegistry(platform::Hive::CurrentUser, "Software\\Brasken\\zr2", "SornTicket", value);
        // The message for failure has no placeholders, and printf ignores the arguments left over.
        std::printf(
            isIn ? "A ticket is ready for\n  ZR2client -a %s -h %s -sornticket\n" : "No ticket could be kept.\n",
            platform::ToUtf8(subscriptionName).c_str(), platform::ToUtf8(host).c_str());
    }

    // Must be set before the client connects, because the answers send their next requests through
    // it. The visit does not own it; Enter releases it.
    ISornClient* client = nullptr;
    bool isOver = false;
    bool isIn = false;

private:
    void Tell(const char* what, Result result) {
        std::printf("%s: 0x%08x, %s\n", what, result, Meaning(result));
        // Once set, the flag stays set, so a later success cannot revive a visit that has failed.
        isOver = isOver || Failed(result);
    }
    // For what a request returns at once. Success is not told, as the real answer comes later; a
    // failure ends the visit, since otherwise the loop in Enter would go on waiting.
    void Tell(Result asked) {
        if (Failed(asked)) Tell("request", asked);
    }

    std::string world;
};

int Enter(Verb::Arguments arguments) {
    if (arguments.size() < 2 || arguments.size() > 4) return Verb::Misused;
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    // The library is a local declared before the client is made, so it lasts until after the
    // client's release at the end.
    const platform::Library library("SornClient.dll");
    const auto isCompatible = library.Find<IsVersionCompatibleFunction>("IsVersionCompatible");
    const auto create = library.Find<CreateSornClientFunction>("CreateSornClient");
    void* made = nullptr;
    // The tests run from left to right: neither function is called before it is known to exist,
    // and no client is made unless the library accepts the version.
    if (!isCompatible || !isCompatible(1, 0, 1, 22) || !create ||
        Failed(create(&made, ISornClient::Id, ~(Debug::NotStarted | Debug::LogsBesideProgram)))) {
        std::puts("The log-in library cannot be used.");
        return 1;
    }
    auto* const client = static_cast<ISornClient*>(made);
    Visit visit(arguments.size() > 2 ? arguments[2] : "");
    visit.client = client;
    const std::string server = arguments.size() > 3 ? arguments[3] : "";
    // "play:9000" has its colon at index 4, which gives the host "play" and the port 9000. Without
    // a colon the whole text is the host and the port is 0; without the argument the host is empty
    // too.
    const size_t colon = server.find(':');
    const int port = colon != server.npos ? std::atoi(server.c_str() + colon + 1) : 0;

    // The visit serves as both sinks, and must be known to the client before Connect can bring an
    // answer.
    client->Initialize(&visit, &visit, nullptr, nullptr);
    client->SetCredentials(platform::FromUtf8(arguments[0]).c_str(), platform::FromUtf8(arguments[1]).c_str());
    std::puts("logging in");
    const Result started = client->Connect(server.substr(0, colon).c_str(), static_cast<uint32_t>(port));
    // A connection that fails at once is passed on as if it were an answer. That sets isOver,
    // without which the loop below would not end.
    if (Failed(started)) visit.OnConnectResult(started);
    // The client is updated every 5 milliseconds until an answer ends the visit, either by a
    // failure or by the news of the game server.
    while (!visit.isOver) {
        client->Update();
        platform::Sleep(5);
    }
    constexpr Result Started = 0x00041101, ClosePending = 0x80041007;
    // The loop begins as if closing had already started, so the client is updated once before the
    // first Disconnect. It repeats while the result is one of these two, and any other result, a
    // failure included, ends it.
    for (Result left = Started; left == Started || left == ClosePending; left = client->Disconnect()) {
        client->Update();
        platform::Sleep(5);
    }
    client->Release();
    // Success means that the ticket was stored; a log-in that got no further counts as failure.
    return visit.isIn ? 0 : 1;
}

const Verb enter("enter",
                 "ACCOUNT PASSWORD [WORLD [HOST:PORT]]: logs in, lists the worlds, and leaves a ticket for the game "
                 "client. The server, and how to talk to it, are those of launcher.ini in the current folder",
                 Enter);

}  // namespace
