/*
 * Carries messages as separate enciphered HTTP posts and keeps a timed session on top of them.
 * SendPost queues each post with an HttpWorker and notes its key in posts; OnData and OnError find
 * it there again by its id. An answer may bring a session, a message or both. Initialize has to
 * come before Connect, since it starts the worker and makes the provider, and regular calls of
 * Update renew the session or end it.
 */
#include "online/component/StatelessConnection.h"

#include <algorithm>
#include <utility>

#include "online/HighResClock.h"
#include "online/OrvelleLog.h"
#include "platform/Clock.h"

namespace online {

using namespace component_result;

namespace {

Ref<HighResClock> SharedClock() {
    return Ref<HighResClock>::Share(&GetGlobalClock());
}

}  // namespace

StatelessConnection::StatelessConnection(const ComponentSetup& setup, TransportOwner& transportOwner,
                                         IObject& component)
    : MessageSystem(SharedClock()),
      owner(transportOwner),
      name(setup.shortName),
      serverKey(setup.serverKey),
      tracker(new RequestTracker(setup.ownId, setup.serviceId, setup.family, *this, component, SharedClock())) {}

Result StatelessConnection::Initialize(const PSWideString& iniPath, const PSWideString& section) {
    if (!worker.Start(*this)) return Failure;
    server.Read(iniPath, section);
    provider = Ref(new CryptProvider);
    const bool isOpen = provider && provider->Open();
    const Ref key = isOpen ? CryptKey::Create(KeyKind::Public, provider) : Ref<CryptKey>();
    // Without the server's key its answers would make no sense; nothing is sent with another.
    if (!key || !key->Import(serverKey.Bytes())) {
        OrvelleLog::Report({1, DefaultChannel}, "%s: The server's public key cannot be used", name);
        // Initialize still returns Ok; with no provider SendPost gets no key and answers Failure,
        // so nothing goes out.
        provider = {};
    } else {
        provider->SetWrappingKey(key);
    }
    RegisterRecipient(tracker);
    return Ok;
}

// --- connecting ---

Result StatelessConnection::Connect(const PSString& host, uint32_t port, const Ref<OEAuthenticator>& newAuthenticator) {
    if (state == State::Connected) return AlreadyConnected;
    state = State::Connecting;
    isLost = false;
    authenticator = newAuthenticator;
    // An expiry of 0 makes ReadSession treat the next grant as a first one, with the full margin.
    session = {};
    server.Replace(host, port);
    url = PSWideString::Format(u"http://%ls:%d/stateless", server.host, server.port);
    // Connect may be called again while an attempt still waits. The older post loses its entry
    // here, so OnData and OnError ignore its result.
    std::erase_if(posts, [](const auto& each) { return each.second.purpose == Purpose::Connect; });
    const Result result = SendPost(Purpose::Connect, {});
    return Failed(result) ? result : Started;
}

void StatelessConnection::FinishConnect(Result result) {
    verdicts++;
    state = Failed(result) ? State::Closed : State::Connected;
    isLost = false;
    if (Failed(result)) {
        session = {};
        authenticator = {};
    }
    owner.OnConnected(result);
}

// Answers the requests that wait for answers, which nobody will give now.
std::vector<uint32_t> StatelessConnection::DropPosts() {
    // lastPost is not set back, so a late result for a dropped post cannot match the id of a newer
    // one.
    posts.clear();
    waiting.clear();
    isRenewing = false;
    worker.DropPending();
    return tracker->Pending();
}

Result StatelessConnection::Disconnect() {
    // Listed before the owner is told: requests that it makes in OnDisconnected are not in the
    // list and outlast the Drop.
    const std::vector<uint32_t> requests = DropPosts();
    authenticator = {};
    session = {};
    state = State::Closed;
    owner.OnDisconnected();
    tracker->Drop(requests);
    return Ok;
}

void StatelessConnection::DropPendingWork() {
    tracker->Drop(DropPosts());
}

void StatelessConnection::Close() {
    state = State::Closed;
    DropPendingWork();
}

// --- out ---

Result StatelessConnection::SendPost(Purpose purpose, const SmartBuffer& payload) {
    const Ref key = provider ? CryptKey::Create(KeyKind::TripleDes, provider) : Ref<CryptKey>();
    bool hasCredentials = static_cast<bool>(authenticator);
    SmartBuffer content = payload;
    OrvelleArchive inner;
    inner.OpenWriter();
    inner.Fields(hasCredentials);
    if (authenticator) authenticator->Serialize(inner);
    inner.Fields(content);
    SmartBuffer block = inner.Finish();
    // Generate has to come before Encrypt, which works in place on block. The same key stays in
    // posts, because OnData deciphers the answer with it.
    if (inner.HasFailed() || !key || !key->Generate() || !key->Encrypt(block)) return Failure;

    OrvelleArchive outer;
    outer.OpenWriter();
    outer.Fields(*key, block);
    const SmartBuffer body = outer.Finish();
    if (outer.HasFailed()) return Failure;
    // A message may be long, and the line slow: whoever asked for it knows how long to wait.
    constexpr uint32_t LoginPatience = 30'000, AsLongAsItComes = 0;
    const uint32_t patience = purpose == Purpose::Message ? AsLongAsItComes : LoginPatience;
    const Result result = worker.QueuePost(url, body, ++lastPost, patience);
    if (!Failed(result)) posts[lastPost] = {purpose, key};
    return result;
}

Result StatelessConnection::SendType5(const Ref<NetMessage>& message, const MessageEnvelope& envelope) {
    const auto instance = static_cast<uint16_t>(envelope.target.low);
    const bool isServer = instance == AnyServer || instance == CurrentServer;
    if (envelope.target.Kind() != TargetId::Remote || !isServer) return Failure;
    if (state != State::Connected) return NotConnected;

    SmartBuffer payload;
    if (!message->GetPayload(payload, true)) return Failure;
    uint32_t type = message->type;
    uint64_t peer = envelope.peer.Word();
    OrvelleArchive archive;
    archive.OpenWriter();
    archive.Fields(type, peer, payload);
    const SmartBuffer block = archive.Finish();
    if (archive.HasFailed()) return Failure;
    // Messages wait for the renewal, so that they go out with any credentials it brings. Ok means
    // only that the block was taken: EndRenewal sends it, or DropPosts discards it.
    if (isRenewing) {
        waiting.push_back(block);
        return Ok;
    }
    return Failed(SendPost(Purpose::Message, block)) ? Failure : Ok;
}

// --- in ---

void StatelessConnection::OnData(const SmartBuffer& data, uint32_t id, Result result) {
    const auto found = posts.find(id);
    if (found == posts.end()) return;  // nobody waits for it any more
    // Copied and taken out first, since what follows may call the owner, who may disconnect and so
    // clear posts.
    const Post post = found->second;
    posts.erase(found);
    SmartBuffer body = data;
    Answer answer;
    OrvelleArchive archive;
    const bool isDeciphered = post.key->Decrypt(body);
    archive.OpenReader(body);
    archive.Fields(answer.session, answer.message);
    archive.Finish();
    // ReadSession comes last, so bytes that were not deciphered or read cannot replace the
    // session.
    if (!isDeciphered || archive.HasFailed() || !ReadSession(answer.session))
        return Fail("The server's answer cannot be read", result);
    isLost = false;
    // After ReadSession, because SendPost puts the current authenticator into the post of each
    // waiting message.
    if (post.purpose == Purpose::Renewal) EndRenewal();

    // The server's verdict on a log-in may come with the answer; without one we are in.
    const uint32_t before = verdicts;
    const Result read = answer.message.Size() > 0 ? ReadMessage(answer.message) : Ok;
    if (post.purpose == Purpose::Connect) {
        // If ReadMessage has led to FinishConnect, verdicts has gone from, say, 0 to 1; a second
        // call would report the outcome twice.
        if (verdicts == before) FinishConnect(result);
    } else if (Failed(read)) {
        Fail("The server's message cannot be read", read);
    }
}

void StatelessConnection::OnError(Result result, uint32_t id) {
    if (posts.erase(id) > 0) Fail("The server cannot be reached", result);
}

bool StatelessConnection::ReadSession(const SmartBuffer& block) {
    // The first session is renewed as soon as it has less than two minutes; later ones not before half their time, so
    // that a server which grants little is not asked without end.
    constexpr int64_t Margin = 120;
    if (block.Size() == 0) return true;
    int32_t seconds = 0;
    bool hasCredentials = false;
    const Ref credentials(new OEAuthenticator(provider));
    OrvelleArchive archive;
    archive.OpenReader(block);
    archive.Fields(seconds, hasCredentials);
    if (hasCredentials) credentials->Serialize(archive);
    archive.Finish();
    if (archive.HasFailed()) return false;
    const int64_t now = platform::CalendarSeconds();
    // A first grant of 3600 at 1000 gives expiry 4600 and renewal 4480. A later grant of 100 has a
    // margin of 50 and is renewed after half its time; a first grant of 60 is due at once.
    const int64_t margin = session.expiry != 0 ? std::min<int64_t>(Margin, seconds / 2) : Margin;
    session = {.expiry = now + seconds, .renewal = now + seconds - margin};
    if (hasCredentials) authenticator = credentials;
    return true;
}

Result StatelessConnection::ReadMessage(const SmartBuffer& block) {
    uint32_t type = 0;
    uint64_t target = 0;
    SmartBuffer payload;
    OrvelleArchive archive;
    archive.OpenReader(block);
    archive.Fields(type, target, payload);
    archive.Finish();
    const Ref message = archive.HasFailed() ? Ref<NetMessage>() : NetMessage::Create(type, payload);
    if (!message) return Failure;
    message->SetHighPriority(false);
    MessageEnvelope envelope;
    envelope.target = TargetId::Of(target);
    envelope.sender = AnyServer;
    envelope.isImmediate = true;
    HandleMessage(this, message, envelope);
    return Ok;
}

Result StatelessConnection::SendDirect(const Ref<NetMessage>& message, const MessageEnvelope& envelope) {
    if (message->type != ConnectResultMessage::Type || state != State::Connecting)
        return MessageSystem::SendDirect(message, envelope);
    const Result result = static_cast<const ConnectResultMessage&>(*message).result;
    if (Failed(result)) OrvelleLog::Report({1, DefaultChannel}, "%s: The log-in failed: 0x%08x", name, result);
    FinishConnect(result);
    return Ok;
}

// --- the session ---

// Once for a connection: what else is on its way is not waited for.
void StatelessConnection::Fail(const char* why, Result result) {
    if (state == State::Closed || isLost) return;
    OrvelleLog::Report({1, DefaultChannel}, "%s: %s: %ls, 0x%08x", name, why, url, result);
    if (state == State::Connecting) return FinishConnect(NoAnswer);
    const std::vector<uint32_t> requests = DropPosts();
    // Set before the owner is called, so failures inside that call stay silent. The state remains
    // Connected: a readable answer to a later post clears isLost, while a new Connect needs a
    // Disconnect first.
    isLost = true;
    owner.OnConnectionLost();
    tracker->Drop(requests);
}

void StatelessConnection::EndRenewal() {
    isRenewing = false;
    // The list is moved out before the loop, because Fail clears waiting through DropPosts and
    // would take the elements away from under it. After a failed send the others are still tried.
    for (const SmartBuffer& each : std::exchange(waiting, {}))
        if (Failed(SendPost(Purpose::Message, each))) Fail("A message cannot be sent", Failure);
}

Result StatelessConnection::Update() {
    PublishGlobalTime();
    const int64_t now = platform::CalendarSeconds();  // before the look for what has come
    worker.Pump();
    // After the worker's Pump, so that a grant which has just come is judged instead of the one it
    // replaces.
    KeepSession(now);
    Pump();
    return Ok;
}

void StatelessConnection::KeepSession(int64_t now) {
    if (session.expiry == 0) return;
    // With a renewal time of 4480 the post goes out from 4481 on. If it cannot be queued,
    // isRenewing stays false and the next Update tries again.
    if (state == State::Connected && !isRenewing && !isLost && now > session.renewal)
        isRenewing = !Failed(SendPost(Purpose::Renewal, {}));
    if (now < session.expiry) return;
    // Cleared before Fail, so the next Update returns early and does not report the end again.
    session = {};
    Fail("The session has ended", NoAnswer);
}

}  // namespace online
