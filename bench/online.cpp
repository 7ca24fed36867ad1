// Requests and messages of the online libraries. The peers: libcurl alone, which posts the same enciphered bodies to
// the same server, and Protocol Buffers, with the same fields.

#include <atomic>
#include <curl/curl.h>
#include <online.pb.h>
#include <thread>

#include "bench/Bench.h"
#include "online/component/OEComponent.h"
#include "online/crypto/Constants.h"
#include "platform/Clock.h"
#include "standin/login/StatelessDoor.h"

using namespace online;

namespace {

constexpr int Requests = 1000, Messages = 100'000;

// --- messages ---

class FileMessage final : public NetMessage {
public:
    static constexpr uint32_t Type = 0x2D000002;

    FileMessage() : NetMessage(Type) {}
    // One list of fields serves both directions, so its order is also the order of the bytes; a
    // field added here is packed and unpacked alike.
    void Serialize(OrvelleArchive& archive) override {
        NetMessage::Serialize(archive);
        archive.Fields(number, size, time, name, folder, hash, isNew, key);
    }

    uint32_t number = 0, size = 0;
    uint64_t time = 0;
    PSString name, folder, hash;
    bool isNew = false;
    SmartBuffer key;
};

constexpr const char *Name = "portal_highres.dat", *Folder = "data/english/textures",
                     *Hash = "9E107D9D372BB6826BD81D3542A419D6";

// Packs a message into bytes and makes a second one from them, by its type number. The sum uses
// the unpacked fields so that the compiler cannot drop the work: message 2 adds 2 + 18 + 24 = 44,
// for its number, the 18 letters of the name and the 24 bytes of the key.
void PackOurs() {
    SmartBuffer key;
    if (!key.Resize(24)) return;
    uint64_t sum = 0;
    for (int i = 0; i < Messages; i++) {
        FileMessage sent;
        sent.number = static_cast<uint32_t>(i);
        sent.size = sent.number * 3;
        sent.time = sent.number * 1'000'000ull;
        sent.name = Name;
        sent.folder = Folder;
        sent.hash = Hash;
        sent.key = key;
        SmartBuffer payload;
        if (!sent.GetPayload(payload, true)) return;
        // The cast holds because main registered FileMessage under this type; the handle keeps the
        // message alive while its fields are read.
        const Ref<NetMessage> read = NetMessage::Create(FileMessage::Type, payload);
        const auto& file = static_cast<FileMessage&>(*read);
        sum += file.number + file.name.Length() + file.key.Size();
    }
    bench::Keep(sum);
}

// Makes fresh messages and a fresh string in each round, as PackOurs does, so that both sides pay
// for building and freeing them.
void PackPeers() {
    const std::string key(24, 'x');
    uint64_t sum = 0;
    for (int i = 0; i < Messages; i++) {
        ::bench::File sent, read;
        const auto number = static_cast<uint32_t>(i);
        sent.set_number(number);
        sent.set_size(number * 3);
        sent.set_time(number * 1'000'000ull);
        sent.set_name(Name);
        sent.set_folder(Folder);
        sent.set_hash(Hash);
        sent.set_key(key);
        std::string payload;
        sent.SerializeToString(&payload);
        read.ParseFromString(payload);
        sum += read.number() + read.name().size() + read.key().size();
    }
    bench::Keep(sum);
}

// --- requests ---

std::atomic<int> answers = 0;

class WorldNames final : public ReplyMessage {
public:
    static constexpr uint32_t Type = 0x2E100001;
    WorldNames() : ReplyMessage(Type) {}
    // Only a finished request counts towards the number that AskOurs waits for; another status
    // adds 0.
    void OnCompleted(OperationStatus status, IObject&) override { answers += status == OperationStatus::Finished; }
};

// The sinks live on main's stack, so counting references does nothing and Release deletes nothing;
// they have to outlive the component that calls them.
template <class Interface>
struct Sink : Interface {
    Result QueryInterface(const InterfaceId&, void**) override { return NoInterface; }
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }
};
struct Results final : Sink<IOEComponentAsyncResultSink> {
    void OnConnectResult(Result) override {}
    void OnDisconnectResult() override {}
};
struct Events final : Sink<IOEComponentEventSink> {
    void OnConnectionLost() override {}
};

class Component final : public OEComponent<IOEComponent> {
public:
    explicit Component(const ComponentSetup& ownSetup) : OEComponent(Protocol::Stateless, ownSetup) {}
};

class Server {
public:
    Server() {
        if (!accounts.Load(standin::Accounts::FindFolder()) || !http.Open(0, true)) std::abort();
        // Puts the first 1,000 bodies aside for AskPeers to post again. The handler is in place
        // before main connects, so those of the login can be among them.
        http.Serve("/stateless", [this](const auto& request) {
            if (bodies.size() < Requests) bodies.push_back(request.body);
            return door.Answer(request);
        });
        port = http.Port();
        // Starts last, when the handler is in place; from here on the handler, and with it bodies,
        // door and desk, runs on this thread.
        thread = std::thread([this] {
            while (!isStopped) {
                http.Wait(5);
                http.Turn();
            }
        });
    }
    // The thread uses the members, so it has to end before they go; a std::thread that is
    // destroyed unjoined ends the program.
    ~Server() {
        isStopped = true;
        thread.join();
    }

    uint16_t port = 0;
    std::vector<std::string> bodies;  // of the first posts

private:
    // desk refers to accounts and door to both, so they have to be declared in this order.
    standin::Accounts accounts;
    standin::Desk desk{accounts};
    standin::StatelessDoor door{accounts, desk};
    standin::HttpServer http;
    std::atomic<bool> isStopped = false;
    std::thread thread;
};

// Queues the whole batch first and then drives the component until WorldNames has counted 1,000
// finished answers. Resetting the count makes each run wait for its own.
void AskOurs(Component& component) {
    answers = 0;
    for (int i = 0; i < Requests; i++)
        component.Requests().QueueRequest(Ref(new RequestMessage(0x2E000001)));
    while (answers < Requests) {
        component.Update();
        platform::Sleep(1);  // as a host with a timer
    }
}

// libcurl passes the length of the piece in the third parameter and takes a return of any other
// length as an error that ends the transfer.
size_t KeepAnswer(char*, size_t, size_t size, void* sum) {
    *static_cast<size_t*>(sum) += size;
    return size;
}

void AskPeers(CURL* curl, const Server& server) {
    size_t sum = 0;
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, KeepAnswer);
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, &sum);
    for (const std::string& body : server.bodies) {
        // The bodies are binary and may hold zero bytes, so libcurl has to be told their length.
        // It does not copy them: they must stay in place until curl_easy_perform returns.
        curl_easy_setopt(curl, CURLOPT_POSTFIELDSIZE, static_cast<long>(body.size()));
        curl_easy_setopt(curl, CURLOPT_POSTFIELDS, body.data());
        if (curl_easy_perform(curl) != CURLE_OK) std::abort();
    }
    bench::Keep(sum);
}

}  // namespace

int main() {
    // Has to come before PackOurs and before the requests, since messages are made by their
    // registered type.
    NetMessage::Register<FileMessage>();
    NetMessage::Register<WorldNames>();
    bench::Compare("100,000 messages packed and unpacked", PackOurs, PackPeers);

    Server server;
    ComponentSetup setup{TargetId::Endpoint(412), TargetId::Endpoint(411), 0x0E000000, "bench", u"benchclient", {}};
    if (!setup.serverKey.Resize(sizeof(OnlineServerKey))) return 1;
    std::ranges::copy(std::as_bytes(std::span(OnlineServerKey)), setup.serverKey.Data());
    Results results;
    Events events;
    auto* const component = new Component(setup);
    component->Initialize(&results, &events, nullptr, nullptr);
    component->SetTicket(u"traveller", "lantern");
    component->Connect("127.0.0.1", server.port);
    // Connect only starts the exchange; the calls to Update carry it on.
    while (!component->IsConnected())
        component->Update();

    CURL* const curl = curl_easy_init();
    const std::string url = "http://127.0.0.1:" + std::to_string(server.port) + "/stateless";
    curl_easy_setopt(curl, CURLOPT_URL, url.c_str());
    bench::Compare(
        "1,000 requests over /stateless", [&] { AskOurs(*component); }, [&] { AskPeers(curl, server); });
    curl_easy_cleanup(curl);
    // Comes before the sinks above go out of scope, as the component holds pointers to them.
    component->Release();
}
