#pragma once

// The client's end of the presence service's library: loads it, keeps its connection alive, passes requests on, and
// tells what comes back to whoever waits or listens. All of that happens on the thread that calls DispatchEvents.
//
// The service knows a player as "name@domain". The game knows only names, so the domain is added to what goes out, and
// taken from what comes.

#include <vector>

#include "client/outside/presence/VaskRequestSink.h"
#include "client/qualities/records/InterfaceRecords.h"
#include "online/Counted.h"
#include "platform/Process.h"

// Hears what happens unasked.
class VaskListener {
public:
    enum class Line : uint8_t { Other = 0, Connected = 1, ConnectedAgain = 2, Lost = 3, NotConnected = 4 };

    virtual ~VaskListener() = default;
    virtual void OnLine(Line /*state*/) {}
    virtual void OnFriends(const std::vector<BraskenUserStatus>& /*friends*/) {}
    virtual void OnFriend(const BraskenUserStatus& /*status*/) {}
    virtual void OnRoomText(uint32_t /*room*/, const wpstring& /*user*/, const wpstring& /*text*/,
                            std::span<const uint8_t> /*note*/) {}
    virtual void OnPrivateText(const wpstring& /*user*/, const wpstring& /*text*/, std::span<const uint8_t> /*note*/) {}
};

// What somebody else wrote, as the game may keep and show it: not longer than anybody writes, and on one line.
wpstring ForeignText(const char16_t* text);

class VaskClient final : private IVaskEventSink {
public:
    using Sink = RefHandle<VaskRequestSink>;

    VaskClient() = default;
    VaskClient(const VaskClient&) = delete;
    VaskClient& operator=(const VaskClient&) = delete;
    ~VaskClient();

    // False, and nothing is held, when there is no such library or it lacks something. Without a name it is the usual
    // one.
    [[nodiscard]] bool LoadLibrary(const PString& fileName);
    // Listeners must outlive the client.
    void AddListener(VaskListener& listener) { listeners.push_back(&listener); }

    // True when the connection is being made; listeners hear what becomes of it. A connection that ends is made again.
    [[nodiscard]] bool Connect(const wpstring& host, uint16_t port, uint16_t productNumber);
    bool IsConnected() const { return isConnected; }
    // Once a frame.
    void DispatchEvents();

    // The proof of who the player is. Without one of his own, the library has one. Empty when there is none.
    bool SetTicket(const PString& ticket);
    std::vector<uint8_t> GetTicket();
    // Success means that the sink will hear the answer. So it is with all requests, and without a connection they fail.
    bool Authenticate(const RefHandle<VaskAuthSink>& sink);
    void CancelAuthentication(VaskAuthSink& sink);

    bool FriendAdd(const wpstring& name, Sink sink);
    bool FriendDelete(const wpstring& name, Sink sink);
    bool GetFriendsList(Sink sink);
    bool IgnoredAdd(const wpstring& name, Sink sink);
    bool IgnoredDelete(const wpstring& name, Sink sink);
    bool GetIgnoredList(Sink sink);
    bool SetFlags(uint32_t flags, Sink sink);
    bool SetLocation(uint32_t number, const wpstring& text, Sink sink);
    bool SendToRoomEx(uint32_t room, const wpstring& text, std::span<const uint8_t> note, Sink sink);
    bool SendToUserEx(const wpstring& user, const wpstring& text, std::span<const uint8_t> note, Sink sink);
    bool CallCreate(uint32_t number, const wpstring& user, const wpstring& text, Sink sink);

    // In which the player wants to be answered: one of the enumeration of languages. Before he connects.
    void SetLanguage(uint32_t language);
    // The first name that he is given here is the one.
    void SetName(const wpstring& name);
    const wpstring& GetAccountText() const { return account; }
    const wpstring& GetDomainText() const { return domain; }
    wpstring AddDomain(const wpstring& name) const;
    wpstring StripDomain(const wpstring& name) const;

    // What an event brings, for whoever waits for it.
    std::vector<BraskenUserStatus> FriendsOf(uintptr_t count, uintptr_t entries) const;
    std::vector<wpstring> NamesOf(uintptr_t count, uintptr_t names) const;

private:
    template <class Interface, class... Arguments, class... Given>
    bool Ask(const char* name, const online::Ref<Interface>& whom, online::Result (Interface::*request)(Arguments...),
             Sink&& sink, const Given&... given);
    Sink TakeBack(uintptr_t lentSink);
    template <class Tell>
    void ForEachListener(Tell tell) {
        for (VaskListener* const each : std::vector(listeners))
            tell(*each);
    }
    wpstring NameAt(uintptr_t text) const;

    online::Result OnEvent(const VaskEvent& event) override;
    online::Result OnResult(const VaskEvent& event);
    online::Result OnNotice(const VaskEvent& event);
    online::Result OnConnectionChange(const VaskEvent& event);
    online::Result OnFriendNotice(const VaskEvent& event);
    online::Result OnRoomNotice(const VaskEvent& event);

    platform::Library library;  // goes last
    online::Ref<IVaskClient> client;
    online::Ref<IVaskFriends> friends;
    online::Ref<IVaskRooms> rooms;
    online::Ref<IVaskCalls> calls;
    online::Ref<IVaskTicket> tickets;
    std::vector<online::Ref<online::IObject>> held;

    std::vector<VaskListener*> listeners;
    std::vector<Sink> lent;  // of requests that have no answer yet
    wpstring host;
    uint16_t port = 0;
    uint32_t locale = 0x409;
    bool isConnected = false;
    bool wasConnected = false;  // since Connect
    wpstring account;
    wpstring domain;  // with its at sign
};
