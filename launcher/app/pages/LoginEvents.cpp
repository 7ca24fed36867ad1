// What the log-in service tells the launcher, and how the current page hears of it.

#include "launcher/app/pages/ZR2Launcher.h"
#include "online/component/Transport.h"
#include "platform/CodePage.h"

namespace launcher {

using namespace online;

namespace {

// A result maps to one text. Different results may share a text: 0x80041003 and 0x80041012 both
// end as ServerUnreachable.
struct LoginError {
    Result result;
    TextId text;
};
// Searched from the top by ReportLoginError. A result without a row here is still reported, as
// UnknownLoginError with its description put in.
constexpr LoginError LoginErrors[] = {
    {0x80041003, ServerUnreachable},  {0x80041006, NetworkMismatch},   {0x8004100E, WrongAccountText},
    {0x80041010, TryAgainLater},      {0x80041012, ServerUnreachable}, {0x80041014, TryAgainLater},
    {0x8004D003, NoSubscriptionText}, {0x8004D008, AccountSuspended},  {0x8004D009, ParentalControl},
    {0x8004D017, NoValidTicket},      {0x8004D022, DatabaseError},
};

// The end of a connection is told by itself, and whoever closes the launcher knows.
bool NeedsNoWord(Result result) {
    return result == Aborted || result == component_result::NotConnected;
}

}  // namespace

// Both sinks are bases of this one object, so the cast picks the right base pointer for the id
// asked for; a plain this would point at the wrong table of methods. IObject is answered with the
// result sink, so that id gets the same pointer each time. No reference is counted, as AddRef and
// Release are constant. For an unknown id, out stays untouched.
Result ZR2Launcher::QueryInterface(const InterfaceId& id, void** out) {
    constexpr InterfaceId Results{0xB20D6000, 0x9D31, 0x4264, {0xA2, 0x62, 0xED, 0x70, 0x8D, 0x1B, 0x96, 0x55}};
    constexpr InterfaceId EventSinks[] = {
        {0x9AB4A7F0, 0x637E, 0x4DB9, {0xB3, 0x4E, 0x12, 0x60, 0xA5, 0x93, 0x2A, 0x5B}},
        {0x751D1468, 0xB254, 0x4C35, {0xBC, 0x5E, 0x56, 0x7E, 0xB6, 0x23, 0xAE, 0x7A}}};
    if (id == IObject::Id || id == ISornClientAsyncResultSink::Id || id == Results) {
        *out = static_cast<ISornClientAsyncResultSink*>(this);
    } else if (id == EventSinks[0] || id == EventSinks[1]) {
        *out = static_cast<ISornClientEventSink*>(this);
    } else {
        return NoInterface;
    }
    return Ok;
}

void ZR2Launcher::ReportLoginError(Result result) {
    if (NeedsNoWord(result)) return;
    for (const LoginError& each : LoginErrors) {
        if (each.result == result) return ReportMessage(Severity::Failure, each.text);
    }
    ReportMessage(Severity::Failure, UnknownLoginError, DescribeResult(App().Module(), result));
}

// The page hears Go in both cases and tells them apart by the value, which is true only after
// success. SkipLogin is set before the event, so a page that reads it while handling Go finds it
// there. An error is reported here only when the page returns false, otherwise it would be told
// twice.
void ZR2Launcher::OnConnectResult(Result result) {
    if (!CurrentPhase()) return;
    LEvent event{LEvent::Navigation, navigation::Go};
    if (!Failed(result)) {
        agent.SetProperty(property::SkipLogin, LValue::OfBool(true));
        event.value = LValue::OfBool(true);
    }
    if (!CurrentPhase()->HandleEvent(event)) ReportLoginError(result);
}

// SkipLogin counts by being there, not by its value. Without it there was no log-in to lose and
// nothing is said. The page is looked up again after the message, because it may have changed in
// the meantime.
void ZR2Launcher::OnConnectionLost() {
    if (!agent.GetProperty(property::SkipLogin) || !CurrentPhase()) return;
    ReportMessage(Severity::Failure, LostConnection);
    if (CurrentPhase()) CurrentPhase()->HandleEvent({LEvent::Navigation, navigation::Quit});
}

void ZR2Launcher::OnWorldListResult(Result result, IWorldEnumerator* list, int32_t) {
    if (result != Ok || !list) return;
    // At most 10,000 worlds are taken: a list of 12,000 gets 10,000 slots. An empty list skips
    // Next but still goes on to TakeWorlds, so worlds shown before can be replaced by none.
    std::vector<IWorldItem*> items(std::min(list->GetCount(), 10'000u));
    uint32_t count = 0;
    if (!items.empty() && Failed(list->Next(static_cast<uint32_t>(items.size()), items.data(), &count))) return;
    std::vector<LWorldCandidate> worlds;
    // The count that Next gives back is held to the number of slots, so a larger one cannot lead
    // past the end of items.
    for (IWorldItem* const item : std::span(items).first(std::min<size_t>(count, items.size()))) {
        if (!item) continue;
        const int32_t marks = item->GetValue();
        worlds.push_back({.name = item->GetName(),
                          .isOpen = (marks & world_mark::Open) != 0,
                          .isSpecial = (marks & world_mark::Special) != 0});
        // Each item is released here, after its name and marks have been read; it must not be
        // touched afterwards.
        item->Release();
    }
    // TakeWorlds comes first so that the agent has the list even when no page is there. The page
    // is told only if it returns true.
    if (agent.TakeWorlds(std::move(worlds)) && CurrentPhase()) CurrentPhase()->OnWorldsChanged(agent);
}

void ZR2Launcher::OnServerInfoResult(Result result, const char16_t* host, const char* ticket,
                                     const char16_t* subscriptionName, int32_t request) {
    // Looks up the page for each event, since handling one event may change the page before the
    // next.
    const auto tell = [this](LEvent::Category category, uint32_t code, const LValue& value = {}) {
        if (CurrentPhase()) CurrentPhase()->HandleEvent({category, code, value});
    };
    if (result != Ok) {
        if (NeedsNoWord(result)) return;
        if (result == sorn_result::ServerOffline) {
            ReportMessage(Severity::Failure, request == LAgent::PatchServer ? NoPatchServer : GameServerOffline);
        } else {
            ReportLoginError(result);
        }
        return tell(LEvent::Navigation, navigation::Quit);
    }
    const LValue ticketText = LValue::OfText(platform::Widen(ticket));
    // The address, names and ticket go out before Go, so the page has everything when it is told
    // to proceed. Without a user name the answer is dropped.
    if (request == LAgent::PatchServer && agent.GetProperty(property::Username)) {
        tell(LEvent::PatchServer, server_event::Address, LValue::OfText(host));
        tell(LEvent::PatchServer, server_event::UserName, LValue::OfText(agent.GetText(property::Username)));
        tell(LEvent::PatchServer, server_event::Ticket, ticketText);
        tell(LEvent::PatchServer, server_event::SubscriptionName, LValue::OfText(subscriptionName));
        tell(LEvent::Navigation, navigation::Go);
    }
    // The three properties are those that StartGame demands. They are set before the event, so a
    // page may start the game as soon as it hears of the ticket.
    if (request == LAgent::GameServer && CurrentPhase()) {
        agent.SetProperty(property::Host, LValue::OfText(host));
        agent.SetProperty(property::Ticket, ticketText);
        agent.SetProperty(property::SubscriptionName, LValue::OfText(subscriptionName));
        tell(LEvent::GameServer, server_event::GameTicket, ticketText);
    }
}

}  // namespace launcher
