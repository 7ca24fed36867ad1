#pragma once

// The presence service as the game knows it: the player's log-in there, what his scripts ask of it, and what it tells.
//
// Rooms have two roads. Once the chat library is loaded it carries them, also where there is no presence service.

#include <memory>
#include <optional>

#include "client/outside/TalkSink.h"
#include "client/outside/presence/VaskClient.h"
#include "client/qualities/records/Presence.h"

class PresenceService final : public Presence, public TalkListener, private VaskListener {
public:
    // Who is told must outlive the service.
    explicit PresenceService(PresenceReplies& whoIsTold) : replies(whoIsTold) {}
    ~PresenceService() override;

    // Without a ticket of his own the player has the library's.
    [[nodiscard]] bool Load(const PString& library, const PString& ticket);

    enum class LogIn : uint8_t { None, UnderWay, Done, Unreachable, Refused, Banned };
    // Begins it. Update brings it to its end. A service that is away is asked again, and a connection that ends later
    // is made again.
    void Begin(const wpstring& host, uint16_t port, uint16_t productNumber, bool withTicket);
    LogIn State() const { return state; }
    void EndLogIn() { state = LogIn::None; }
    // Shows the ticket once more, to a connection that was made again. The game hears how it ends.
    [[nodiscard]] bool Renew();
    // What the game server takes for a proof, too. Secret, and empty before the log-in.
    std::span<const uint8_t> GetTicket() const;
    // Once a frame.
    void Update();

    void SetLanguage(uint32_t language) { client.SetLanguage(language); }
    // Under which he is known; the first one stays.
    void SetName(const wpstring& name) { client.SetName(name); }

    uint32_t SendToUser(const wpstring& user, const wpstring& text, const SpeakerNote& note) override;
    uint32_t SendToRoom(uint32_t room, const wpstring& text, const SpeakerNote& note) override;
    uint32_t SetFlags(uint32_t flags) override;
    uint32_t SetLocation(uint32_t number, const wpstring& text) override;
    uint32_t AddFriend(const wpstring& name) override;
    uint32_t RemoveFriend(const wpstring& name) override;
    uint32_t AddIgnored(const wpstring& name) override;
    uint32_t RemoveIgnored(const wpstring& name) override;
    uint32_t ListFriends(uint32_t tag) override;
    uint32_t ListIgnored(uint32_t tag) override;
    uint32_t CallForHelp(uint32_t number, const wpstring& user, const wpstring& text) override;
    wpstring GetAccount() const override { return client.GetAccountText(); }
    wpstring GetDomain() const override { return client.GetDomainText(); }

private:
    [[nodiscard]] bool Connect();
    void TellLoss();
    void OnLine(Line line) override;
    void OnFriends(const std::vector<BraskenUserStatus>& friends) override;
    void OnFriend(const BraskenUserStatus& status) override;
    void Log(const BraskenUserStatus& status);
    void OnRoomText(uint32_t room, const wpstring& user, const wpstring& text, std::span<const uint8_t> note) override;
    void OnPrivateText(const wpstring& user, const wpstring& text, std::span<const uint8_t> note) override;
    void OnRoomMessage(int32_t room, const wpstring& speaker, const wpstring& text,
                       std::span<const uint8_t> note) override;

    PresenceReplies& replies;
    VaskClient client;
    bool isLoaded = false;
    LogIn state = LogIn::None;
    uint32_t deadline = 0;  // of the log-in, in ticks
    wpstring host;
    uint16_t port = 0, product = 0;
    std::optional<uint32_t> nextTry;  // to connect, in ticks
    bool isLossUntold = false;
    std::optional<uint32_t> quietUntil;  // in ticks
    uint32_t locationNumber = 0;         // the service forgets it with the connection
    wpstring location;
    bool usesTicket = false;
    RefHandle<VaskAuthSink> proof;
    bool isProofAwaited = false;
    uint32_t logSecond = 0, loggedFriends = 0;  // in that second
};
