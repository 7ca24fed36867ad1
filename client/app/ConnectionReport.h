#pragma once

// Tells how the game connection fares: in the log, as a text for the player, and to whoever listens to the game's
// events.

#include "client/net/NetworkListener.h"
#include "core/PString.h"

class ConnectionReport final : public NetworkListener {
public:
    // The host is looked at whenever something happens.
    explicit ConnectionReport(const wpstring& hostName) : host(hostName) {}

    // The server and its state, in the player's language.
    const wpstring& GetText() const { return text; }
    void Tell(const NetErrorRecord& state);

    void OnNetEvent(NetEvent event, uint32_t a, uint32_t b, const NetErrorRecord& why) override;
    void OnConnectionLost() override;

private:
    const wpstring& host;
    wpstring text;
    bool hasFailed = false;
};
