/*
 * Wraps the presence library: loads it, gathers its interfaces, and turns the game's calls into
 * requests on them. LoadLibrary comes first, then Connect; requests are refused until the
 * connection stands. Each request goes through Ask, which lends the library a sink and keeps it
 * alive in a shared list until TakeBack removes it. Events arrive only inside DispatchEvents, so
 * that has to be called regularly. Names are given the player's domain on their way out.
 */
#include "client/outside/presence/VaskClient.h"

#include <algorithm>

#include "client/services/CrashReporter.h"
#include "core/ids/Languages.h"
#include "online/InterfaceObject.h"

namespace {

constexpr online::InterfaceId Product{0x2280767D, 0x1689, 0x4D6B, {0x81, 0xDD, 0x3A, 0xD9, 0xE8, 0x0F, 0xB6, 0x55}};
constexpr const char16_t* Version = u"1.0";
constexpr const char16_t* Key = u"none";  // the service asks for a text here, and heeds none

// For arguments that the library allows to be missing: null stands for none.
const char16_t* TextOrNone(const wpstring& text) {
    return text.IsEmpty() ? nullptr : text.Text();
}

// False after a failure, which stands in the log then.
bool Succeeds(const char* request, online::Result result) {
    if (!online::Failed(result)) return true;
    CrashReporter::DebugPrint("Vask: failed %s, hr=0x%x == %s", request, result, vask_result::NameOf(result));
    return false;
}

}  // namespace

VaskClient::~VaskClient() {
    wasConnected = false;
    if (isConnected) Succeeds("Disconnect", client->Disconnect());
}

bool VaskClient::LoadLibrary(const PString& fileName) {
    // Without a name of its own the library is looked for under the usual one.
    const PString name = fileName.IsEmpty() ? PString("VaskDll.dll") : fileName;
    if (!library.Load(name.Text())) {
        CrashReporter::DebugPrint("Vask: there is no %s", name);
        return false;
    }
    CrashReporter::AddModule(name);

    // The usual way of COM: the exported function gives a factory, the factory the object, and the
    // object its other interfaces. Each pointer comes back through a void*, so the cast must name
    // the very interface whose id was asked for.
    const auto getClass = library.Find<VaskGetClassObject>("DllGetClassObject");
    void* found = nullptr;
    if (!getClass || !Succeeds("DllGetClassObject", getClass(IVaskFactory::ObjectClass, IVaskFactory::Id, &found)))
        return false;
    const online::Ref factory(static_cast<IVaskFactory*>(found));
    if (!Succeeds("CreateInstance", factory->CreateInstance(nullptr, IVaskClient::Id, &found))) return false;
    const online::Ref made(static_cast<IVaskClient*>(found));

    rooms = online::QueryFor<IVaskRooms>(made.Get());
    friends = online::QueryFor<IVaskFriends>(made.Get());
    tickets = online::QueryFor<IVaskTicket>(made.Get());
    calls = online::QueryFor<IVaskCalls>(made.Get());
    bool isWhole = rooms && friends && tickets && calls;
    for (const online::InterfaceId& id : VaskHeldInterfaces) {
        // After the first miss the others are not asked for, and found is not read.
        isWhole = isWhole && Succeeds("QueryInterface", made->QueryInterface(id, &found));
        if (isWhole) held.emplace_back(static_cast<online::IObject*>(found));
    }
    if (isWhole) {
        // Set last, and only when nothing is missing. While it is empty, Connect and
        // DispatchEvents do nothing with the library.
        client = made;
    } else {
        CrashReporter::DebugPrint("Vask: %s lacks something", name);
        // All or nothing: with these emptied, Ask and the ticket methods refuse, instead of
        // working with half a library.
        rooms = {}, friends = {}, tickets = {}, calls = {};
        held.clear();
    }
    return isWhole;
}

// --- the connection --------------------------------------------------------------------------------------------------

bool VaskClient::Connect(const wpstring& toHost, uint16_t toPort, uint16_t productNumber) {
    wasConnected = false;
    // Init is repeated for each connection and takes the language along, so SetLanguage has to
    // come before Connect to count here.
    if (!client || !Succeeds("Init", client->Init(Product, Version, locale, Key, productNumber))) return false;
    host = toHost;
    port = toPort;
    const online::Result result = client->Connect(host.Text(), port);
    // Only Started means that an event will follow. Any other result gives false, even a success;
    // Succeeds is called just to log a failure.
    return result == IVaskClient::Started || (Succeeds("Connect", result) && false);
}

void VaskClient::DispatchEvents() {
    // The library calls back into this object before the call returns, so listeners run inside it,
    // too.
    if (client) Succeeds("DispatchQueue", client->DispatchQueue(this));
}

// The service knows languages by the desktop's numbers.
void VaskClient::SetLanguage(uint32_t language) {
    constexpr uint32_t English = 0x409, French = 0x40C, German = 0x407, Korean = 0x412;
    // A language not named here becomes English, 0x409.
    locale = language == language::French   ? French
             : language == language::German ? German
             : language == language::Korean ? Korean
                                            : English;
}

void VaskClient::SetName(const wpstring& name) {
    // Only the first name that is not empty counts, as the domain is made from it: "Ann" gives
    // "@Ann".
    if (!account.IsEmpty() || name.IsEmpty()) return;
    account = name;
    domain = wpstring::Concat(u"@", name);
}

wpstring VaskClient::AddDomain(const wpstring& name) const {
    // With the domain "@Ann", "Bob" becomes "Bob@Ann", while "Bob@Cid" has a domain already and
    // stays.
    return name.Find(u"@") >= 0 ? name : wpstring::Concat(name, domain);
}

wpstring VaskClient::StripDomain(const wpstring& name) const {
    const int32_t sign = name.Find(u"@");
    // The way back: "Bob@Ann" becomes "Bob" for a player whose domain is "@Ann". A foreign domain
    // stays, so that "Bob@Cid" is not mistaken for him.
    if (sign < 0 || name.AsView().substr(static_cast<size_t>(sign)) != domain.AsView()) return name;
    return wpstring(name.AsView().substr(0, static_cast<size_t>(sign)));
}

// --- requests --------------------------------------------------------------------------------------------------------

template <class Interface, class... Arguments, class... Given>
bool VaskClient::Ask(const char* name, const online::Ref<Interface>& whom,
                     online::Result (Interface::*request)(Arguments...), Sink&& sink, const Given&... given) {
    if (!isConnected || !whom || !sink) return false;
    // Taken before the move, which leaves the handle empty. The library holds only this address,
    // so the list must own the sink for as long as the request lasts, and has it before the call
    // begins.
    VaskRequestSink* const borrowed = sink.Get();
    lent.push_back(std::move(sink));
    const online::Result result = ((*whom).*request)(given..., borrowed);
    // Started is compared first, so that Succeeds does not get to log it as a failure. Other
    // results that are no failure count as under way, too.
    const bool isUnderWay = result == IVaskClient::Started || Succeeds(name, result);
    // No event will bring this sink back, so it is dropped here.
    if (!isUnderWay) TakeBack(reinterpret_cast<uintptr_t>(borrowed));
    return isUnderWay;
}

VaskClient::Sink VaskClient::TakeBack(uintptr_t lentSink) {
    // The address is only compared, never followed. One that is not in the list gives an empty
    // handle.
    const auto isIt = [&](const Sink& each) { return reinterpret_cast<uintptr_t>(each.Get()) == lentSink; };
    const auto found = std::ranges::find_if(lent, isIt);
    if (found == lent.end()) return {};
    Sink sink = std::move(*found);
    lent.erase(found);
    return sink;
}

bool VaskClient::FriendAdd(const wpstring& name, Sink sink) {
    // The text made by AddDomain lives until the whole call has ended, which is long enough for
    // the library to read it. The other requests with names rely on the same.
    return Ask("FriendAdd", friends, &IVaskFriends::FriendAdd, std::move(sink), AddDomain(name).Text());
}
bool VaskClient::FriendDelete(const wpstring& name, Sink sink) {
    return Ask("FriendDelete", friends, &IVaskFriends::FriendDelete, std::move(sink), AddDomain(name).Text());
}
bool VaskClient::GetFriendsList(Sink sink) {
    return Ask("GetFriendsList", friends, &IVaskFriends::GetFriendsList, std::move(sink));
}
bool VaskClient::IgnoredAdd(const wpstring& name, Sink sink) {
    return Ask("IgnoredAdd", friends, &IVaskFriends::IgnoredAdd, std::move(sink), AddDomain(name).Text());
}
bool VaskClient::IgnoredDelete(const wpstring& name, Sink sink) {
    return Ask("IgnoredDelete", friends, &IVaskFriends::IgnoredDelete, std::move(sink), AddDomain(name).Text());
}
bool VaskClient::GetIgnoredList(Sink sink) {
    return Ask("GetIgnoredList", friends, &IVaskFriends::GetIgnoredList, std::move(sink));
}
bool VaskClient::SetFlags(uint32_t flags, Sink sink) {
    return Ask("Flags", friends, &IVaskFriends::Flags, std::move(sink), 1u, 1u, flags);
}
bool VaskClient::SetLocation(uint32_t number, const wpstring& text, Sink sink) {
    return Ask("SetLocation", friends, &IVaskFriends::SetLocation, std::move(sink), number, text.Text());
}
bool VaskClient::SendToRoomEx(uint32_t room, const wpstring& text, std::span<const uint8_t> note, Sink sink) {
    // The block only points at the caller's bytes. That is enough, since the library reads them
    // before it returns.
    const VaskBlock block{static_cast<uint32_t>(note.size()), note.data()};
    return Ask("SendToRoomEx", rooms, &IVaskRooms::SendToRoomEx, std::move(sink), room, text.Text(), block);
}
bool VaskClient::SendToUserEx(const wpstring& user, const wpstring& text, std::span<const uint8_t> note, Sink sink) {
    const VaskBlock block{static_cast<uint32_t>(note.size()), note.data()};
    return Ask("SendToUserEx", rooms, &IVaskRooms::SendToUserEx, std::move(sink), AddDomain(user).Text(), text.Text(),
               block);
}
bool VaskClient::CallCreate(uint32_t number, const wpstring& user, const wpstring& text, Sink sink) {
    return Ask("CallCreate", calls, &IVaskCalls::CallCreate, std::move(sink), number, TextOrNone(user),
               TextOrNone(text), VaskBlock{}, locale);
}

// --- tickets ---------------------------------------------------------------------------------------------------------

bool VaskClient::SetTicket(const PString& ticket) {
    const VaskBlock block{ticket.Length(), reinterpret_cast<const uint8_t*>(ticket.Text())};
    // Does not go through Ask, so it needs no connection and can be done before Connect.
    return tickets && Succeeds("SetTicket", tickets->SetTicket(block));
}

std::vector<uint8_t> VaskClient::GetTicket() {
    constexpr uint32_t LongestTicket = 0x10000;
    std::vector<uint8_t> ticket;
    if (!tickets) return ticket;
    VaskRoom room;
    // The first call offers no room and only learns the size; the second one fills it.
    online::Result result = tickets->GetTicket(room);
    // A size above 65,536 is not granted. The result then stays BufferTooSmall, and the ticket
    // comes back empty.
    if (result == vask_result::BufferTooSmall && room.size <= LongestTicket) {
        ticket.resize(room.size);
        room.bytes = ticket.data();
        result = tickets->GetTicket(room);
        // Cut to what was written: of 300 bytes granted and 280 used, 280 stay. The smaller of the
        // two is taken, so a larger size never adds bytes that nobody wrote.
        ticket.resize(std::min<size_t>(room.size, ticket.size()));
    }
    if (!Succeeds("GetTicket", result)) ticket.clear();
    return ticket;
}

bool VaskClient::Authenticate(const RefHandle<VaskAuthSink>& sink) {
    const std::span<const uint8_t> ticket = sink->GetTicket();
    const VaskBlock block{static_cast<uint32_t>(ticket.size()), ticket.data()};
    // A second handle to the same sink goes into the list, while the caller keeps his own to read
    // the result from.
    return Ask("Authenticate", tickets, &IVaskTicket::Authenticate, Sink(sink), block);
}

void VaskClient::CancelAuthentication(VaskAuthSink& sink) {
    // The library knows the request by the sink's address, so it must be the one given to
    // Authenticate. The list is left alone here.
    if (tickets && isConnected) Succeeds("Cancel", tickets->Cancel(&sink));
}
