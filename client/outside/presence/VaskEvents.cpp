// What the presence service's library tells: how requests ended, and what happened unasked. Bits 8 to 11 of an event's
// id tell which of the two it is, those above the part of the service that it comes from.

#include <algorithm>

#include "client/outside/presence/VaskClient.h"
#include "client/services/CrashReporter.h"

namespace {

using vask_result::Internal;

// For example, 0x4201 & 0xF00 is 0x200, the end of a request, while 0x430D gives 0x300, something
// unasked. OnEvent refuses every other class with Internal.
constexpr uint32_t ClassMask = 0xF00, Result = 0x200, Notice = 0x300;
// Keeps bits 12 to 19, so 0x520A becomes 0x5000 and 0x10200 becomes 0x10000. OnNotice chooses its
// handler by what is left.
constexpr uint32_t AreaMask = 0xFF000, Connection = 0x1000, Account = 0x2000, Friends = 0x4000, Rooms = 0x5000,
                   Personas = 0x8000, Tickets = 0xF000;
// The one result that, when it succeeds, does not end its request: OnResult lends the sink again,
// and VaskAuthSink::OnDone stores the bytes without being done.
constexpr uint32_t TicketBrought = 0xF203;

// How each kind of request is called in the log. What is not here was never asked for.
struct RequestName {
    uint32_t id;
    const char* name;
};
constexpr RequestName RequestNames[] = {
    {0x2200, "Getting account event"},
    {0x3200, "GetNews"},
    {0x4200, "GetFriendsList"},
    {0x4201, "FriendAdd"},
    {0x4202, "FriendDelete"},
    {0x4203, "GetIgnoredList"},
    {0x4204, "IgnoreAdd"},
    {0x4205, "IgnoredDelete"},
    {0x4208, "Flags"},
    {0x4209, "WhereIs"},
    {0x420A, "SetLocation"},
    {0x420B, "AcceptAddFriend"},
    {0x5200, "GetListOfRooms"},
    {0x5201, "JoinRoom"},
    {0x5202, "LeaveRoom"},
    {0x5203, "LeaveAllRooms"},
    {0x5204, "GetUsersInRoom"},
    {0x5205, "SendToRoomResult"},
    {0x5206, "SendToUser(Ex)"},
    {0x5207, "GetSquelchList"},
    {0x5208, "SquelchAdd"},
    {0x5209, "SquelchDelete"},
    {0x520A, "CreateRoom"},
    {0x520B, "GetRoomOwner"},
    {0x520C, "AssignOwnership"},
    {0x520D, "SetRoomMode"},
    {0x520E, "SetRoomTopic"},
    {0x520F, "InviteUser"},
    {0x5210, "KickOutUser"},
    {0x5211, "room request"},
    {0x5212, "CreatePersistentChatChannel"},
    {0x5213, "DeletePersistentChatChannel"},
    {0x521C, "SendToRoomResult"},
    {0x521D, "SendToUser(Ex)"},
    {0x7202, "GetViewList"},
    {0x7203, "GetHeaderRow"},
    {0x7204, "GetPage"},
    {0x7205, "GetRowPage"},
    {0x8200, "EnterPersona"},
    {0x8201, "LeavePersona"},
    {0x8202, "CreatePersona"},
    {0x8203, "DeletePersona"},
    {0x8204, "GetPersonaList"},
    {0xF200, "Authenticate"},
    {0xF201, "Authenticate"},
    {0xF202, "Cancel"},
    {TicketBrought, "GetTicket"},
    {0x10200, "CallCreate"},
    {0x10201, "CallGetStatus"},
};

// A list that the service tells. Of more people than anybody knows, the first ones count.
template <class Entry>
std::span<const Entry> ListAt(uintptr_t count, uintptr_t place) {
    constexpr uintptr_t Most = 1000;
    const auto* const first = reinterpret_cast<const Entry*>(place);
    // A null place gives an empty list whatever the count says, so callers can loop without
    // asking. The span only borrows the memory that the event points to.
    return {first, first ? std::min(count, Most) : 0};
}

wpstring TextAt(uintptr_t place) {
    return ForeignText(reinterpret_cast<const char16_t*>(place));
}

// Either the block or its bytes may be null, and both cases give an empty span. Nothing is copied
// here, so whoever keeps the bytes has to copy them, as VaskAuthSink::OnDone does.
std::span<const uint8_t> BytesAt(uintptr_t place) {
    const auto* const block = reinterpret_cast<const VaskBlock*>(place);
    return block && block->bytes ? std::span(block->bytes, block->size) : std::span<const uint8_t>();
}

}  // namespace

wpstring ForeignText(const char16_t* text) {
    // Counted in char16_t units. It also limits how far a text without a terminating zero is read.
    constexpr size_t Longest = 4096;
    std::u16string line;
    // Null gives an empty text. Each unit below the space, such as a line break or a tab, becomes
    // one space, so the length stays the same and the text stays on one line.
    for (; text && *text && line.size() < Longest; text++)
        line += *text < u' ' ? u' ' : *text;
    return wpstring(line);
}

void VaskAuthSink::OnDone(online::Result answer, const VaskEvent& event) {
    using namespace vask_result;
    // The ticket is only the first half of a successful authentication. isDone stays false here,
    // so whoever polls IsDone goes on waiting for the answer itself. A failed ticket event falls
    // through and ends the wait.
    if (event.id == TicketBrought && !online::Failed(answer)) {
        const std::span<const uint8_t> brought = BytesAt(event.a);
        ticket.assign(brought.begin(), brought.end());
        return;
    }
    // These two failures keep their own codes so that the caller can tell them apart. Any other,
    // 0xC1120010 for instance, becomes NotAuthenticated, and every kind of success becomes plain
    // Ok.
    const bool isKept = !online::Failed(answer) || answer == AlreadyTicketed || answer == Banned;
    result = online::Failed(answer) ? isKept ? answer : NotAuthenticated : online::Ok;
    // Set after the result, so that a finished sink has its final result.
    isDone = true;
}

wpstring VaskClient::NameAt(uintptr_t text) const {
    return StripDomain(TextAt(text));
}

// Copies everything out of the library's entries, so the list may outlive the event. The domain is
// stripped from the account name only; the character's name is taken as it comes.
std::vector<BraskenUserStatus> VaskClient::FriendsOf(uintptr_t count, uintptr_t entries) const {
    std::vector<BraskenUserStatus> list;
    for (const VaskFriend& each : ListAt<VaskFriend>(count, entries)) {
        BraskenUserStatus& status = list.emplace_back();
        status.name = NameAt(reinterpret_cast<uintptr_t>(each.name));
        status.characterName = TextAt(reinterpret_cast<uintptr_t>(each.characterName));
        status.presence = each.presence;
    }
    return list;
}

std::vector<wpstring> VaskClient::NamesOf(uintptr_t count, uintptr_t names) const {
    std::vector<wpstring> list;
    for (const char16_t* const each : ListAt<const char16_t*>(count, names))
        list.push_back(NameAt(reinterpret_cast<uintptr_t>(each)));
    return list;
}

online::Result VaskClient::OnEvent(const VaskEvent& event) {
    if ((event.id & ClassMask) == Result) return OnResult(event);
    if ((event.id & ClassMask) != Notice) return Internal;
    // Without data only the id is passed on, so the handlers read zeros and null places instead of
    // whatever the event holds.
    return OnNotice(event.hasData ? event : VaskEvent{.id = event.id});
}

online::Result VaskClient::OnResult(const VaskEvent& event) {
    // Without data there is neither a result nor a sink to be read, so NotInited stands for the
    // result. It is logged under the request's name and handed back to the library.
    const auto result = event.hasData ? static_cast<online::Result>(event.second) : vask_result::NotInited;
    // Comes before the id is looked up, so a sink is taken back even when its event turns out to
    // be unknown.
    Sink sink = event.hasData ? TakeBack(event.first) : Sink();
    // A ticket comes ahead of the answer for which its sink waits.
    if (sink && event.id == TicketBrought && !online::Failed(result)) lent.push_back(sink);
    const auto known = std::ranges::find(RequestNames, event.id, &RequestName::id);
    // An id that is not in the table, 0x4206 for instance, ends here and OnDone is not called.
    if (known == std::end(RequestNames)) return Internal;
    const bool hasFailed = online::Failed(result);
    if (hasFailed) {
        CrashReporter::DebugPrint("Vask: failed %s, hr=0x%x == %s", known->name, result, vask_result::NameOf(result));
    }
    if (!event.hasData) return result;
    if (sink) sink->OnDone(result, hasFailed ? VaskEvent{.id = event.id} : event);
    return online::Ok;
}

online::Result VaskClient::OnNotice(const VaskEvent& event) {
    // 0x430D & AreaMask is 0x4000, so it goes to OnFriendNotice. An area without a case, such as
    // 0x10000, is answered with Internal.
    switch (event.id & AreaMask) {
        case Connection: return OnConnectionChange(event);
        case Friends: return OnFriendNotice(event);
        case Rooms: return OnRoomNotice(event);
        // Nothing of the game depends on these.
        case Account: return event.id == 0x2301 ? online::Ok : Internal;
        case Personas: return event.id == 0x8300 || event.id == 0x8301 ? online::Ok : Internal;
        default: return Internal;
    }
}

online::Result VaskClient::OnConnectionChange(const VaskEvent& event) {
    using enum VaskListener::Line;
    VaskListener::Line state = Other;
    if (event.id == 0x1300) {
        CrashReporter::DebugPrint("Vask: *** Connected to client-side interface.");
        // wasConnected is read before the next line sets it, so the first connection is Connected
        // and later ones are ConnectedAgain.
        state = wasConnected ? ConnectedAgain : Connected;
        isConnected = wasConnected = true;
    } else if (event.id == 0x1301) {
        CrashReporter::DebugPrint("Vask: *** Disconnected from client-side interface.");
        state = Lost;
        isConnected = false;
    } else if (event.id == 0x1302) {
        state = NotConnected;
        isConnected = false;
    }
    // isConnected is already up to date here, so a listener that asks IsConnected gets an answer
    // that fits the state it is told.
    ForEachListener([&](VaskListener& each) { each.OnLine(state); });
    // Only a connection that once stood is made again: a first attempt that ends in NotConnected
    // is left to the listeners. Other events of this area change nothing and must not start a
    // second attempt.
    if (isConnected || !wasConnected || state == Other) return online::Ok;
    const online::Result result = client->Connect(host.Text(), port);
    // How the attempt ends comes later as an event of its own, which leads back into this method.
    if (result == IVaskClient::Started) return online::Ok;
    CrashReporter::DebugPrint("Vask: failed Connect, hr=0x%x == %s", result, vask_result::NameOf(result));
    // After Lost the listeners still have to hear that the new attempt failed at once. After
    // NotConnected they were told the same just above, so it is not repeated.
    if (state != NotConnected) ForEachListener([](VaskListener& each) { each.OnLine(NotConnected); });
    return online::Ok;
}

online::Result VaskClient::OnFriendNotice(const VaskEvent& event) {
    if (event.id == 0x430C) {
        // An empty list is not passed on, so OnFriends is never called from here with nothing in
        // it.
        if (event.first == 0) return online::Ok;
        const std::vector<BraskenUserStatus> list = FriendsOf(event.first, event.second);
        ForEachListener([&](VaskListener& each) { each.OnFriends(list); });
    } else if (event.id == 0x430D) {
        // This notice brings a name and a presence but no character name, so that field keeps its
        // default.
        BraskenUserStatus status;
        status.name = NameAt(event.first);
        status.presence = static_cast<uint32_t>(event.second);
        ForEachListener([&](VaskListener& each) { each.OnFriend(status); });
    } else {
        return Internal;
    }
    return online::Ok;
}

online::Result VaskClient::OnRoomNotice(const VaskEvent& event) {
    constexpr uint32_t FirstOfRooms = 0x5314, LastOfRooms = 0x531A, Said = 0x5316, Whispered = 0x5317;
    // Ids from 0x5314 to 0x531A are accepted, though only two of them reach the listeners: 0x5315
    // gives Ok and does nothing, 0x5313 gives Internal.
    if (event.id < FirstOfRooms || event.id > LastOfRooms) return Internal;
    const auto room = static_cast<uint32_t>(event.first);
    if (event.id == Said) {
        const wpstring name = NameAt(event.second), text = TextAt(event.b);
        ForEachListener([&](VaskListener& each) { each.OnRoomText(room, name, text, BytesAt(event.c)); });
    } else if (event.id == Whispered) {
        // A private text has no room, so its first value is the sender's name and the rest stands
        // elsewhere than in a room's text. The number computed above means nothing here.
        const wpstring name = NameAt(event.first), text = TextAt(event.a);
        ForEachListener([&](VaskListener& each) { each.OnPrivateText(name, text, BytesAt(event.b)); });
    }
    return online::Ok;
}
