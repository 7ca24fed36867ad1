#pragma once

// The game's own part of the application: its options, what it needs of a command line, and what it hears from the
// game.

#include "client/app/ClientApplication.h"
#include "client/events/GameEventListener.h"

class GameClientApplication : public ClientApplication, private GameEventListener {
public:
    [[nodiscard]] bool StartUp(const PString& title, int32_t width, int32_t height) override;
    wpstring TakeCharacterName() override;

protected:
    bool Frame() override;
    void OnNotify(DownloadStep step, uint32_t value) override;
    std::unique_ptr<NetAuthenticator> PrepareLogin() override;
    void RegisterOptions(CommandLineArgTable& table) override;
    bool CheckOptions() override;

private:
    void OnCharacterSet(const CharacterSet& set) override;
    void OnPlayerNamed(const StringInfo& name) override;

    bool hasOldScripts = false;  // the data files have newer ones
    PString characterToPlay;
    PString characterToCreate;
    PString serviceLibrary;  // empty: the usual one
    PString serviceHost;
    PString serviceTicket;
    uint16_t servicePort = 2310;
    bool useServiceTicket = false;
    // Where to ask whether the player's subscription must move, and how long to wait for each of the two answers.
    PString migrationAddress;
    int32_t migrationTimeouts[2] = {10000, 10000};  // milliseconds
};
