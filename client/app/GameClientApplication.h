#pragma once

// The game's own part of the application: its options, what it needs of a command line, what it hears from the game,
// and the way to the game server, which leads by other services when the command line names them.

#include "client/app/ClientApplication.h"
#include "client/events/GameEventListener.h"
#include "client/outside/SubscriptionMigration.h"

class GameClientApplication : public ClientApplication, private GameEventListener {
public:
    ~GameClientApplication() override;

    [[nodiscard]] bool StartUp(const PString& title, int32_t width, int32_t height) override;
    wpstring TakeCharacterName() override;
    // By the presence service, which takes some frames.
    [[nodiscard]] NetErrorRecord Connect() override;

protected:
    bool Frame() override;
    void OnNotify(DownloadStep step, uint32_t value) override;
    std::unique_ptr<NetAuthenticator> PrepareLogin() override;
    void RegisterOptions(CommandLineArgTable& table) override;
    bool CheckOptions() override;

private:
    void OnCharacterSet(const CharacterSet& set) override;
    void OnPlayerNamed(const StringInfo& name) override;
    void OnReAuthenticationWanted() override;
    void OnReAuthenticationDone(bool succeeded) override;

    void FollowMigration();
    void FollowLogIn();
    void TellPlayer(const char* token);

    bool hasOldScripts = false;  // the data files have newer ones
    PString characterToPlay;
    PString characterToCreate;
    PString serviceLibrary;  // empty: the usual one
    PString serviceHost;
    PString serviceTicket;
    uint16_t servicePort = 2310;
    uint32_t clientNumber = 0;  // by which the service tells its clients apart; read from the preferences
    bool useServiceTicket = false;
    // Where to ask whether the player's subscription must move, and how long to wait for each of the two answers.
    PString migrationAddress;
    int32_t migrationTimeouts[2] = {10000, 10000};     // milliseconds
    std::unique_ptr<SubscriptionMigration> migration;  // while it is being asked

    bool isConnecting = false;  // on its way to the game server
    bool isRenewing = false;    // the log-in, after the service was lost
};
