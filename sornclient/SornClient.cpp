/*
 * Lets a host set its credentials and ask the log-in service for worlds and server data, with
 * answers that come later through the host's result sink. Each request checks its context, fills a
 * LoginMessage and goes to the dispatcher together with a handler that holds the sink and the
 * context. The handler turns the answer, or the failure, into one call on the sink. OnUpdate takes
 * in what has come and ends what stays open too long, so it has to run regularly for requests to
 * end.
 */
#include "sornclient/SornClient.h"

#include "online/Startup.h"
#include "online/component/ServiceSettings.h"
#include "platform/Clock.h"
#include "sornclient/LongText.h"
#include "sornclient/WorldList.h"

namespace online {

namespace {

// Protocol and server key are both read from this section, so they describe the same service.
constexpr char16_t Section[] = u"sornclient";

ComponentSetup MakeSetup() {
    // One above the dispatcher's own id, so that the two endpoints never share a number.
    constexpr TargetId Tracker = TargetId::Endpoint(RequestDispatcher::OwnId.low + 1);
    return {Tracker, LoginService, 0, "sorn", Section, ReadServerKey(Section)};
}

// --- who hears how requests ended ---

class SinkHandler : public ResultHandler {
public:
    // The sink is fetched when the request is sent and kept by reference, so a request under way
    // still has it when the component gets another one.
    SinkHandler(IObject* resultSink, int32_t requestsContext)
        : sink(QueryFor<ISornClientAsyncResultSink>(resultSink)), context(requestsContext) {}

protected:
    const Ref<ISornClientAsyncResultSink> sink;  // null when the host does not want to know
    // Goes back to the host unchanged, so that it can tell its requests apart.
    const int32_t context;
};

class WorldListHandler final : public SinkHandler {
public:
    using SinkHandler::SinkHandler;
    void OnResponse(LoginMessage& message) override {
        const auto& worlds = message.GetResponse()->Get<std::vector<WorldEntry>>(world_list::Worlds);
        const Ref list(new WorldEnumerator(worlds));
        // The reference to the list ends with this method: a host that wants to keep the list must
        // take its own.
        if (sink) sink->OnWorldListResult(list ? Ok : OutOfMemory, list.Get(), context);
    }
    void OnFailure(LoginMessage&, Result result) override {
        if (sink) sink->OnWorldListResult(result, nullptr, context);
    }
};

class ServerInfoHandler final : public SinkHandler {
public:
    using SinkHandler::SinkHandler;
    void OnResponse(LoginMessage& message) override {
        MessageBody& server = *message.GetResponse();
        if (!sink) return;
        // These pointers lead into the message's body, so the host must copy what it needs beyond
        // this call.
        sink->OnServerInfoResult(Ok, server.Get<PSWideString>(server_info::Host).CString(),
                                 server.Get<PSString>(server_info::Ticket).CString(),
                                 server.Get<PSWideString>(server_info::SubscriptionName).CString(), context);
    }
    void OnFailure(LoginMessage&, Result result) override {
        if (sink) sink->OnServerInfoResult(result, nullptr, nullptr, nullptr, context);
    }
};

}  // namespace

Result SornClient::Create(void** out, const InterfaceId& id, uint32_t debugFlagsToClear) {
    StartDebugging(debugFlagsToClear);
    StartLogging("SornClient");
    if (!out) return InvalidArgument;
    // The local reference goes on return. The one QueryInterface gives out keeps the component
    // alive, and with an unknown id it is destroyed at once.
    const Ref client(new SornClient(ReadProtocol(Section)));
    return client ? client->QueryInterface(id, out) : OutOfMemory;
}

SornClient::SornClient(Protocol clientsProtocol)
    : OEComponent(clientsProtocol, MakeSetup()), protocol(clientsProtocol), dispatcher(new RequestDispatcher) {
    // The channel is set before the dispatcher is registered, so that it can already send when the
    // first message reaches it.
    dispatcher->SetChannel(&Messages());
    Messages().RegisterRecipient(dispatcher);
}

// What is still open is answered while the component is whole.
SornClient::~SornClient() {
    dispatcher->DropRequests(Aborted);
    // The dispatcher is counted by reference and may outlive the component, so it must not keep a
    // pointer to the component's messages.
    dispatcher->SetChannel(nullptr);
    Messages().UnregisterRecipient(dispatcher);
}

void* SornClient::FindOwnInterface(const InterfaceId& id) {
    // The cast must come before the pointer becomes void*, which no longer knows its type: the
    // caller reads it as an ISornClient.
    return id == ComponentId ? static_cast<ISornClient*>(this) : OEComponent::FindOwnInterface(id);
}

Result SornClient::Initialize(IOEComponentAsyncResultSink* results, IOEComponentEventSink* events,
                              const char16_t* iniPath, const char16_t* iniSection) {
    return OEComponent::Initialize(results, events, iniPath ? iniPath : FindServiceIni(), iniSection);
}

// What the last connection left open ends before anything else comes: late answers, or the next connection.
Result SornClient::OnUpdate() {
    if (!IsConnected()) dispatcher->DropRequests(component_result::NotConnected);
    const uint32_t now = platform::Ticks();  // before the look for what has come
    const Result result = OEComponent::OnUpdate();
    // Comes after the update, so an answer that is already here still counts. Time spent in the
    // update does not: with a limit at 1000, a clock read at 990 and an update of 30, the request
    // stays open until the next turn.
    dispatcher->ExpireRequests(now);
    return result;
}

Result SornClient::SetCredentials(const char16_t* userName, const char16_t* password) {
    if (!userName || !*userName || !password || !*password) return component_result::NoAuthenticator;
    PSWideString text = password;
    OrvelleArchive archive;
    // The password travels as a serialized long text. If writing fails, an empty buffer takes its
    // place, never a half-written one.
    archive.BeginWrite();
    SerializeLongText(archive, text);
    return SetAuthenticator(OEAuthenticator::AccountWithPassword, userName,
                            archive.HasFailed() ? SmartBuffer() : archive.Written());
}

template <class Handler>
Result SornClient::SendRequest(const Ref<LoginMessage>& message, int32_t context) {
    // When no handler can be made, the return value is all the host gets, as nobody is left to
    // call the sink.
    const Ref handler(new Handler(GetResultSink(), context));
    return handler ? dispatcher->SendRequest(message, handler) : OutOfMemory;
}

Result SornClient::RequestWorldList(const char* subscriptionName, int32_t context) {
    // Context 0 is refused before anything is made, so no sink call ever carries it.
    if (context == 0) return InvalidArgument;
    const Ref message(new LoginMessage(WorldListKind));
    if (!message || !message->GetRequest()) return OutOfMemory;
    message->GetRequest()->Get<PSString>(world_list::Subscription) = subscriptionName;
    return SendRequest<WorldListHandler>(message, context);
}

Result SornClient::RequestServerInfo(const char* subscriptionName, const char16_t* worldId, const char* serviceId,
                                     int32_t context) {
    if (context == 0) return InvalidArgument;
    const Ref message(new LoginMessage(ServerInfoKind));
    if (!message || !message->GetRequest()) return OutOfMemory;
    MessageBody& server = *message->GetRequest();
    // The type given to Get belongs to the field: the world's id is wide text, the other two are
    // narrow.
    server.Get<PSWideString>(server_info::WorldId) = worldId;
    server.Get<PSString>(server_info::ServiceId) = serviceId;
    server.Get<PSString>(server_info::Subscription) = subscriptionName;
    return SendRequest<ServerInfoHandler>(message, context);
}

void SornClient::GetServerPublicKey(SmartBuffer* out) {
    // With another protocol the buffer stays as it was, so a caller has to empty it first to
    // notice.
    if (out && protocol == Protocol::Clinet) *out = setup.serverKey;
}

}  // namespace online
