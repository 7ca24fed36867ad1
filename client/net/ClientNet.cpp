/*
 * Logs the client in to the game server and keeps the session going frame by frame. Connect makes
 * the session key and runs an operation whose callbacks start the login attempts; Tick then reads
 * packets, repeats the request until a server answers, and lets UpdatePeer close peers that fell
 * silent. Packets act through the overrides that SharedNet calls, which keep serverA and serverB
 * up to date. Losing either of the two leads to Lose, which disconnects everything and then tells
 * the listeners.
 */
#include "client/net/ClientNet.h"

#include <string>

#include "client/net/CryptoContainerSetup.h"
#include "core/GameClock.h"
#include "core/PackedBytes.h"
#include "platform/Clock.h"
#include "platform/File.h"
#include "platform/KeyContainer.h"
#include "transport/ClientSocket.h"
#include "transport/Constants.h"

using platform::KeyResult;
using transport::HeaderKind;
using transport::NetTally;
using transport::Peer;
using transport::PeerState;
using transport::ReadBody;

namespace {

// With two seconds between attempts, the first request goes out at about 0 s, the twentieth at
// about 38 s, and the timeout is reported at about 40 s.
constexpr uint32_t MostAttempts = 20;
constexpr double LongestSilence = 140;  // seconds

// These index both CounterRows and `counters`, which the constructor fills in row order, so a new
// entry needs its row at the same place.
enum CounterIndex { BytesSent, BytesReceived, BadRate, BadTotal, Resent, BlobsTaken };
constexpr struct {
    uint32_t kind;
    const char* name;
    const char* help;
} CounterRows[] = {
    {2, "Net - Bytes sent/sec", "Bytes sent via 'sendto' calls."},
    {2, "Net - Bytes received/sec", "Bytes received."},
    {2, "Net - Bad packets received/sec", "Packet rejection rate."},
    {0, "Net - Total bad packets received", "Total rejected packets."},
    {2, "Net - Packets retransmitted/sec", "Rate at which we have had to re-send a packet."},
    {2, "Net - NetBlobs FlowQueue dequeued/sec",
     "The rate of NetBlobs released from all FlowQueues and given to the lower level net code."},
};

NetErrorRecord ErrorOf(transport::SocketFault fault) {
    switch (fault) {
        case transport::SocketFault::None: return {};
        case transport::SocketFault::BadServerAddress: return net_error::BadServerAddress;
        case transport::SocketFault::CantSocket: return net_error::CantSocket;
        default: return net_error::CantBind;
    }
}

// The game server's own, unless a file has another.
std::vector<uint8_t> ReadServerKey() {
    std::string path, key;
    if (platform::ReadEnvironment("PROJECT_SERVERKEY", path) && platform::ReadWholeFile(path, key))
        return {key.begin(), key.end()};
    return {std::begin(transport::GameServerKey), std::end(transport::GameServerKey)};
}

}  // namespace

ClientNet::ClientNet(std::unique_ptr<platform::DatagramPort> usedPort)
    : SharedNet(GameDialect), port(std::move(usedPort)) {
    for (const auto& [kind, name, help] : CounterRows)
        counters.push_back(NetCounter::Named(kind, name, help));
    (void)operations.AddHandler(*this, 0);
}

ClientNet::~ClientNet() {
    listeners.clear();
    operations.RemoveHandler(*this);
}

// --- logging in ---

NetErrorRecord ClientNet::Connect(uint16_t serverPort, const wpstring& host, std::unique_ptr<NetAuthenticator> login,
                                  const LocalBinding& binding) {
    sample = {};
    announcements[0].isValid = announcements[1].isValid = false;
    if (!login) return net_error::Generic;
    login->SetTime(static_cast<uint32_t>(platform::CalendarSeconds()));
    if (const NetErrorRecord error = OpenSocket(serverPort, host, binding); !error.IsSuccess()) return error;
    if (const NetErrorRecord error = InitSessionCrypto(); !error.IsSuccess()) return error;
    std::vector<uint8_t> key = sessionKey.Export(ReadServerKey());
    if (key.empty() || !login->SetKey(std::move(key))) return net_error::CantCrypto;
    authenticator = std::move(login);
    // The port and the clocks of the turn must be set before the operation runs, since OnStart
    // sends the first login request at once. The authenticator is moved in earlier for the same
    // reason: OnPublish hands out its address and SendLogin serializes it.
    BeginTurn(port.get(), GameClock::LocalTime(), GameClock::GameTime());
    operations.CreateAndRun();
    return {};
}

NetErrorRecord ClientNet::OpenSocket(uint16_t serverPort, const wpstring& host, const LocalBinding& binding) {
    const transport::SocketFault found =
        transport::FindServer(host.ToNarrow().Text(), serverPort, transport::GamePort, loginServer);
    // A port given to the constructor is kept, and the call above still fills loginServer; ErrorOf
    // then turns None into success.
    if (found != transport::SocketFault::None || port) return ErrorOf(found);
    auto socket = std::make_unique<platform::UdpSocket>();
    const transport::SocketFault opened = transport::OpenClientSocket(
        *socket, {binding.addressMask.ToNarrow().Text(), binding.searchesPort, binding.port});
    if (opened == transport::SocketFault::None) port = std::move(socket);
    return ErrorOf(opened);
}

// The user's key container must be there; one that cannot be opened or made is made anew, once.
NetErrorRecord ClientNet::InitSessionCrypto() {
    static const std::string Container = "Brasken_Entertainment";
    // The first round opens the container, or creates and then opens it. If that fails the
    // container is deleted, and the second round starts from nothing; a failure there is final.
    // The results of CryptoContainerSetup are ignored because the next opening shows whether it
    // worked.
    for (const bool isLast : {false, true}) {
        KeyResult opened = platform::OpenKeyContainer(Container);
        if (opened != KeyResult::Ok) {
            cryptoErrorCode = static_cast<uint32_t>(opened);
            CryptoContainerSetup(Container, false, ContainerMode::Create);
            opened = platform::OpenKeyContainer(Container);
        }
        if (opened == KeyResult::Ok) return sessionKey.Generate() ? NetErrorRecord() : net_error::CantCrypto;
        cryptoErrorCode = static_cast<uint32_t>(opened);
        if (!isLast) CryptoContainerSetup(Container, false, ContainerMode::Delete);
    }
    return net_error::CantCrypto;
}

void ClientNet::PumpConnectAttempts() {
    constexpr int64_t Pause = 2;
    // A server has answered, as OnConnecting sets serverB, so no more requests go out. What
    // remains is to wait for OnConnected, or to fail if that peer vanishes or starts closing.
    if (serverB != 0) {
        const Peer* const server = FindPeer(serverB);
        if (!server || server->state >= PeerState::Closing) CompleteConnect(net_error::Generic);
        return;
    }
    // With the last attempt at 100, calls at 100 and 101 do nothing and one at 102 sends again; a
    // clock set back to 90 sends at once.
    const int64_t seconds = platform::CalendarSeconds();
    // A calendar that was set back must not keep the player waiting.
    if (attempts > 0 && seconds >= lastAttempt && seconds < lastAttempt + Pause) return;
    // Tested after the pause, so that the last request also gets its two seconds for an answer.
    if (attempts == MostAttempts) return CompleteConnect(net_error::ClientTimedOutServer);
    attempts++;
    lastAttempt = seconds;
    if (!SendLogin()) return CompleteConnect(net_error::Generic);
    Notify(NetEvent::LoginSent, attempts, MostAttempts);
}

bool ClientNet::SendLogin() {
    // The first pass only finds the authenticator's packed size, which stands before it in the
    // message.
    PackCursor measure;
    authenticator->Serialize(measure);
    const auto size = static_cast<uint32_t>(measure.Position());
    return SendAlone(HeaderKind::LoginRequest, PackToBytes(PString(transport::GameVersion), size, *authenticator),
                     loginServer);
}

// The flag and the reason are set before the operation completes, because OnComplete reads the
// reason through the pointer to `failure` that OnPublish stored.
void ClientNet::CompleteConnect(const NetErrorRecord& result) {
    isConnecting = false;
    failure = result;
    operations.Complete(connectOperation, NetOperationTable::Next);
}

void ClientNet::OnAttached(NetOperationTable& table) {
    // The order must be that of the Property enum, whose values index both arrays.
    constexpr const char* Names[] = {"RecipientID", "ServerAddr", "NetAuthenticator", "FailureReason"};
    for (size_t i = 0; i < PropertyCount; i++)
        properties[i] = table.PropertyIndex(Names[i]);
}

void ClientNet::OnPublish(uint32_t operation) {
    connectOperation = operation;
    failure = {};
    operations.SetProperty(operation, properties[ServerAddr], &loginServer);
    operations.SetProperty(operation, properties[Authenticator], authenticator.get());
    operations.SetProperty(operation, properties[FailureReason], &failure);
}

void ClientNet::OnStart(uint32_t) {
    isConnecting = true;
    attempts = 0;
    PumpConnectAttempts();
}

void ClientNet::OnStop(uint32_t, int32_t) {
    isConnecting = false;
}

void ClientNet::OnComplete(uint32_t operation, int32_t) {
    const auto* const reason =
        static_cast<const NetErrorRecord*>(operations.GetProperty(operation, properties[FailureReason]));
    connectOperation = 0;
    Notify(reason->IsSuccess() ? NetEvent::Connected : NetEvent::ConnectFailed, 0, 0, *reason);
}

// --- turns ---

void ClientNet::Tick() {
    BeginTurn(port.get(), GameClock::LocalTime(), GameClock::GameTime());
    // A client that stood still itself has not heard its servers, either.
    if (now - lastTurn >= LongestSilence) ForEachPeer([this](Peer& peer) { peer.lastReceived = now; });
    (void)ReadPackets();  // a port that failed is read again in the next turn
    if (isConnecting) PumpConnectAttempts();
    UpdatePeers();
    // Set last, so the next turn can measure how long the client itself stood still. After a gap
    // of 150 s every peer counts as just heard, and none is closed for that silence.
    lastTurn = now;
}

void ClientNet::UpdatePeer(Peer& peer) {
    constexpr double SamplePause = 2;
    if (peer.state == PeerState::Closed) return CloseConnection(peer.id);
    if (peer.state < PeerState::Closing && now - peer.lastReceived > LongestSilence) {
        // Taken before SetState, which changes the state it tests. A connected peer with a cookie
        // is referred to again under its own id and address, so the link can be made anew.
        const bool mayReturn = peer.state == PeerState::Connected && peer.cookie != 0;
        SetState(peer, PeerState::Closing);
        if (mayReturn) Refer({peer.cookie, transport::WireAddress::Of(peer.address), peer.id});
    } else if (peer.id == serverA && peer.state >= PeerState::Connected && now - peer.lastSampled >= SamplePause) {
        TakeSample(peer);
    }
}

void ClientNet::DisconnectAll() {
    // The farewell goes out before StopSending. With serverB at 0, ResetAfterSwitch then keeps no
    // peer, and the stopped state keeps CloseConnection from calling Lose again.
    ForEachPeer([this](Peer& peer) { SendAlone(HeaderKind::Disconnect, {}, peer.address, &peer); });
    StopSending();
    serverB = 0;
    ResetAfterSwitch();
}

void ClientNet::EnterWorld() {
    // Listeners come first, so object messages that they send here still count on in the old
    // numbering.
    ForEachListener([](NetworkListener& each) { each.OnEnterWorld(); });
    ResetGlueSequence();
}

void ClientNet::ResetGlueSequence() {
    glueSequence = 0;
    isSwitching = true;
}

void ClientNet::ResetAfterSwitch() {
    isSwitching = false;
    // Moved before the closing below, or CloseConnection would take the old server A for a lost
    // one and end the session.
    serverA = serverB;
    ForgetReferrals(serverB);
    ForEachPeer([this](const Peer& peer) {
        if (peer.id != serverB) CloseConnection(peer.id);
    });
    if (FindPeer(serverB)) {
        announcements[0].isValid = false;
    } else {
        serverB = 0;
    }
}

// Each counter is raised before use, so its first number is 1, and after 65535 comes 0. Glue
// messages have their own counter because ResetGlueSequence restarts it without touching the other
// queues.
uint16_t ClientNet::NextSequence(uint16_t queueId) {
    const bool isGlue = queueId == queue_id::ObjectGlue || queueId == queue_id::SecretObjectGlue;
    return isGlue ? ++glueSequence : queueId == queue_id::Data ? ++dataSequence : ++sequence;
}

// --- connections ---

std::unique_ptr<transport::MessageFlow> ClientNet::CreateMessageFlow(Peer& peer) {
    return std::make_unique<BlobFlow>(peer.id, receiver, *counters[BlobsTaken]);
}

bool ClientNet::IsExpected(const platform::SocketAddress& address) const {
    return address.host == loginServer.host;
}

void ClientNet::HandleHeader(const transport::OptionalHeader& header, Peer* peer) {
    switch (header.kind) {
        case HeaderKind::RecipientRole:
            if (peer)
                HandleRecipientRole(*peer, ReadBody<uint32_t>(header.body), ReadBody<uint32_t>(header.body.subspan(4)));
            break;
        case HeaderKind::ServerAddress: loginServer = ReadBody<transport::WireAddress>(header.body).Address(); break;
        case HeaderKind::Referral:
            if (peer) Refer(ReadBody<transport::Referral>(header.body));
            break;
        case HeaderKind::NetErrorReport: {
            const auto error = ReadBody<NetErrorRecord>(header.body);
            if (isConnecting) {
                // A report during log-in ends the attempt even if it names no error; Generic
                // stands in so that it cannot pass for success.
                CompleteConnect(error.IsSuccess() ? net_error::Generic : error);
                break;
            }
            if (!error.IsSuccess()) Notify(NetEvent::ServerLeft, 0, 0, error);  // the player reads why
            return Lose();
        }
        case HeaderKind::NetErrorDisconnect: {
            if (!peer) break;
            if (peer->state < PeerState::Closing) SetState(*peer, PeerState::Closing);
            const auto error = ReadBody<NetErrorRecord>(header.body);
            if (error.IsSuccess()) break;
            if (peer->id == serverB) {
                Notify(NetEvent::ConnectFailed, 0, 0, error);
            } else if (peer->id == serverA) {
                Notify(NetEvent::ServerLeft, 0, 0, error);
            }
            break;
        }
        case HeaderKind::EchoResponse:
            if (peer && peer->id == serverA) statistics.AddRoundTrip(static_cast<float>(peer->roundTrip));
            break;
        default: break;
    }
}

void ClientNet::OnTimeTold(double time) {
    GameClock::AdvanceTo(time);
}

// Role 1 names server B and role 0 server A. Outside a switch role 1 moves both; during one it
// moves only B, so A waits for its own announcement. Numbers are kept per role: after 7, a late 6
// is dropped and 8 is taken.
void ClientNet::HandleRecipientRole(const Peer& peer, uint32_t number, uint32_t role) {
    if (role >= std::size(announcements)) return;
    auto& last = announcements[role];
    if (last.isValid && !transport::IsNewer(number, last.sequence)) return;
    last = {number, true};
    if (role == 1) serverB = peer.id;
    if (role == 0 || !isSwitching) serverA = peer.id;
}

// Until the game's messages have gone, but no longer than ten seconds.
bool ClientNet::MayLeave(Peer& peer) {
    constexpr double Patience = 10;
    return (peer.pending.empty() && peer.messages->NextSize() == 0) || now - peer.stateSince > Patience;
}

void ClientNet::OnStoreFull(Peer& peer) {
    if (peer.state < PeerState::Closing) SetState(peer, PeerState::Closing);
}

void ClientNet::OnConnecting(Peer& peer) {
    // The first server to answer takes both parts; its id in serverB also ends the repeated login
    // requests.
    if (serverB == 0) serverA = serverB = peer.id;
}

void ClientNet::OnConfirmationSent(Peer& peer) {
    // The progress starts at 1 and grows by three a second: 1.5 s after the state began it is 1 +
    // 4 = 5.
    Notify(NetEvent::ConfirmationSent, 1 + static_cast<uint32_t>((now - peer.stateSince) * 3));
}

void ClientNet::OnConnected(Peer&) {
    if (isConnecting) CompleteConnect({});
}

void ClientNet::OnReferralFailed(uint16_t id) {
    Notify(NetEvent::ServerLeft);
    const bool isNowhere = isSwitching && serverA == serverB;  // no world has taken the player in
    if (isNowhere || id == serverA || id == serverB) Lose();
}

// Keeps the way open to the port that takes confirmations.
void ClientNet::OnIntervals(Peer& peer, uint32_t count) {
    constexpr uint32_t Ping = 220;
    if (!PassesMark(peer.interval, count, Ping)) return;
    // A copy, so that the peer's own port stays as it is; the next port up matches confirmPortStep
    // in GameDialect.
    platform::SocketAddress place = peer.address;
    place.port++;
    SendAlone(HeaderKind::PortPing, transport::BytesOf(std::array<uint32_t, 2>{1, 0}), place);
}

// UpdatePeer returns right after this call, since the peer may no longer exist. IsStopped breaks
// the circle from Lose through DisconnectAll back to here.
void ClientNet::CloseConnection(uint16_t id) {
    RemovePeer(id);
    if ((id == serverA || id == serverB) && !IsStopped()) Lose();
}

void ClientNet::Lose() {
    // Listeners are told once the peers are closed and both server ids are 0.
    DisconnectAll();
    ForEachListener([](NetworkListener& each) { each.OnConnectionLost(); });
}

// --- telling ---

void ClientNet::Count(NetTally counter, uint32_t amount) {
    switch (counter) {
        case NetTally::BytesSent:
            counters[BytesSent]->Add(amount);
            sample.bytesSent += amount;
            break;
        case NetTally::BytesReceived:
            counters[BytesReceived]->Add(amount);
            sample.bytesReceived += amount;
            break;
        case NetTally::BadPackets:
            counters[BadRate]->Add(amount);
            counters[BadTotal]->Add(amount);
            break;
        case NetTally::HeaderPackets:
        case NetTally::MixedPackets:
        case NetTally::FragmentPackets: sample.packetsReceived++; break;
        case NetTally::PacketsSent: sample.packetsSent++; break;
        case NetTally::PacketsResent:
            counters[Resent]->Add(amount);
            sample.packetsResent = static_cast<uint16_t>(sample.packetsResent + amount);
            break;
    }
}

void ClientNet::TakeSample(Peer& peer) {
    sample.roundTrip = static_cast<float>(peer.roundTrip);
    sample.sinceReceived = static_cast<float>(now - peer.lastReceived);
    sample.interval = static_cast<float>(now - peer.lastSampled);
    peer.lastSampled = now;
    statistics.Add(sample, now);
    ForEachListener([this](NetworkListener& each) { each.OnStatistics(statistics); });
    sample = {};
}

void ClientNet::Notify(NetEvent event, uint32_t a, uint32_t b, const NetErrorRecord& why) {
    ForEachListener([&](NetworkListener& each) { each.OnNetEvent(event, a, b, why); });
}
