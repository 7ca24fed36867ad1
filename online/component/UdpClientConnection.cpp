/*
 * Keeps a lasting connection whose network side, a Net, runs on its own thread and is reached
 * through two queues. Connect makes a new Net, SendType5 pushes blobs to it, and Update takes what
 * has come and hands it to the Handle overloads, which move the state on and tell the owner.
 * Initialize has to come first, because Connect refuses the state New. When a connection ends,
 * StopNet joins the thread and empties both queues, so the next one starts with nothing left over.
 */
#include "online/component/UdpClientConnection.h"

#include <cmath>

#include "online/OrvelleLog.h"
#include "online/component/LoginCipher.h"
#include "platform/Clock.h"

namespace online {

using namespace component_result;

namespace {

Result ResultOf(const ErrorId& error) {
    static constexpr struct {
        const char* name;
        Result result;
    } Rows[] = {
        {"ID_ConnectionError_AccountAuthenticationFailed", WrongAccount},
        {"ID_ConnectionError_Generic", GeneralError},
        {"ID_ConnectionError_ServerClosedConnection", GeneralError},
        {"ID_OENetError_UnableToAuthenticate", CannotAuthenticate},
        {"ID_OENetError_BadRegistrationData", BadRegistration},
        {"ID_ConnectionError_ClientTimedOutServer", TimedOut},
        {"ID_ConnectionError_ServerTimedOutClient", TimedOut},
        {"ID_OENetError_MissingTicket", MissingTicket},
        {"ID_ConnectionError_NetVersionMismatch", VersionMismatch},
        {"ID_ConnectionError_ServerFull", ServerFull},
        {"ID_NetError_BadServerAddress", NoServer},
    };
    // No error at all counts as no answer; one outside the table gives Unexpected.
    if (error.IsNull()) return NoAnswer;
    for (const auto& [name, result] : Rows)
        if (error.name == ErrorId::Named(name).name) return result;
    return Unexpected;
}

}  // namespace

UdpClientConnection::UdpClientConnection(const ComponentSetup& setup, TransportOwner& transportOwner,
                                         IObject& component, const Ref<HighResClock>& connectionClock)
    : MessageSystem(connectionClock),
      owner(transportOwner),
      name(setup.shortName),
      serverKey(setup.serverKey),
      tracker(new RequestTracker(setup.ownId, setup.serviceId, setup.family, *this, component, connectionClock)) {
    clock->Calibrate();
}

Result UdpClientConnection::Initialize(const PSWideString& iniPath, const PSWideString& section) {
    if (state != State::New) return AlreadyInitialized;
    server.Read(iniPath, section);
    RegisterRecipient(tracker);
    state = State::Closed;
    return Ok;
}

// --- connecting ---

Result UdpClientConnection::Connect(const PSString& host, uint32_t port, const Ref<OEAuthenticator>& authenticator) {
    if (state == State::Connecting) return ConnectPending;
    if (state == State::Closing) return ClosePending;
    // The place is taken over even while Connected: this call then answers AlreadyConnected, but
    // the next Connect without a host uses it. While an attempt or a shutdown is pending, the
    // place stays as it was.
    server.Replace(host, port);
    if (state == State::New) return NullPointer;
    if (state == State::Connected) return AlreadyConnected;
    // Checked before the narrowing below, where 65536 would become port 0 and 72846 would become
    // 7310.
    if (server.host.IsEmpty() || server.port == 0 || server.port > UINT16_MAX) return NoServer;

    OrvelleArchive archive;
    ConnectParameters parameters;
    parameters.server = FromWide(server.host);
    parameters.defaultPort = static_cast<uint16_t>(server.port);
    if (archive.Write(*authenticator)) parameters.loginData = archive.Written();
    parameters.key = serverKey;
    net = std::make_unique<Net>(queues, Ref<SessionCipher>(new LoginCipher));
    // Without a key anybody on the way could read who logs in, and with what.
    const bool hasKey = serverKey.Size() > 0;
    const ErrorId error = hasKey ? net->Connect(parameters) : ErrorId::Named("ID_NetError_CantCrypto");
    if (!error.IsNull() || !net->Start()) {
        // The caller gets NoServer whatever went wrong; only the log tells more. When Start alone
        // failed, error is null and the log shows NoAnswer.
        OrvelleLog::Report({1, DefaultChannel}, "%s: Cannot connect to %ls:%d: 0x%08x", name, server.host, server.port,
                           ResultOf(error));
        StopNet();
        return NoServer;
    }
    constexpr double LoginPatience = 240;  // for whatever servers do on the way to the verdict
    state = State::Connecting;
    verdictDue = clock->Read(true) + LoginPatience;
    return Started;
}

void UdpClientConnection::FinishConnect(Result result) {
    if (Failed(result)) OrvelleLog::Report({1, DefaultChannel}, "%s: The log-in failed: 0x%08x", name, result);
    state = Failed(result) ? State::Closed : State::Connected;
    // The old Net goes before the owner is told, because the owner may call Connect from
    // OnConnected and a later StopNet would end the new Net.
    if (Failed(result)) StopNet();
    owner.OnConnected(result);
}

Result UdpClientConnection::Disconnect() {
    if (state == State::Connecting) return ConnectPending;
    if (state == State::Closing) return ClosePending;
    if (state == State::New) return NullPointer;
    if (state == State::Closed) return NothingConnected;
    // The end comes later: when the thread reports AllGone, OnAllGone calls OnDisconnected. Until
    // then Connect and Disconnect answer ClosePending.
    state = State::Closing;
    queues.toThread.Push(ShutDown{});
    net->Wake();
    return Started;
}

void UdpClientConnection::Close() {
    StopNet();
    // Connect answers NullPointer from here on, until Initialize has run again.
    state = State::New;
    DropPendingWork();
}

void UdpClientConnection::OnAllGone() {
    // Taken before the owner hears of the end, so that requests it makes in its callback are not
    // dropped below.
    const std::vector<uint32_t> requests = tracker->Pending();
    const State before = state;
    if (before == State::Connecting) {
        FinishConnect(NoAnswer);
    } else if (before == State::Connected || before == State::Closing) {
        StopNet();
        state = State::Closed;
        if (before == State::Closing) {
            owner.OnDisconnected();
        } else {
            OrvelleLog::Report({1, DefaultChannel}, "%s: The connection is lost: 0x%08x", name, ResultOf(lastClosure));
            owner.OnConnectionLost();
        }
    }
    tracker->Drop(requests);
}

// What was on its way between us and the thread belongs to the old connection.
void UdpClientConnection::StopNet() {
    if (!net) return;
    // The thread has to be gone before the queues are emptied, or it could still push something
    // that the next connection would take for its own.
    net->RequestStop();
    net->Join();
    net.reset();
    OwnerMessage fromUs;
    ThreadMessage toUs;
    while (queues.toThread.Pop(fromUs)) {
    }
    while (queues.toOwner.Pop(toUs)) {
    }
    // Ordered blobs of the next connection are numbered from the start again.
    sequences.clear();
}

// --- in ---

Result UdpClientConnection::Update() {
    constexpr uint32_t LongestDrain = 50;
    PublishGlobalTime();
    const double now = clock->Read(true);  // before the look for what has come
    const uint32_t start = platform::Ticks();
    // Each message is popped into this local, so a handler that runs StopNet and empties the queue
    // does not lose the event it is reading. What the time limit leaves over waits for the next
    // Update.
    ThreadMessage message;
    while (platform::Ticks() - start < LongestDrain && queues.toOwner.Pop(message))
        std::visit([this](const auto& each) { Handle(each); }, message);
    // Judged after the drain: a verdict read there has already changed the state, so it counts
    // even when the host paused for longer than the patience.
    if (state == State::Connecting && now > verdictDue) FinishConnect(NoAnswer);
    Pump();
    return Ok;
}

void UdpClientConnection::Handle(const NetworkEvent& event) {
    constexpr double VerdictPatience = 60;
    const bool isConnecting = state == State::Connecting;
    switch (event.kind) {
        // The log-in sets a new deadline, which may be nearer or further than the first. After a
        // Connect at 0 the verdict is due at 240; LoggedIn at 10 makes that 70, and at 200 it
        // makes it 260.
        case NetEventKind::LoggedIn: verdictDue = clock->Read(true) + VerdictPatience; break;
        case NetEventKind::LoginFailed:
        case NetEventKind::ServerLeft:
            if (isConnecting) FinishConnect(ResultOf(ErrorId{event.a, event.b}));
            break;
        case NetEventKind::AllGone: OnAllGone(); break;
        default: break;
    }
}

void UdpClientConnection::Handle(const AdjustClock& told) {
    constexpr double Noticeable = 1e-9;
    const double now = clock->Read(true);
    // A peerTime of 105 with an arrival of 100 gives an offset of 5. One that would put the
    // present below 0 is refused, such as -99 while now is 98.
    const double offset = told.peerTime - told.arrival;  // of the server's time to ours
    if (std::abs(offset - clock->offset) > Noticeable && now + offset >= 0) clock->offset = offset;
}

void UdpClientConnection::Handle(const Ref<NetBlob>& blob) {
    constexpr uint16_t FirstServer = 256, BehindServers = 0xFEE8;
    const Ref message = NetMessage::Create(blob->messageType, blob->payload);
    if (!message) return;
    if (blob->id.type == BlobType::NewestOnly) {
        message->version = blob->id.epoch;
        message->stream = blob->id.stream;
    }
    // In a blob that has come, recipient names the other side and so becomes the sender below.
    // Numbers from 256 to 65255 count as servers. High priority needs both such a number and the
    // Enciphered flag, which SendType5 sets for messages of high priority.
    const bool isServer = blob->recipient >= FirstServer && blob->recipient < BehindServers;
    message->SetHighPriority(isServer && blob->id.flags & blob_flag::Enciphered);
    MessageEnvelope envelope;
    envelope.target = TargetId::Of(blob->target);
    envelope.sender = blob->recipient;
    envelope.isImmediate = true;
    HandleMessage(this, message, envelope);
}

Result UdpClientConnection::SendDirect(const Ref<NetMessage>& message, const MessageEnvelope& envelope) {
    // The verdict ends the attempt here; outside Connecting the same type goes the usual way
    // through MessageSystem.
    if (message->type != ConnectResultMessage::Type || state != State::Connecting)
        return MessageSystem::SendDirect(message, envelope);
    FinishConnect(static_cast<const ConnectResultMessage&>(*message).result);
    return Ok;
}

// --- out ---

Result UdpClientConnection::SendType5(const Ref<NetMessage>& message, const MessageEnvelope& envelope) {
    if (envelope.target.IsNull()) return InvalidArgument;
    const auto recipient = static_cast<uint16_t>(envelope.target.low);
    if (envelope.target.Kind() != TargetId::Remote || recipient == 0 || !net || state != State::Connected)
        return Failure;
    const Ref blob(new NetBlob);
    if (!blob || !message->GetPayload(blob->payload, true)) return Failure;
    blob->messageType = message->type;
    blob->recipient = recipient;
    blob->target = envelope.peer.IsNull() ? envelope.target.Word() : envelope.peer.Word();
    // Takes the next sequence number for ordered kinds, so the payload check above comes first.
    blob->id = MakeBlobId(*message, envelope, blob->target);
    if (message->HasHighPriority()) blob->id.flags |= blob_flag::Enciphered;
    // Ok means that the blob was queued for the thread, not that it was sent.
    if (!queues.toThread.Push(blob)) return Failure;
    net->Wake();
    return Ok;
}

BlobID UdpClientConnection::MakeBlobId(const NetMessage& message, const MessageEnvelope& envelope, uint64_t target) {
    // Ordered blobs share the count under 0, while OrderedInEpoch counts for each target. The
    // first two Ordered blobs to different targets get 0 and 1; two OrderedInEpoch ones both get
    // 0.
    switch (static_cast<BlobType>(envelope.ordering)) {
        case BlobType::Ordered: return BlobID::MakeOrdered(sequences[0]++);
        case BlobType::NewestOnly: return BlobID::MakeNewestOnly(message.version, message.stream);
        case BlobType::OrderedInEpoch: return BlobID::MakeOrderedInEpoch(sequences[target]++, message.version, false);
        default: return {};
    }
}

}  // namespace online
