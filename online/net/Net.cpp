/*
 * Runs the connections to the servers on one thread. In each turn Iterate takes the owner's
 * messages from a queue, reads packets, updates the peers, sends what is due, repeats the log-in
 * request and lets the assembler give up what is overdue. SharedNet handles the packets and peers
 * themselves; the methods here supply the decisions, and Post reports the results. Connect
 * prepares the port, the cipher and the log-in data before it queues StartLogin, so the thread
 * finds them ready. The field current holds the id of the server that gets messages addressed to
 * the current one, and 0 stands for none.
 */
#include "online/net/Net.h"

#include <cstring>

#include "online/EventLogHelper.h"
#include "online/ThreadLogRegistry.h"
#include "online/net/NetworkLog.h"
#include "platform/Clock.h"
#include "platform/Error.h"
#include "transport/Constants.h"

using transport::HeaderKind;
using transport::NetTally;
using transport::PacketFault;
using transport::Peer;
using transport::PeerState;
using transport::ReadBody;

namespace online {

namespace {

constexpr uint32_t MostAttempts = 20;
// Used twice in a farewell: for the time in which a closing peer may finish sending, and for the
// time in which a closed one waits for the answer.
constexpr double FarewellPatience = 20;                 // seconds
// MakesCurrent is looked at only when RefersToKnown is set too.
constexpr uint8_t RefersToKnown = 4, MakesCurrent = 1;  // flags of referrals

// The constructor pairs these rows with the counters by position, so their order must follow the
// counters' indices. A row moved alone would publish its numbers under another's name.
constexpr struct {
    PerfCounterType type;
    const char16_t* name;
    const char16_t* help;
} CounterRows[] = {
    {PerfCounterType::Rate, u"Net - Iters / sec", u"Framerate of the network thread."},
    {PerfCounterType::Total, u"Net - Average latency", u"Average round-trip latency (in ms) for all UDP connections."},
    {PerfCounterType::Rate, u"Net - Bytes sent/sec", u"Bytes sent via 'sendto' calls."},
    {PerfCounterType::Rate, u"Net - Bytes received/sec", u"Bytes received."},
    {PerfCounterType::Rate, u"Net - Bad packets received/sec", u"Packet rejection rate."},
    {PerfCounterType::Total, u"Net - Total bad packets received", u"Total rejected packets."},
    {PerfCounterType::Rate, u"Net - Packets retransmitted/sec", u"Rate at which we have had to re-send a packet."},
    {PerfCounterType::Rate, u"Net - Total Packets sent/sec",
     u"Rate at which packets are being sent on the UDP socket."},
    {PerfCounterType::Rate, u"Net - Total Packets read/sec",
     u"Rate at which packets are being received on the UDP socket."},
    {PerfCounterType::Total, u"Net - UDP Connections",
     u"Number of UDP connections in the reliable state (fully connected) in this process"},
    {PerfCounterType::Rate, u"Net - NetBlobs FlowQueue dequeued/sec",
     u"The rate of NetBlobs released from all FlowQueues and given to the lower level net code."},
};

PSString TextOf(const platform::SocketAddress& address) {
    const std::string text = platform::ToText(address);
    // Turns "a:9000" into "a - Port:9000".
    const size_t colon = text.find(':');
    return PSString::Format("%s - Port:%s", text.substr(0, colon), text.substr(colon + 1));
}

// Of "main,spare:7310", where the port counts for the first name, too.
std::string FirstServer(std::string_view servers) {
    const size_t comma = servers.find(','), colon = servers.find(':');
    std::string first(servers.substr(0, comma));
    // A missing character counts as the largest position. "main,spare:7310" gives "main:7310",
    // while "main:1,spare:2" already has its port before the comma and gives "main:1". The second
    // test covers names with a comma but no port.
    if (comma < colon && colon != servers.npos) first += servers.substr(colon);
    return first;
}

ErrorId ErrorOf(transport::SocketFault fault) {
    if (fault == transport::SocketFault::None) return {};
    return ErrorId::Named(fault == transport::SocketFault::BadServerAddress ? "ID_NetError_BadServerAddress"
                                                                            : "ID_NetError_CantBind");
}

}  // namespace

// The port may be null; Connect then opens a socket of its own. The assembler calls back into this
// object, but only from within its own methods, which this class and its peers' queues call.
Net::Net(NetQueues& ownersQueues, Ref<SessionCipher> sessionCipher, std::unique_ptr<platform::DatagramPort> usedPort)
    : SharedNet(OnlineDialect),
      queues(ownersQueues),
      cipher(std::move(sessionCipher)),
      port(std::move(usedPort)),
      assembler([this](Ref<NetBlob> blob) { Deliver(std::move(blob)); }) {
    for (size_t i = 0; i < CounterCount; i++)
        counters[i] = PerfCounter::Named(CounterRows[i].type, CounterRows[i].name, CounterRows[i].help);
    clock.Calibrate();
    network_log::Attach();
}

Net::~Net() {
    // The peers' queues refer to the assembler, the clock value and a counter, and tell the
    // assembler when they go. So the peers are removed here, while these members still exist.
    ForEachPeer([this](const Peer& peer) { Close(peer.id, ErrorId::Named("ID_ConnectionError_ClientExit")); });
}

// --- the thread ---

uint32_t Net::Run() {
    // A turn without work waits on the socket, which Wake can cut short. Busy turns follow each
    // other without a rest, but every sixteenth yields. The socket is the one that Connect opens,
    // so Connect has to come first.
    constexpr uint32_t LongestRest = 10, Yield = 16;
    const Ref<ThreadLogRegistry> logs = ThreadLogRegistry::Share();
    if (const Ref<EventLogHelper> helper = EventLogHelper::Share(); helper && logs)
        logs->SetThreadLog(helper->CreateNetworkLog());
    while (!IsStopRequested()) {
        if (!Iterate()) {
            socket->Wait(LongestRest);
        } else if (iteration % Yield == 0) {
            platform::YieldThread();
        }
    }
    if (logs) logs->SetThreadLog({});
    return 0;
}

void Net::Wake() {
    if (socket) socket->Wake();
}

// The owner's messages come before the sending, so that what they enqueue can go out in the same
// turn. Returns whether there was anything to do, which Run uses to choose between going on and
// resting.
bool Net::Iterate() {
    constexpr uint32_t Publish = 64;
    isBusy = false;
    const double time = clock.Read(true);
    // The second time is ours plus the offset that AdjustClock has raised.
    BeginTurn(port.get(), time, time + clock.offset);
    counters[Iterations]->Add(1);
    iteration++;

    OwnerMessage message;
    while (queues.toThread.Pop(message)) {
        std::visit([this](const auto& each) { Handle(each); }, message);
        isBusy = true;
    }
    // A port that failed is read again in the next turn.
    if (!ReadPackets())
        network_log::Report(network_log::Network, "SharedNet::ReadNextPacket recvfrom error: %d\n",
                            static_cast<int32_t>(platform::LastError()));
    if (iteration % Publish == 0) {
        double sum = 0;
        int64_t count = 0;
        // Peers without a measured round trip would pull the average down, so they are left out,
        // of the connection count too. Seconds become whole milliseconds: 0.125 and 0.25 give 187.
        ForEachPeer([&](const Peer& peer) {
            if (peer.state != PeerState::Connected || peer.roundTrip == 0) return;
            sum += peer.roundTrip;
            count++;
        });
        counters[Connections]->Set(count);
        counters[Latency]->Set(count ? static_cast<int64_t>(sum * 1000 / static_cast<double>(count)) : 0);
    }
    UpdatePeers();
    SendPackets();
    if (isConnecting) PumpLogin();
    assembler.Tick(now);
    // Set last, so that during a turn it still holds the time of the turn before. UpdatePeer
    // recognises by it that the thread itself stood still.
    lastTurn = now;
    return isBusy;
}

void Net::AllowDrops(bool allow) {
    // The same choice governs three things: whether silent peers are closed here, what the base
    // gives up, and whether the assembler skips missing messages.
    mayDrop = givesUp = allow;
    assembler.AllowDrops(allow);
}

// --- logging in ---

ErrorId Net::Connect(const ConnectParameters& parameters) {
    // Everything that StartLogin needs is set here and the message is queued last. If a step
    // fails, the error is returned and no log-in begins.
    version = transport::OnlineVersion;
    if (!parameters.versionSuffix.IsEmpty()) version.AppendFormat("_%s", parameters.versionSuffix);
    // A copy, since the time is written into it and the cipher may change it; the caller's data
    // stays as it was.
    loginData = parameters.loginData.Clone();
    if (loginData.Size() == 0) return ErrorId::Named("ID_ConnectionError_Generic");
    // Behind the kind and the flags of the log-in data stands when it began.
    constexpr uint32_t TimePlace = 8;
    const auto time = static_cast<uint32_t>(platform::CalendarSeconds());
    // Fills bytes 8 to 11, so data shorter than 12 bytes stays unstamped. This has to happen
    // before the cipher is applied below.
    if (loginData.Size() >= TimePlace + sizeof(time)) std::memcpy(loginData.Data() + TimePlace, &time, sizeof(time));

    serverName = parameters.server;
    defaultPort = parameters.defaultPort;
    // A port that was handed in, or opened by an earlier call, is used again.
    if (!port) {
        auto own = std::make_unique<platform::UdpSocket>();
        const transport::SocketFault opened = transport::OpenClientSocket(*own, parameters.binding);
        if (opened != transport::SocketFault::None) return ErrorOf(opened);
        // The port owns the socket; this second pointer serves for waiting and waking, which are
        // asked of the socket itself.
        socket = own.get();
        port = std::move(own);
    }
    // Without a key the log-in data goes as it is. With one, the cipher must be set up before it
    // is applied to the data.
    if (parameters.key.Size() > 0 && (!cipher || !cipher->SetUp(parameters.key) || !cipher->ApplyToLogin(loginData)))
        return ErrorId::Named("ID_NetError_CantCrypto");
    queues.toThread.Push(StartLogin{});
    return {};
}

// Looking up a name may take long; the owner does not wait for it.
void Net::Handle(StartLogin) {
    Post(LoginStarted{});
    const transport::SocketFault found =
        transport::FindServer(FirstServer(serverName), defaultPort, defaultPort, loginServer);
    if (found != transport::SocketFault::None) return FailLogin(ErrorOf(found));
    // From here on Iterate calls PumpLogin each turn until the log-in succeeds or fails. With no
    // attempts made yet, the first request goes out at once.
    isConnecting = true;
    attempts = 0;
    PumpLogin();
}

void Net::PumpLogin() {
    constexpr double Pause = 2;
    // OnConnecting has set a server, so no more requests are sent. What remains is to notice if
    // that server goes before the connection stands.
    if (current != 0) {
        const Peer* const server = FindPeer(current);
        if (!server || server->state >= PeerState::Closing) FailLogin(ErrorId::Named("ID_ConnectionError_Generic"));
        return;
    }
    // Twenty requests two seconds apart go out at seconds 0 to 38, and the log-in fails at about
    // second 40.
    if (attempts > 0 && now - lastAttempt < Pause) return;
    if (attempts == MostAttempts) return FailLogin(ErrorId::Named("ID_ConnectionError_ClientTimedOutServer"));
    attempts++;
    lastAttempt = now;

    const std::string_view name = version.GetView();
    const uint32_t size = loginData.Size();
    // The body is the length of the version, the version, the size of the log-in data in four
    // bytes, and the data. A version of 3 characters and 100 bytes of data make 1 + 3 + 4 + 100 =
    // 108 bytes.
    std::vector<uint8_t> body{static_cast<uint8_t>(name.size())};  // one byte tells lengths below 128
    body.insert(body.end(), name.begin(), name.end());
    const auto add = [&body](const void* bytes, size_t count) {
        body.insert(body.end(), static_cast<const uint8_t*>(bytes), static_cast<const uint8_t*>(bytes) + count);
    };
    add(&size, sizeof(size));
    add(loginData.Data(), size);
    // A request that cannot be sent ends the log-in at once, without waiting for the remaining
    // attempts.
    if (!SendAlone(HeaderKind::LoginRequest, body, loginServer))
        return FailLogin(ErrorId::Named("ID_ConnectionError_Generic"));
    PostEvent(NetEventKind::LoginSent, attempts, MostAttempts);
}

void Net::FailLogin(const ErrorId& why) {
    isConnecting = false;
    PostEvent(NetEventKind::LoginFailed, why.name, why.second);
}

// --- the owner's messages ---

void Net::Handle(ShutDown) {
    // The farewells go out before sending is stopped. As current is cleared before the peers are
    // closed, their removal is reported without a lost server.
    ForEachPeer([this](const Peer& peer) { SendAlone(HeaderKind::Disconnect, {}, peer.address, &peer); });
    StopSending();
    isConnecting = false;
    current = 0;
    ForEachPeer([this](const Peer& peer) { Close(peer.id, ErrorId::Named("ID_ConnectionError_ClientExit")); });
}

void Net::Handle(CloseOthers) {
    ForEachPeer([this](Peer& peer) {
        if (peer.id != current) RequestClose(peer, ErrorId::Named("ID_ConnectionError_EndCharacterSession"));
    });
    if (FindPeer(current)) {
        // The next switch is then accepted whatever its number, as if it were the first.
        hasSwitched = false;
    } else {
        current = 0;
    }
}

void Net::Handle(const ClosePeer& message) {
    if (Peer* const peer = FindPeer(message.id)) RequestClose(*peer, message.why);
}

// Only ahead: a clock that is late catches up, one that is early waits for nobody.
void Net::Handle(const AdjustClock& message) {
    constexpr double Noticeable = 1e-9;
    // Adds the time that the message has waited. If 500 was told at second 100 and is handled at
    // 101, the time is 501; an offset of 399 gives only 500 and is raised to 400. The tolerance
    // keeps rounding from counting as a difference.
    const double time = message.peerTime + now - message.arrival;
    if (time > now + clock.offset + Noticeable) clock.offset = time - now;
}

void Net::Handle(const Ref<NetBlob>& blob) {
    // Besides the ids of peers, the recipient may hold one of a few special values. Where no peer
    // is found, SendTo gets null and the message is dropped.
    switch (blob->recipient) {
        case CurrentServer:
        case CurrentServerToo: SendTo(FindPeer(current), blob); break;
        case ServerOfTarget: SendTo(FindPeer(static_cast<uint32_t>(blob->target)), blob); break;
        case AllButTarget:
            ForEachPeer([&](Peer& peer) {
                // A target names a peer by this kind in the upper half and the peer's id in the
                // lower, so peer 5 is 0x0700000000000005.
                constexpr uint64_t RemoteKind = uint64_t{0x07000000} << 32;
                if ((RemoteKind | peer.id) != blob->target) SendTo(&peer, blob);
            });
            break;
        default: SendTo(FindPeer(blob->recipient), blob); break;
    }
}

// Each peer gets the message as it is: what is enciphered is enciphered once.
bool Net::SendTo(Peer* peer, const Ref<NetBlob>& blob) {
    if (!peer || blob->messageType >= NetBlob::MostTypes) return false;
    // A peer that is leaving takes nothing new, or MayLeave would keep waiting for the queue to
    // empty. The message is dropped, but this does not count as a failure.
    if (peer->state >= PeerState::Closing) return true;
    Ref<NetBlob> sent = blob;
    if (blob->id.flags & blob_flag::Enciphered) {
        // Encipher changes the payload in place, and the same blob may go to several peers. So a
        // copy is enciphered, and the original stays plain for the next one.
        sent = Ref(new NetBlob);
        if (!sent || !cipher) return false;
        sent->target = blob->target;
        sent->messageType = blob->messageType;
        sent->id = blob->id;
        sent->payload = blob->payload.Clone();
        if (!cipher->Encipher(sent->payload)) return false;
    }
    // The cast holds because CreateMessageFlow makes nothing but BlobQueues.
    static_cast<BlobQueue&>(*peer->messages).Enqueue(std::move(sent));
    peer->isDue = true;
    return true;
}

// --- connections ---

std::unique_ptr<transport::MessageFlow> Net::CreateMessageFlow(Peer& peer) {
    // The queue keeps references to all four, so it must not outlive the peer or this object.
    return std::make_unique<BlobQueue>(peer, assembler, now, *counters[BlobsTaken]);
}

bool Net::IsExpected(const platform::SocketAddress& address) const {
    // The port is not compared, so an answer may come from another port of the same host.
    return address.host == loginServer.host;
}

void Net::HandleHeader(const transport::OptionalHeader& header, Peer* peer) {
    switch (header.kind) {
        case HeaderKind::RecipientRole:
            if (peer) HandleSwitch(peer->id, ReadBody<uint32_t>(header.body));
            break;
        // Later log-in requests go to this address, and IsExpected compares with it.
        case HeaderKind::ServerAddress: loginServer = ReadBody<transport::WireAddress>(header.body).Address(); break;
        case HeaderKind::Referral:
            if (peer) HandleReferral(ReadBody<transport::Referral>(header.body));
            break;
        case HeaderKind::Disconnect:
            if (peer) Close(peer->id, ErrorId::Named("ID_ConnectionError_ClientExit"));
            break;
        case HeaderKind::NetErrorReport:
            // While logging in, the report is the server's refusal, and one without a reason gets
            // a general one. Afterwards it means that the server named in the packet is lost.
            if (isConnecting) {
                const auto error = ReadBody<ErrorId>(header.body);
                FailLogin(error.IsNull() ? ErrorId::Named("ID_ConnectionError_Generic") : error);
            } else {
                Post(ServerLost{Current().Header().recipientId});
            }
            break;
        case HeaderKind::NetErrorDisconnect:
            if (peer) HandleFarewell(*peer, ReadBody<ErrorId>(header.body));
            break;
        case HeaderKind::EchoResponse:
            if (peer && peer->id == current) statistics.AddRoundTrip(static_cast<float>(peer->roundTrip));
            break;
        default: break;
    }
}

void Net::OnTimeTold(double time) {
    // It arrived just now, so handling it adds no waiting time. The arrival goes along in the
    // posted message for whoever uses it later.
    const AdjustClock told{time, now};
    Handle(told);
    Post(told);
}

void Net::HandleReferral(const transport::Referral& referral) {
    const uint16_t id = referral.recipientId;
    // Id 0 stands for no server, and ids from MostPeers on are out of range; neither may add a
    // peer. Refer gets the referral in any case, after the peer has been added.
    if (referral.flags & RefersToKnown && id != 0 && id < MostPeers) {
        if (!FindPeer(id)) AddPeer(id, referral.address.Address());
        if (referral.flags & MakesCurrent) current = id;
    }
    Refer(referral);
}

void Net::HandleSwitch(uint16_t id, uint32_t ordinal) {
    // Repeated and overtaken switches are ignored: after 7, another 7 or a 6 changes nothing and 8
    // is taken.
    if (hasSwitched && !transport::IsNewer(ordinal, lastSwitch)) return;
    hasSwitched = true;
    lastSwitch = ordinal;
    current = id;
}

void Net::HandleFarewell(Peer& peer, const ErrorId& why) {
    // Noted first, because Close removes the peer and may clear current, so neither can be asked
    // at the end.
    const bool wasCurrent = peer.id == current;
    // We had already said farewell, so this is the answer and the connection can go. Otherwise the
    // server leaves first, and the peer moves to closing so that it can finish what is under way.
    if (peer.state == PeerState::Closed) {
        SendAlone(HeaderKind::Disconnect, {}, peer.address, &peer);
        Close(peer.id, ErrorId::Named("ID_ConnectionError_Disconnected"));
    } else {
        network_log::Report(network_log::Network, "Net - Disconnect message for RECIP %d received. Reason: %08X:%08X",
                            peer.id, why.second, why.name);
        if (peer.state < PeerState::Closing) SetState(peer, PeerState::Closing);
    }
    if (wasCurrent && !why.IsNull()) PostEvent(NetEventKind::ServerLeft, why.name, why.second);
}

void Net::UpdatePeer(Peer& peer) {
    constexpr double SamplePause = 2, ReturnSilence = 60, LongestSilence = 140;
    // The peer is gone after Close, so nothing below may touch it. The same holds for the last
    // branch.
    if (peer.state == PeerState::Closed && now - peer.stateSince > FarewellPatience)
        return Close(peer.id, ErrorId::Named("ID_ConnectionError_Disconnected"));
    if (peer.id == current && peer.state >= PeerState::Connected && now - peer.lastSampled >= SamplePause)
        TakeSample(peer);

    // A thread that stood still itself has not heard its servers, either.
    if (!mayDrop || peer.state >= PeerState::Closing || now - lastTurn >= ReturnSilence) return;
    const double silence = now - peer.lastReceived;
    // After a minute of silence, a connected server that gave us a cookie is approached again at
    // its address with that cookie. The change to closing keeps this from being repeated each
    // turn. Peers in other states or without a cookie are closed after 140 seconds.
    if (silence > ReturnSilence && peer.state == PeerState::Connected && peer.cookie != 0 && !IsStopped()) {
        SetState(peer, PeerState::Closing);
        Refer({peer.cookie, transport::WireAddress::Of(peer.address), peer.id});
    } else if (silence > LongestSilence) {
        Close(peer.id, ErrorId::Named("ID_ConnectionError_ClientTimedOutServer"));
    }
}

// Not before the server has everything that was sent when we began to leave, but in any case after twenty seconds.
bool Net::MayLeave(Peer& peer) {
    if (now - peer.stateSince > FarewellPatience) return true;
    // What still waits in the queue or in pending packets has no sequence number yet, so the mark
    // below cannot be set before both are empty.
    if (!peer.pending.empty() || peer.messages->NextSize() != 0) return false;
    // Set once, with 0 for not yet, so that packets sent later do not postpone the farewell. With
    // the mark at 40 and packets 38 to 42 outstanding we wait; when the oldest is 41, we may
    // leave.
    if (peer.farewellAfter == 0) peer.farewellAfter = peer.lastSequence;
    return peer.sent.Length() == 0 || transport::IsNewer(peer.sent.Oldest(), peer.farewellAfter);
}

void Net::OnStoreFull(Peer& peer) {
    if (peer.state >= PeerState::Closing) return;
    network_log::Report(
        network_log::Hacker,
        "The sent packet store for connection %d failed sanity checks! It has %d outstanding packets ranging from "
        "%d to "
        "%d.  Forcing the connection to close.",
        peer.id, peer.sent.Length(), peer.sent.Oldest(), peer.sent.End() - 1);
    RequestClose(peer, ErrorId::Named("ID_ConnectionError_Generic"));
}

void Net::OnConnecting(Peer& peer) {
    // The first server that begins to connect becomes the current one, which also ends the
    // repeated log-in requests.
    if (current == 0) current = peer.id;
}

void Net::OnConfirmationSent(Peer& peer) {
    // The progress starts at 1 and grows by three a second: after 2.5 seconds it is 8.
    PostEvent(NetEventKind::ConfirmationSent, 1 + static_cast<uint32_t>((now - peer.stateSince) * 3));
}

void Net::OnConnected(Peer& peer) {
    // Read before it is cleared below: the first connection completes the log-in, later ones are
    // merely further servers.
    PostEvent(isConnecting ? NetEventKind::LoggedIn : NetEventKind::ServerConnected, peer.address.host,
              peer.address.port);
    isConnecting = false;
}

void Net::OnReplaced(uint16_t id) {
    // The id lives on in a new connection, which must not inherit the reason for closing the old
    // one. So current stays as it is, and no server is reported lost.
    leaving.erase(id);
    Post(ConnectionClosed{id, ErrorId::Named("ID_ConnectionError_ClientTimedOutServer"), id == current});
}

void Net::OnReferralFailed(uint16_t id) {
    PostEvent(NetEventKind::ServerLeft);
    // The id may still belong to a peer that works; then the failed referral loses nothing.
    if (id == current && !FindPeer(id)) {
        current = 0;
        Post(ServerLost{id});
    }
    if (CountPeers() == 0) PostEvent(NetEventKind::AllGone);
}

void Net::RequestClose(Peer& peer, const ErrorId& why) {
    // A peer that is not yet connected has nothing to finish and goes at once. One that is already
    // leaving is left alone, so the first reason stands.
    if (peer.state < PeerState::Connected) return Close(peer.id, ErrorId::Named("ID_ConnectionError_Disconnected"));
    if (peer.state != PeerState::Connected) return;
    SetState(peer, PeerState::Closing);
    // Kept until Close, which may come many turns later and with another reason of its own.
    leaving[peer.id] = why;
}

void Net::Close(uint16_t id, const ErrorId& why) {
    const bool wasCurrent = id == current;
    // Destroys the peer, and with it the queue, which makes the assembler forget half-received
    // messages. Callers must not use their reference to the peer afterwards.
    RemovePeer(id);
    // Takes the reason out of the map as well, so that it cannot be reported for a later peer with
    // the same id. The reason given with the request goes before the one passed here.
    const auto asked = leaving.extract(id);
    Post(ConnectionClosed{id, asked ? asked.mapped() : why, wasCurrent});
    if (wasCurrent && !IsStopped()) {
        current = 0;
        Post(ServerLost{id});
    }
    if (CountPeers() == 0) PostEvent(NetEventKind::AllGone);
}

// --- telling ---

void Net::Deliver(Ref<NetBlob> blob) {
    // Called by the assembler with a whole message. One that is enciphered but cannot be
    // deciphered is dropped without a word to the owner.
    if (blob->id.flags & blob_flag::Enciphered && (!cipher || !cipher->Decipher(blob->payload))) return;
    Post(std::move(blob));
}

void Net::Count(NetTally tally, uint32_t amount) {
    switch (tally) {
        case NetTally::BytesSent:
            counters[BytesSent]->Add(amount);
            sample.bytesSent += amount;
            break;
        case NetTally::BytesReceived:
            // Traffic in either direction marks the turn as busy, so that Run goes on without
            // resting.
            isBusy = true;
            counters[BytesReceived]->Add(amount);
            counters[Read]->Add(1);
            sample.bytesReceived += amount;
            break;
        case NetTally::BadPackets:
            counters[BadRate]->Add(amount);
            counters[BadTotal]->Add(amount);
            break;
        case NetTally::MixedPackets:
        // Packets with fragments are counted here and then also as received, while those with
        // headers alone count only as received.
        case NetTally::FragmentPackets: fragmentPackets++; [[fallthrough]];
        case NetTally::HeaderPackets: sample.packetsReceived++; break;
        case NetTally::PacketsSent:
            isBusy = true;
            counters[Sent]->Add(amount);
            sample.packetsSent++;
            break;
        case NetTally::PacketsResent:
            counters[Resent]->Add(amount);
            sample.packetsResent = static_cast<uint16_t>(sample.packetsResent + amount);
            break;
    }
}

void Net::OnFault(PacketFault fault) {
    const transport::PacketHeader& header = Current().Header();
    const auto report = [&](const char* text) {
        network_log::Report(network_log::Network, text, header.flags, header.recipientId, Current().Headers().size());
    };
    // Cases that return have said everything in their own line. Those that break get the general
    // line at the end as well, and kinds not listed get only that one.
    switch (fault) {
        case PacketFault::TooShort:
            return network_log::Report(network_log::Network, "SharedNet::ReadNextPacket read invalid length packet\n");
        case PacketFault::Forged:
            return network_log::Report(
                network_log::Network,
                "NET:: Throwing out packet for RECIP %d, apparently FORGED address from IP %s, expected IP %s.  "
                "Header is 0x%08x\n",
                header.recipientId, TextOf(Current().Source()), TextOf(FindPeer(header.recipientId)->address),
                header.flags);
        case PacketFault::Implausible:
            return network_log::Report(
                network_log::Network,
                "Net::SeqIDSanityCheck - RECIP %d, sent a packet seq %d but their previous seq was %d!  Bailing!\n",
                header.recipientId, header.sequence, FindPeer(header.recipientId)->received.Newest());
        case PacketFault::BadChecksum:
            return network_log::Report(
                network_log::Network,
                "NET ERROR - Possible HACKER!  Packet from RECIP %d, header is 0x%08x, given checksum 0x%08x does "
                "match computed checksum of 0x%08x!\n",
                header.recipientId, header.flags, Current().GivenSum(), Current().ContentSum());
        case PacketFault::NotAlone:
            report(
                "SharedNet Ignoring packet with exclusive optional header that isn't alone.\n  Header: %08X Recip %d "
                "NumHeaders: %d\n");
            break;
        case PacketFault::Unconnected:
            report(
                "SharedNet Ignoring optional header received from disconnected receiver.\n  Header %08X Recip %d "
                "NumHeaders: %d\n");
            break;
        case PacketFault::ExtraData:
            report(
                "SharedNet Dropping packet with extra data after splittng.\n  Header: %08X Recip %d NumHeaders: %d\n");
            break;
        case PacketFault::BadSequenceInfo:
            report("SharedNet Dropping packet with a bad sequence info\n  Header: %08X Recip %d NumHeaders: %d\n");
            break;
        default: break;
    }
    network_log::Report(
        network_log::Network,
        "SharedNet::SplitBufferIntoPacket - POSSIBLE HACKER - Packet not created OK, not indicating this packet from "
        "sender RECIP %d, header 0x%08x, IP %s\n",
        header.recipientId, header.flags, TextOf(Current().Source()));
}

void Net::OnSendFailed() {
    network_log::Report(network_log::Network, "SharedNet::SendBuff did not send WSAError = %d\n",
                        static_cast<int32_t>(platform::LastError()));
}

void Net::TakeSample(Peer& peer) {
    sample.roundTrip = static_cast<float>(peer.roundTrip);
    sample.sinceReceived = static_cast<float>(now - peer.lastReceived);
    // Taken before lastSampled moves on, or it would be zero.
    sample.interval = static_cast<float>(now - peer.lastSampled);
    peer.lastSampled = now;
    statistics.Add(sample, now);
    // The owner gets a copy of its own, so the thread can go on changing the statistics meanwhile.
    Post(StatisticsTaken{std::make_unique<transport::NetStatistics>(statistics)});
    // Count adds up the traffic of all peers in this one sample, so it starts from zero for the
    // next interval.
    sample = {};
}

}  // namespace online
