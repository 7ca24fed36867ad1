/*
 * Logs the player in at the presence service, brings him back after a broken connection, and
 * carries the scripts' requests out and the answers to PresenceReplies. Begin starts a log-in;
 * after that Update, run once a frame, lets the client deliver its events, and OnLine, Renew and
 * TellLoss move things on from there. A request leaves a callback with the client, which is run
 * when the answer arrives in a later dispatch. The log-in state, the awaited proof and the untold
 * loss are shared by all these steps, so their order inside Update and OnLine matters.
 */
#include "client/outside/presence/PresenceService.h"

#include "client/events/GameEventRegistry.h"
#include "client/outside/TalkClientLoader.h"
#include "client/services/CrashReporter.h"
#include "core/PackedBytes.h"
#include "platform/Clock.h"

namespace {

// The first runs from Begin, the second from a try that failed, the third from the last loss the
// game was told of.
constexpr uint32_t LongestLogIn = 30'000, PauseBetweenTries = 60'000, PauseBetweenLosses = 60'000;  // milliseconds

// The signed difference keeps this right when the tick counter wraps: for a moment 0x10 set just
// after the wrap, a clock at 0xFFFFFFF0 gives -32, not over yet. It holds only while the two lie
// less than 2^31 ms apart, about 24 days.
bool IsOver(uint32_t ticks) {
    return static_cast<int32_t>(platform::Ticks() - ticks) >= 0;
}

// The callback is moved into the sink, since the caller has long returned when the answer comes.
template <class Tell>
RefHandle<VaskRequestSink> WhenDone(Tell tell) {
    return MakeRef<VaskReplySink<Tell>>(std::move(tell));
}

// For answers that concern nobody.
void Heed(uint32_t, const VaskEvent&) {}

// The same for the chat library. It turns the result into an error number, so that SendToRoom can
// use one callback for both roads.
template <class Tell>
class RoomRequest final : public TalkRequest {
public:
    explicit RoomRequest(Tell whatToDo) : tell(std::move(whatToDo)) {}
    void OnDone(online::Result result) override { tell(vask_result::ErrorNumberOf(result)); }

private:
    const Tell tell;
};

// A note that cannot be unpacked gives an empty one, so nothing half read gets out. The speaker's
// name was written by the sender, and therefore goes through ForeignText.
SpeakerNote ReadNote(std::span<const uint8_t> bytes) {
    SpeakerNote note;
    PackCursor cursor = PackCursor::ToUnPack(bytes);
    if (!note.Serialize(cursor)) return {};
    note.speaker = ForeignText(note.speaker.Text());
    return note;
}

std::vector<uint8_t> WriteNote(const SpeakerNote& note) {
    SpeakerNote copy = note;
    return PackToBytes(copy);
}

// "online, in the game"; empty for somebody who is not there.
PString PresenceText(uint32_t presence) {
    constexpr std::pair<uint32_t, const char*> Names[] = {
        {BraskenUserStatus::LoggedIn, "Logged In"},
        {BraskenUserStatus::AwayFromKeyboard, "Away From Keyboard"},
        {BraskenUserStatus::DoNotDisturb, "Do Not Disturb"},
        {BraskenUserStatus::InGame, "In Game"},
        {BraskenUserStatus::InChat, "In Chat"},
    };
    // Several flags are joined: LoggedIn with InGame gives "Logged In, In Game". Zero gives
    // "Logged Out", and flags that are not in the table add nothing.
    PString text = presence == 0 ? "Logged Out" : "";
    for (const auto& [flag, name] : Names) {
        if (!(presence & flag)) continue;
        if (!text.IsEmpty()) text.Append(", ");
        text.Append(name);
    }
    return text;
}

}  // namespace

PresenceService::~PresenceService() {
    // Renew sets the proof before the flag, so an awaited proof is never null here. The client is
    // a member and still whole at this point.
    if (isProofAwaited) client.CancelAuthentication(*proof);
}

// --- logging in ------------------------------------------------------------------------------------------------------

bool PresenceService::Load(const PString& library, const PString& ticket) {
    // May be called again: the library is loaded and the listener added once, but a ticket is
    // handed over each time. The result speaks of the library alone, not of whether the ticket was
    // taken.
    if (!isLoaded) {
        isLoaded = client.LoadLibrary(library);
        if (isLoaded) client.AddListener(*this);
    }
    if (isLoaded && !ticket.IsEmpty()) client.SetTicket(ticket);
    return isLoaded;
}

bool PresenceService::Connect() {
    // Cleared first, so that Update does not ask again in the next frame. Only a failed try with a
    // loaded library sets it anew; without the library there is nothing to repeat.
    nextTry.reset();
    if (isLoaded && client.Connect(host, port, product)) return true;
    if (isLoaded) nextTry = platform::Ticks() + PauseBetweenTries;
    return false;
}

void PresenceService::Begin(const wpstring& toHost, uint16_t toPort, uint16_t productNumber, bool withTicket) {
    host = toHost;
    port = toPort;
    product = productNumber;
    usesTicket = withTicket;
    deadline = platform::Ticks() + LongestLogIn;
    if (client.IsConnected()) {
        // On a standing connection a log-in without a ticket is done at once. With one, only the
        // proof has to be shown, and Refused here means that it could not even be sent.
        state = !usesTicket ? LogIn::Done : Renew() ? LogIn::UnderWay : LogIn::Refused;
    } else {
        state = Connect() ? LogIn::UnderWay : LogIn::Unreachable;
    }
}

void PresenceService::OnLine(Line line) {
    // Kept from before the switch, because the state may change below while the later questions
    // still mean the log-in as it was when the event came.
    const bool isAwaited = state == LogIn::UnderWay;
    switch (line) {
        case Line::Connected:
            GameEventRegistry::Tell(game_event::PresenceConnected);
            [[fallthrough]];  // perhaps when nobody waits any more
        case Line::ConnectedAgain:
            nextTry.reset();
            // With a ticket the state stays UnderWay after Renew, and Update ends it when the
            // proof is answered. Without one the connection itself is the log-in.
            if (isAwaited && !(usesTicket && Renew())) state = usesTicket ? LogIn::Refused : LogIn::Done;
            if (isAwaited || !usesTicket) {
                isLossUntold = false;
            } else if (isLossUntold) {
                (void)Renew();
            } else {
                // The game has heard of the loss, so it is asked to begin the renewal. In the
                // branch above it has not, and the proof is shown again without a word.
                GameEventRegistry::Tell(game_event::ReAuthenticationWanted);
            }
            return;
        case Line::NotConnected:
            if (isAwaited) {
                CrashReporter::DebugPrint("Presence: the service cannot be reached, and is asked again later");
                state = LogIn::Unreachable;
            }
            nextTry = platform::Ticks() + PauseBetweenTries;
            return;
        // No answer is awaited over a connection that is gone. Were the flag left standing,
        // TellLoss would stay silent.
        case Line::Lost: isProofAwaited = false; [[fallthrough]];
        default: isLossUntold = true; TellLoss();
    }
}

// A service may come and go several times a second. Whoever does not hear of a loss does not hear of the return.
void PresenceService::TellLoss() {
    // Reset once it has passed, because after 2^31 ms IsOver would take the old moment for one to
    // come.
    if (quietUntil && IsOver(*quietUntil)) quietUntil.reset();
    // A loss waits while a proof is under way, since a good answer wipes it out in Update. Say a
    // loss is told at 0 and another comes at 5,000: if the player is logged in again at 8,000, the
    // second is never told; if he is still away, it is told at 60,000.
    if (!isLossUntold || isProofAwaited || quietUntil) return;
    isLossUntold = false;
    quietUntil = platform::Ticks() + PauseBetweenLosses;
    GameEventRegistry::Tell(game_event::PresenceLost);
}

bool PresenceService::Renew() {
    std::vector<uint8_t> ticket = client.GetTicket();
    if (ticket.empty()) return false;
    // The sink keeps the ticket's bytes, as the request points into them and GetTicket hands them
    // out later. The new proof replaces the old one, so GetTicket is empty until the service has
    // answered.
    proof = MakeRef<VaskAuthSink>(std::move(ticket));
    isProofAwaited = client.Authenticate(proof);
    return isProofAwaited;
}

std::span<const uint8_t> PresenceService::GetTicket() const {
    // Only a ticket the service has accepted is given out. The bytes belong to the proof, so the
    // view should not be kept past the next Renew.
    return proof && proof->IsDone() && !online::Failed(proof->GetResult()) ? proof->GetTicket()
                                                                           : std::span<const uint8_t>();
}

void PresenceService::Update() {
    // Time spent in the dispatch itself thus does not count against the log-in, and an answer
    // found there still wins over the deadline.
    const bool isLate = IsOver(deadline);  // asked before the look for what has come
    if (isLoaded) client.DispatchEvents();
    if (nextTry && IsOver(*nextTry)) (void)Connect();
    // Asked every frame, because the quiet time may run out without any new event.
    TellLoss();
    const bool hasProof = isProofAwaited && proof->IsDone();
    if (state == LogIn::UnderWay && isLate && !hasProof) {
        CrashReporter::DebugPrint("Presence: the service does not answer the log-in");
        state = LogIn::Unreachable;
    }
    if (!hasProof) return;
    // Each proof is dealt with once. One that comes after the deadline leaves the state at
    // Unreachable, but the game still hears of it below.
    isProofAwaited = false;
    const online::Result result = proof->GetResult();
    const bool isWelcome = !online::Failed(result);
    CrashReporter::DebugPrint(isWelcome ? "Presence: the player is logged in" : "Presence: the log-in failed, %s",
                              proof->ErrorText());
    if (state == LogIn::UnderWay)
        state = isWelcome ? LogIn::Done : result == vask_result::Banned ? LogIn::Banned : LogIn::Refused;
    // The game never heard of this loss and will not set the location again, so it is done here
    // from the values SetLocation kept.
    if (isWelcome && std::exchange(isLossUntold, false)) (void)SetLocation(locationNumber, location);
    GameEventRegistry::Tell(game_event::ReAuthenticationDone, isWelcome);
}

// --- what scripts ask ------------------------------------------------------------------------------------------------

uint32_t PresenceService::SendToUser(const wpstring& user, const wpstring& text, const SpeakerNote& note) {
    // Zero tells the script that nothing was sent, and no reply follows. Otherwise the callback
    // holds copies of both texts for the reply.
    if (user.IsEmpty() || text.IsEmpty()) return false;
    return client.SendToUserEx(user, text, WriteNote(note), WhenDone([=, this](uint32_t error, const VaskEvent&) {
                                   replies.SentToUser(user, text, error);
                               }));
}

uint32_t PresenceService::SendToRoom(uint32_t room, const wpstring& text, const SpeakerNote& note) {
    if (room == 0 || text.IsEmpty()) return false;
    const std::vector<uint8_t> bytes = WriteNote(note);
    const auto tell = [=, this](uint32_t error) { replies.SentToRoom(room, text, error); };
    ITalkClient* const talk = TalkClientLoader::GetClient();
    if (!talk) {
        return client.SendToRoomEx(room, text, bytes,
                                   WhenDone([tell](uint32_t error, const VaskEvent&) { tell(error); }));
    }
    RefHandle<TalkRequest> request = MakeRef<RoomRequest<decltype(tell)>>(tell);
    // The chat library gets the request as a bare number, while the handle here still owns it.
    // After a failure the handle frees it; after a success Detach gives that ownership up.
    const auto lent = reinterpret_cast<uintptr_t>(request.Get());
    const online::Result result = talk->SendRequestEx(static_cast<int32_t>(room), text.Text(), lent, 0,
                                                      static_cast<uint32_t>(bytes.size()), bytes.data());
    if (online::Failed(result)) return false;
    request.Detach();  // comes back with the answer
    return true;
}

uint32_t PresenceService::SetFlags(uint32_t flags) {
    return client.SetFlags(flags, WhenDone(Heed));
}
// Without a text it tells how he is, and he stays where he was.
uint32_t PresenceService::SetLocation(uint32_t number, const wpstring& text) {
    // Kept whether or not the request can be sent, for Update to repeat. After (1, "Inn") and then
    // (2, "") it would repeat 2 with "Inn".
    locationNumber = number;
    if (!text.IsEmpty()) location = text;
    return client.SetLocation(number, text, WhenDone(Heed));
}
uint32_t PresenceService::AddFriend(const wpstring& name) {
    return client.FriendAdd(
        name, WhenDone([=, this](uint32_t error, const VaskEvent&) { replies.FriendAdded(error, name); }));
}
uint32_t PresenceService::RemoveFriend(const wpstring& name) {
    return client.FriendDelete(
        name, WhenDone([=, this](uint32_t error, const VaskEvent&) { replies.FriendRemoved(error, name); }));
}
uint32_t PresenceService::AddIgnored(const wpstring& name) {
    return client.IgnoredAdd(
        name, WhenDone([=, this](uint32_t error, const VaskEvent&) { replies.IgnoredAdded(error, name); }));
}
uint32_t PresenceService::RemoveIgnored(const wpstring& name) {
    return client.IgnoredDelete(
        name, WhenDone([=, this](uint32_t error, const VaskEvent&) { replies.IgnoredRemoved(error, name); }));
}
uint32_t PresenceService::ListFriends(uint32_t tag) {
    return client.GetFriendsList(WhenDone([=, this](uint32_t error, const VaskEvent& event) {
        // The list is read out of the event while the callback runs, as the event belongs to the
        // library. The tag goes back unchanged, to match the answer to its question.
        replies.FriendsListed(error, tag, client.FriendsOf(event.a, event.b));
    }));
}
uint32_t PresenceService::ListIgnored(uint32_t tag) {
    return client.GetIgnoredList(WhenDone([=, this](uint32_t error, const VaskEvent& event) {
        replies.IgnoredListed(error, tag, client.NamesOf(event.a, event.b));
    }));
}
uint32_t PresenceService::CallForHelp(uint32_t number, const wpstring& user, const wpstring& text) {
    return client.CallCreate(number, user, text, WhenDone([=, this](uint32_t error, const VaskEvent& event) {
                                 replies.HelpCalled(error, number, user, text, static_cast<uint32_t>(event.a),
                                                    static_cast<uint32_t>(event.b));
                             }));
}

// --- what it tells ---------------------------------------------------------------------------------------------------

// The service may tell of anybody, as often as it likes.
void PresenceService::Log(const BraskenUserStatus& status) {
    constexpr size_t LongestName = 32;
    constexpr uint32_t MostInSecond = 10, Second = 1000;
    const uint32_t second = platform::Ticks() / Second;
    // A new second starts the count again. If 25 friends change within one second, 10 lines are
    // written and 15 dropped; the replies still get all of them, as only the log is limited.
    if (std::exchange(logSecond, second) != second) loggedFriends = 0;
    if (++loggedFriends > MostInSecond) return;
    CrashReporter::DebugPrint("Presence: %s is %s", wpstring(status.name.AsView().substr(0, LongestName)).ToNarrow(),
                              PresenceText(status.presence));
}

void PresenceService::OnFriends(const std::vector<BraskenUserStatus>& friends) {
    for (const BraskenUserStatus& each : friends)
        Log(each);
    replies.FriendsChanged(friends);
}

void PresenceService::OnFriend(const BraskenUserStatus& status) {
    Log(status);
    replies.FriendChanged(status);
}

void PresenceService::OnRoomText(uint32_t room, const wpstring& user, const wpstring& text,
                                 std::span<const uint8_t> note) {
    replies.RoomSpoke(room, user, text, ReadNote(note));
}

void PresenceService::OnPrivateText(const wpstring& user, const wpstring& text, std::span<const uint8_t> note) {
    replies.UserSpoke(user, text, ReadNote(note));
}

void PresenceService::OnRoomMessage(int32_t room, const wpstring& speaker, const wpstring& text,
                                    std::span<const uint8_t> note) {
    // Texts from the chat library join the presence service's road here, so replies need not know
    // which of the two carried them.
    OnRoomText(static_cast<uint32_t>(room), ForeignText(speaker.Text()), ForeignText(text.Text()), note);
}
